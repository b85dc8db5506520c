import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import { texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { cerrarLectoresDe } from '../../db/lectores.ts';
import { antesDeEscribir } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from './ajustes.ts';
import { campos, textoONulo } from './entrada.ts';
import { ErrorUsuario } from './errores.ts';

export class ErrorRestaurando extends ErrorUsuario {
  constructor() {
    super('Torvelo está restaurando una copia de seguridad.', 'Esperá unos segundos y probá de nuevo.', 503);
  }
}

const restaurando = new WeakSet<Base>();

/** Restores are numbered as they succeed: one that fails changes nothing. Each database has the number of its last. */
let ultimaTerminada = 0;
const terminadas = new WeakMap<Base, number>();

export function estaRestaurando(db: Base): boolean {
  return restaurando.has(db);
}

/**
 * While `f` copies a backup into the database, requests are refused, jobs skip their turn and whoever was waiting
 * can't write. One at a time.
 */
export async function conModoRestaurando<T>(db: Base, f: () => Promise<T>): Promise<T> {
  if (restaurando.has(db)) throw new ErrorRestaurando();
  restaurando.add(db);
  cerrarLectoresDe(db);
  antesDeEscribir(db, () => exigirLosMismosDatos(db));
  let resultado: T;
  try {
    resultado = await f();
    terminadas.set(db, ++ultimaTerminada);
    const quienRestaura = trabajos.getStore();
    if (quienRestaura) quienRestaura.conoceHasta = ultimaTerminada;
  } finally {
    restaurando.delete(db);
  }
  alRestaurar.get(db)?.();
  return resultado;
}

const alRestaurar = new WeakMap<Base, () => void>();

/** For what the service decided at its start by what the data said: `f` looks again after each restore. */
export function trasRestaurar(db: Base, f: () => void): void {
  alRestaurar.set(db, f);
}

/**
 * Called before a wait. What it gives says afterwards whether these are still the same data: if not, what was read
 * before must not be written.
 */
export function vigilarBase(db: Base): () => boolean {
  const antes = terminadas.get(db);
  return () => db.open && !restaurando.has(db) && terminadas.get(db) === antes;
}

// --- For whoever doesn't look --------------------------------------------------------------------

const trabajos = new AsyncLocalStorage<{ conoceHasta: number }>();

/** Runs a request or a job's turn. Should a restore come in between, whatever it writes afterwards is refused. */
export async function sobreLosMismosDatos<T>(f: () => T): Promise<T> {
  const trabajo = { conoceHasta: ultimaTerminada };
  try {
    return await trabajos.run(trabajo, f);
  } finally {
    // What it leaves running, a timer or a listener, may live for days: that has `vigilarBase`.
    trabajo.conoceHasta = Number.POSITIVE_INFINITY;
  }
}

let conPermiso = false;

/** For the notes of the copies themselves, which a restore waits for and carries over. */
export function aunRestaurando(escribir: () => void): void {
  conPermiso = true;
  try {
    escribir();
  } finally {
    conPermiso = false;
  }
}

function exigirLosMismosDatos(db: Base): void {
  const conoceHasta = trabajos.getStore()?.conoceHasta ?? Number.POSITIVE_INFINITY;
  const cambiaron = restaurando.has(db) || conoceHasta < (terminadas.get(db) ?? 0);
  if (cambiaron && !conPermiso) throw new ErrorRestaurando();
}

// --- For the screens -----------------------------------------------------------------------------

const AJUSTE = 'restaurada';

interface Restauracion {
  marca: string | undefined;
  fecha: string;
}

const ultimas = new WeakMap<Base, Restauracion>();

/** `copia` is about to become the shop's data, and tells whoever asks from then on. */
export function marcarRestaurada(copia: Base): void {
  guardarAjuste(copia, AJUSTE, { marca: randomUUID(), fecha: new Date().toISOString() });
}

/** The database now holds other data. A restore that failed never gets here. */
export function releerMarca(db: Base): void {
  ultimas.delete(db);
}

/**
 * Another one after each restore; none before the first. It outlives the process, since a register may have been away
 * until after the next start.
 */
export function marcaDeRestauracion(db: Base): string | undefined {
  return ultimaRestauracion(db).marca;
}

/** What the shop had at that instant may be gone. */
export function seRestauroDesde(db: Base, instante: string): boolean {
  return instante <= fechaDeRestauracion(db);
}

/** Empty if there was none. */
export const fechaDeRestauracion = (db: Base): string => ultimaRestauracion(db).fecha;

function ultimaRestauracion(db: Base): Restauracion {
  let ultima = ultimas.get(db);
  if (!ultima) {
    const { marca, fecha } = campos(leerAjuste(db, AJUSTE));
    ultimas.set(db, (ultima = { marca: textoONulo(marca) ?? undefined, fecha: texto(fecha) }));
  }
  return ultima;
}
