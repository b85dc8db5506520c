/*
 * Checks the backups of the database on real files in a temporary folder: what a copy holds and is
 * called, which old ones a rotation deletes, what a failed copy leaves behind, and which copy
 * counts as recent. Age comes from the files' modification times, which the tests set themselves.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { abrirBase, type Base } from './conexion.ts';
import { copiaRecienteAntesDeActualizar, copiarBaseSincronico } from './copias.ts';
import { dato, sql } from './sql.ts';

/**
 * Has to be the very reason that `copiaRecienteAntesDeActualizar` looks for.
 */
const MOTIVO = 'antes-de-actualizar';
let carpeta: string;
let db: Base;

beforeEach(() => {
  carpeta = mkdtempSync(join(tmpdir(), 'copias-'));
  db = abrirBase(':memory:');
  db.exec(`CREATE TABLE ventas (total INTEGER); INSERT INTO ventas VALUES (1500)`);
});

afterEach(() => {
  vi.useRealTimers();
  db.close();
  rmSync(carpeta, { recursive: true });
});

/**
 * The content is no database, which is enough because rotation goes by name and modification time.
 * Negative minutes give a date in the future.
 */
function archivoDeHace(nombre: string, minutos: number): void {
  const ruta = join(carpeta, nombre);
  writeFileSync(ruta, 'otra copia');
  const fecha = new Date(Date.now() - minutos * 60_000);
  utimesSync(ruta, fecha, fecha);
}

test('keeps the ten newest copies of the reason, the new one always among them', () => {
  // Only the date is faked. Months count from 0, so this is 5 March at 09:07:03, local time, as in
  // the name expected below.
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 9, 7, 3), toFake: ['Date'] });
  archivoDeHace('otro-motivo-1.db', 9999);
  // The one that has to go: with nine later ones and the new copy it would be the eleventh of its
  // reason.
  archivoDeHace(`${MOTIVO}-0.db`, 500);
  // Dated in the future, as when the PC's clock was set back since.
  for (let i = 1; i <= 9; i++) archivoDeHace(`${MOTIVO}-${i}.db`, -1e7 * i);

  // Ten are kept by default. The new copy takes one place whatever its date, and the nine dated in
  // the future take the rest.
  const copia = copiarBaseSincronico(db, carpeta, MOTIVO);

  expect(copia).toBe(join(carpeta, `${MOTIVO}-20260305-090703.db`));
  const conservadas = [1, 2, 3, 4, 5, 6, 7, 8, 9].map((i) => `${MOTIVO}-${i}.db`);
  expect(readdirSync(carpeta).sort()).toEqual(
    [...conservadas, `${MOTIVO}-20260305-090703.db`, 'otro-motivo-1.db'].sort(),
  );
  const leida = abrirBase(copia);
  expect(dato(leida, sql`SELECT total FROM ventas`)).toBe(1500);
  leida.close();
});

test('a second copy within the same second fails and leaves the first as it was', () => {
  // The clock stands still, so both copies get the same name.
  vi.useFakeTimers({ toFake: ['Date'] });
  const primera = copiarBaseSincronico(db, carpeta, MOTIVO);
  const contenido = readFileSync(primera);
  // With the table now empty, a copy written over the first would differ from it.
  db.exec('DELETE FROM ventas');

  expect(() => copiarBaseSincronico(db, carpeta, MOTIVO)).toThrow('Ya existe la copia');
  expect(readFileSync(primera).equals(contenido)).toBe(true);
});

test('a copy that breaks off leaves nothing that could pass for a backup', () => {
  const danada = baseDanada();
  // Copying reads every page, so it meets the damaged one and SQLite's error comes through.
  expect(() => copiarBaseSincronico(danada, carpeta, MOTIVO)).toThrow('malformed');
  danada.close();
  // The prefix has no dash after it, so a leftover `.parcial` file would be found too.
  expect(readdirSync(carpeta).filter((nombre) => nombre.startsWith(MOTIVO))).toEqual([]);
  expect(copiaRecienteAntesDeActualizar(carpeta)).toBeNull();
});

test('a recent copy is the newest of the last thirty minutes', () => {
  expect(copiaRecienteAntesDeActualizar(join(carpeta, 'no-existe'))).toBeNull();
  // One minute too old for the limit of thirty; the 29 and 20 below are within it, and the 20 is
  // the newest.
  archivoDeHace(`${MOTIVO}-a.db`, 31);
  archivoDeHace('otro-motivo-a.db', 1);
  expect(copiaRecienteAntesDeActualizar(carpeta)).toBeNull();
  archivoDeHace(`${MOTIVO}-b.db`, 29);
  archivoDeHace(`${MOTIVO}-c.db`, 20);
  expect(copiaRecienteAntesDeActualizar(carpeta)).toBe(join(carpeta, `${MOTIVO}-c.db`));
});

/** A database whose last page was overwritten, as by a failing disk: it opens, and reading it whole fails. */
function baseDanada(): Base {
  const archivo = join(carpeta, 'danada.db');
  const sana = abrirBase(archivo);
  sana.exec(`
    CREATE TABLE ventas (detalle TEXT);
    WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100)
    INSERT INTO ventas SELECT printf('%0500d', i) FROM n`);
  // Closing the only connection brings the write-ahead log into the main file, so the bytes read
  // next are the whole database.
  sana.close();
  const bytes = readFileSync(archivo);
  // 4096 bytes is SQLite's default page size. A hundred rows of 500 characters fill several pages,
  // so the first one, needed for opening, stays intact.
  writeFileSync(archivo, bytes.fill(7, bytes.length - 4096));
  return abrirBase(archivo);
}
