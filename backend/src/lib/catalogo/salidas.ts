import { redondear } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, fila, sql } from '../../db/sql.ts';
import { noEncontrado } from '../nucleo/errores.ts';
import { componentesKit } from './productos/kit.ts';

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

/**
 * Whether the stock of a variant `v` of the product `p` is followed: also of one that keeps none, from when somebody
 * counts it.
 */
export const SE_SIGUE = sql`
  (p.controla_stock = 1 OR EXISTS (
    SELECT 1 FROM recuentos r CROSS JOIN recuento_items contado
      ON contado.recuento_id = r.id AND contado.variante_id = v.id
    WHERE r.estado = 'abierto'))`;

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
               p.pack_cantidad AS packCantidad, ${SE_SIGUE} AS controlaStock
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

/**
 * Where the stock of a variant is that keeps none of its own any more: that of a pack or a kit in what is inside, that of
 * a size that was taken back among those without one.
 */
export function dondeEstaAhora(db: Base, varianteId: number, cantidad: number): Salida[] {
  const variante = fila<{ activo: 0 | 1; contiene: 0 | 1 }>(
    db,
    sql`SELECT v.activo, p.es_kit = 1 OR p.pack_variante_id IS NOT NULL AS contiene
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  if (variante?.contiene) return salidasDeStock(db, varianteId, cantidad);
  const [general] = variante?.activo === 0 ? sinEseTalle(db, varianteId) : [];
  return general === undefined ? [] : [{ varianteId: general, cantidad }];
}

/** The variants of its product that say less of the size or the colour, those that say most of it first. */
export function sinEseTalle(db: Base, varianteId: number): number[] {
  return columna(
    db,
    sql`SELECT g.id FROM variantes v JOIN variantes g ON g.producto_id = v.producto_id AND g.activo = 1
        WHERE v.id = ${varianteId} AND ${DICE_MENOS}
        ORDER BY (COALESCE(g.talle, '') <> '') + (COALESCE(g.color, '') <> '') DESC, g.id`,
  );
}

/** Of a variant `g`, beside `v`. */
export const DICE_MENOS = sql`
  g.id <> v.id AND COALESCE(g.talle, '') IN ('', v.talle) AND COALESCE(g.color, '') IN ('', v.color)`;
