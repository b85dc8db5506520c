/*
 * One test that races two claims on a fresh folder, then makes a third that must lose.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { tomarInstancia } from './instancia.ts';

test('of two that start at the same instant, where one was killed before, one alone has the place', async () => {
  const carpeta = carpetaDePrueba();
  // On a Mac this file sits where the socket goes, as a killed process leaves it.
  writeFileSync(join(carpeta, 'instancia'), '');
  const tomar = () => tomarInstancia(carpeta, () => {});
  expect((await Promise.all([tomar(), tomar()])).toSorted()).toEqual([false, true]);
  expect(await tomar()).toBe(false);
});
