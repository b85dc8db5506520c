/*
 * Takes the started part of a roll out of stock, either into a product that gathers the remnants
 * or as a loss. The split into whole rolls and started part is worked out from the current stock,
 * and that amount drives both stock moves and the log entry. The remnants product is created the
 * first time it is needed and remembered on the roll's row. The log entry keeps the variants, the
 * amount and the movement, which is all that the undo at the end works from.
 */
import { formatearNumero } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { partirRollos, sufijoUnidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, ejecutar, fila, sql, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { campos, leerEntero } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { activarPerdidas, type Causa, moverStock } from '../stock.ts';
import { type FichaProducto, obtenerProducto } from './ficha.ts';
import { crearProducto } from './guardar.ts';
import { varianteDelRollo } from './rollo.ts';

interface FilaRollo {
  id: number;
  nombre: string;
  unidad: string;
  costo_centavos: number;
  precio_centavos: number;
  iva_alicuota: number;
  categoria_id: number | null;
  proveedor_id: number | null;
  rollo_largo: number | null;
  /**
   * Null until the first remnant is kept; varianteDeRetazos fills it in.
   */
  retazos_producto_id: number | null;
}

/** What is left of a started roll goes to the remnants product, or is written off (`destino` "baja"). */
export function pasarARetazo(
  db: Base,
  productoId: number,
  { destino, precioCentavos }: { destino?: unknown; precioCentavos?: unknown },
  autorId: number,
  funciones: ReadonlySet<Funcion>,
): { cambioId: number; producto: FichaProducto } {
  const rollo = fila<FilaRollo>(
    db,
    sql`SELECT id, nombre, unidad, costo_centavos, precio_centavos, iva_alicuota, categoria_id, proveedor_id,
               rollo_largo, retazos_producto_id
        FROM productos WHERE id = ${productoId} AND activo = 1`,
  );
  if (!rollo) throw noEncontrado('ese {producto}');
  if (!rollo.rollo_largo) {
    throw new ErrorUsuario(
      'Este {producto} no se compra por rollo.',
      'En su ficha, en "Rollo", indicá cuánto trae cada rollo.',
    );
  }
  // A product with no active variant falls through to the error below, with its stock taken as 0.
  const { id: variante, stock = 0 } = varianteDelRollo(db, productoId) ?? {};
  // With rolls of 100 and a stock of 230, the started part is 30; with 200 it is 0 and there is
  // nothing to pass on.
  const { empezado } = partirRollos(stock, rollo.rollo_largo);
  if (variante === undefined || empezado === 0) {
    throw new ErrorUsuario('No hay un rollo empezado.', 'El stock son rollos enteros.');
  }

  const seTira = destino === 'baja';
  const cuanto = `${formatearNumero(empezado)}${sufijoUnidad(unidadDe(rollo.unidad))}`;
  const ocurrio = new Date().toISOString();
  // The stock moves, the new product, its link and the log entry stand or fall together: a price
  // refused in varianteDeRetazos comes after the roll's stock was already lowered.
  return transaccion(db, () => {
    const sale = `${seTira ? 'Retazo dado de baja' : 'Pasó a retazos'} (${cuanto})`;
    // Only a write-off counts as a loss; a remnant that is kept just changes product, with the
    // same amount out here and in below.
    const { movimientoId } = moverStock(db, variante, -empezado, {
      tipo: 'ajuste',
      motivo: sale,
      usuarioId: autorId,
      perdida: seTira,
      ocurrio,
    });
    const retazos = seTira ? null : varianteDeRetazos(db, rollo, precioCentavos, autorId, funciones);
    if (retazos !== null) {
      const entra = `Retazo de ${rollo.nombre}`;
      moverStock(db, retazos, empezado, { tipo: 'ajuste', motivo: entra, usuarioId: autorId, ocurrio });
    }
    const hizo = seTira ? 'Dio de baja el retazo de' : 'Pasó a retazos lo que quedaba del rollo de';
    // What deshacerRetazo reads back: `retazos` is null for a write-off, and the movement's id
    // lets it find the loss. Renaming a key here breaks the undo.
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'retazo',
      entidadId: productoId,
      descripcion: `${hizo} ${rollo.nombre}: ${cuanto}`,
      antes: { variante, cantidad: empezado, retazos, movimientoId },
    });
    return { cambioId, producto: obtenerProducto(db, productoId) };
  });
}

/** The first remnant of a roll creates the product that all of them go to. */
function varianteDeRetazos(
  db: Base,
  rollo: FilaRollo,
  precioIndicado: unknown,
  autorId: number,
  funciones: ReadonlySet<Funcion>,
): number {
  // Without a link, or with the linked product or its variants inactive, nothing matches and MIN
  // gives null, so a new product is created and the roll points to that one from then on.
  const existente = dato<number>(
    db,
    sql`SELECT MIN(v.id) FROM variantes v JOIN productos p ON p.id = v.producto_id AND p.activo = 1
        WHERE v.producto_id = ${rollo.retazos_producto_id} AND v.activo = 1`,
  );
  if (existente) return existente;

  const propuesto = rollo.precio_centavos / 2;
  // The price counts only when the product is created; for later remnants the one sent is ignored.
  // Without one, half the roll's price is proposed, such as 500 for 1000.
  const precio = leerEntero(precioIndicado ?? propuesto, [1, Infinity], 'Escribí el precio de los retazos.');
  const { id, variantes } = crearProducto(
    db,
    {
      nombre: `Retazos de ${rollo.nombre}`,
      unidad: unidadDe(rollo.unidad),
      costoCentavos: rollo.costo_centavos,
      precioCentavos: precio,
      ivaAlicuota: rollo.iva_alicuota,
      categoriaId: rollo.categoria_id,
      proveedorId: rollo.proveedor_id,
    },
    autorId,
    funciones,
    false,
  );
  ejecutar(db, sql`UPDATE productos SET retazos_producto_id = ${id} WHERE id = ${rollo.id}`);
  const [primera] = variantes;
  if (!primera) throw new Error(`El producto ${id} se creó sin variantes`);
  return primera.id;
}

/**
 * Uses the variants noted in the log rather than looking them up again, since varianteDelRollo may
 * by now pick another one. The stock goes back to the roll and, if the remnant was kept, leaves
 * the remnants product, which itself stays along with its link. Last, the loss tied to the
 * original movement is switched off.
 */
export const deshacerRetazo: Deshacedor = (db, { antes, fecha: ocurrio }, quien) => {
  const { variante, cantidad, retazos, movimientoId } = campos(antes);
  const causa: Causa = { tipo: 'ajuste', motivo: 'Deshacer retazo', usuarioId: quien, ocurrio };
  moverStock(db, Number(variante), Number(cantidad), causa);
  if (typeof retazos === 'number') moverStock(db, retazos, -Number(cantidad), causa);
  if (typeof movimientoId === 'number') activarPerdidas(db, sql`movimiento_id = ${movimientoId}`, false);
  return undefined;
};
