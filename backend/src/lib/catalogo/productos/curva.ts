import { haceDias, redondear } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, sql } from '../../../db/sql.ts';
import { vendidoPorVariante } from '../vendido.ts';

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
export async function curvaTalles(db: Base, categoriaId?: number): Promise<VentaDeTalle[]> {
  const cuales = categoriaId
    ? sql`(SELECT categoria_id FROM productos WHERE id = i.producto_id) = ${categoriaId}`
    : sql`TRUE`;
  const vendido = await vendidoPorVariante(db, haceDias(DIAS), cuales);
  const talles = filas<{ talle: string; vendidas: number }>(
    db,
    sql`SELECT v.talle, MAX(SUM(vendida.value), 0) AS vendidas
        FROM json_each(${JSON.stringify(Object.fromEntries(vendido))}) vendida
        CROSS JOIN variantes v ON v.id = CAST(vendida.key AS INTEGER)
        WHERE v.talle <> ''
        GROUP BY v.talle ORDER BY vendidas DESC, v.talle`,
  );
  const total = talles.reduce((suma, t) => suma + t.vendidas, 0);
  if (total < MINIMO_VENDIDAS) return [];
  return talles.map((t) => ({ ...t, vendidas: redondear(t.vendidas), proporcion: t.vendidas / total }));
}
