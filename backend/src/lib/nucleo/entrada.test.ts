/*
 * Pins how the readers of outside input tell apart a value, an empty field and nonsense, each
 * table giving the input first and then what each reader returns.
 */
import { expect, test } from 'vitest';
import { centavosDe, decimalDe, enteroDe, enteroEntre, idDe, idOpcional } from './entrada.ts';

/**
 * `toEqual` takes NaN as equal to itself, so the tables can expect it.
 */
const nada = Number.NaN;

// `1e3` and `0x10` are numbers to `Number`, but an id's text may only hold digits.
test.each([
  [7, 7, 7],
  [' 7 ', 7, 7],
  ['', nada, null],
  [null, nada, null],
  [0, nada, null],
  ['0', nada, null],
  [1.5, nada, nada],
  ['1.5', nada, nada],
  ['1e3', nada, nada],
  ['0x10', nada, nada],
  [-1, nada, nada],
  ['9'.repeat(30), nada, nada],
  [true, nada, nada],
  [[7], nada, nada],
  [{ toString: 1 }, nada, nada],
])('of the row that %j names, the id is %j, and %j where it may be nobody', (valor, id, opcional) => {
  expect([idDe(valor), idOpcional(valor)]).toEqual([id, opcional]);
});

// `12.500` is 12500 as a whole number and 12.5 as a measure.
test.each([
  [12.5, 13, 12.5],
  ['12.500', 12_500, 12.5],
  ['12,6', 13, 12.6],
  ['1.250.000', 1_250_000, 1_250_000],
  ['$ 1.234,50', 1235, 1234.5],
  ['-3', -3, -3],
  ['', 0, 0],
  [null, 0, 0],
  [undefined, nada, nada],
  ['doce', nada, nada],
  ['1e3', nada, nada],
  ['12 km', nada, nada],
  [true, nada, nada],
  [[12], nada, nada],
  [Infinity, nada, nada],
])('%j is %j as a whole number, and %j as a rate or a measure', (valor, entero, decimal) => {
  expect([enteroDe(valor), centavosDe(valor), decimalDe(valor)]).toEqual([entero, entero, decimal]);
});

// An empty field gives the default 100, not 0 raised to 1.
test.each([
  ['40', 40],
  ['4000', 500],
  ['-1', 1],
  ['', 100],
  [undefined, 100],
  ['todas', 100],
])('a list asked for %j rows gives %i', (valor, cuantas) => {
  expect(enteroEntre(valor, 1, 500, 100)).toBe(cuantas);
});
