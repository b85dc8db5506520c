/*
 * Turns closed bags into loose stock through two movements: bags out of the bag's variant, and
 * their contents into the first variant of the loose product. The checks run before the
 * transaction; both movements, the audit record and the reading of the result run inside it. The
 * undo works only from what the record holds in `antes`, so the names written there and read back
 * must stay the same.
 */
import { formatearNumero, redondear } from '#shared/formato.ts';
import { sufijoUnidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { fila, sql, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { campos, leerEntero } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { type Causa, leerStock, moverStock } from '../stock.ts';
import { nombreVariante, primeraVariante } from '../variantes.ts';
import { type FichaProducto, obtenerProducto } from './ficha.ts';

/** Closed bags become loose stock. */
export function abrirBolsa(
  db: Base,
  productoId: number,
  cuantas: unknown,
  autorId: number,
): { cambioId: number; producto: FichaProducto } {
  const bolsas = leerEntero(cuantas, [1, 50], 'Elegí cuántas bolsas abrís.');
  const suelto = fila<{ nombre: string; unidad: string; bolsa: number | null; trae: number | null }>(
    db,
    sql`SELECT nombre, unidad, suelto_de_variante_id AS bolsa, suelto_cantidad AS trae
        FROM productos WHERE id = ${productoId} AND activo = 1`,
  );
  if (!suelto) throw noEncontrado('ese {producto}');
  const { bolsa, trae } = suelto;
  const suVariante = primeraVariante(db, productoId);
  // A null or zero in either column, or a product with no variant, ends here.
  if (!bolsa || !trae || suVariante === undefined) {
    throw new ErrorUsuario(
      'Este {producto} no se llena abriendo bolsas.',
      'En su ficha, en "Venta suelta", elegí qué bolsa se abre y cuánto trae.',
    );
  }
  verificarBolsas(leerStock(db, bolsa), bolsas);

  const { etiqueta } = nombreVariante(db, bolsa);
  // Two bags of 15 give 30. This one rounded number goes to the stock, the description and
  // `antes`, so the undo takes out exactly what went in.
  const kilos = redondear(bolsas * trae);
  const abiertas = bolsas === 1 ? `una bolsa de ${etiqueta}` : `${bolsas} bolsas de ${etiqueta}`;
  return transaccion(db, () => {
    const sale = `Se abrió para vender suelto (${suelto.nombre})`;
    const entra = `${bolsas === 1 ? 'Se abrió' : 'Se abrieron'} ${abiertas}`;
    const { movimientoId } = moverStock(db, bolsa, -bolsas, {
      tipo: 'apertura',
      motivo: sale,
      usuarioId: autorId,
    });
    moverStock(db, suVariante, kilos, { tipo: 'apertura', motivo: entra, usuarioId: autorId });
    const suma = `${formatearNumero(kilos)}${sufijoUnidad(unidadDe(suelto.unidad))}`;
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'apertura_bolsa',
      entidadId: productoId,
      descripcion: `Abrió ${abiertas}: suma ${suma} al suelto`,
      antes: { bolsa, suelta: suVariante, bolsas, kilos, movimientoId },
    });
    return { cambioId, producto: obtenerProducto(db, productoId) };
  });
}

/**
 * Opening every bag there is passes; stock at or below zero gets the second message.
 */
function verificarBolsas(hay: number, bolsas: number): void {
  if (hay >= bolsas) return;
  throw new ErrorUsuario(
    hay > 0 ? `Quedan ${redondear(hay)} bolsas cerradas.` : 'No quedan bolsas cerradas en el stock.',
    'Si llegó mercadería, cargala en Compras primero.',
  );
}

export const deshacerAperturaBolsa: Deshacedor = (db, { antes, fecha: ocurrio }, quien) => {
  const { bolsa, suelta, bolsas, kilos, movimientoId } = campos(antes);
  const causa: Causa = { tipo: 'apertura', motivo: 'Deshacer apertura de bolsa', usuarioId: quien, ocurrio };
  // Takes out the whole amount even if some was sold since, so the loose stock can end below zero.
  moverStock(db, Number(suelta), -Number(kilos), causa);
  // The bags go back with a reference to the movement that took them out.
  moverStock(db, Number(bolsa), Number(bolsas), { ...causa, vuelvenDe: `ajuste:${Number(movimientoId)}` });
  return undefined;
};
