import type { Base } from '../../db/conexion.ts';

const restaurando = new WeakSet<Base>();
const terminadas = new WeakMap<Base, number>();

export function estaRestaurando(db: Base): boolean {
  return restaurando.has(db);
}

/** While `f` copies a backup into the database, requests are refused and jobs skip their turn. */
export async function conModoRestaurando<T>(db: Base, f: () => Promise<T>): Promise<T> {
  restaurando.add(db);
  try {
    return await f();
  } finally {
    restaurando.delete(db);
    terminadas.set(db, (terminadas.get(db) ?? 0) + 1);
  }
}

/**
 * Called before a wait. What it gives says afterwards whether these are still the same data: if not, what was read
 * before must not be written.
 */
export function vigilarBase(db: Base): () => boolean {
  const antes = terminadas.get(db);
  return () => db.open && !restaurando.has(db) && terminadas.get(db) === antes;
}
