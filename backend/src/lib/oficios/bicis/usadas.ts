/*
 * Takes in a used bike as part of the payment for a sale, and takes it out again if that sale is
 * cancelled. The data is validated first; then the bike gets a product, one unit of stock and a
 * `bicis_usadas` row that ties both to the sale. Cancelling and its undoing start from those rows.
 * No transaction is opened here, so a throw halfway leaves it to the caller to roll back.
 */
import { numeroDeCuadro } from '#shared/bicis.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, filas, sql } from '../../../db/sql.ts';
import { controlarLoDeAdentro } from '../../catalogo/productos/adentro.ts';
import { crearProducto } from '../../catalogo/productos/guardar.ts';
import { activarProducto } from '../../catalogo/productos/historia.ts';
import { leerStock, moverStock } from '../../catalogo/stock.ts';
import { campos, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import type { BiciUsada, TomaDeUsada } from '../../ventas/vecinos.ts';

/** A customer's bike as part of the payment: it becomes a product of its own, at the agreed value as its cost. */

export function validarUsada(datos: unknown): BiciUsada {
  // Input that isn't text, or is missing, must end up as the same error as a description that is
  // too short.
  const descripcion = textoOpcional(campos(datos).descripcion, 90) ?? '';
  if (descripcion.length < 2) {
    throw new ErrorUsuario('Escribí qué bici usada deja el cliente.', 'Por ejemplo: "Venzo rodado 26 roja".');
  }
  return { descripcion, cuadro: numeroDeCuadro(campos(datos).cuadro) };
}

export function tomarBiciUsada(
  db: Base,
  { ventaId, numero, clienteId, usada, valorCentavos }: TomaDeUsada,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): number {
  const conCuadro = usada.cuadro ? `. Número de cuadro: ${usada.cuadro}` : '';
  const datos = {
    nombre: `Bici usada ${usada.descripcion}`,
    unidad: 'u',
    costoCentavos: valorCentavos,
    precioCentavos: 0,
    categoriaNueva: 'Bicis usadas',
    notas: `Entró en parte de pago en la venta N.º ${numero}${conCuadro}.`,
  };
  // The price starts at 0, while the cost is the value agreed with the customer.
  const { id: productoId, variantes } = crearProducto(db, datos, usuarioId, funciones, false);
  const varianteId = variantes[0]?.id;
  // Stock moves by variant, so without one there is nothing to receive the unit. It is an internal
  // error, not one that the user can fix.
  if (varianteId === undefined) throw new Error(`El producto ${productoId} no tiene variante`);
  const motivo = `Bici usada en parte de pago (venta N.º ${numero})`;
  // Exactly one unit: each bike taken is its own product, and cancelling relies on finding that
  // unit.
  moverStock(db, varianteId, 1, { tipo: 'compra', motivo, usuarioId, referencia: `venta:${ventaId}` });
  // The 'cuadro' mode makes `bicisEnVenta` include this bike when it is sold, with the number
  // saved below as the suggestion.
  ejecutar(db, sql`UPDATE productos SET para_completar = 1, bici = 'cuadro' WHERE id = ${productoId}`);
  return ejecutar(
    db,
    sql`INSERT INTO bicis_usadas
          (venta_id, producto_id, variante_id, cliente_id, descripcion, cuadro, valor_centavos, fecha)
        VALUES (${ventaId}, ${productoId}, ${varianteId}, ${clienteId}, ${usada.descripcion}, ${usada.cuadro},
                ${valorCentavos}, ${new Date().toISOString()})`,
  ).id;
}

/** The customer takes the bike home again, so it must still be in the shop. */
export function usadasAlAnular(db: Base, ventaId: number, reaplicar: boolean, usuarioId: number): void {
  // Not filtered by `activo`, because undoing a cancellation has to find the rows that the
  // cancellation switched off.
  const usadas = filas<{
    id: number;
    productoId: number;
    varianteId: number;
    descripcion: string;
    numero: number;
  }>(
    db,
    sql`SELECT u.id, u.producto_id AS productoId, u.variante_id AS varianteId, u.descripcion, v.numero
        FROM bicis_usadas u JOIN ventas v ON v.id = u.venta_id WHERE u.venta_id = ${ventaId} ORDER BY u.id`,
  );
  for (const { id, productoId, varianteId, descripcion, numero } of usadas) {
    // Less than one in stock means that the bike has left the shop. Putting the sale back adds a
    // unit, so it needs no such check.
    if (!reaplicar && leerStock(db, varianteId) < 1) {
      throw new ErrorUsuario(
        `La bici usada que dejó el cliente (${descripcion}) ya se vendió.`,
        'No se puede anular esta venta. Si hace falta, anulá primero la venta de la bici usada.',
      );
    }
    const que = reaplicar ? 'Deshacer anulación' : 'Anulación';
    // Cancelling takes the unit out with −1; undoing that brings it in with +1, as a 'compra' like
    // the original entry.
    moverStock(db, varianteId, reaplicar ? 1 : -1, {
      tipo: reaplicar ? 'compra' : 'anulacion',
      motivo: `${que} de la venta N.º ${numero} (bici usada en parte de pago)`,
      usuarioId,
      referencia: `venta:${ventaId}`,
    });
    // The product and its `bicis_usadas` row follow the sale: inactive once it is cancelled,
    // active when it is put back.
    activarProducto(db, productoId, reaplicar);
    controlarLoDeAdentro(db, productoId, reaplicar);
    ejecutar(db, sql`UPDATE bicis_usadas SET activo = ${reaplicar ? 1 : 0} WHERE id = ${id}`);
  }
}
