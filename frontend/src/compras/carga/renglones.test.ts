/*
 * Checks how lines merge when an article is scanned again, and how a typed cost spreads among the
 * sizes of a product.
 */
import { expect, test } from 'vitest';
import { cambiado, conArticulo, type RenglonNuevo } from './renglones.ts';

const LECHE: RenglonNuevo = { varianteId: 7, nombre: 'Leche', unidad: 'u', cantidad: 1, costoCentavos: 100 };

// Each case has what the existing line adds, and the quantity and cost of each line left.
test.each([
  ['one more on its line', {}, [[6, 120]]],
  [
    'a line of its own beside a lot, at the cost that was typed',
    { vencimiento: '2027-01-01' },
    [
      [5, 120],
      [1, 120],
    ],
  ],
  ['nothing more on what was ordered', { pedida: 5 }, [[5, 120]]],
])('an article scanned again is %s', (_, suyo, quedan) => {
  const { renglones, clave } = conArticulo(
    [{ ...LECHE, clave: 3, cantidad: 5, costoCentavos: 120, ...suyo }],
    LECHE,
  );
  expect(renglones.map((r) => [r.cantidad, r.costoCentavos])).toEqual(quedan);
  // In these cases the line that took the article is the last one.
  expect(clave).toBe(renglones.at(-1)?.clave);
});

test('the cost typed for one size is proposed for the next ones, which keep their own', () => {
  const talle = (varianteId: number): RenglonNuevo => ({ ...LECHE, varianteId, productoId: 1 });
  const sumar = (renglones: ReturnType<typeof cambiado>, varianteId: number) =>
    conArticulo(renglones, talle(varianteId)).renglones;
  const costear = (renglones: ReturnType<typeof cambiado>, clave: number, costoCentavos: number) =>
    cambiado(renglones, clave, { costoCentavos });
  const costos = (renglones: ReturnType<typeof cambiado>) => renglones.map((r) => r.costoCentavos);

  // Cost first, second size after: `conArticulo` gives it 140 instead of its own 100.
  const unoPorUno = sumar(costear(sumar([], 1), 0, 140), 2);
  expect(costos(unoPorUno)).toEqual([140, 140]);
  // Both sizes first, at 100: `cambiado` carries the 140 down.
  const juntos = costear(sumar(sumar([], 1), 2), 0, 140);
  expect(costos(juntos)).toEqual([140, 140]);
  const distintos = costear(juntos, 1, 150);
  expect(costos(distintos)).toEqual([140, 150]);
  // The second line, at 150, no longer matches the 140 above it, so 145 stays on the first.
  expect(costos(costear(distintos, 0, 145))).toEqual([145, 150]);
});
