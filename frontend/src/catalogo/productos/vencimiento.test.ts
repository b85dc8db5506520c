/*
 * Pins the wording and colour of an expiry day before today, on it, at the seven-day limit and
 * just past it.
 */
import { expect, test } from 'vitest';
import { decirVencimiento } from './vencimiento.ts';

test.each([
  ['2026-02-27', 'Venció hace 2 días', 'red'],
  ['2026-03-01', 'Vence hoy', 'orange'],
  ['2026-03-08', 'Vence en 7 días', 'orange'],
  ['2026-03-09', 'Vence el 09/03/2026', undefined],
])('on the first of March, %s: %s', (dia, texto, color) => {
  expect(decirVencimiento(dia, '2026-03-01')).toEqual({ texto, color });
});
