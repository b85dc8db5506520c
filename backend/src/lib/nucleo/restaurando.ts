import type { Base } from '../../db/conexion.ts';

const restaurando = new WeakSet<Base>();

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
  }
}
