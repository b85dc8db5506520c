import { expect, test } from 'vitest';
import { cuantasSon, sacarVeces, type Veces } from './veces.tsx';

test.each([
  ['3*tornillo', 'u', 3, 'tornillo'],
  ['1.000*tornillo', 'u', 1000, 'tornillo'],
  ['1.000*clavos', 'kg', 1, 'clavos'],
  ['2,5*', 'm', 2.5, ''],
  ['.5*queso', 'kg', 0.5, 'queso'],
  // Loaded in a hurry, it goes by the unit: half of one is for somebody to correct.
  ['0.500*queso', 'u', 0.5, 'queso'],
  ['0*queso', 'u', undefined, '0*queso'],
  ['llave 3*4', 'u', undefined, 'llave 3*4'],
] as const)('"%s" of what goes by "%s" is %s', (escrito, unidad, cuantas, resto) => {
  let veces: Veces;
  const queda = sacarVeces(escrito, (dichas) => {
    veces = dichas;
  });
  expect([cuantasSon(veces, unidad), queda]).toEqual([cuantas, resto]);
});
