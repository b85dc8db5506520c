import { expect, test } from 'vitest';
import { informar } from './corrida.ts';
import { simularRed } from './red/corrida.ts';

test('whatever people do at the till, in the stockroom and with their customers, the books agree', async () => {
  expect(await informar({ semilla: 31_032_026, pasos: 1500, segundosParaAchicar: 20 })).toBeUndefined();
});

test('whatever fails between a main PC and its registers, every sale arrives once or is accounted for', async () => {
  // On this day each of the main PC's disasters happens once.
  expect(await simularRed(99, 250)).toBeUndefined();
});
