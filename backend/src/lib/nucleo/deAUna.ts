/**
 * Jobs of which one runs at a time. Whoever needs something done shares a run with all who need the same (`deAUna`), or
 * waits in a line for one of their own (`Fila`).
 */
import { setImmediate } from 'node:timers/promises';
import type { Base } from '../../db/conexion.ts';
import { esperenONo } from './respiro.ts';

/**
 * Whoever asks shares the run under way, whose outcome is as good as their own. It may have looked too early for
 * whoever forces: they share the next one. A run begins once those who asked have answered, or committed what they were
 * writing.
 */
export function deAUna<T>(
  pasada: (db: Base, forzar: boolean) => Promise<T>,
): (db: Base, forzar?: boolean) => Promise<T> {
  const enCurso = new WeakMap<Base, Promise<T>>();
  const siguientes = new WeakMap<Base, Promise<T>>();
  const forzadas = new WeakSet<Base>();

  async function correr(db: Base): Promise<T> {
    await enCurso.get(db)?.catch(() => {});
    await setImmediate();
    siguientes.delete(db);
    const actual = esperenONo(() => pasada(db, forzadas.delete(db))).finally(() => enCurso.delete(db));
    enCurso.set(db, actual);
    return actual;
  }

  return (db, forzar = false) => {
    const actual = enCurso.get(db);
    if (actual && !forzar) return actual;
    if (forzar) forzadas.add(db);
    const siguiente = siguientes.get(db) ?? correr(db);
    siguientes.set(db, siguiente);
    return siguiente;
  };
}

/** Shares the run of what the second argument names: a store, a product. Those of others go on beside it. */
export function deAUnaPor<Cual, Resto extends unknown[], T>(
  pasada: (db: Base, cual: Cual, ...resto: Resto) => Promise<T>,
): (db: Base, cual: Cual, ...resto: Resto) => Promise<T> {
  const porBase = new WeakMap<Base, Map<Cual, Promise<T>>>();
  return (db, cual, ...resto) => {
    const enCurso = porBase.get(db) ?? new Map<Cual, Promise<T>>();
    const corriendo =
      enCurso.get(cual) ?? esperenONo(() => pasada(db, cual, ...resto)).finally(() => enCurso.delete(cual));
    porBase.set(db, enCurso.set(cual, corriendo));
    return corriendo;
  };
}

/** One line for each `de`: a database, or whatever else has things done to it in order. */
export class Fila {
  readonly #ultimas = new WeakMap<object, Promise<unknown>>();

  /** Its failure is for whoever asked, and holds nobody else up. */
  pedir<T>(de: object, tarea: () => Promise<T>): Promise<T> {
    const turno = (this.#ultimas.get(de) ?? Promise.resolve()).then(tarea);
    this.#ultimas.set(
      de,
      turno.catch(() => {}),
    );
    return turno;
  }

  /** Waits for what is running or waiting, and for what joins it meanwhile. */
  async vaciar(de: object): Promise<void> {
    for (let esperada: Promise<unknown> | undefined; esperada !== this.#ultimas.get(de); ) {
      esperada = this.#ultimas.get(de);
      await esperada;
    }
  }
}
