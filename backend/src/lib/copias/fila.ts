import type { Base } from '../../db/conexion.ts';
import { Fila } from '../nucleo/deAUna.ts';

/** Copies and restores of a database go one at a time, in the order in which they were asked for. */
export const filaDeCopias = new Fila();

/** What a stuck disk is given. */
const PACIENCIA_MS = 30_000;

/** For an orderly stop. */
export async function terminarCopias(db: Base): Promise<void> {
  let reloj: NodeJS.Timeout | undefined;
  const limite = new Promise((listo) => {
    reloj = setTimeout(listo, PACIENCIA_MS);
  });
  await Promise.race([filaDeCopias.vaciar(db), limite]);
  clearTimeout(reloj);
}
