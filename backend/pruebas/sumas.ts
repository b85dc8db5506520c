import type { Base } from '#servidor/db/conexion.ts';
import { DERIVADAS } from '#servidor/db/derivadas.ts';

/** What the tables say and those that triggers keep of them don't. */
export function sumasQueNoDan(db: Base): unknown[] {
  return Object.entries(DERIVADAS).flatMap(([tabla, consulta]) =>
    db.prepare(`SELECT '${tabla}', * FROM (${consulta}) EXCEPT SELECT '${tabla}', * FROM ${tabla}`).all(),
  );
}
