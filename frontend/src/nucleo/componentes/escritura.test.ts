import { expect, test } from 'vitest';
import { leerCifra, leerDia } from './escritura.ts';

test.each([
  ['1.500', 2, 1500],
  ['1500.5', 2, 1500.5],
  ['1.500.000,05', 2, 1_500_000.05],
  ['1500,', 2, 1500],
  ['-,5', 2, -0.5],
  ['1,500', 3, 1.5],
  ['1.500', 0, 1500],
  ['1,500', 2, null],
  ['1,500.50', 2, null],
  ['1.5000', 2, null],
  ['1.50,5', 2, null],
  ['1,5', 0, null],
  ['', 2, null],
])('the number typed as %s, where %i decimals fit, is %s', (escrito, decimales, numero) => {
  expect(leerCifra(escrito, decimales)).toBe(numero);
});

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
  expect(leerDia(escrito, new Date(2026, 5, 1))).toBe(dia);
});

test.each([
  ['10/1', '2027-01-10'],
  ['3105', '2027-05-31'],
  ['30/6', '2026-06-30'],
  ['31/12', '2026-12-31'],
  ['10/1/26', '2026-01-10'],
])('the day to come typed as %s in December is %s', (escrito, dia) => {
  expect(leerDia(escrito, new Date(2026, 11, 27), true)).toBe(dia);
});
