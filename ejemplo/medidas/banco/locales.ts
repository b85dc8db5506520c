import { cpSync, mkdirSync, mkdtempSync, renameSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { abrirBase, type Base } from '#servidor/db/conexion.ts';
import { correrMigraciones } from '#servidor/db/migraciones.ts';
import type { Local } from '../ala.ts';
import { envejecer } from './antiguedad.ts';
import { mostrar } from './tabla.ts';

/** In an older shop, "the last 30 days" would be ever less work. */
const VIGENCIA_MS = 7 * 86_400_000;

/** Gives the shop's file, which is kept: it takes minutes to live through. With years, that of the shop that lived them. */
export function llenarUnaVez(local: Local, anos?: number): string {
  const { dias, nombre, descripcion, llenar } = local;
  if (!anos || !dias) return hacerUnaVez(nombre, descripcion, () => undefined, llenar);
  const joven = llenarUnaVez(local);
  return hacerUnaVez(
    `${nombre}-anos-${anos}`,
    `${descripcion}, repetidas hasta tener ${anos} años`,
    (archivo) => cpSync(joven, archivo),
    (db) => envejecer(db, dias, Math.max(1, Math.round((anos * 365) / dias))),
  );
}

function hacerUnaVez(
  nombre: string,
  descripcion: string,
  empezar: (archivo: string) => void,
  llenar: (db: Base) => void,
): string {
  const archivo = resolve(`datos-dev/medir/${nombre}.db`);
  const llenado = statSync(archivo, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  if (Date.now() - llenado < VIGENCIA_MS) return archivo;
  mostrar(`${descripcion}: se llena ahora y sirve por una semana.`);
  mkdirSync(dirname(archivo), { recursive: true });
  const enObra = `${archivo}.llenando`;
  rmSync(enObra, { force: true });
  empezar(enObra);
  const db = abrirBase(enObra);
  correrMigraciones(db);
  llenar(db);
  db.pragma('journal_mode = DELETE');
  db.close();
  renameSync(enObra, archivo);
  return archivo;
}

/** Lends a data folder with a copy of the shop. Its backups stay in it too. */
export async function enUnaCopia(archivo: string, usar: (carpeta: string) => Promise<void>): Promise<void> {
  const carpeta = mkdtempSync(join(tmpdir(), 'medir-'));
  try {
    cpSync(archivo, join(carpeta, 'tvl.db'));
    // The shop may have been filled before the last migration.
    const db = abrirBase(join(carpeta, 'tvl.db'));
    correrMigraciones(db);
    db.close();
    process.env.TVL_DOCUMENTOS = join(carpeta, 'documentos');
    await usar(carpeta);
  } finally {
    rmSync(carpeta, { recursive: true });
  }
}
