import { setImmediate } from 'node:timers/promises';

export type Respiro = () => Promise<void> | undefined;

const TURNO_MS = 5;

/**
 * For long work on the service's one thread: awaited between its steps, the result lets whoever
 * is waiting (a sale at the till) be served first.
 */
export function crearRespiro(): Respiro {
  let desde = performance.now();
  return () => {
    if (performance.now() - desde < TURNO_MS) return undefined;
    return setImmediate().then(() => {
      desde = performance.now();
    });
  };
}

const TANDA = 200;

/** All the rows that `leer` gives for many ids, two hundred at a time. */
export async function leerPorTandas<Fila>(
  ids: readonly number[],
  leer: (tanda: readonly number[]) => readonly Fila[],
): Promise<Fila[]> {
  const respirar = crearRespiro();
  const filas: Fila[] = [];
  for (let i = 0; i < ids.length; i += TANDA) {
    filas.push(...leer(ids.slice(i, i + TANDA)));
    await respirar();
  }
  return filas;
}
