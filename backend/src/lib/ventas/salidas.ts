import { redondear } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { filas, sql } from '../../db/sql.ts';
import { type Salida, salidasDeStock } from '../catalogo/salidas.ts';
import { type Causa, moverStock } from '../catalogo/stock.ts';

/** What a sold line took. */
export function salidasDeRenglon(db: Base, itemId: number): Salida[] {
  return filas<Salida>(db, sql`${SALIDAS} WHERE s.item_id = ${itemId} ORDER BY s.orden`);
}

/** What a whole sale took, and whether what came back of it was lost. */
export function salidasDeVenta(db: Base, ventaId: number): (Salida & { perdida: string | null })[] {
  return filas(db, sql`${SALIDAS} WHERE s.venta_id = ${ventaId} ORDER BY s.item_id, s.orden`);
}

// A kit's line keeps its components apart; every other one names its stock itself.
const SALIDAS = sql`
  SELECT s.variante_id AS varianteId, s.cantidad, s.perdida FROM (
    SELECT id AS item_id, venta_id, 0 AS orden, stock_variante_id AS variante_id, stock_cantidad AS cantidad, perdida
    FROM venta_items WHERE stock_variante_id IS NOT NULL AND stock_cantidad <> 0
    UNION ALL
    SELECT i.id, i.venta_id, c.id, c.variante_id, c.cantidad, i.perdida
    FROM venta_item_componentes c JOIN venta_items i ON i.id = c.venta_item_id) s`;

/** What it took of articles whose stock nobody kept then, and somebody does by now. */
export function salidasSinAnotar(db: Base, ventaId: number): Salida[] {
  return filas<Salida>(
    db,
    sql`SELECT variante_id AS varianteId, cantidad FROM venta_items i
        WHERE venta_id = ${ventaId} AND stock_variante_id IS NULL AND perdida IS NULL
          AND prueba_item_id IS NULL AND sena_item_id IS NULL AND sin_entregar = 0
          AND NOT EXISTS (SELECT 1 FROM venta_item_componentes WHERE venta_item_id = i.id)
          AND NOT EXISTS (SELECT 1 FROM obra_items WHERE venta_item_id = i.id)`,
  ).flatMap((i) => salidasDeStock(db, i.varianteId, i.cantidad));
}

/** Takes the stock out, or puts back what is negative. What came back spoiled or broken leaves again at once. */
export function moverSalida(
  db: Base,
  { varianteId, cantidad }: Salida,
  { perdida, ...dicha }: CausaSalida,
): void {
  // Nothing is moved by both together, whenever that was.
  const causa = perdida ? { ...dicha, ocurrio: undefined } : dicha;
  moverStock(db, varianteId, -cantidad, { ...causa, tipo: cantidad > 0 ? 'venta' : 'devolucion' });
  if (perdida)
    moverStock(db, varianteId, cantidad, { ...causa, tipo: 'perdida', motivo: perdida, perdida: true });
}

interface CausaSalida extends Omit<Causa, 'tipo' | 'perdida'> {
  /** Why what came back can't be sold again. */
  perdida: string | null;
}

export function multiplicar(salidas: readonly Salida[], veces: number): Salida[] {
  return salidas
    .map(({ varianteId, cantidad }) => ({ varianteId, cantidad: redondear(cantidad * veces) }))
    .filter((s) => s.cantidad !== 0);
}
