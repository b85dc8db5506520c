/*
 * Checks the log's files on a faked date: which ones iniciarRegistro deletes, and what each line
 * looks like.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { iniciarRegistro, registro } from './registro.ts';

afterEach(() => vi.useRealTimers());

test('each UTC day has its file, and files older than 30 days go at the start', () => {
  const carpeta = carpetaDePrueba();
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-31T23:59:59.999Z') });
  // The limit is 2026-03-01T23:59:59.999Z, so the midnight of 03-02 stays and that of 02-28 goes.
  // 02-30 is no real day and is never old; the other two names don't fit the pattern.
  const seQuedan = ['tvl-2026-03-02.log', 'tvl-2026-02-30.log', 'tvl-2026-01-01.log.txt', 'notas.txt'];
  for (const archivo of [...seQuedan, 'tvl-2026-02-28.log']) writeFileSync(join(carpeta, archivo), '');
  iniciarRegistro(carpeta);
  expect(readdirSync(carpeta).sort()).toEqual(seQuedan.sort());

  // JSON.stringify throws on a cycle, and the line falls back to String().
  const circular: { yo?: unknown } = {};
  circular.yo = circular;
  registro.info('Hola', { a: 1 });
  registro.aviso('Raro', circular);
  // One millisecond later the line goes to another file without a new start, as the name comes
  // from each line's own time.
  vi.setSystemTime(new Date('2026-04-01T00:00:00.000Z'));
  registro.error('Mal', new RangeError('fuera'));
  const leer = (dia: string) => readFileSync(join(carpeta, `tvl-${dia}.log`), 'utf8');
  expect(leer('2026-03-31')).toBe(
    '2026-03-31T23:59:59.999Z [info] Hola {"a":1}\n2026-03-31T23:59:59.999Z [aviso] Raro [object Object]\n',
  );
  expect(leer('2026-04-01')).toMatch(
    /^2026-04-01T00:00:00.000Z \[error\] Mal RangeError: fuera\nRangeError: fuera\n/,
  );
});
