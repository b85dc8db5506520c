/*
 * Checks which sales the size curve counts, the minimum it needs, and the filter by category.
 */
import { expect, test } from 'vitest';
import { baseConDueno, producto } from '#pruebas/catalogo.ts';
import { venta } from '#pruebas/ventas.ts';
import { curvaTalles } from './curva.ts';

test('the size curve counts what stayed sold in the last 180 days', async () => {
  const db = baseConDueno();
  const [s, m, l] = producto(db, 'Remera', {
    categoriaNueva: 'Remeras',
    variantes: [{ talle: 'S' }, { talle: 'M' }, { talle: 'L' }],
  }).variantes.map((v) => v.id);
  const [gorro = 0] = producto(db, 'Gorro', { categoriaNueva: 'Gorros' }).variantes.map((v) => v.id);
  if (!s || !m || !l) throw new Error('Faltan talles');

  // Only the first two count for M, 5 - 1 = 4; L stands at -2, which counts as 0. The total of 4
  // is below the minimum of 5, so the curve is empty.
  venta(db, m, 1, 5);
  venta(db, m, 1, -1);
  venta(db, m, 181, 50);
  venta(db, m, 1, 50, 'anulada');
  venta(db, l, 1, -2);
  venta(db, gorro, 1, 50);
  expect(await curvaTalles(db)).toEqual([]);

  // This sale brings the total to 5, hence 4 / 5 and 1 / 5.
  venta(db, s, 179, 1);
  const curva = [
    { talle: 'M', vendidas: 4, proporcion: 0.8 },
    { talle: 'S', vendidas: 1, proporcion: 0.2 },
    // More came back than was sold: nobody orders less than none.
    { talle: 'L', vendidas: 0, proporcion: 0 },
  ];
  expect(await curvaTalles(db)).toEqual(curva);
  expect(await curvaTalles(db, 1)).toEqual(curva);
  expect(await curvaTalles(db, 2)).toEqual([]);
});
