import type { Base } from '../../db/conexion.ts';
import { dato, filas, type Sql, sql } from '../../db/sql.ts';
import { type Periodo, tramosDeVentas } from '../nucleo/respiro.ts';

/** What the sales that stand have taken since an instant. They may be very many, so it is read in turns. */

/** The quantities of the lines `i` that meet `cuales`, added up by variant. */
export async function vendidoPorVariante(db: Base, desde: string, cuales: Sql): Promise<Map<number, number>> {
  const vendido = new Map<number, number>();
  for await (const tramo of tramosDeVentas(db, { desde })) {
    for (const { varianteId, cantidad } of filas<{ varianteId: number; cantidad: number }>(
      db,
      sql`SELECT i.variante_id AS varianteId, SUM(i.cantidad) AS cantidad
          FROM ${renglonesDe(tramo)} AND ${cuales} GROUP BY i.variante_id`,
    )) {
      vendido.set(varianteId, (vendido.get(varianteId) ?? 0) + cantidad);
    }
  }
  return vendido;
}

/** Those of the products that are in none of them. */
export async function noVendidos(db: Base, desde: string, productoIds: readonly number[]): Promise<number[]> {
  const quedan = new Set(productoIds);
  for await (const tramo of tramosDeVentas(db, { desde })) {
    // One text for the stretch: a row for each of its lines would cost more than finding them.
    const texto = dato<string>(db, sql`SELECT json_group_array(i.producto_id) FROM ${renglonesDe(tramo)}`);
    const vendidos: number[] = JSON.parse(texto ?? '[]');
    for (const id of vendidos) quedan.delete(id);
  }
  return [...quedan];
}

/** CROSS: from the sales of those days to their lines `i`, not through every line ever sold. */
const renglonesDe = ({ desde, hasta }: Periodo) => sql`
  ventas v CROSS JOIN venta_items i ON i.venta_id = v.id
  WHERE v.fecha >= ${desde} AND v.fecha < ${hasta} AND v.estado = 'cerrada'`;
