/*
 * Checks what `limpiarMenu` keeps of a flawed menu and of values that are none.
 */
import { expect, test } from 'vitest';
import { limpiarMenu, MENU_INICIAL } from './menu.ts';

test('a menu keeps only what the screens can use', () => {
  const muchas = Array.from({ length: 200 }, (_, i) => `pantalla-${i}`);
  // `a\n` falls out because `$` without the `m` flag doesn't match before a final line break.
  expect(
    limpiarMenu({
      ocultas: ['inicio', 'ventas', 'ventas', 'Caja', 7, 'a\n'],
      orden: muchas,
      angosto: 'true',
    }),
  ).toEqual({ ocultas: ['ventas'], orden: muchas.slice(0, 120), angosto: false });
  expect(['texto', 5, null, undefined, [], { orden: 'caja' }].map(limpiarMenu)).toEqual(
    Array(6).fill(MENU_INICIAL),
  );
});
