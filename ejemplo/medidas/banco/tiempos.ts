/*
 * Times each measure of a wing beside its floor, over one open database, and hands out a row as
 * soon as it is ready. `medirTiempos` walks the wing's list, `medir` turns one measure into a row,
 * and `cronometrar` runs first the job and then its floor, the same number of times. All of it
 * goes one after the other, so no measure competes with another for the thread.
 */
import { join } from 'node:path';
import { unirAlas } from '#servidor/alas.ts';
import { abrirBase } from '#servidor/db/conexion.ts';
import type { Ala, Medida } from '../ala.ts';
import { type Medicion, mediana, ms } from './tabla.ts';

/**
 * The blank title stands over the names; the other four follow the order of `cifras` in `medir`,
 * so a figure added there needs its title here.
 */
export const TITULOS_TIEMPOS = ['', 'mediana', 'peor', 'piso', 'pisos'] as const;

/**
 * Being a generator, it starts the next measure only when the caller asks for it, and the
 * `finally` also runs if the caller leaves its loop early.
 */
export async function* medirTiempos(ala: Ala, carpeta: string): AsyncGenerator<Medicion> {
  const db = abrirBase(join(carpeta, 'tvl.db'));
  try {
    unirAlas(db);
    for (const medida of await ala.tiempos(db)) yield await medir(medida);
  } finally {
    // Before the close, so that the wing ends its work while the database is still open.
    await ala.alTerminar?.();
    db.close();
  }
}

/**
 * With times of 12, 10 and 30 ms and a floor of 4 ms, the row says 12 ms, 30 ms, 4.00 ms and 3.0
 * floors, and `tardo` is 10.
 */
async function medir({ que, veces, conMemoria, preparar, hacer, piso }: Medida): Promise<Medicion> {
  const memoria = conMemoria && vigilarMemoria();
  const tiempos = await cronometrar(veces, hacer, preparar);
  // Calling `memoria` also stops its timer, so it comes before the floor is run: the floor's
  // memory stays out of the note.
  const nota = memoria && `${memoria()} MB más de memoria`;
  const elPiso = mediana(await cronometrar(veces, piso));
  const habitual = mediana(tiempos);
  return {
    que,
    cifras: [ms(habitual), ms(Math.max(...tiempos)), ms(elPiso), (habitual / elPiso).toFixed(1)],
    tardo: Math.min(...tiempos),
    nota,
  };
}

/**
 * Starts sampling at once and returns the function that ends it. The peak begins at the first
 * reading, so the rise can't be negative: from 200 MB to a peak of 350 MB it gives 150.
 */
function vigilarMemoria(): () => number {
  const antes = process.memoryUsage.rss();
  let maxima = antes;
  const reloj = setInterval(() => {
    maxima = Math.max(maxima, process.memoryUsage.rss());
  }, 20);
  return () => {
    clearInterval(reloj);
    return Math.round((maxima - antes) / 2 ** 20);
  };
}

async function cronometrar(
  veces: number,
  hacer: (vez: number) => unknown,
  preparar?: () => unknown,
): Promise<number[]> {
  const tiempos: number[] = [];
  // Turns count from 1, and `hacer` gets the number so that it can pick other data each time.
  for (let vez = 1; vez <= veces; vez++) {
    // Outside the clock: what a turn needs beforehand doesn't count as its time.
    await preparar?.();
    const antes = performance.now();
    // The await lets jobs that return a promise be timed to their end, and plain ones pass through
    // it too.
    await hacer(vez);
    tiempos.push(performance.now() - antes);
  }
  return tiempos;
}
