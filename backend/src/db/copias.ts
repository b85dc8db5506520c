import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Base } from './conexion.ts';
import { ejecutar, sql } from './sql.ts';

/** Writes a whole, compacted copy of the database into `carpeta` and gives its path. */
export function copiarBaseSincronico(db: Base, carpeta: string, motivo: string, conservar = 10): string {
  const copia = join(carpeta, `${motivo}-${sello(new Date())}.db`);
  if (existsSync(copia)) throw new Error(`Ya existe la copia ${copia}`);

  // Under its final name, a copy that broke off halfway would pass for a backup.
  const parcial = join(carpeta, `${motivo}.parcial`);
  borrar(parcial);
  try {
    ejecutar(db, sql`VACUUM INTO ${parcial}`);
    renameSync(parcial, copia);
  } finally {
    borrar(parcial);
  }

  rotar(carpeta, motivo, conservar, copia);
  return copia;
}

/** Keeps the newest copies of one reason. `recien` counts as the newest, even if the clock was set back. */
export function rotar(carpeta: string, motivo: string, conservar: number, recien?: string): void {
  const copias = copiasDe(carpeta, motivo).map((c) => c.ruta);
  const porAntiguedad = recien ? [recien, ...copias.filter((ruta) => ruta !== recien)] : copias;
  porAntiguedad.slice(conservar).forEach(borrar);
}

export function copiaRecienteAntesDeActualizar(carpeta: string, minutos = 30): string | null {
  const desde = Date.now() - minutos * 60_000;
  const ultima = copiasDe(carpeta, 'antes-de-actualizar')[0];
  return ultima && ultima.modificada >= desde ? ultima.ruta : null;
}

/** Newest first; none when the folder can't be read. */
function copiasDe(carpeta: string, motivo: string): { ruta: string; modificada: number }[] {
  try {
    return readdirSync(carpeta)
      .filter((nombre) => nombre.startsWith(`${motivo}-`) && nombre.endsWith('.db'))
      .map((nombre) => join(carpeta, nombre))
      .map((ruta) => ({ ruta, modificada: statSync(ruta).mtimeMs }))
      .sort((a, b) => b.modificada - a.modificada);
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
