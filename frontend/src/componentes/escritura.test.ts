/*
 * Checks how typed days are read, including incomplete and impossible ones.
 */
import { expect, test } from 'vitest';
import { leerDia } from './escritura.ts';

test.each([
  ['31/3', '2026-03-31'],
  ['1-4-27', '2027-04-01'],
  ['01.04.2027', '2027-04-01'],
  ['310326', '2026-03-31'],
  ['3103', '2026-03-31'],
  ['9/7/68', '1968-07-09'],
  ['29/2/26', null],
  ['31/13', null],
  ['1/4/202', null],
  ['15', null],
])('the day typed as %s is %s', (escrito, dia) => {
  // Months count from zero: today is 1 June 2026, making 68 mean 1968.
  expect(leerDia(escrito, new Date(2026, 5, 1))).toBe(dia);
});
