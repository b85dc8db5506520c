/*
 * Runs enUnMomento on test databases to show that a reading keeps to the rows of its start while
 * `db` goes on selling, and that a restore or a stop of the service ends it with ErrorRestaurando.
 * What disturbs the reading is started inside its own callback, so the order of steps is fixed and
 * doesn't hang on timing.
 */
import { existsSync } from 'node:fs';
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { servidorDePrueba } from '#pruebas/servidor.ts';
import { ventasEn } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';
import { enUnMomento } from './momento.ts';
import { conModoRestaurando, ErrorRestaurando } from './restaurando.ts';

const cuantas = (db: Base) => dato<number>(db, sql`SELECT COUNT(*) FROM ventas`);
const vender = (db: Base) => ventasEn(db, ['2026-03-01T12:00:00.000Z']);

test.each<[string, () => Promise<Base>]>([
  ['a file', async () => (await servidorDePrueba()).db],
  ['memory', async () => baseDePrueba()],
])('a reading sees nothing of what is sold meanwhile, in %s', async (_, abrir) => {
  const db = await abrir();
  vender(db);
  const vistas = await enUnMomento(db, async (momento) => {
    vender(db);
    await setImmediate();
    expect(() => vender(momento)).toThrow('readonly');
    // `momento` is itself a reader, so the nested call runs on that same handle, and the last
    // count shows that it didn't close it.
    return [cuantas(momento), await enUnMomento(momento, async (mismo) => cuantas(mismo)), cuantas(momento)];
  });
  // One sale before the reading and one during it: the reader counts 1 each time, `db` counts 2.
  expect([vistas, cuantas(db)]).toEqual([[1, 1, 1], 2]);
});

test('a restore cuts a reading short, and is not kept waiting by it', async () => {
  const { db } = await servidorDePrueba();
  vender(db);
  let volcado: unknown;
  const lectura = enUnMomento(db, async (momento) => {
    await conModoRestaurando(db, async () => {
      // A reader still open on the log would hold this checkpoint back and give busy 1.
      volcado = db.pragma('wal_checkpoint(TRUNCATE)');
    });
    return cuantas(momento);
  });
  await expect(lectura).rejects.toThrow(ErrorRestaurando);
  expect(volcado).toMatchObject([{ busy: 0 }]);
});

test('the service stops in the middle of a reading, and leaves its data in the one file', async () => {
  const { db, cerrar } = await servidorDePrueba();
  let quedoElRegistro: boolean | undefined;
  const lectura = enUnMomento(db, async (momento) => {
    vender(db);
    await cerrar();
    // SQLite deletes the -wal file when the last connection closes, so a reader left open would
    // keep it there.
    quedoElRegistro = existsSync(`${db.name}-wal`);
    return cuantas(momento);
  });
  await expect(lectura).rejects.toThrow(ErrorRestaurando);
  expect(quedoElRegistro).toBe(false);
});
