/*
 * Checks that an order is split into whole garments, with the leftovers going to the largest
 * remainders.
 */
import { expect, test } from 'vitest';
import { repartirPrendas } from './curva.ts';

// In the last row 100 * 0.29 falls just short of 29 in floating point: the floor gives 28 and the
// leftover garment makes it 29.
test.each([
  [12, [0.25, 0.5, 0.25], [3, 6, 3]],
  [10, [1 / 3, 1 / 3, 1 / 3], [4, 3, 3]],
  [3, [0.1, 0.45, 0.45, 0], [0, 2, 1, 0]],
  [100, [0.29, 0.71], [29, 71]],
])('an order of %i is shared out whole: %j', (prendas, proporciones, aPedir) => {
  expect(repartirPrendas(prendas, proporciones)).toEqual(aPedir);
});
