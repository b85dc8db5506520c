/*
 * Takes one quote through its whole life against a fresh database: made, sold, refused annulment
 * and undoing while sold, reopened when the sale is annulled, sold again, annulled and restored.
 * Each expectation rests on the state that the step before left, so the steps can't be reordered.
 * The change ids kept on the way are what `deshacer` receives later.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { anularVenta } from './anular.ts';
import { anularPresupuesto, crearPresupuesto, listarPresupuestos } from './presupuestos.ts';
import { registrarVenta } from './registrar.ts';

const COOPERATIVA =
  'COOPERATIVA DE TRABAJO, VIVIENDA, CRÉDITO Y CONSUMO LOS HORNEROS DE LA CIUDAD DE CAÑUELAS LIMITADA';

test('a sale takes the quote over at its prices, and gives it back when it is annulled', () => {
  const db = baseConDueno();
  const varianteId = unica(producto(db, 'Canilla', { precioCentavos: 1000, stockInicial: 5 }));
  const linea = { varianteId, cantidad: 2, precioUnitarioCentavos: 900 };
  const { presupuesto, cambioId } = crearPresupuesto(
    db,
    { items: [linea], cliente: COOPERATIVA },
    AUTOR,
    true,
  );
  // Past its last day it can be sold all the same, also by somebody who may not change prices.
  ejecutar(db, sql`UPDATE presupuestos SET vence = '2020-01-01'`);
  const vender = () =>
    registrarVenta(db, { items: [linea], presupuestoId: presupuesto.id }, AUTOR, { ventas: 'ver' }, TODAS);

  const primera = vender();
  expect(listarPresupuestos(db)).toEqual([]);
  expect(listarPresupuestos(db, false)).toMatchObject([
    { cliente: COOPERATIVA, estado: 'vendido', vencido: false, ventaNumero: primera.numero },
  ]);
  expect(() => anularPresupuesto(db, presupuesto.id, AUTOR)).toThrow('Ese presupuesto ya está cerrado.');
  expect(() => deshacer(db, cambioId, AUTOR)).toThrow('No se puede deshacer: el presupuesto ya se cobró.');

  anularVenta(db, primera.id, '', AUTOR);
  const anulacion = ultimoCambio(db);
  expect(listarPresupuestos(db)).toMatchObject([{ estado: 'abierto', vencido: true, ventaNumero: null }]);
  const segunda = vender();
  expect(() => deshacer(db, anulacion, AUTOR)).toThrow(
    'No se puede deshacer: el presupuesto ya se vendió en otra venta.',
  );
  anularVenta(db, segunda.id, '', AUTOR);
  // Annulled while no sale had it, and sold again by the time that it comes back.
  const anulado = anularPresupuesto(db, presupuesto.id, AUTOR);
  // The first sale stands again and takes the quote while it is still annulled. Undoing the
  // quote's own annulment next must show it as sold by that sale, not as open.
  deshacer(db, anulacion, AUTOR);
  deshacer(db, anulado, AUTOR);
  expect(listarPresupuestos(db, false)).toMatchObject([{ ventaNumero: primera.numero }]);
});
