/** Opening the shop's data, also when nothing can be made of them: the program opens and leads to the backups. */
import { existsSync, renameSync, rmSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { abrirBase, type Base } from '../../db/conexion.ts';
import { filas, sql } from '../../db/sql.ts';
import { datosApartados, notarDano, reemplazaA } from '../nucleo/danos.ts';
import { esDano } from '../nucleo/errores.ts';
import { registro } from '../nucleo/registro.ts';
import { carpetaRecordada } from './enEstaPc.ts';

/**
 * `preparar` brings the database up to date. What is too damaged for that goes aside, whole, and an empty database
 * stands in for it. On a register (`sinDatos`) there was nothing in it.
 */
export function abrirDatos(archivo: string, sinDatos: boolean, preparar: (db: Base) => void): Base {
  try {
    if (estaVacia(archivo) && carpetaRecordada(archivo) !== undefined) {
      throw Object.assign(new Error('Hubo datos, y el archivo está vacío'), { code: 'SQLITE_CORRUPT' });
    }
    const db = abrir(archivo, preparar);
    if (datosApartados(db)) notarDano(db);
    return db;
  } catch (error) {
    if (!esDano(error)) throw error;
    const apartada = apartar(archivo);
    registro.error(`Los datos están dañados y no se pueden abrir: quedaron en ${apartada}`, error);
    const db = abrir(archivo, preparar);
    if (!sinDatos) {
      reemplazaA(db, apartada);
      notarDano(db);
    }
    return db;
  }
}

function abrir(archivo: string, preparar: (db: Base) => void): Base {
  const db = abrirBase(archivo);
  try {
    preparar(db);
    // Every request and every job starts with them.
    filas(db, sql`SELECT * FROM ajustes`);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Or missing. */
export const estaVacia = (archivo: string) => !statSync(archivo, { throwIfNoEntry: false })?.size;

export function apartar(archivo: string, apartada = rutaApartada(archivo)): string {
  for (const lateral of ['', '-wal']) {
    if (existsSync(archivo + lateral)) renameSync(archivo + lateral, apartada + lateral);
  }
  rmSync(`${archivo}-shm`, { force: true });
  return apartada;
}

/** Another one each time. */
export function rutaApartada(archivo: string): string {
  return join(dirname(archivo), `datos-danados-${new Date().toISOString().replace(/[:.]/g, '-')}.db`);
}
