/*
 * Builds one receipt at three lengths to check that `redactar` lists the products while the
 * address fits, and otherwise gives their count.
 */
import { expect, test } from 'vitest';
import { lista, redactar, seAbre } from './mensaje.ts';

const mensajeDe = (cuantos: number) =>
  redactar(
    ['*La Esquina*', false],
    lista(Array.from({ length: cuantos }, (_, i) => `${i + 1} × Café con leche: $ 1.500,00`)),
    ['*Total: $ 30.000,00*'],
    ['https://ejemplo.com/?p=123'],
  );

test('a message too long for an address leaves out its lines, and keeps how many, the total and the link', () => {
  // Five lines of text and three blank ones between paragraphs; the `false` adds none.
  expect(mensajeDe(2).split('\n')).toHaveLength(8);
  const [largo, corto] = [mensajeDe(25), mensajeDe(60)];
  expect([largo.includes('25 × Café'), seAbre(largo)]).toEqual([true, true]);
  expect(corto).toBe('*La Esquina*\n\n60 productos\n\n*Total: $ 30.000,00*\n\nhttps://ejemplo.com/?p=123');
});
