/*
 * Checks which locations a phone may send and how they are rounded for storage.
 */
import { expect, test } from 'vitest';
import { validarUbicacion } from './preventa.ts';

// The bounds themselves pass, so -20 is in and -19.9 out. A bad precision becomes null without
// rejecting the place.
test.each([
  [
    { lat: -34.60372219, lng: -58.3815931, precision: 12.6 },
    { lat: -34.603722, lng: -58.381593, precision: 13 },
  ],
  [
    { lat: -20, lng: -52, precision: -1 },
    { lat: -20, lng: -52, precision: null },
  ],
  [
    { lat: -56, lng: -75 },
    { lat: -56, lng: -75, precision: null },
  ],
  [{ lat: -19.9, lng: -58 }, undefined],
  [{ lat: -34, lng: 'oeste' }, undefined],
  [{ lat: Number.NaN, lng: -58 }, undefined],
  ['-34,-58', undefined],
  [null, undefined],
])('the location %j is %j', (enviada, guardada) => {
  expect(validarUbicacion(enviada)).toEqual(guardada);
});
