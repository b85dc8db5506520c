/*
 * Follows cheques from a customer's payment through deposit, handover, bouncing and undoing, and
 * checks that the portfolio, the customer's and supplier's accounts and the till agree after those
 * steps. The cartera helper sets up a wholesaler with one supplier and gives short calls to
 * receive a cheque and to change its state. The state changes act on cheque 1, so a test has to
 * receive that one first. Undoing depends on order: a change can be refused while a later one, or
 * the same cheque received again, stands in its way.
 */
import { expect, test } from 'vitest';
import { AUTOR, TODAS } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { CHEQUE, mayorista } from '#pruebas/distribucion.ts';
import { dentroDe } from '#shared/formato.ts';
import { cerrarCaja } from '../caja/caja.ts';
import { cobroPorDevolver, devolverCobro } from '../caja/devueltos.ts';
import { resumenCaja } from '../caja/resumenCaja.ts';
import { movimientosCliente, registrarPagoCliente } from '../clientes/cuenta.ts';
import { cuentaProveedor } from '../compras/cuentas.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { cambiarEstadoCheque, listarCheques, obtenerCheque, resumenCheques } from './cheques.ts';

function cartera() {
  const m = mayorista();
  m.db.exec(`INSERT INTO proveedores (id, nombre, creado, actualizado) VALUES (1, 'Cervecería', '', '')`);
  return {
    ...m,
    // The payment says 1 cent on purpose: the cheque's own amount has to count. It returns the
    // change id, which is what `deshacer` takes.
    recibir: (datos: Campos = {}) =>
      registrarPagoCliente(
        m.db,
        TODAS,
        m.almacen,
        { medio: 'cheque', importeCentavos: 1, cheque: { ...CHEQUE, ...datos } },
        AUTOR,
      ).cambioId,
    pasar: (estado: string, datos: Campos = {}) => cambiarEstadoCheque(m.db, 1, { estado, ...datos }, AUTOR),
  };
}

test("a cheque pays its own amount, is no cash, and goes with its payment's undo", () => {
  const { db, almacen, recibir, deuda, deshacer } = cartera();
  // Spaces in the number and hyphens in the CUIT are dropped. An impossible issue date is stored
  // as null, whereas an impossible payment date is refused in the next test.
  const pago = recibir({ numero: ' 12 3', cuit: '20-12345678-6', emision: '2026-02-30' });
  expect(obtenerCheque(db, 1)).toMatchObject({
    numero: '123',
    librador: 'JUAN PAZ',
    cuit: '20123456786',
    emision: null,
  });
  // The debt falls by the cheque's 5,000 cents and not by the 1 cent sent, and the till expects no
  // cash from it.
  expect([deuda(), resumenCaja(db, 1).efectivoEsperadoCentavos]).toEqual([-5000, 0]);
  expect(movimientosCliente(db, almacen)[0]?.detalle).toBe('Cheque N.º 123 del Nación');
  deshacer(pago);
  // Undoing the payment takes the cheque away too; it doesn't remain in the portfolio without a
  // payment behind it.
  expect([deuda(), listarCheques(db, { estado: 'todos' })]).toEqual([0, []]);
});

test('what is no cheque, and what a cheque cannot become', () => {
  const { db, recibir, pasar, rechaza } = cartera();
  // This one stays in the portfolio, so '1 23', which becomes 123, is refused below as a repeat,
  // and `pasar` has a cheque to act on.
  recibir();
  const casos: [() => unknown, string][] = [
    [() => recibir({ banco: ' ' }), 'Escribí el banco del cheque.'],
    [() => recibir({ numero: {} }), 'Escribí el número del cheque.'],
    [() => recibir({ pago: '2026-02-30' }), 'Elegí la fecha de cobro del cheque.'],
    [() => recibir({ emision: '2026-12-02' }), 'La fecha de cobro no puede ser anterior a la de emisión.'],
    [() => recibir({ librador: null }), 'Escribí quién firma el cheque (el librador).'],
    [() => recibir({ cuit: '20123456780' }), 'El CUIT del librador no es válido'],
    [() => recibir({ importeCentavos: 1e11 + 1 }), 'Revisá el importe del cheque.'],
    [() => recibir({ numero: '1 23' }), 'El cheque N.º 123 del Nación ya está en la cartera.'],
    [() => pasar('perdido'), 'Elegí qué pasó con el cheque.'],
    [() => pasar('cartera'), 'El cheque ya figura en cartera.'],
    [() => pasar('cobrado', { fecha: dentroDe(1) }), 'La fecha no puede ser posterior a hoy.'],
    [() => pasar('entregado'), 'Elegí a qué proveedor se lo diste, o escribí a quién.'],
    [() => pasar('entregado', { proveedorId: 9 }), 'Ese proveedor ya no está.'],
    [() => pasar('rechazado', { gastosCentavos: 'mucho' }), 'Revisá los gastos del rechazo.'],
  ];
  // The refusals change nothing: the cheque can still be deposited right after them.
  for (const [hacer, dice] of casos) expect(rechaza(hacer)).toContain(dice);
  pasar('depositado');
  expect(rechaza(() => pasar('cobrado'))).toBe(
    'El cheque está depositado. Sólo se puede cambiar un cheque que está en cartera.',
  );
  expect(rechaza(() => pasar('cartera'))).toBe('Para volverlo a la cartera, deshacé el último cambio.');
  // A bounce charges the customer again, and is refused when that customer is no longer active.
  db.exec('UPDATE clientes SET activo = 0');
  expect(rechaza(() => pasar('rechazado'))).toContain('está dado de baja.');
});

test("handed over it lowers the supplier's account; bounced, the customer owes it again", () => {
  const { db, almacen, recibir, pasar, deuda, dicho, ultimoCambio, deshacer, rechaza } = cartera();
  const pago = recibir();
  pasar('entregado', { proveedorId: 1 });
  const entrega = ultimoCambio();
  expect(dicho()).toBe('Le dio el cheque N.º 123 del Nación ($ 50,00) a Cervecería (baja su cuenta)');
  // The cheque still names its supplier after bouncing, so one can tell who had it.
  expect(pasar('rechazado', { motivo: 'Sin fondos', gastosCentavos: 300 }).proveedor).toBe('Cervecería');
  const rechazo = ultimoCambio();
  expect(cuentaProveedor(db, 1).movimientos).toMatchObject([
    { importeCentavos: -5000, medio: 'cheque', detalle: 'Cheque N.º 123 del Nación' },
  ]);
  // Newest first, from the bottom up: the payment leaves -5,000, the bounce adds 5,000 and gives
  // 0, and the expenses bring it to 300.
  expect(movimientosCliente(db, almacen)).toMatchObject([
    { saldoCentavos: 300, detalle: 'Gastos del cheque rechazado N.º 123 del Nación' },
    { saldoCentavos: 0, detalle: 'Cheque rechazado N.º 123 del Nación: Sin fondos' },
    { saldoCentavos: -5000 },
  ]);
  expect(rechaza(() => deshacer(pago))).toContain('No se puede deshacer: el cheque ya figura rechazado.');
  expect(rechaza(() => deshacer(entrega))).toContain('El cheque se cambió después de esto.');

  // Once bounced, the cheque no longer takes up its number, so the same one can be received again.
  // While that second one is in the portfolio the bounce can't be undone, or there would be two.
  const otraVez = recibir();
  expect(rechaza(() => deshacer(rechazo))).toBe('El cheque N.º 123 del Nación ya está en la cartera.');
  // Newest first: the repeated cheque frees the number, then the bounce and the handover can be
  // undone. The first payment remains, hence the debt of -5,000.
  for (const cambio of [otraVez, rechazo, entrega]) deshacer(cambio);
  expect([deuda(), cuentaProveedor(db, 1).movimientos]).toEqual([-5000, []]);
  expect(obtenerCheque(db, 1)).toMatchObject({
    estado: 'cartera',
    proveedorId: null,
    motivo: null,
    estadoFecha: null,
  });
  // With `restarCuenta` false the cheque is handed over and the supplier's account isn't touched.
  pasar('entregado', { proveedorId: 1, restarCuenta: false });
  expect(cuentaProveedor(db, 1).movimientos).toEqual([]);
});

test('one on the wrong account comes off it as a cheque, also once the till was counted', () => {
  const { db, recibir, pasar, deuda, deshacer, rechaza } = cartera();
  const pago = recibir();
  const otro = cliente(db, 'BAR');
  // Closing the till puts the payment in a counted shift, so what is taken back later falls in
  // shift 2.
  cerrarCaja(db, { contadoCentavos: 0 }, AUTOR);
  pasar('depositado');
  expect(rechaza(() => deshacer(pago))).toBe(
    'No se puede deshacer: el cheque ya figura depositado. Si era de otro cliente, deshacé antes ese cambio en Actividad.',
  );
  deshacer();
  // With the deposit undone the payment still can't be, as its shift is closed. The error carries
  // the payment's id, with which it can be given back.
  expect(() => deshacer(pago)).toThrow(expect.objectContaining({ cobroId: 1 }));
  expect(cobroPorDevolver(db, 1, AUTOR)).toMatchObject({ esSuCheque: true });
  // Cash is asked for, but the cheque itself is what goes back: shift 2 shows -5,000 under cheque
  // and nothing under cash.
  const sacado = devolverCobro(db, TODAS, 1, { medio: 'efectivo' }, AUTOR);
  expect([deuda(), listarCheques(db), resumenCaja(db, 2).porMedio]).toEqual([0, [], { cheque: -5000 }]);

  registrarPagoCliente(db, TODAS, otro, { medio: 'cheque', cheque: CHEQUE }, AUTOR);
  // The same cheque on the right account adds 5,000 to the -5,000 that went out, so the shift ends
  // at 0.
  expect([deuda(otro), resumenCaja(db, 2).porMedio]).toEqual([-5000, { cheque: 0 }]);
  expect(rechaza(() => deshacer(sacado))).toBe('El cheque N.º 123 del Nación ya está en la cartera.');
  // The other customer's payment has to go first, since the cheque can't be in the portfolio
  // twice.
  deshacer();
  deshacer(sacado);
  expect([deuda(), deuda(otro), listarCheques(db).length]).toEqual([-5000, 0, 1]);
});

test('a cheque is good for thirty days from its payment day', () => {
  const { db, recibir } = cartera();
  // Out of order on purpose, with different numbers so that none is refused as a repeat.
  for (const dias of [4, -31, 3, -30, -26, -25]) recibir({ numero: `n${dias}`, pago: dentroDe(dias) });
  // To deposit are 3, -30, -26 and -25: four times 5,000 is 20,000. Day 4 is still too far ahead
  // and -31 has expired, though both count in the 30,000 of the portfolio. About to expire are -30
  // and -26, while -25 isn't yet.
  expect(resumenCheques(db)).toEqual({
    paraDepositar: 4,
    paraDepositarCentavos: 20_000,
    porVencer: 2,
    vencidos: 1,
    carteraCentavos: 30_000,
  });
  expect(listarCheques(db, { plazo: 'porVencer' }).map((c) => c.dias)).toEqual([-30, -26]);
  // The search finds Nación without its accent, the starting day itself is included, and the
  // result goes by payment date and not by order of arrival.
  expect(listarCheques(db, { q: 'nacion', desde: dentroDe(-26) }).map((c) => c.dias)).toEqual([
    -26, -25, 3, 4,
  ]);
});
