/*
 * Checks `equivalencia` both ways; 12 mm has none because its nearest fraction, 1/2", is 0.7 mm
 * away, beyond the tolerance.
 */
import { expect, test } from 'vitest';
import { equivalencia } from './medidas.ts';

test.each([
  ['1/2"', '12,7 mm'],
  ['3/8', '9,5 mm'],
  ['1 1/4 pulg.', '31,8 mm'],
  ['1.1/2"', '38,1 mm'],
  ['2 pulgadas', '50,8 mm'],
  ['6 mm', '1/4"'],
  ['8mm', '5/16"'],
  ['25,4 MM', '1"'],
  ['32 mm', '1 1/4"'],
  ['12 mm', undefined],
  ['12', undefined],
  ['1/0', undefined],
  ['1/2 x 4', undefined],
  ['', undefined],
])('%s is %s', (medida, esperada) => {
  expect(equivalencia(medida)).toBe(esperada);
});
