/*
 * Works out the counter's blocks: sales by register, promotions applied, sizes that ran out and
 * quotes. The first two add up the period's sales by group, ordered from largest to smallest.
 * Sizes start from the articles already read for the period and are checked against today's stock.
 * Each gives null when it has nothing to show, so the caller can leave the block out.
 */
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, fila, filas, sql } from '../../../db/sql.ts';
import { leerPorTandas, type Periodo } from '../../nucleo/respiro.ts';
import { contadas, entre, IMPORTE, sumarPorTramos } from '../../ventas/sumas.ts';
import { type Articulo, mayores, porTotal, type Vendido } from '../desglose.ts';

/** The counter's own blocks: its registers, promotions, sizes and quotes. */

export interface CajaVendida extends Vendido {
  nombre: string;
}

/** Null while all was sold at one PC. */
export async function cajas(db: Base, periodo: Periodo): Promise<CajaVendida[] | null> {
  // The joins keep sales without a register or without a post. They all fall under a null id and
  // go by the name of the main register.
  const puestos = await sumarPorTramos<CajaVendida & { id: number | null }>(
    db,
    periodo,
    (tramo) => sql`SELECT p.id, COALESCE(p.nombre, 'Caja principal') AS nombre, COUNT(*) AS ventas,
                          SUM(${IMPORTE}) AS totalCentavos
                   FROM ventas v LEFT JOIN cajas c ON c.id = v.caja_id LEFT JOIN puestos p ON p.id = c.puesto_id
                   WHERE ${contadas(tramo)} GROUP BY p.id`,
    { por: (p) => p.id, sumar: ['ventas', 'totalCentavos'] },
  );
  // The id served only to group, and is taken off before the rows go out.
  return puestos.length > 1 ? mayores(puestos, porTotal).map(({ id: _, ...puesto }) => puesto) : null;
}

export interface PromocionAplicada {
  nombre: string;
  veces: number;
  ventas: number;
  descuentoCentavos: number;
}

export async function promociones(db: Base, periodo: Periodo): Promise<PromocionAplicada[] | null> {
  // A sale can hold several rows of the same promotion, so sales are counted by distinct id while
  // times and discounts are added up. Three rows over two sales give 2 in `ventas`.
  const aplicadas = await sumarPorTramos<PromocionAplicada & { id: number | null }>(
    db,
    periodo,
    (
      tramo,
    ) => sql`SELECT p.promocion_id AS id, p.nombre, SUM(p.veces) AS veces, COUNT(DISTINCT v.id) AS ventas,
                          SUM(p.descuento_centavos) AS descuentoCentavos
                   FROM ventas v CROSS JOIN venta_promos p ON p.venta_id = v.id
                   WHERE ${contadas(tramo)} GROUP BY p.promocion_id`,
    { por: (p) => p.id, sumar: ['veces', 'ventas', 'descuentoCentavos'] },
  );
  if (aplicadas.length === 0) return null;
  // The fifteen that discounted the most.
  return mayores(aplicadas, (p) => p.descuentoCentavos, 15).map(({ id: _, ...promocion }) => promocion);
}

export interface Ropa {
  /** They sold, and ran out while the garment has other sizes left. */
  tallesAgotados: { nombre: string; talle: string; vendidas: number }[];
}

export async function ropa(db: Base, articulos: readonly Articulo[]): Promise<Ropa | null> {
  // Articles without a size don't take part. The map keeps how much each variant sold, to be
  // joined by id with what the query finds.
  const vendidas = new Map(articulos.filter((a) => a.talle).map((a) => [a.varianteId, a.cantidad]));
  // Variants and products that are no longer active are left out. At least one other size has to
  // be in stock: a garment that ran out completely isn't listed.
  const agotados = await leerPorTandas([...vendidas.keys()], (tanda) =>
    filas<{ id: number; nombre: string; talle: string }>(
      db,
      sql`SELECT v.id, p.nombre, v.talle FROM variantes v CROSS JOIN productos p ON p.id = v.producto_id
          WHERE v.id IN ${conjunto(tanda)} AND v.activo = 1 AND v.stock <= 0 AND p.activo = 1 AND EXISTS (
            SELECT 1 FROM variantes otra WHERE otra.producto_id = p.id AND otra.activo = 1 AND otra.stock > 0)`,
    ).map(({ id, ...talle }) => ({ ...talle, vendidas: entero(vendidas.get(id) ?? 0) })),
  );
  // The ten that sold the most before running out.
  return agotados.length > 0 ? { tallesAgotados: mayores(agotados, (t) => t.vendidas, 10) } : null;
}

/**
 * Both counts are of quotes made in the period, so `vendidos` is never above `hechos`. The amount
 * is that of the quotes sold.
 */
export interface Presupuestos {
  hechos: number;
  vendidos: number;
  vendidoCentavos: number;
}

/**
 * A count without groups always gives a row, even over nothing. The HAVING removes it when there
 * were no quotes, and that is what turns into null. With quotes but none sold, TOTAL gives 0.
 */
export function presupuestos(db: Base, periodo: Periodo): Presupuestos | null {
  return (
    fila(
      db,
      sql`SELECT COUNT(*) AS hechos, COUNT(*) FILTER (WHERE estado = 'vendido') AS vendidos,
                 TOTAL(total_centavos) FILTER (WHERE estado = 'vendido') AS vendidoCentavos
          FROM presupuestos WHERE activo = 1 AND ${entre(sql`fecha`, periodo)} HAVING hechos > 0`,
    ) ?? null
  );
}
