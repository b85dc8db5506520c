/*
 * Tables of typed text against what `leerEnCampo` and `leerDia` give back, null being what can't
 * be read. Today is handed in with each day, so no result hangs on when the tests run.
 */
import { expect, test } from 'vitest';
import { leerDia, leerEnCampo } from './escritura.ts';

// The field's decimals settle what 1,500 is: 1.5 where three fit, null where only two do. A unit
// may be cut short or lack its accent, as K for kg, but not be another.
test.each<[string, Parameters<typeof leerEnCampo>[1], number | null]>([
  ['1.500', { decimales: 2 }, 1500],
  ['1500.5', { decimales: 2 }, 1500.5],
  ['1.500.000,05', { decimales: 2 }, 1_500_000.05],
  ['1500,', { decimales: 2 }, 1500],
  ['-,5', { decimales: 2, negativos: true }, -0.5],
  ['-5', { decimales: 2 }, null],
  ['1,500', { decimales: 3 }, 1.5],
  ['1.500', { decimales: 0 }, 1500],
  ['1,500', { decimales: 2 }, null],
  ['1,500.50', { decimales: 2 }, null],
  ['1.5000', { decimales: 2 }, null],
  ['1.50,5', { decimales: 2 }, null],
  ['1,5', { decimales: 0 }, null],
  ['', { decimales: 2 }, null],
  ['12+1', { decimales: 0 }, null],
  ['1/2', { decimales: 3, sufijo: 'kg' }, null],
  ['5000+21%', { decimales: 2 }, null],
  ['10%', { decimales: 2, sufijo: '%' }, 10],
  ['2,5K', { decimales: 3, sufijo: 'kg' }, 2.5],
  ['4l', { decimales: 2, sufijo: 'L' }, 4],
  ['30dias', { decimales: 0, sufijo: 'días' }, 30],
  ['2,5kg', { decimales: 2, sufijo: 'm' }, null],
])('the number typed as %s into a field of %o is %s', (escrito, campo, numero) => {
  expect(leerEnCampo(escrito, campo)).toBe(numero);
});

// Seen from June 2026, a two-digit year reaches 2041 at most: 68 would be 2068, so it is read as
// 1968.
test.each([
  ['31/3', '2026-03-31'],
  ['1-4-27', '2027-04-01'],
  ['01.04.2027', '2027-04-01'],
  ['310326', '2026-03-31'],
  ['3103', '2026-03-31'],
  ['1 1 12', '2012-01-01'],
  ['9/7/68', '1968-07-09'],
  ['29/2/26', null],
  ['31/13', null],
  ['1/4/202', null],
  ['15', null],
])('the day typed as %s is %s', (escrito, dia) => {
  expect(leerDia(escrito, new Date(2026, 5, 1))).toBe(dia);
});

// Without a start, 11/1 typed on 2027-01-10 would be tomorrow, so it falls back to 2026. A year
// that was typed stays, even before the start.
test.each([
  ['31/12', '2027-01-10', undefined, '2026-12-31'],
  ['10/1', '2027-01-10', undefined, '2027-01-10'],
  ['11/1', '2027-01-10', undefined, '2026-01-11'],
  ['29/2', '2029-01-10', undefined, '2028-02-29'],
  ['31/12', '2027-01-10', '2027-01-10', '2027-12-31'],
  ['10/1', '2027-01-10', '2027-01-10', '2027-01-10'],
  ['9/1', '2026-12-27', '2026-12-27', '2027-01-09'],
  ['20/12', '2027-01-10', '2026-12-11', '2026-12-20'],
  ['10/1/26', '2026-12-27', '2026-12-27', '2026-01-10'],
])('%s typed on %s is, from %s on, %s', (escrito, hoy, desde, dia) => {
  expect(leerDia(escrito, new Date(`${hoy}T12:00:00`), desde)).toBe(dia);
});
