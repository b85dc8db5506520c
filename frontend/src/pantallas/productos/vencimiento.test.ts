/*
 * Pins the wording and colour of an expiry day, and the split of a stock among its lots.
 */
import { expect, test } from 'vitest';
import { decirVencimiento, quedaDelLote } from './vencimiento.ts';

test.each([
  ['2026-02-27', 'Venció hace 2 días', 'red'],
  ['2026-03-01', 'Vence hoy', 'orange'],
  ['2026-03-08', 'Vence en 7 días', 'orange'],
  ['2026-03-09', 'Vence el 09/03/2026', undefined],
])('on the first of March, %s: %s', (dia, texto, color) => {
  // `toEqual` skips keys that are undefined, so the row without a colour matches a result that has
  // no `color`.
  expect(decirVencimiento(dia, '2026-03-01')).toEqual({ texto, color });
});

test.each([
  [40, [10, 20]],
  [24, [4, 20]],
  [15, [0, 15]],
  [-2, [0, 0]],
])('with a stock of %d, what is left of lots of 10 and 20 is %j', (stock, quedan) => {
  const lotes = [10, 20].map((cantidad, id) => ({ id, varianteId: 1, vencimiento: '', cantidad }));
  expect(lotes.map((lote) => quedaDelLote(lote, lotes, stock))).toEqual(quedan);
});
