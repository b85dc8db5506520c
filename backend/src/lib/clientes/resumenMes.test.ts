/*
 * Checks the monthly account statements: which customers get one, how the balances and totals add
 * up, and which are still to be sent. Movements are placed right at the edges of a month in the
 * shop's time zone, since a statement takes in its first instant and leaves out that of the next
 * month. Past months are read again after later changes, to show what stays as it was and what
 * moves.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, baseConDueno, TODAS, ultimoCambio } from '#pruebas/catalogo.ts';
import { cliente, movimiento } from '#pruebas/clientes.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { cerrarCaja } from '../caja/caja.ts';
import { devolverCobro } from '../caja/devueltos.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { registrarPagoCliente } from './cuenta.ts';
import { obtenerCliente } from './ficha.ts';
import { marcarResumenEnviado, mesAnterior, resumenesPendientes, resumenMesClientes } from './resumenMes.ts';

/** An instant of the shop, where midnight comes three hours after that of UTC. */
function en(cuando: string): Date {
  // A date string without an offset is read in the process's time zone, so the stub has to come
  // before the Date is built. It also governs the month limits worked out by the code under test,
  // until the test ends.
  vi.stubEnv('TZ', 'America/Argentina/Buenos_Aires');
  onTestFinished(() => void vi.unstubAllEnvs());
  return new Date(cuando);
}

test('the statements of a month', async () => {
  const db = baseConDueno();
  const [zoe, ana, beto, carla, dora] = ['ZOE', 'ana', 'BETO', 'CARLA', 'DORA'].map((n) => cliente(db, n));
  if (!zoe || !ana || !beto || !carla || !dora) throw new Error();
  movimiento(db, zoe, en('2026-01-31T23:59:59'), 10_000);
  movimiento(db, zoe, en('2026-02-01T00:00'), 5000);
  // A negative purchase counts against purchases, not as a payment: 5000 - 2000 = 3000.
  movimiento(db, zoe, en('2026-02-10T10:00'), -2000, 'compra');
  movimiento(db, zoe, en('2026-02-28T23:59:59'), -4000);
  movimiento(db, zoe, en('2026-02-15T10:00'), -500, 'ajuste');
  movimiento(db, zoe, en('2026-03-01T00:00'), 7000);
  // Owed all month long; paid everything in it; is owed by the shop; comes only later.
  movimiento(db, ana, en('2025-11-03T10:00'), 1000);
  movimiento(db, beto, en('2026-01-03T10:00'), 1000);
  movimiento(db, beto, en('2026-02-03T10:00'), -1000);
  movimiento(db, carla, en('2026-01-03T10:00'), -1000);
  movimiento(db, dora, en('2026-03-03T10:00'), 1000);

  // The order ignores case, so 'ana' comes before 'BETO'. Carla has a credit and no movement in
  // February, and Dora's balance at its end is 0, so neither is listed.
  const [deAna, deBeto, deZoe, ...otros] = await resumenMesClientes(db, '2026-02');
  expect(otros).toEqual([]);
  expect(deAna).toMatchObject({ nombre: 'ana', movimientos: [], saldoCierreCentavos: 1000 });
  expect(deBeto).toMatchObject({ nombre: 'BETO', pagosCentavos: 1000, saldoCierreCentavos: 0 });
  // Balances are worked back from today's 15,500: less March's 7000 it closes at 8500, and less
  // the 5500 moved since February began it opens at 10,000. Movements follow their dates, not the
  // order of insertion.
  expect(deZoe).toEqual({
    clienteId: zoe,
    nombre: 'ZOE',
    telefono: null,
    saldoAnteriorCentavos: 10_000,
    movimientos: [
      { fecha: '2026-02-01T03:00:00.000Z', tipo: 'compra', importeCentavos: 5000 },
      { tipo: 'compra', importeCentavos: -2000 },
      { tipo: 'ajuste', importeCentavos: -500 },
      { tipo: 'pago', importeCentavos: -4000 },
    ].map((m) => expect.objectContaining(m)),
    comprasCentavos: 3000,
    pagosCentavos: 4000,
    ajustesCentavos: -500,
    saldoCierreCentavos: 8500,
    enviado: null,
  });
  for (const mes of ['', '2026-13', '2026-2', '2026-02-01']) {
    // The month is checked before any promise exists, so the error is thrown directly and needs no
    // await. An empty string is refused too: the default month stands in just for undefined.
    expect(() => resumenMesClientes(db, mes)).toThrow('Elegí el mes.');
  }
});

test('a payment that is given back later stays on the statement of its month', async () => {
  const db = baseConDueno();
  const ana = cliente(db, 'ANA');
  movimiento(db, ana, en('2026-01-10T10:00'), 5000);
  enElMomento(en('2026-01-20T10:00'));
  registrarPagoCliente(db, TODAS, ana, { medio: 'efectivo', importeCentavos: 3000 }, AUTOR);
  cerrarCaja(db, { contadoCentavos: 3000 }, AUTOR);
  const enero = await resumenMesClientes(db, '2026-01');

  vi.setSystemTime(en('2026-02-03T10:00'));
  devolverCobro(db, TODAS, 1, { medio: 'efectivo' }, AUTOR);
  const devolucion = ultimoCambio(db);
  // Giving the payment back adds an adjustment dated in February and leaves the January payment
  // active, so January still closes at 5000 - 3000 = 2000.
  expect(await resumenMesClientes(db, '2026-01')).toEqual(enero);
  const febrero = [
    expect.objectContaining({ tipo: 'ajuste', importeCentavos: 3000, detalle: 'Pago devuelto' }),
  ];
  expect(await resumenMesClientes(db, '2026-02')).toMatchObject([
    { saldoAnteriorCentavos: 2000, movimientos: febrero, saldoCierreCentavos: 5000 },
  ]);
  expect(obtenerCliente(db, ana).saldoCentavos).toBe(5000);

  // With the adjustment undone February has no movements, yet Ana keeps a statement because she
  // still owes 2000 at its end.
  deshacer(db, devolucion, AUTOR);
  expect(await resumenMesClientes(db, '2026-02')).toMatchObject([
    { saldoAnteriorCentavos: 2000, movimientos: [], saldoCierreCentavos: 2000 },
  ]);
});

test('the statements of last month wait until the 10th', async () => {
  const db = baseConDueno();
  const ana = cliente(db, 'ANA');
  // This is already 02:00 of January 1 in UTC, but still December for the shop.
  movimiento(db, ana, en('2025-12-31T23:00'), 1000);
  movimiento(db, cliente(db, 'BETO'), en('2025-12-01T10:00'), 1000);
  movimiento(db, cliente(db, 'CARLA'), en('2026-01-01T00:00'), 1000);
  // In UTC this is the 11th; the limit goes by the local day.
  const diez = en('2026-01-10T23:30');
  expect(mesAnterior(diez)).toBe('2025-12');
  expect(resumenesPendientes(db, diez)).toEqual({ mes: '2025-12', clientes: 2 });
  expect(resumenesPendientes(db, en('2026-01-11T00:00'))).toBeNull();

  marcarResumenEnviado(db, ana, '2025-12', AUTOR);
  // Marking twice updates the same row, so the count falls from 2 to 1 and no further.
  marcarResumenEnviado(db, ana, '2025-12', AUTOR);
  expect(resumenesPendientes(db, diez)).toEqual({ mes: '2025-12', clientes: 1 });
  const enviados = (await resumenMesClientes(db, '2025-12')).map((r) => r.enviado !== null);
  expect(enviados).toEqual([true, false]);
  expect(() => marcarResumenEnviado(db, 99, '2025-12', AUTOR)).toThrow('No encontramos ese cliente.');
  expect(() => marcarResumenEnviado(db, ana, 'diciembre', AUTOR)).toThrow('Elegí el mes.');
});
