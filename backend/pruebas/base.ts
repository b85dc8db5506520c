import Database from 'better-sqlite3';
import { unirAlas } from '#servidor/alas.ts';
import { type Base, registrarFunciones } from '#servidor/db/conexion.ts';
import { correrMigraciones } from '#servidor/db/migraciones.ts';

let migrada: Buffer | undefined;

/** The bytes of a new database with the whole schema, made once per test file. */
export function baseMigrada(): Buffer {
  if (!migrada) {
    const db = new Database(':memory:');
    registrarFunciones(db);
    correrMigraciones(db);
    migrada = db.serialize();
    db.close();
  }
  return migrada;
}

/** A database in memory, ready in a millisecond. */
export function baseDePrueba(): Base {
  const db = new Database(baseMigrada());
  db.pragma('foreign_keys = ON');
  registrarFunciones(db);
  unirAlas(db);
  return db;
}
