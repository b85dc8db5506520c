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

/** The same for each thing that the second argument names: a store, a product. */
export function deAUnaPor<Cual, Resto extends unknown[], T>(
  pasada: (db: Base, cual: Cual, ...resto: Resto) => Promise<T>,
): (db: Base, cual: Cual, ...resto: Resto) => Promise<T> {
  const porBase = new WeakMap<Base, Map<Cual, Promise<T>>>();
  return (db, cual, ...resto) => {
    const enCurso = porBase.get(db) ?? new Map<Cual, Promise<T>>();
    const corriendo = enCurso.get(cual) ?? pasada(db, cual, ...resto).finally(() => enCurso.delete(cual));
    porBase.set(db, enCurso.set(cual, corriendo));
    return corriendo;
  };
}
