import { expect, test } from 'vitest';
import { conArticulo, type RenglonNuevo } from './renglones.ts';

const LECHE: RenglonNuevo = { varianteId: 7, nombre: 'Leche', unidad: 'u', cantidad: 1, costoCentavos: 100 };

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
  expect(clave).toBe(renglones.at(-1)?.clave);
});
