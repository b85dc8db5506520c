import type { Base } from '../../db/conexion.ts';

/** Makes `pasada` run once at a time for each database: whoever asks meanwhile shares the one that runs. */
export function deAUna<Resto extends unknown[], T>(
  pasada: (db: Base, ...resto: Resto) => Promise<T>,
): (db: Base, ...resto: Resto) => Promise<T> {
  const enCurso = new WeakMap<Base, Promise<T>>();
  return (db, ...resto) => {
    const corriendo = enCurso.get(db) ?? pasada(db, ...resto).finally(() => enCurso.delete(db));
    enCurso.set(db, corriendo);
    return corriendo;
  };
}
