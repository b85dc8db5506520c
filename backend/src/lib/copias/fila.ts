import type { Base } from '../../db/conexion.ts';

/** Copies and restores of a database go one at a time, in the order in which they were asked for. */

const ultimas = new WeakMap<Base, Promise<unknown>>();

export function enFila<T>(db: Base, tarea: () => Promise<T>): Promise<T> {
  const turno = (ultimas.get(db) ?? Promise.resolve()).then(tarea);
  // Its failure is for whoever asked, and holds nobody else up.
  ultimas.set(
    db,
    turno.catch(() => {}),
  );
  return turno;
}

/** What a stuck disk is given. */
const PACIENCIA_MS = 30_000;

/** For an orderly stop: waits for what is running or waiting, and for what joins it meanwhile. */
export async function terminarCopias(db: Base): Promise<void> {
  let reloj: NodeJS.Timeout | undefined;
  const limite = new Promise((listo) => {
    reloj = setTimeout(listo, PACIENCIA_MS);
  });
  await Promise.race([vaciar(db), limite]);
  clearTimeout(reloj);
}

async function vaciar(db: Base): Promise<void> {
  for (let esperada: Promise<unknown> | undefined; esperada !== ultimas.get(db); ) {
    esperada = ultimas.get(db);
    await esperada;
  }
}
