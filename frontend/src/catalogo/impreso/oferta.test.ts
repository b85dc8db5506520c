/*
 * Pins the lines that `tallesYColores` writes for no variants, sizes alone, colours alone, and
 * colours grouped by equal sizes. Stock below zero is expected to print as 0.
 */
import { expect, test } from 'vitest';
import { tallesYColores } from './oferta.ts';

/**
 * The default stock matters little: only the case of colours alone prints quantities, and it gives
 * its own.
 */
const variante = (talle: string | null, color: string | null, stock = 1) => ({ talle, color, stock });

test.each([
  ['nothing to choose', [], false, []],
  ['sizes alone, in their order', [variante('L', null), variante('S', null)], false, ['Talles: S, L']],
  ['colours alone', [variante(null, 'Rojo', 2), variante(null, 'Azul', -1)], true, ['Azul (0), Rojo (2)']],
  [
    'colours that come in the same sizes, and one that does not',
    [variante('M', 'Rojo'), variante('M', 'Azul'), variante('S', 'Negro'), variante('M', 'Negro')],
    false,
    ['Azul, Rojo: M', 'Negro: S, M'],
  ],
])('sizes and colours: %s', (_, variantes, conCantidades, lineas) => {
  expect(tallesYColores(variantes, conCantidades)).toEqual(lineas);
});
