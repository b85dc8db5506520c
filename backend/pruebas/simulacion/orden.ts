import type { Base } from '#servidor/db/conexion.ts';
import { filas, Sql, sql } from '#servidor/db/sql.ts';
import { ALAS } from './alas/index.ts';

/** The books of all wings together. */

export interface Desorden {
  invariante: string;
  contradicen: unknown[];
}

/** Whatever should hold and doesn't. */
export function desordenes(db: Base): Desorden[] {
  return ALAS.flatMap(({ invariantes = {} }) => Object.entries(invariantes))
    .map(([invariante, buscar]) => ({
      invariante,
      contradicen: buscar instanceof Sql ? filas(db, buscar) : buscar(db),
    }))
    .filter(({ contradicen }) => contradicen.length > 0);
}

/** The same after the last step, when each wing has finished what it had left for later. */
export async function desordenesAlFinal(db: Base): Promise<Desorden[]> {
  const hallados: Desorden[] = [];
  for (const [invariante, buscar] of ALAS.flatMap(({ alFinal = {} }) => Object.entries(alFinal))) {
    const contradicen = await buscar(db);
    if (contradicen.length > 0) hallados.push({ invariante, contradicen });
  }
  return [...hallados, ...desordenes(db)];
}

/** What shelves, drawers and customers have, without the history of how it came to be. */
export function loQueHay(db: Base): unknown[] {
  return ALAS.flatMap(({ hay = {} }) => Object.entries(hay)).flatMap(([que, consulta]) =>
    filas(db, sql`SELECT ${que} AS que, * FROM (${consulta}) WHERE cuanto <> 0 ORDER BY id`),
  );
}
