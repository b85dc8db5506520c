/*
 * Checks how a container balance is worded: plural for 9 and 3, singular for 1, and below zero as
 * returned in excess.
 */
import { expect, test } from 'vitest';
import { decirEnvases } from './envases.ts';

test.each([
  ['Botella de cerveza 1 L', 9, '9 botellas de cerveza 1 L'],
  ['Cajón retornable de 12', 3, '3 cajones retornables de 12'],
  ['Bidón 20 L', 1, '1 bidón 20 L'],
  ['Pallet', -2, 'devolvió 2 pallets de más'],
])('%s: %i', (nombre, saldo, dice) => {
  const envases = [{ envaseId: 1, nombre, saldo }];
  expect(decirEnvases({ envases })).toBe(dice);
});
