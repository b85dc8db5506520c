/**
 * Writing a copy of the main PC's database, on a connection of its own: meanwhile the register reads from it as it was.
 * `copia_de`, with one row, is the only table that the main PC doesn't have.
 */
import { writeFileSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import Database from 'better-sqlite3';
import { ejecutarAparte } from '../../db/aparte.ts';
import type { Cambio } from '../../db/cambios.ts';
import { abrirBase, type Base } from '../../db/conexion.ts';
import { borrarBases } from '../../db/copias.ts';
import { rehacerDerivadas } from '../../db/derivadas.ts';
import {
  columna,
  dato,
  ejecutar,
  filas,
  insertar,
  lista,
  nombre,
  sql,
  transaccion,
  unir,
} from '../../db/sql.ts';
import { leerJson } from '../../lib/nucleo/ajustes.ts';
import { type Campos, campos, textoONulo } from '../../lib/nucleo/entrada.ts';
import { esDiscoLleno } from '../../lib/nucleo/errores.ts';
import { leerPosicion, versionBase } from '../posicion.ts';
import type { PedidoDeCopia, TramoDeCopia } from '../protocolo.ts';

/** Asks the main PC for the next rows. */
export type Pedir = (pedido: PedidoDeCopia) => Promise<TramoDeCopia>;

export function leerTramo({ esquema, tablas, posicion, version }: Campos): TramoDeCopia {
  const hasta = leerPosicion(posicion);
  if (!hasta || !Array.isArray(tablas)) throw new Error('La principal no mandó la copia');
  return {
    ...(Array.isArray(esquema) && { esquema }),
    tablas,
    posicion: hasta,
    version: textoONulo(version),
  };
}

/** A copy that lacks nothing. */
export interface AlDia {
  /** The main PC's. */
  version: string;
  /** When it was asked for, by `performance.now()`. It knows whatever the main PC did before. */
  pedida: number;
}

const PROPIAS_POR_PEDIDO = 1000;

/** Closing it undoes what wasn't committed. */
export function abrirObra(archivo: string): Base {
  const db = abrirBase(archivo);
  // Rows may come before those that they name. And a copy that loses its last seconds only gets them again.
  db.pragma('foreign_keys = OFF');
  db.pragma('synchronous = NORMAL');
  dejarElDiario(db);
  return db;
}

/** From now on its log goes into the file only in `vaciarElDiario`: no sale and no scan waits for that. */
export function dejarElDiario(db: Base): void {
  db.pragma('wal_autocheckpoint = 0');
  db.pragma('journal_size_limit = 0');
}

const LARGO_DEL_DIARIO = 16 * 2 ** 20;

export async function vaciarElDiario(db: Base, senal: AbortSignal): Promise<void> {
  const { size } = await stat(`${db.name}-wal`);
  if (size > LARGO_DEL_DIARIO) await ejecutarAparte(db.name, [VACIAR], senal);
}

const VACIAR = 'PRAGMA wal_checkpoint';

/**
 * Takes all that the main PC changed since the last time, and takes back what the register changed by itself: `enPartes`
 * if nobody reads the copy yet, or else as one change. Gives the beginning of another copy if this one can't go on, and
 * nothing if `db` was closed meanwhile.
 */
export async function ponerAlDia(
  db: Base,
  pedir: Pedir,
  senal: AbortSignal,
  enPartes = false,
): Promise<AlDia | TramoDeCopia | undefined> {
  const propias = filas<Cambio>(db, sql`SELECT DISTINCT tabla, fila FROM cambios`);
  let posicion = leerPosicion(leerJson(dato<string>(db, sql`SELECT posicion FROM copia_de`)));
  for (;;) {
    const estas = propias.splice(0, PROPIAS_POR_PEDIDO);
    const pedida = performance.now();
    const tramo = await pedir({ posicion, propias: estas.map(({ tabla, fila }) => [tabla, fila]) });
    if (!db.open) return undefined;
    if (tramo.esquema) return tramo;
    if (!db.inTransaction) db.exec('BEGIN IMMEDIATE');
    escribir(db, tramo);
    posicion = tramo.posicion;
    const version = propias.length === 0 ? tramo.version : null;
    if (version !== null) terminar(db, version);
    if (version !== null || enPartes) db.exec('COMMIT');
    if (version !== null) return { version, pedida };
    if (enPartes) await vaciarElDiario(db, senal);
  }
}

/**
 * Makes a new copy in `archivo`, or goes on with the one that a cut left there. Its indexes come last, each in one go:
 * kept up row by row, they would be written many times over.
 */
export async function hacerCopia(
  archivo: string,
  comienzo: TramoDeCopia | undefined,
  pedir: Pedir,
  senal: AbortSignal,
): Promise<AlDia | undefined> {
  try {
    if (comienzo) await empezar(archivo, comienzo);
    const db = abrirObra(archivo);
    let hecha: AlDia | TramoDeCopia | undefined;
    try {
      hecha = await ponerAlDia(db, pedir, senal, true);
      if (hecha && 'pedida' in hecha)
        await ejecutarAparte(archivo, [...loQueFalta(db), ...rehacerDerivadas(db), VACIAR], senal);
    } finally {
      db.close();
    }
    return hecha && !('pedida' in hecha) ? await hacerCopia(archivo, hecha, pedir, senal) : hecha;
  } catch (error) {
    // Whatever else went wrong, the next time it goes on.
    if (estaRota(error) || esDiscoLleno(error)) await borrarBases(archivo);
    throw error;
  }
}

/** The copy itself is at fault: it can't take what the main PC sends. */
export const estaRota = (error: unknown) => /^SQLITE_(?!BUSY|FULL)/.test(String(campos(error).code));

async function empezar(archivo: string, tramo: TramoDeCopia): Promise<void> {
  await borrarBases(archivo);
  writeFileSync(archivo, '', { mode: 0o600 });
  const db = abrirObra(archivo);
  try {
    transaccion(db, () => {
      const esquema = tramo.esquema ?? [];
      for (const { tipo, sql: hacer } of esquema) if (tipo === 'table') db.exec(hacer);
      db.exec(COPIA_DE);
      insertar(db, 'copia_de', { esquema: JSON.stringify(esquema) });
      escribir(db, tramo);
    });
  } finally {
    db.close();
  }
}

const COPIA_DE =
  'CREATE TABLE IF NOT EXISTS copia_de (posicion TEXT, esquema TEXT NOT NULL, ultima_variante INTEGER)';

/** One of an earlier version came whole, and says nothing of itself: it serves until the main PC sends another. */
export function completarCopia(db: Base): void {
  db.exec(COPIA_DE);
  ejecutar(
    db,
    sql`INSERT INTO copia_de (esquema, ultima_variante)
        SELECT '[]', MAX(id) FROM variantes HAVING NOT EXISTS (SELECT 1 FROM copia_de)`,
  );
}

function escribir(db: Base, { tablas, posicion }: TramoDeCopia): void {
  for (const { tabla, columnas, filas: llegadas, borradas } of tablas) {
    const cual = nombre(tabla).texto;
    const borrar = db.prepare(`DELETE FROM ${cual} WHERE rowid = ?`);
    for (const fila of borradas) borrar.run(fila);
    const poner = db.prepare(
      `INSERT OR REPLACE INTO ${cual} (${unir(columnas.map(nombre), ', ').texto}) VALUES (${lista(columnas).texto})`,
    );
    for (const fila of llegadas) poner.run(fila);
  }
  ejecutar(db, sql`UPDATE copia_de SET posicion = ${JSON.stringify(posicion)}`);
}

function terminar(db: Base, version: string): void {
  const quedo = versionBase(db);
  if (quedo !== version) {
    throw new Database.SqliteError(
      `La copia quedó en ${quedo} y la principal en ${version}`,
      'SQLITE_CORRUPT',
    );
  }
  ejecutar(db, sql`DELETE FROM cambios`);
  ejecutar(db, sql`UPDATE copia_de SET ultima_variante = (SELECT MAX(id) FROM variantes)`);
}

function loQueFalta(db: Base): string[] {
  return columna<string>(
    db,
    sql`SELECT value ->> 'sql' FROM copia_de, json_each(esquema)
        WHERE value ->> 'nombre' NOT IN (SELECT name FROM sqlite_master)`,
  );
}

/** As it was when the copy was last the main PC's. */
export const ultimaVarianteDe = (db: Base) =>
  dato<number>(db, sql`SELECT ultima_variante FROM copia_de`) ?? 0;
