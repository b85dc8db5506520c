import { expect, test } from 'vitest';
import { type Variante, variantesEnUso } from './articulos.ts';

const variante = (id: number, talle: string | null, stock: number, activo = true) =>
  ({ id, talle, color: null, stock, activo, precioCentavos: null, codigos: [] }) satisfies Variante;

test.each([
  ['never had sizes', [variante(1, null, 0)], [1]],
  ['got sizes and has none left from before', [variante(1, null, 0), variante(2, 'M', 0)], [2]],
  ['got sizes and still has some from before', [variante(1, null, 3), variante(2, 'M', 0)], [1, 2]],
  ['has a size that is no longer sold', [variante(1, null, 0), variante(2, 'M', 5, false)], [1]],
])('what is offered of a product that %s', (_, variantes, ids) => {
  expect(variantesEnUso({ variantes }).map((v) => v.id)).toEqual(ids);
});
