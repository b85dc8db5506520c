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

/**
 * As `deAUna`, but the run under way may have read too early for whoever forces: one more follows it, which all those
 * share. `pasada` never fails.
 */
export function deAUnaForzable(
  pasada: (db: Base, forzar: boolean) => Promise<void>,
): (db: Base, forzar?: boolean) => Promise<void> {
  const enCurso = new WeakMap<Base, { actual: Promise<void>; siguiente?: Promise<void> }>();
  return function pedir(db, forzar = false): Promise<void> {
    const turno = enCurso.get(db);
    if (turno) return forzar ? (turno.siguiente ??= turno.actual.then(() => pedir(db, true))) : turno.actual;
    const actual = pasada(db, forzar).finally(() => enCurso.delete(db));
    enCurso.set(db, { actual });
    return actual;
  };
}

/** Whoever asks during a run gets one of their own after it. A failure holds nobody else up. */
export function unaTrasOtra<Resto extends unknown[], T>(
  pasada: (db: Base, ...resto: Resto) => Promise<T>,
): (db: Base, ...resto: Resto) => Promise<T> {
  const ultimas = new WeakMap<Base, Promise<unknown>>();
  return (db, ...resto) => {
    const correr = () => pasada(db, ...resto);
    const turno = (ultimas.get(db) ?? Promise.resolve()).then(correr, correr);
    ultimas.set(db, turno);
    return turno;
  };
}
