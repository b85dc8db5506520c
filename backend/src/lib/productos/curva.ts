import { redondear } from '../../../../shared/src/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { filas, sql } from '../../db/sql.ts';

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
  const desde = new Date(Date.now() - DIAS * 86_400_000).toISOString();
  const deLaCategoria = categoriaId ? sql`AND p.categoria_id = ${categoriaId}` : sql``;
  const talles = filas<{ talle: string; vendidas: number }>(
    db,
    sql`SELECT va.talle, MAX(SUM(i.cantidad), 0) AS vendidas
        FROM ventas v
        CROSS JOIN venta_items i ON i.venta_id = v.id
        JOIN variantes va ON va.id = i.variante_id
        JOIN productos p ON p.id = va.producto_id
        WHERE v.fecha >= ${desde} AND v.estado = 'cerrada' AND va.talle <> '' ${deLaCategoria}
        GROUP BY va.talle ORDER BY vendidas DESC, va.talle`,
  );
  const total = talles.reduce((suma, t) => suma + t.vendidas, 0);
  if (total < MINIMO_VENDIDAS) return [];
  return talles.map((t) => ({ ...t, vendidas: redondear(t.vendidas), proporcion: t.vendidas / total }));
}
