/*
 * Checks which levels are enough for the one needed, and that unknown names never are, not even
 * `constructor`, which plain objects inherit.
 */
import { expect, test } from 'vitest';
import { alcanza, type Nivel } from './permisos.ts';

test.each<[string | undefined, Nivel, boolean]>([
  [undefined, 'nada', true],
  [undefined, 'ver', false],
  ['editar', 'ver', true],
  ['ver', 'ver', true],
  ['ver', 'editar', false],
  ['admin', 'nada', false],
  ['constructor', 'nada', false],
])('%s for %s: %s', (tiene, necesita, alcanzado) => {
  expect(alcanza(tiene, necesita)).toBe(alcanzado);
});
