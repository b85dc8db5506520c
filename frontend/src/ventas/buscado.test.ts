/*
 * Pins which typed texts count as an amount, including a trailing comma that is dropped and bare
 * digits that are refused.
 */
import { expect, test } from 'vitest';
import { importeBuscado } from './buscado.ts';

test.each([
  ['$ 1500', 150_000],
  ['1.500', 150_000],
  ['1.500,', 150_000],
  ['1500,5', 150_050],
  ['1500', undefined],
  ['N.º 15', undefined],
  ['agua 1,5', undefined],
  ['$', undefined],
])('"%s" looks for the amount %s', (escrito, centavos) => {
  expect(importeBuscado(escrito)).toBe(centavos);
});
