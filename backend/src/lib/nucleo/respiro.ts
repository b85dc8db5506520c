import { AsyncLocalStorage } from 'node:async_hooks';
import { setImmediate } from 'node:timers/promises';
import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';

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
      if (esperas.getStore()?.termino) throw new NadieEspera();
      desde = performance.now();
    });
  };
}

/** The end of reading whose answer nobody waits for any more, like that of a search that was typed on. */
export class NadieEspera extends Error {
  override readonly name = 'NadieEspera';
}

const esperas = new AsyncLocalStorage<{ termino: boolean }>();

/** What `f` starts stops at its next turn once `espera` has ended. */
export function mientrasEsperen<T>(espera: { termino: boolean }, f: () => T): T {
  return esperas.run(espera, f);
}

/** For what others share, or what goes on after the answer. */
export function esperenONo<T>(f: () => T): T {
  return esperas.exit(f);
}

/** For one step that is a turn's work by itself: the till may be served before it and after it. */
export async function enSuTurno<T>(paso: () => T): Promise<T> {
  await setImmediate();
  const hecho = paso();
  await setImmediate();
  return hecho;
}

const TANDA = 200;

/** All the rows that `leer` gives for many ids, two hundred at a time unless each is much work. */
export async function leerPorTandas<Fila>(
  ids: readonly number[],
  leer: (tanda: readonly number[]) => readonly Fila[],
  porTanda = TANDA,
): Promise<Fila[]> {
  const filas: Fila[] = [];
  for await (const tanda of enTandas(ids, porTanda)) filas.push(...leer(tanda));
  return filas;
}

/** The same for whoever adds up and keeps no rows. Before each batch, the till may have had its turn. */
export async function* enTandas(ids: readonly number[], porTanda = TANDA): AsyncGenerator<readonly number[]> {
  const respirar = crearRespiro();
  // Finding so many ids was a turn's work already.
  if (ids.length > porTanda) await setImmediate();
  for (let i = 0; i < ids.length; i += porTanda) {
    yield ids.slice(i, i + porTanda);
    await respirar();
  }
}

/** Instants: the first counts, the last doesn't. */
export interface Periodo {
  desde: string;
  hasta: string;
}

/** As texts, every instant lies between these two. */
export const SIEMPRE: Periodo = { desde: '', hasta: '~' };

const VENTAS_POR_TRAMO = 1000;

/**
 * Cuts a period into stretches of about a thousand sales, the oldest first, with turns between them: however long
 * the history, a step takes the same. Each sale lies in one stretch alone, and those made meanwhile in the last.
 */
export async function* tramosDeVentas(db: Base, periodo: Partial<Periodo>): AsyncGenerator<Periodo> {
  const respirar = crearRespiro();
  const fin = periodo.hasta ?? SIEMPRE.hasta;
  for (let desde = periodo.desde ?? SIEMPRE.desde; desde < fin; ) {
    const corte = dato<string>(
      db,
      sql`SELECT fecha FROM ventas WHERE fecha > ${desde} AND fecha < ${fin}
          ORDER BY fecha LIMIT 1 OFFSET ${VENTAS_POR_TRAMO}`,
    );
    const hasta = corte ?? fin;
    yield { desde, hasta };
    desde = hasta;
    await respirar();
  }
}
