import Database from 'better-sqlite3';
import { normalizarBusqueda } from '../../../shared/src/formato.ts';

export type Base = Database.Database;

export function abrirBase(archivo: string): Base {
  const db = new Database(archivo);
  db.pragma('journal_mode = WAL');
  db.pragma('foreign_keys = ON');
  db.pragma('busy_timeout = 5000');
  db.pragma('synchronous = NORMAL');
  db.pragma('temp_store = MEMORY');
  registrarFunciones(db);
  return db;
}

/** Lets queries compare and search text exactly as the service does. */
export function registrarFunciones(db: Base): void {
  db.function('normalizar', { deterministic: true }, (valor: unknown) =>
    valor === null ? null : normalizarBusqueda(valor),
  );
}
