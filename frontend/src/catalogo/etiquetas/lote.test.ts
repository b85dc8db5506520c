/*
 * Checks two rules by tables of cases: when a product counts as labelled, and that stored options
 * lead to a usable paper.
 */
import { expect, test } from 'vitest';
import { FORMATOS, formatoDe, leerOpciones } from './formatos.ts';
import { quedoAlDia } from './lote.ts';

test.each([
  ['every size was printed', { id: 1, activo: true, stock: 3 }, true],
  ['a size on the shelves was left out', { id: 2, activo: true, stock: 3 }, false],
  ['the size left out is sold out', { id: 2, activo: true, stock: 0 }, true],
  ['the size left out is no longer sold', { id: 2, activo: false, stock: 3 }, true],
])('whether a product counts as labelled when %s', (_, otra, alDia) => {
  // Variant 1 is always printed; only the second one decides.
  expect(quedoAlDia({ variantes: [{ id: 1, activo: true, stock: 5 }, otra] }, new Set([1]))).toBe(alDia);
});

// 'constructor' is a name objects inherit, not a format. In the roll, 4 rises to the minimum of 25
// and the text falls back to 30.
test.each([
  [{}, FORMATOS['a4-3x8']],
  [{ formato: 'constructor' }, FORMATOS['a4-3x8']],
  [
    { formato: 'rollo', anchoMm: 4, altoMm: 'alto' },
    { ancho: 25, alto: 30 },
  ],
])('whatever was stored gives a paper to print on: %j', (guardadas, formato) => {
  expect(formatoDe(leerOpciones(guardadas))).toMatchObject(formato);
});
