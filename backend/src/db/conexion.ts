import { chmodSync, closeSync, openSync } from 'node:fs';
import Database from 'better-sqlite3';
import { normalizarBusqueda } from '#shared/formato.ts';

export type Base = Database.Database;

export function abrirBase(archivo: string): Base {
  if (archivo !== ':memory:') hacerPropio(archivo);
  const db = new Database(archivo);
  try {
    db.pragma('journal_mode = WAL');
    db.pragma('foreign_keys = ON');
    db.pragma('busy_timeout = 5000');
    // What was answered survives a power cut too: the customer is gone with the ticket.
    db.pragma('synchronous = FULL');
    db.pragma('temp_store = MEMORY');
    // A row that another one replaces counts as deleted for whoever follows the changes.
    db.pragma('recursive_triggers = ON');
    registrarFunciones(db);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Nobody else on this PC may read it. What SQLite puts beside a database takes its permissions from it. */
export function hacerPropio(archivo: string): void {
  closeSync(openSync(archivo, 'a', 0o600));
  try {
    chmodSync(archivo, 0o600);
  } catch {
    // A pendrive knows no owners.
  }
}

/** Lets queries compare and search text exactly as the service does. */
export function registrarFunciones(db: Base): void {
  db.function('normalizar', { deterministic: true }, (valor: unknown) =>
    valor === null ? null : normalizarBusqueda(valor),
  );
}
