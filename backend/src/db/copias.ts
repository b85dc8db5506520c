import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { type Base, hacerPropio } from './conexion.ts';
import { ejecutar, sql } from './sql.ts';

/** Writes a whole, compacted copy of the database into `carpeta` and gives its path. */
export function copiarBaseSincronico(db: Base, carpeta: string, motivo: string, conservar = 10): string {
  const copia = join(carpeta, `${motivo}-${sello(new Date())}.db`);
  if (existsSync(copia)) throw new Error(`Ya existe la copia ${copia}`);

  const parcial = rutaParcial(carpeta, motivo);
  borrar(parcial);
  try {
    hacerPropio(parcial);
    ejecutar(db, sql`VACUUM INTO ${parcial}`);
    renameSync(parcial, copia);
  } finally {
    borrar(parcial);
  }

  rotar(carpeta, motivo, conservar, copia);
  return copia;
}

/** Where a copy is written. Under its final name, one that broke off halfway would pass for a backup. */
export const rutaParcial = (carpeta: string, motivo: string) => join(carpeta, `${motivo}.parcial`);

/** Keeps the newest copies of one reason. */
export function rotar(carpeta: string, motivo: string, conservar: number, recien?: string): void {
  sobrantes(copiasDe(carpeta, motivo), conservar, recien).forEach(borrar);
}

export interface Guardada {
  ruta: string;
  modificada: number;
}

/** Those that a rotation deletes. `recien` counts as the newest, even if the clock was set back. */
export function sobrantes(copias: readonly Guardada[], conservar: number, recien?: string): string[] {
  const otras = copias.toSorted(porAntiguedad).flatMap(({ ruta }) => (ruta === recien ? [] : [ruta]));
  return otras.slice(recien ? conservar - 1 : conservar);
}

const porAntiguedad = (a: Guardada, b: Guardada) => b.modificada - a.modificada;

/** A database and the files that SQLite may leave beside it. */
export const conSusLaterales = (archivo: string) =>
  ['', '-wal', '-shm', '-journal'].map((fin) => archivo + fin);

/** Off the thread, since a large file takes its time. It never fails: as with `borrar`, what can't go stays. */
export async function borrarBases(...archivos: readonly string[]): Promise<void> {
  for (const archivo of archivos.flatMap(conSusLaterales)) await rm(archivo, { force: true }).catch(() => {});
}

export function copiaRecienteAntesDeActualizar(carpeta: string, minutos = 30): string | null {
  const desde = Date.now() - minutos * 60_000;
  const ultima = copiasDe(carpeta, 'antes-de-actualizar')[0];
  return ultima && ultima.modificada >= desde ? ultima.ruta : null;
}

/** Newest first; none when the folder can't be read. */
function copiasDe(carpeta: string, motivo: string): Guardada[] {
  try {
    return readdirSync(carpeta)
      .filter((nombre) => nombre.startsWith(`${motivo}-`) && nombre.endsWith('.db'))
      .map((nombre) => join(carpeta, nombre))
      .map((ruta) => ({ ruta, modificada: statSync(ruta).mtimeMs }))
      .sort(porAntiguedad);
  } catch {
    return [];
  }
}

// A file that another program holds open stays: the next rotation tries again.
function borrar(archivo: string): void {
  try {
    rmSync(archivo, { force: true });
  } catch {}
}

/** Local time as YYYYMMDD-HHMMSS. */
function sello(fecha: Date): string {
  const unir = (...partes: number[]) => partes.map((n) => String(n).padStart(2, '0')).join('');
  const dia = unir(fecha.getFullYear(), fecha.getMonth() + 1, fecha.getDate());
  return `${dia}-${unir(fecha.getHours(), fecha.getMinutes(), fecha.getSeconds())}`;
}
