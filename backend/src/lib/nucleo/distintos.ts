import type { Base } from '../../db/conexion.ts';
import { columna, type Sql, sql } from '../../db/sql.ts';
import { crearRespiro } from './respiro.ts';

const TANDA = 1000;

/**
 * The different texts that an index holds, in turns. Each is found from the one before, without going through all the
 * rows that are alike: a shop of many years has as many names as a young one.
 */
export async function distintos(db: Base, tabla: Sql, texto: Sql): Promise<string[]> {
  const respirar = crearRespiro();
  const siguiente = (anterior: Sql) =>
    sql`(SELECT ${texto} FROM ${tabla} WHERE ${texto} > ${anterior} ORDER BY ${texto} LIMIT 1)`;
  const todos: string[] = [];
  for (;;) {
    const tanda = columna<string>(
      db,
      sql`WITH RECURSIVE uno (valor) AS (
            SELECT ${siguiente(sql`${todos.at(-1) ?? ''}`)}
            UNION ALL SELECT ${siguiente(sql`uno.valor`)} FROM uno WHERE uno.valor IS NOT NULL LIMIT ${TANDA})
          SELECT valor FROM uno WHERE valor IS NOT NULL`,
    );
    for (const valor of tanda) todos.push(valor);
    if (tanda.length < TANDA) return todos;
    await respirar();
  }
}
