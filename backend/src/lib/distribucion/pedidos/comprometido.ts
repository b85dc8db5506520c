import { ESTADOS_PEDIDO_ABIERTOS } from '#shared/distribuidora.ts';
import { redondear } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, filas, lista, type Sql, sql } from '../../../db/sql.ts';

/** Committed stock: what orders ask for and no sale has taken off the shelves yet. A pack counts as its units. */

/** By variant, of open orders and of online orders that weren't dispatched. */
export function comprometido(db: Base, sinPedido?: number): Map<number, number> {
  return comprometidoEn(db, sql`1`, sinPedido);
}

/** Of those variants, the ones that have something committed. */
export function comprometidoDe(db: Base, varianteIds: readonly number[]): Record<number, number> {
  if (varianteIds.length === 0) return {};
  const buscadas = new Set(varianteIds);
  return Object.fromEntries([...comprometidoDeAlgunas(db, varianteIds)].filter(([id]) => buscadas.has(id)));
}

export interface Faltante {
  varianteId: number;
  nombre: string;
  pide: number;
  /** What no other order has committed. */
  libre: number;
}

/**
 * Whether the stock of the variant `v` of the product `p` tells what the shelves lack. A shop sells what it has in its
 * hands: there is more than that of what stands below zero, and of what nobody has told how many there are.
 */
export const SE_SABE_CUANTO_HAY = sql`
  (p.controla_stock = 1 AND v.stock >= 0 AND EXISTS (SELECT 1 FROM movimientos_stock WHERE variante_id = v.id))`;

interface RenglonPedido {
  varianteId: number;
  cantidad: number;
  bulto: { varianteId: number; cantidad: number } | null;
}

/** What the shelves lack for an order's lines, once the other orders are served. */
export function faltantes(db: Base, renglones: readonly RenglonPedido[], pedidoId: number): Faltante[] {
  const pedidas = new Map<number, number>();
  for (const { varianteId, cantidad, bulto } of renglones) {
    const base = bulto?.varianteId ?? varianteId;
    pedidas.set(base, redondear((pedidas.get(base) ?? 0) + cantidad * (bulto?.cantidad ?? 1)));
  }
  const deOtros = comprometidoDeAlgunas(db, [...pedidas.keys()], pedidoId);
  return filas<{ varianteId: number; nombre: string; stock: number }>(
    db,
    sql`SELECT v.id AS varianteId, p.nombre, v.stock
        FROM json_each(${JSON.stringify([...pedidas.keys()])}) pedida
        JOIN variantes v ON v.id = pedida.value JOIN productos p ON p.id = v.producto_id
        WHERE ${SE_SABE_CUANTO_HAY} ORDER BY pedida.key`,
  ).flatMap(({ varianteId, nombre, stock }) => {
    const pide = pedidas.get(varianteId) ?? 0;
    const libre = redondear(stock - (deOtros.get(varianteId) ?? 0));
    return pide > libre ? [{ varianteId, nombre, pide, libre: Math.max(0, libre) }] : [];
  });
}

/** What was taken off the shelves for orders that wait prepared, and is still in the stock. */
export function apartado(db: Base): Map<number, number> {
  return enUnidades(db, renglonesDe(sql`p.estado IN ('preparado', 'retira')`, sql`o.estado = 'preparada'`));
}

/** What those orders ask for, whatever their state. */
export function unidadesPedidas(db: Base, pedidoIds: readonly number[]): Map<number, number> {
  return enUnidades(
    db,
    sql`SELECT i.variante_id, i.cantidad FROM pedidos p JOIN pedido_items i ON i.pedido_id = p.id
        WHERE p.id IN ${conjunto(pedidoIds)} AND +p.activo = 1`,
  );
}

/** Of some variants alone, and of their packs, which spares adding up the rest. */
function comprometidoDeAlgunas(
  db: Base,
  varianteIds: readonly number[],
  sinPedido?: number,
): Map<number, number> {
  const suyas = sql`
    +i.variante_id IN (SELECT value FROM ${conjunto(varianteIds)}
                       UNION SELECT v.id FROM productos pack CROSS JOIN variantes v ON v.producto_id = pack.id
                       WHERE pack.pack_variante_id IN ${conjunto(varianteIds)})`;
  return comprometidoEn(db, suyas, sinPedido);
}

/** `cuales` chooses among the lines `i`. */
function comprometidoEn(db: Base, cuales: Sql, sinPedido: number | undefined): Map<number, number> {
  return enUnidades(
    db,
    renglonesDe(
      sql`p.estado IN (${lista(ESTADOS_PEDIDO_ABIERTOS)}) AND p.id IS NOT ${sinPedido ?? null} AND ${cuales}`,
      sql`o.estado IN ('nueva', 'preparada') AND ${cuales}`,
    ),
  );
}

/** The lines `i` of the orders `p` and of the online orders `o`. */
const renglonesDe = (deLosPedidos: Sql, deLasOnline: Sql) => sql`
  SELECT i.variante_id, i.cantidad FROM pedidos p JOIN pedido_items i ON i.pedido_id = p.id
  WHERE p.activo = 1 AND ${deLosPedidos}
  UNION ALL
  SELECT i.variante_id, i.cantidad FROM ventas_online o JOIN ventas_online_items i ON i.venta_online_id = o.id
  WHERE ${deLasOnline}`;

/** `renglones` gives a `variante_id` and a `cantidad`. */
function enUnidades(db: Base, renglones: Sql): Map<number, number> {
  const sumas = filas<{ id: number; cantidad: number }>(
    db,
    sql`SELECT COALESCE(p.pack_variante_id, v.id) AS id,
               SUM(r.cantidad * IIF(p.pack_variante_id IS NULL, 1, COALESCE(p.pack_cantidad, 1))) AS cantidad
        FROM (SELECT variante_id, SUM(cantidad) AS cantidad FROM (${renglones}) GROUP BY variante_id) r
        JOIN variantes v ON v.id = r.variante_id JOIN productos p ON p.id = v.producto_id
        GROUP BY 1`,
  );
  return new Map(sumas.map(({ id, cantidad }) => [id, redondear(cantidad)]));
}
