import { expect, test } from 'vitest';
import { parecido } from './parecido.ts';

test.each([
  ['Aceite girasol 900 ml', 'ACEITE GIRASOL 900CC', 1],
  ['Aceite girasol 900cm3', 'aceite de girasol x 900 ml', 1],
  ['Harina s/TACC 1,5 kg', 'harina sin tacc 1.5kg', 1],
  ['Choc. amargo 100g', 'Chocolate amargo 100 gr', 1],
  ['Galletitas dulces x 118 g', 'Galletitas dulces', 0.5],
  ['remera lisa negra', 'Remera lisa · M · Negro', 0.5],
  ['Yerba 1 kg', 'Yerba 500 g', 0],
  ['Gaseosa cola 2,25 lts', 'Gaseosa cola 1,5 lts', 0],
  ['Tornillo 4 x 40', 'TORNILLO 4X50', 0],
  ['Tornillo 4 x 40', 'TORNILLO 4X40 CAJA X 100', 0.6],
  ['Llave de paso 1/2', 'LLAVE DE PASO 2', 0],
  ['Llave de paso 1 1/2', 'LLAVE DE PASO 1.1/2"', 1],
  ['Pipeta 2,5-10 kg', 'PIPETA 2.5/10KG', 1],
  ['x de la', 'x de la', 0],
])('%s is like %s: %d', (a, b, esperado) => {
  expect(parecido(a, b)).toBe(esperado);
});
