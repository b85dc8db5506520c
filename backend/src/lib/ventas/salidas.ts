import { redondear } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { fila, filas, sql } from '../../db/sql.ts';
import { componentesKit } from '../catalogo/productos/kit.ts';
import { type Causa, moverStock } from '../catalogo/stock.ts';
import { noEncontrado } from '../nucleo/errores.ts';

/** Stock that leaves with what is sold; a negative quantity comes back. */
export interface Salida {
  varianteId: number;
  cantidad: number;
}

/** How a variant keeps its stock: a kit in its components, a pack in the units inside, others in themselves or nowhere. */
export interface ComoSeStockea {
  id: number;
  productoId: number;
  esKit: 0 | 1;
  packVarianteId: number | null;
  packCantidad: number | null;
  controlaStock: 0 | 1;
}

/** What so many of a variant take out of the stock, down to the articles that keep their own. */
export function salidasDeStock(
  db: Base,
  varianteId: number,
  cantidad: number,
  adentroDe: readonly number[] = [],
): Salida[] {
  const variante = fila<ComoSeStockea>(
    db,
    sql`SELECT v.id, v.producto_id AS productoId, p.es_kit AS esKit, p.pack_variante_id AS packVarianteId,
               p.pack_cantidad AS packCantidad, p.controla_stock AS controlaStock
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  if (!variante) throw noEncontrado('ese {producto}');
  return salidasDe(db, variante, cantidad, adentroDe);
}

export function salidasDe(
  db: Base,
  variante: ComoSeStockea,
  cantidad: number,
  adentroDe: readonly number[] = [],
): Salida[] {
  const { id, productoId, controlaStock } = variante;
  const partes = loQueLleva(db, variante);
  if (partes.length === 0) return controlaStock ? [{ varianteId: id, cantidad: redondear(cantidad) }] : [];
  // The catalogue doesn't keep anybody from putting a box into itself.
  if (adentroDe.includes(productoId)) return [];
  const salidas = new Map<number, number>();
  for (const parte of partes) {
    for (const sale of salidasDeStock(db, parte.varianteId, cantidad * parte.cantidad, [
      ...adentroDe,
      productoId,
    ])) {
      salidas.set(sale.varianteId, redondear((salidas.get(sale.varianteId) ?? 0) + sale.cantidad));
    }
  }
  return Array.from(salidas, ([varianteId, sale]) => ({ varianteId, cantidad: sale })).filter(
    (s) => s.cantidad !== 0,
  );
}

function loQueLleva(db: Base, { productoId, esKit, packVarianteId, packCantidad }: ComoSeStockea): Salida[] {
  if (packVarianteId !== null) return [{ varianteId: packVarianteId, cantidad: packCantidad ?? 1 }];
  if (!esKit) return [];
  return componentesKit(db, productoId).map((c) => ({ varianteId: c.variante_id, cantidad: c.cantidad }));
}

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
