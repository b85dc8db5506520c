import { haceDias, redondear } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, sql } from '../../../db/sql.ts';

export interface VentaDeTalle {
  talle: string;
  /** What came back is not sold. */
  vendidas: number;
  /** Of everything sold, from 0 to 1. */
  proporcion: number;
}

const DIAS = 180;
/** With fewer sales the shares would say nothing. */
const MINIMO_VENDIDAS = 5;

/** How the sales of the last months are spread over the sizes, to order by it. */
export function curvaTalles(db: Base, categoriaId?: number): VentaDeTalle[] {
  const desde = haceDias(DIAS);
  const deLaCategoria = categoriaId
    ? sql`AND i.producto_id IN (SELECT id FROM productos WHERE categoria_id = ${categoriaId})`
    : sql``;
  const talles = filas<{ talle: string; vendidas: number }>(
    db,
    // By article first: its size is looked up once, and not for every line.
    sql`SELECT va.talle, MAX(SUM(vendida.cantidad), 0) AS vendidas
        FROM (SELECT i.variante_id, SUM(i.cantidad) AS cantidad
              FROM ventas v CROSS JOIN venta_items i ON i.venta_id = v.id
              WHERE v.fecha >= ${desde} AND v.estado = 'cerrada' ${deLaCategoria}
              GROUP BY i.variante_id) vendida
        JOIN variantes va ON va.id = vendida.variante_id
        WHERE va.talle <> ''
        GROUP BY va.talle ORDER BY vendidas DESC, va.talle`,
  );
  const total = talles.reduce((suma, t) => suma + t.vendidas, 0);
  if (total < MINIMO_VENDIDAS) return [];
  return talles.map((t) => ({ ...t, vendidas: redondear(t.vendidas), proporcion: t.vendidas / total }));
}
