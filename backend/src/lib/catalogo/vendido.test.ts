import { expect, test } from 'vitest';
import { baseConDueno, producto, unica } from '#pruebas/catalogo.ts';
import { venta } from '#pruebas/ventas.ts';
import { haceDias } from '#shared/formato.ts';
import { sql } from '../../db/sql.ts';
import { noVendidos, vendidoPorVariante } from './vendido.ts';

test('an article is added up over all the stretches of the period', async () => {
  const db = baseConDueno();
  const [pan, sal] = [unica(producto(db, 'Pan')), unica(producto(db, 'Sal'))];
  for (let i = 0; i < 1200; i++) venta(db, i % 3 ? pan : sal, i / 100, 2);
  venta(db, pan, 31);
  venta(db, pan, 1, 5, 'anulada');
  expect(Object.fromEntries(await vendidoPorVariante(db, haceDias(30), sql`TRUE`))).toEqual({
    [pan]: 1600,
    [sal]: 800,
  });
});

test('what is unsold goes by the day of each sale, not by when it was written down', async () => {
  const db = baseConDueno();
  const [pan, sal, te] = [producto(db, 'Pan'), producto(db, 'Sal'), producto(db, 'Té')];
  const sinVender = (dias: number) => noVendidos(db, haceDias(dias), [pan.id, sal.id, te.id]);
  venta(db, unica(pan), 2);
  // As those that a register without a connection sends later.
  venta(db, unica(sal), 40);
  venta(db, unica(te), 20);
  expect(await sinVender(1)).toEqual([pan.id, sal.id, te.id]);
  expect(await sinVender(30)).toEqual([sal.id]);
  expect(await sinVender(50)).toEqual([]);
});
