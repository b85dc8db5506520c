/*
 * Checks the container ledger on a test database: balances through sales, returns, corrections,
 * annulment and undo, and the rule that names of kinds in use are unique. Both tests start from
 * what mayorista() sets up, and their steps build on each other, so the expected numbers depend on
 * the order.
 */
import { expect, test } from 'vitest';
import { AUTOR } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { mayorista } from '#pruebas/distribucion.ts';
import { vender } from '#pruebas/ventas.ts';
import { anularVenta } from '../ventas/anular.ts';
import {
  anotarEnvases,
  asignarEnvase,
  clientesConEnvases,
  envasesEnLaCalle,
  guardarEnvase,
  movimientosEnvases,
  saldoEnvases,
} from './envases.ts';

test("a customer's sales, returns and corrections add up to what it holds", () => {
  const { db, cerveza, pack, almacen, dicho, ultimoCambio, deshacer, rechaza } = mayorista();
  const envaseId = guardarEnvase(db, null, { nombre: 'Botella' }, AUTOR).id;
  // A blank porUnidad counts as 1 container per unit.
  asignarEnvase(db, 1, { envaseId, porUnidad: '' }, AUTOR);
  asignarEnvase(db, 2, { envaseId, porUnidad: 12 }, AUTOR);
  expect(dicho()).toBe('Cerveza x12 lleva 12 envases (Botella)');
  expect(rechaza(() => asignarEnvase(db, 1, { envaseId, porUnidad: 1001 }, AUTOR))).toContain(
    'Escribí cuántos envases',
  );
  const items = [
    { varianteId: cerveza, cantidad: 2 },
    { varianteId: pack, cantidad: 3 },
  ];
  // A sale without a customer, which must leave no trace in the balance; it also makes the next
  // one number 2.
  vender(db, { items });
  // Brings in 2 x 1 + 3 x 12 = 38 containers.
  const venta = vender(db, { items, clienteId: almacen });
  const anotar = (tipo: string, cantidad: number, quien = almacen) =>
    anotarEnvases(db, quien, { tipo, items: [{ envaseId, cantidad }] }, AUTOR);
  const saldo = () => saldoEnvases(db, almacen)[0]?.saldo;

  anotar('devuelve', 5);
  expect([saldo(), dicho()]).toEqual([33, 'ALMACÉN DON JOSÉ devolvió envases: 5 Botella']);
  expect(movimientosEnvases(db, almacen)).toMatchObject([{ cantidad: -5 }, { cantidad: 38, ventaNumero: 2 }]);
  expect(anotar('entrega', 0)).toBeNull();
  expect(rechaza(() => anotar('entrega', -2))).toBe('Revisá la cantidad de envases.');
  expect(rechaza(() => anotar('venta', 2))).toBe('Elegí qué pasó con los envases.');
  anularVenta(db, venta.id, '', AUTOR);
  const anulacion = ultimoCambio();
  // Without the 38, only the return of 5 is left. A negative balance is not counted as held, hence
  // the empty list.
  expect([saldo(), envasesEnLaCalle(db)]).toEqual([-5, []]);
  deshacer(anulacion);
  // Another customer at -2 must not lower the 33.
  anotar('ajuste', -2, cliente(db, 'BAR'));
  expect(envasesEnLaCalle(db)).toEqual([{ nombre: 'Botella', cantidad: 33, clientes: 1 }]);
  expect(clientesConEnvases(db, envaseId)).toMatchObject([{ clienteId: almacen, saldo: 33 }]);
  deshacer(anotar('entrega', 7) ?? 0);
  expect(saldo()).toBe(33);
});

test('no two kinds in use share a name, not even after an undo', () => {
  const { db, ultimoCambio, deshacer, rechaza } = mayorista();
  const { id } = guardarEnvase(db, null, { nombre: 'Cajón' }, AUTOR);
  const otro = () => guardarEnvase(db, null, { nombre: ' CAJÓN ' }, AUTOR);
  expect(rechaza(otro)).toBe('Ya hay un envase con ese nombre.');
  guardarEnvase(db, id, { nombre: 'Cajón', activo: false }, AUTOR);
  const baja = ultimoCambio();
  expect(rechaza(() => asignarEnvase(db, 1, { envaseId: id }, AUTOR))).toContain(
    'No encontramos ese envase.',
  );
  otro();
  // While the second Cajón is in use, the first cannot come back; once its creation is undone, it
  // can.
  expect(rechaza(() => deshacer(baja))).toBe('Ya hay un envase con ese nombre.');
  deshacer();
  expect(deshacer(baja).descripcion).toBe('Deshizo: Dejó de usar el envase Cajón');
});
