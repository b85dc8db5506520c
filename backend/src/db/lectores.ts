/** Second connections, each held at the moment it was opened, whatever the first one writes afterwards. */
import Database from 'better-sqlite3';
import { type Base, registrarFunciones } from './conexion.ts';

const origenes = new WeakMap<Base, Base>();
const abiertos = new Set<Base>();

export function abrirLector(db: Base): Base {
  // Without a write-ahead log, as in memory, a reader would lock the writer out: it gets a copy.
  const conRegistro = db.pragma('journal_mode', { simple: true }) === 'wal';
  const lector = new Database(conRegistro ? db.name : db.serialize(), { readonly: true });
  try {
    lector.pragma('temp_store = MEMORY');
    registrarFunciones(lector);
    // A transaction takes its moment at its first read.
    lector.exec('BEGIN; SELECT 1 FROM sqlite_master LIMIT 1');
  } catch (error) {
    lector.close();
    throw error;
  }
  origenes.set(lector, db);
  abiertos.add(lector);
  return lector;
}

export function cerrarLector(lector: Base): void {
  abiertos.delete(lector);
  lector.close();
}

/** Before the database is closed or replaced, which would wait for them. */
export function cerrarLectoresDe(db: Base): void {
  for (const lector of abiertos) if (baseViva(lector) === db) cerrarLector(lector);
}

/** The database that a reader was opened from; of any other, itself. */
export const baseViva = (db: Base): Base => origenes.get(db) ?? db;
