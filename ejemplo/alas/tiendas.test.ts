/*
 * Fills a clothes shop and waits for its closing work, then checks its online orders, its links
 * with both stores and the general order of the data.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { desordenes } from '#pruebas/simulacion/orden.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { estadoTiendas } from '#servidor/lib/enLinea/tiendas/cuentas.ts';
import { llenarEjemplo } from '../index.ts';

test('the clothes shop has both stores stocked, and orders in every state', async () => {
  const db = baseDePrueba();
  await llenarEjemplo(db, {
    rubro: 'ropa',
    productos: 25,
    ventas: 80,
    hasta: new Date(2026, 11, 3, 18),
  }).terminar();
  // Each value joins the state with the flag for cancelled in the store, so "despachada1" is an
  // order the buyer cancelled after it was sent.
  expect(
    columna(db, sql`SELECT DISTINCT estado || cancelada_en_tienda FROM ventas_online ORDER BY 1`),
  ).toEqual(['cancelada0', 'despachada0', 'despachada1', 'nueva0', 'preparada0']);
  const { vinculados, paraVincular } = await estadoTiendas(db);
  // The smallest of the three being above zero means none is empty.
  expect(Math.min(vinculados.tiendanube, vinculados.mercadolibre, paraVincular)).toBeGreaterThan(0);
  expect(desordenes(db)).toEqual([]);
});
