import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, filas, type Sql, sql } from '../../db/sql.ts';
import { leerPorTandas, tramosDeVentas } from '../nucleo/respiro.ts';

/** What the sales that stand have taken since an instant. They may be very many, so it is read in turns. */

/** The quantities of the lines `i` that meet `cuales`, added up by variant. */
export async function vendidoPorVariante(db: Base, desde: string, cuales: Sql): Promise<Map<number, number>> {
  const vendido = new Map<number, number>();
  for await (const tramo of tramosDeVentas(db, { desde })) {
    // CROSS: from the sales of those days to their lines, not through every line ever sold.
    for (const { varianteId, cantidad } of filas<{ varianteId: number; cantidad: number }>(
      db,
      sql`SELECT i.variante_id AS varianteId, SUM(i.cantidad) AS cantidad
          FROM ventas v CROSS JOIN venta_items i ON i.venta_id = v.id
          WHERE v.fecha >= ${tramo.desde} AND v.fecha < ${tramo.hasta} AND v.estado = 'cerrada' AND ${cuales}
          GROUP BY i.variante_id`,
    )) {
      vendido.set(varianteId, (vendido.get(varianteId) ?? 0) + cantidad);
    }
  }
  return vendido;
}

/** Those of the products that are in none of them. */
export function noVendidos(db: Base, desde: string, productoIds: readonly number[]): Promise<number[]> {
  // Lines are written with their sale, so none before this one can be of those days: a product is told by the first
  // line that follows, whatever its history. The + keeps SQLite from looking for the least id through all the sales.
  const primerRenglon = dato<number>(
    db,
    sql`SELECT id FROM venta_items WHERE venta_id >= (SELECT MIN(+id) FROM ventas WHERE fecha >= ${desde})
        ORDER BY venta_id, id LIMIT 1`,
  );
  return leerPorTandas(productoIds, (tanda) =>
    columna<number>(
      db,
      sql`SELECT producto.value FROM ${conjunto(tanda)} producto WHERE NOT EXISTS (
            SELECT 1 FROM venta_items i CROSS JOIN ventas v ON v.id = i.venta_id
            WHERE i.producto_id = producto.value AND i.id >= ${primerRenglon ?? null}
              AND v.fecha >= ${desde} AND v.estado = 'cerrada')`,
    ),
  );
}
