/*
 * Runs sales through the API from reservation to delivery or annulment, and checks the answers,
 * the log, the till and the units. Each test builds its own dealership with `agenciaDePrueba`, so
 * ids start at 1 and nothing carries over. Amounts are in centavos, and a unit costs 100,000
 * unless its price is given. `rechazo` gives the status with the message, or just '200' when the
 * request went through, and `bien` gives the body of a successful one.
 */
import { expect, test } from 'vitest';
import { agenciaDePrueba, bien, rechazo } from '#pruebas/rodados.ts';
import { ejecutar, sql } from '../../../db/sql.ts';

const USADO = { marca: 'Ford', modelo: 'Ka', dominio: 'KKK111', valorCentavos: 30_000 };
/**
 * Ten US cents at a quote with three decimals: 10,005.55 centavos, which round to 10,006.
 */
const DOLARES = { moneda: 'USD', importeCentavos: 10, cotizacion: 1000.555 };
const BAJO_EL_PISO = '400 Ese precio está por debajo de lo que autorizó el dueño.';
const SIN_COTIZACION = '400 Falta la cotización del dólar.';

test('a sale goes from its reservation to its delivery, and back step by step', async () => {
  const { db, dueno, vendedor, unidad, clienteId, leer, anotado, cobros, deshacer } = await agenciaDePrueba();
  // Columns that the sale's form doesn't send, filled in directly to see below that saving the
  // buyer's phone leaves them alone.
  ejecutar(
    db,
    sql`UPDATE clientes SET tope_centavos = 500, notas = 'Vecina', direccion = 'Mitre 1', talle = 'M'`,
  );
  const unidadId = await unidad({ costoCentavos: 60_000 });
  const reserva = await dueno.post('/operaciones', {
    unidadId,
    clienteId,
    comprador: { telefono: '341 555' },
    gastosTransferenciaCentavos: 5000,
    creditoTerceroCentavos: 20_000,
    creditoTerceroEntidad: 'Banco',
    tomas: [USADO],
    sena: DOLARES,
  });
  // The total is 100,000 plus 5,000 of costs. The trade-in's 30,000, the deposit's 10,006 and the
  // credit's 20,000 leave 44,994, and the profit is 100,000 less the cost of 60,000.
  expect(reserva.cuerpo).toMatchObject({
    numero: 1,
    reservaHasta: '2026-03-09',
    totalCentavos: 105_000,
    pagadoCentavos: 10_006,
    faltaCentavos: 44_994,
    gananciaCentavos: 40_000,
    tomas: [{ unidad: 'FORD KA', valorCentavos: 30_000 }],
  });
  expect(anotado()).toBe(
    'Reservó FIAT UNO para MARTA RÍOS por $ 1.000,00 con seña de US$ 0,10 (operación N.º 1)',
  );
  expect(cobros()).toEqual([
    {
      tipo: 'unidad',
      concepto: 'Seña de la operación N.º 1 (FIAT UNO)',
      pesos: 10_006,
      dolares: 10,
      cotizacion: 1000.555,
    },
  ]);
  // The deposit's quote also becomes the day's, kept with two decimals.
  expect((await leer('/rodados/config')).cotizacion.valor).toBe(1000.56);
  // The trade-in enters the stock as unit 2, and what was allowed for it is its cost.
  expect(await leer('/unidades/2')).toMatchObject({
    origen: 'toma',
    costoCentavos: 30_000,
    origenNombre: 'MARTA RÍOS',
  });
  // `raw` gives the row as an array in the order of the columns; only the phone has changed.
  expect(
    db.prepare('SELECT telefono, direccion, tope_centavos, notas, talle FROM clientes').raw().get(),
  ).toEqual(['341 555', 'Mitre 1', 500, 'Vecina', 'M']);

  const paso = (cual: string, datos?: object) => dueno.post(`/operaciones/1/${cual}`, datos);
  expect(rechazo(await paso('entrega'))).toBe('400 Primero firmá el boleto.');
  expect(rechazo(await paso('boleto'))).toBe('400 Falta el DNI o CUIT del comprador.');
  // The document comes with the contract itself and is enough for it. February 30 doesn't exist,
  // so the contract gets today's date.
  const boleto = await paso('boleto', { comprador: { documento: '30111222' }, fecha: '2026-02-30' });
  expect(boleto.cuerpo.boletoFecha).toBe('2026-03-02');
  // With 44,994 missing, 45,095 is 101 too much and is refused. The next one is 100 over, and is
  // accepted with nothing left to pay.
  expect(rechazo(await paso('pagos', { importeCentavos: 45_095 }))).toBe(
    '400 Ese pago supera lo que falta ($ 449,94).',
  );
  // Sent as a deposit, but logged as a payment, since the contract is already signed.
  expect((await paso('pagos', { importeCentavos: 45_094, tipo: 'sena' })).cuerpo.faltaCentavos).toBe(0);
  expect(anotado()).toBe('Cobró $ 450,94 de MARTA RÍOS (pago de la operación N.º 1)');
  // The till keeps the currencies apart: the deposit's ten cents are expected in dollars and don't
  // add to the pesos.
  expect((await leer('/caja')).actual).toMatchObject({
    efectivoEsperadoCentavos: 45_094,
    dolares: { esperadoCentavos: 10 },
  });

  expect(rechazo(await paso('entrega', { km: 2_000_001 }))).toBe('400 Revisá los kilómetros.');
  // The refused mileage left the sale undelivered, so the same step can be tried again. Keys given
  // as a word end up null, and a 1 counts as true.
  const entrega = await paso('entrega', { km: 900, llaves: 'dos', conPapeles: 1 });
  expect(entrega.cuerpo.entrega).toEqual({
    fecha: '2026-03-02',
    km: 900,
    llaves: null,
    conPapeles: true,
    detalle: null,
  });
  expect(await leer('/unidades/1')).toMatchObject({ estado: 'entregada', km: 900, operacionId: 1 });
  expect(rechazo(await vendedor.post('/operaciones/1/anular', { motivo: 'x' }))).toBe(
    '400 La unidad ya se entregó: no se puede anular.',
  );
  expect(rechazo(await paso('tomas', USADO))).toBe('400 La operación ya se entregó.');

  // Neither earlier step can be undone while a later one stands.
  expect(rechazo(await deshacer(reserva))).toBe('400 Esa operación ya avanzó.');
  expect(rechazo(await deshacer(boleto))).toBe('400 La operación ya avanzó.');
  // Newest first, the one order that works. The undone reservation remains as an annulled
  // operation.
  for (const cambio of [entrega, boleto, reserva]) bien(await deshacer(cambio));
  expect(await leer('/operaciones/1')).toMatchObject({
    anuladaMotivo: 'Deshecha',
    pagadoCentavos: 0,
    tomas: [],
  });
  // One unit is left: the trade-in went away with the reservation that brought it in.
  expect(await leer('/unidades')).toMatchObject([{ id: 1, estado: 'disponible', operacionId: null }]);
  expect(cobros()).toEqual([]);
});

test('a refused reservation leaves nothing: no quote, buyer’s data, trade-in or shift', async () => {
  const { dueno, unidad, operacion, clienteId, todo } = await agenciaDePrueba();
  // Takes unit 1, which gives the case of a unit that is already reserved.
  await operacion();
  const buena = {
    unidadId: await unidad(),
    clienteId,
    comprador: { documento: '1' },
    tomas: [USADO],
    sena: DOLARES,
  };
  // Everything stored, to be compared after all the refusals.
  const antes = todo();
  // Each case spoils one part of a request that is otherwise good. Some fail late, after other
  // parts were processed: of two equal trade-ins, the second collides with the plate of the first.
  // In the last case, 30,000 and 10,006 exceed a price of 39,000.
  for (const [datos, mensaje] of [
    [{ unidadId: 99 }, 'Elegí la unidad que se vende.'],
    [{ unidadId: 1 }, 'Esa unidad está reservada.'],
    [{ clienteId: null }, 'Elegí el comprador.'],
    [{ precioCentavos: 0 }, 'Revisá el precio.'],
    [{ creditoTerceroCentavos: 1 }, 'Escribí qué banco o financiera da el crédito.'],
    [{ reservaHasta: '2026-03-01' }, 'La reserva tiene que vencer hoy o después.'],
    [{ tomas: [USADO, USADO] }, 'Ya hay una unidad con el dominio KKK 111 en el local.'],
    [{ tomas: [null] }, 'Revisá el valor del usado.'],
    [{ sena: { ...DOLARES, cotizacion: '' } }, 'Escribí la cotización del dólar.'],
    [{ sena: { ...DOLARES, cotizacion: 0.001 } }, 'Revisá la cotización.'],
    [{ sena: { ...DOLARES, importeCentavos: 1e8 }, precioCentavos: 1e13 }, 'Revisá el importe.'],
    [{ precioCentavos: 39_000 }, 'Lo que entrega el comprador supera el precio.'],
  ] as const) {
    expect(rechazo(await dueno.post('/operaciones', { ...buena, ...datos }))).toBe(`400 ${mensaje}`);
  }
  expect(todo()).toEqual(antes);
});

test('a seller stays above the floor in either currency, and sets none', async () => {
  const { dueno, vendedor, unidad, clienteId, cotizar, leer } = await agenciaDePrueba();
  const unidadId = await unidad({ moneda: 'USD', precioCentavos: 1000, precioMinimoCentavos: 900 });
  const reservar = (datos: object) => vendedor.post('/operaciones', { unidadId, clienteId, ...datos });
  expect(rechazo(await reservar({ precioCentavos: 899 }))).toBe(BAJO_EL_PISO);
  // Without a price the unit's own has to be converted, and with one the floor has to be; both
  // need a quote.
  expect(rechazo(await reservar({ moneda: 'ARS' }))).toBe(SIN_COTIZACION);
  expect(rechazo(await reservar({ moneda: 'ARS', precioCentavos: 5000 }))).toBe(SIN_COTIZACION);
  await cotizar(1000);
  // At 1000 this makes 899 US cents, one under the floor.
  expect(rechazo(await reservar({ moneda: 'ARS', precioCentavos: 899_000 }))).toBe(BAJO_EL_PISO);

  // The price is left out, so it is the unit's 1000 US cents at 1000. The floor that the seller
  // sends for the trade-in is dropped, as the null below shows.
  const reserva = await reservar({ moneda: 'ARS', tomas: [{ ...USADO, precioMinimoCentavos: 1 }] });
  expect(reserva.cuerpo).toMatchObject({ moneda: 'ARS', precioCentavos: 1_000_000, gananciaCentavos: null });
  expect((await leer('/unidades/2')).precioMinimoCentavos).toBeNull();
  expect(rechazo(await vendedor.put('/operaciones/1/condiciones', { precioCentavos: 899_000 }))).toBe(
    BAJO_EL_PISO,
  );
  // The owner may go below the floor. From then on the seller can't change even the notes, because
  // the saved price is checked along with them.
  expect(rechazo(await dueno.put('/operaciones/1/condiciones', { precioCentavos: 899_000 }))).toBe('200');
  expect(rechazo(await vendedor.put('/operaciones/1/condiciones', { notas: 'Hola' }))).toBe(BAJO_EL_PISO);
});

test('without the feature of dollars, a sale and its payments are in pesos', async () => {
  const { db, unidad, operacion, cotizar, leer } = await agenciaDePrueba();
  await cotizar(100);
  ejecutar(db, sql`REPLACE INTO ajustes VALUES ('funciones_apagadas', '["moneda_dolar"]', '')`);
  // The unit's 50 US cents at 100 make 5000 centavos. The deposit's currency and quote are
  // ignored, and its 10 are taken as centavos of a peso.
  await operacion({ unidadId: await unidad({ moneda: 'USD', precioCentavos: 50 }), sena: DOLARES });
  expect(await leer('/operaciones/1')).toMatchObject({
    moneda: 'ARS',
    precioCentavos: 5000,
    pagadoCentavos: 10,
  });
});

test('conditions and their undo never leave the buyer further over the total', async () => {
  const { dueno, operacion, firmar, deshacer } = await agenciaDePrueba();
  await operacion();
  const cambiar = (datos: object) => dueno.put('/operaciones/1/condiciones', datos);
  const SUPERA = '400 Con ese precio, lo que ya entregó el comprador supera el total.';
  const suba = await cambiar({ precioCentavos: 120_000 });
  // Today is the earliest date allowed.
  const plazo = await dueno.post('/operaciones/1/reserva', { hasta: '2026-03-02' });
  // A hundred over the price of 120,000, which is still accepted and sets the excess that the next
  // changes are measured against.
  await dueno.post('/operaciones/1/pagos', { importeCentavos: 120_100 });
  const notas = await cambiar({ notas: 'Pagó de más' });
  expect(notas.cuerpo).toMatchObject({ notas: 'Pagó de más', precioCentavos: 120_000 });
  // One centavo less takes the excess from 100 to 101.
  expect(rechazo(await cambiar({ precioCentavos: 119_999 }))).toBe(SUPERA);
  await deshacer(notas);
  // Going back to 100,000 would leave the buyer 20,100 over, so the undo is refused just as the
  // change would be.
  expect(rechazo(await deshacer(suba))).toBe(SUPERA);
  const otrasNotas = await cambiar({ notas: 'Pagó de más' });

  await firmar(1);
  // The extension can't be undone once the contract is signed, but the conditions can until the
  // delivery, and again after that is undone.
  expect(rechazo(await deshacer(plazo))).toBe('400 La operación ya avanzó.');
  const entrega = await dueno.post('/operaciones/1/entrega');
  expect(rechazo(await deshacer(otrasNotas))).toBe('400 La operación ya avanzó.');
  await deshacer(entrega);
  expect(rechazo(await deshacer(otrasNotas))).toBe('200');
});

test('only the owner delivers with a balance, which is collected afterwards', async () => {
  const { dueno, vendedor, operacion, firmar, anotado, deshacer, leer, cerrarCaja } = await agenciaDePrueba();
  await firmar(await operacion());
  // The seller sends the confirmation and is refused all the same, with advice to ask the owner.
  // The owner, without it, is told to tick the box.
  expect((await vendedor.post('/operaciones/1/entrega', { conSaldo: true })).cuerpo.error).toEqual({
    mensaje: 'Falta cobrar $ 1.000,00.',
    comoSeguir: 'Cobralo antes de entregar, o pedile al dueño que autorice la entrega con saldo.',
  });
  expect((await dueno.post('/operaciones/1/entrega')).cuerpo.error.comoSeguir).toContain(
    '"Entregar con saldo pendiente"',
  );
  await dueno.post('/operaciones/1/entrega', { conSaldo: true });
  expect(anotado()).toBe('Entregó FIAT UNO a MARTA RÍOS (operación N.º 1), con saldo de $ 1.000,00');

  // Collecting needs no special permission, even after the delivery.
  const pagar = () => vendedor.post('/operaciones/1/pagos', { importeCentavos: 100_000 });
  await deshacer(await pagar());
  // An undone payment stays in the list, inactive, and its amount is missing again.
  expect(await leer('/operaciones/1')).toMatchObject({ faltaCentavos: 100_000, pagos: [{ activo: false }] });
  const pago = await pagar();
  await cerrarCaja();
  // Once its shift is closed, a payment can't be undone any more.
  expect(rechazo(await deshacer(pago))).toBe('400 Ese cobro es de una caja que ya se cerró.');
});

test("a sale's profit stays at the quote of the day of its contract", async () => {
  const { unidad, operacion, firmar, cotizar, leer, llega, planilla, deshacer } = await agenciaDePrueba();
  const unidadId = await unidad({ moneda: 'USD', costoCentavos: 1000, precioCentavos: 1500 });
  const ganancia = async () => (await leer('/operaciones/1')).gananciaCentavos;
  await cotizar(1000);
  await operacion({ unidadId, moneda: 'ARS', precioCentavos: 1_500_000 });
  await cotizar(1100);
  // A reservation follows today's quote and not that of its own day: 1,500,000 less 1000 US cents
  // at 1100 leave 400,000.
  expect(await ganancia()).toBe(400_000);
  const boleto = await firmar(1);
  // The quote was mistyped.
  await cotizar(1200);
  // A new quote on the day of the contract reaches the contract too: 1,500,000 less 1,200,000.
  expect(await ganancia()).toBe(300_000);
  await llega('2026-06-02');
  await cotizar(1600);
  // On a later day it no longer does: 1600 changes nothing.
  expect(await ganancia()).toBe(300_000);
  // The sheet gives the same profit in pesos: 300,000 centavos are 3000.
  expect((await planilla('/operaciones/exportar'))[1]).toContain(3000);
  await deshacer(boleto);
  // Without the contract today's quote counts again: 1,500,000 less 1,600,000 is a loss of
  // 100,000.
  expect(await ganancia()).toBe(-100_000);
});

test("a sale's profit goes by its own last payment, and by no other buyer's nor one that was undone", async () => {
  const { dueno, unidad, operacion, firmar, cotizar, leer, deshacer } = await agenciaDePrueba();
  const vender = async () => {
    const unidadId = await unidad({ moneda: 'USD', costoCentavos: 1000, precioCentavos: 1500 });
    const id = await operacion({ unidadId, moneda: 'ARS', precioCentavos: 1_500_000 });
    await firmar(id);
    return id;
  };
  await cotizar(1000);
  // Both contracts are signed at 1000, so each starts with a profit of 500,000.
  const [suya, ajena] = [await vender(), await vender()];
  const pagar = async (id: number, cotizacion: number) => {
    const pago = await dueno.post(`/operaciones/${id}/pagos`, { ...DOLARES, cotizacion });
    bien(pago);
    return pago;
  };
  const ganancias = async () => [
    (await leer(`/operaciones/${suya}`)).gananciaCentavos,
    (await leer(`/operaciones/${ajena}`)).gananciaCentavos,
  ];
  await pagar(ajena, 1300);
  // The payment at 1300 brings its own sale down to 200,000; the other, signed on the same day,
  // keeps its quote.
  expect(await ganancias()).toEqual([500_000, 200_000]);
  await pagar(suya, 1100);
  const error = await pagar(suya, 110);
  // The newest payment rules, even with a wrong quote: at 110 the cost is just 110,000.
  expect(await ganancias()).toEqual([1_390_000, 200_000]);
  await deshacer(error);
  // With the mistake undone, the payment at 1100 counts again, and not the contract's 1000.
  expect(await ganancias()).toEqual([400_000, 200_000]);
});

test('an annulment gives back each payment at its own quote, once', async () => {
  const { dueno, operacion, plan, cotizar, cobros, anotado, deshacer, leer } = await agenciaDePrueba();
  await operacion({ tomas: [USADO] });
  const pago = await dueno.post('/operaciones/1/pagos', { ...DOLARES, cotizacion: 1000 });
  await plan({ operacionId: 1 });
  // The quote doubles after the payment, which tells a refund at today's quote from one at the
  // payment's own.
  await cotizar(2000);
  const anular = (datos: object) => dueno.post('/operaciones/1/anular', datos);
  expect(rechazo(await anular({}))).toBe('400 Escribí por qué se anula.');
  // `pagadoCentavos` is what the user saw as paid. It differs from what is paid now, so the
  // annulment is refused.
  const vieja = { motivo: 'Desistió', pagos: 'devolver', tomas: 'devolver', pagadoCentavos: 1 };
  expect(rechazo(await anular(vieja))).toMatch('400 Ahora lleva pagados ');

  const anulada = await anular({ motivo: 'Desistió', pagos: 'devolver', tomas: 'devolver' });
  expect(anulada.cuerpo).toMatchObject({
    estado: 'anulada',
    pagadoCentavos: 0,
    financiadoCentavos: 0,
    plan: null,
  });
  expect(anotado()).toBe(
    'Anuló la operación N.º 1 (FIAT UNO, MARTA RÍOS): Desistió; se devolvieron $ 100,00, el usado se devolvió',
  );
  // The same ten cents leave as 10,000 centavos. At today's quote they would be 20,000.
  expect(cobros()[1]).toMatchObject({
    tipo: 'unidad_devolucion',
    pesos: -10_000,
    dolares: -10,
    cotizacion: 1000,
  });
  // The trade-in goes back to its owner and the unit is for sale again.
  expect(await leer('/unidades?estado=todas')).toMatchObject([
    { estado: 'devuelta' },
    { estado: 'disponible' },
  ]);
  expect(rechazo(await deshacer(pago))).toBe('400 Esa operación está anulada.');
  // An annulment can't be undone, and the payments it gave back can't be given back again by
  // undoing them.
  expect(rechazo(await deshacer(anulada))).toBe('400 Ese movimiento no se puede deshacer.');
  expect(rechazo(await dueno.post('/operaciones/1/pagos', DOLARES))).toBe('400 Esa operación está anulada.');
});

test('a trade-in that is being sold can stay as a purchase, but not go back', async () => {
  const { dueno, operacion, anotado, deshacer, leer, cobros } = await agenciaDePrueba();
  await operacion({ sena: { importeCentavos: 500 } });
  const toma = await dueno.post('/operaciones/1/tomas', USADO);
  expect(anotado()).toBe('Tomó FORD KA (KKK 111) en parte de pago de la operación N.º 1 por $ 300,00');
  // Unit 2 is the trade-in, now reserved in a second sale.
  await operacion({ unidadId: 2, precioCentavos: 40_000 });
  expect(rechazo(await deshacer(toma))).toBe('400 Ese usado ya está en otra operación.');
  expect(
    rechazo(
      await dueno.post('/operaciones/1/anular', { motivo: 'No', pagos: 'devolver', tomas: 'devolver' }),
    ),
  ).toBe('400 Uno de los usados tomados ya está en otra operación.');
  // Without instructions for them, the deposit and the trade-in stay with the dealership.
  await dueno.post('/operaciones/1/anular', { motivo: 'No' });
  expect(anotado()).toMatch(/No; la seña queda para la agencia, el usado queda como compra$/);
  // It no longer belongs to a sale in force, so its origin becomes a purchase, while its own
  // reservation goes on.
  expect(await leer('/unidades/2')).toMatchObject({ origen: 'compra', estado: 'reservada' });
  // Just the deposit: nothing was paid back.
  expect(cobros()).toHaveLength(1);
});

test('undoing a reservation annuls its plan, unless that was collected', async () => {
  const { dueno, vendedor, unidad, clienteId, plan, deshacer, leer } = await agenciaDePrueba();
  const reserva = await dueno.post('/operaciones', { unidadId: await unidad(), clienteId });
  await plan({ operacionId: 1 });
  // Five centavos are enough to block both the undo and the annulment.
  const cobro = await dueno.post('/financiacion/planes/1/cobrar', { importeCentavos: 5 });
  expect(rechazo(await deshacer(reserva))).toBe('400 La operación tiene cuotas cobradas.');
  expect(rechazo(await vendedor.post('/operaciones/1/anular', { motivo: 'No' }))).toBe(
    '400 La operación tiene cuotas cobradas.',
  );
  // The collection goes first; after it, undoing the reservation also annuls the plan.
  await deshacer(cobro);
  await deshacer(reserva);
  expect((await leer('/financiacion/planes/1')).estado).toBe('anulado');
  expect((await leer('/operaciones/1')).financiadoCentavos).toBe(0);
});

test('the owner ends a delivered sale whose till has closed: what is given back leaves today’s', async () => {
  const { dueno, vendedor, operacion, unidad, firmar, plan, leer, anotado, cobros, cerrarCaja, llega } =
    await agenciaDePrueba();
  await operacion({ sena: { importeCentavos: 60_000 } });
  await firmar(1);
  await plan({ operacionId: 1, metodo: 'directo', tasa: 10 });
  // Goes through without confirming a balance: the deposit covers 60,000, and the plan the other
  // 40,000.
  await dueno.post('/operaciones/1/entrega');
  await dueno.post('/financiacion/planes/1/cobrar', { importeCentavos: 14_000 });
  // The shift that took in the deposit and the instalment is closed, and days pass, so a refund
  // can't come out of it.
  await cerrarCaja();
  await llega('2026-03-20');
  const BAJA = `/clientes/${(await leer('/operaciones/1')).clienteId}`;
  // A customer with a running plan can't be removed. The last line of this test tries again once
  // nothing is owed.
  expect(rechazo(await dueno.delete(BAJA))).toBe(
    '400 MARTA RÍOS todavía debe una parte de la operación N.º 1 (FIAT UNO).',
  );
  // Only the instalments are given back; the deposit isn't mentioned and therefore stays.
  const datos = { motivo: 'Devolvió el auto', cuotas: 'devolver' };
  expect((await vendedor.post('/operaciones/1/anular', datos)).cuerpo.error.comoSeguir).toContain('al dueño');

  expect(bien(await dueno.post('/operaciones/1/anular', datos))).toMatchObject({
    estado: 'anulada',
    plan: null,
  });
  expect(anotado()).toMatch(/la seña queda para la agencia, se devolvieron \$ 140,00 de cuotas$/);
  expect(cobros().map((c) => (c as { pesos: number }).pesos)).toEqual([60_000, 14_000, -14_000]);
  // The new shift took nothing in, so the refund leaves it at 14,000 below zero.
  expect((await leer('/caja')).actual.efectivoEsperadoCentavos).toBe(-14_000);
  expect(await leer('/financiacion/planes/1')).toMatchObject({ estado: 'anulado', pagadoCentavos: 0 });
  expect((await leer('/financiacion/cobranza')).atrasadas).toEqual([]);

  // Its car can be sold again; one that was taken in again meanwhile isn't there twice.
  await firmar(await operacion({ unidadId: 1 }));
  await dueno.post('/operaciones/2/entrega', { conSaldo: true });
  await unidad({ dominio: 'AAA101' });
  bien(await dueno.post('/operaciones/2/anular', { motivo: 'Volvió' }));
  // The plate is already in stock as another unit, so the one that comes back from the sale is
  // taken out of use instead of being offered again.
  expect(await leer('/unidades?estado=todas&orden=dias')).toMatchObject([
    { id: 1, estado: 'baja' },
    { estado: 'disponible' },
  ]);
  expect(rechazo(await dueno.delete(BAJA))).toBe('200');
});

test('the lender pays its part whenever it does, and is owed until then', async () => {
  const { dueno, operacion, firmar, leer, anotado, deshacer } = await agenciaDePrueba();
  await firmar(
    await operacion({
      sena: { importeCentavos: 70_000 },
      creditoTerceroCentavos: 30_000,
      creditoTerceroEntidad: 'Banco Sur',
    }),
  );
  // The deposit's 70,000 and the promised 30,000 cover the price, so the unit can leave without a
  // balance.
  expect(bien(await dueno.post('/operaciones/1/entrega'))).toMatchObject({
    faltaCentavos: 0,
    creditoPendienteCentavos: 30_000,
  });
  // The list and the summary have to agree on what is still to be collected.
  const debidas = async () => [
    (await leer('/operaciones')).length,
    (await leer('/rodados/resumen')).entregadasSinCobrar,
  ];
  expect(await debidas()).toEqual([1, 1]);

  const pagar = (importeCentavos: number, tipo = 'credito') =>
    dueno.post('/operaciones/1/pagos', { tipo, medio: 'transferencia', importeCentavos });
  // A lender may pay up to 100 centavos more than it owes, and this is 101 more.
  expect(rechazo(await pagar(30_101))).toBe('400 Ese pago supera lo que falta ($ 300,00).');
  // The buyer owes nothing, and a payment of theirs can't stand in for the lender's.
  expect(rechazo(await pagar(30_000, 'pago'))).toBe('400 Ese pago supera lo que falta ($ 0,00).');
  const parte = await pagar(10_000);
  expect(anotado()).toBe('Cobró $ 100,00 de Banco Sur (crédito de la operación N.º 1)');
  expect(parte.cuerpo).toMatchObject({ faltaCentavos: 0, creditoPendienteCentavos: 20_000 });
  // Still 100,000, as the credit only moved from pending to paid.
  expect(bien(await pagar(20_000)).cubiertoCentavos).toBe(100_000);
  expect(await debidas()).toEqual([0, 0]);
  // With 10,000 of the credit due again, the sale returns to both counts.
  await deshacer(parte);
  expect(await debidas()).toEqual([1, 1]);
});

test('the list and its sheet go by state, days and search', async () => {
  const { dueno, vendedor, unidad, operacion, leer, llega, planilla } = await agenciaDePrueba();
  // A unit in dollars sold in pesos with no quote at all: its profit can't be worked out, and its
  // cell in the sheet stays empty.
  await operacion({
    unidadId: await unidad({ dominio: 'AB123CD', moneda: 'USD' }),
    moneda: 'ARS',
    precioCentavos: 7,
  });
  await llega('2026-03-04');
  await dueno.post(`/operaciones/${await operacion()}/anular`, { motivo: 'No' });
  // Without a state, just open sales appear. Words may match across buyer and unit and without
  // accents, "AB 123" finds a plate, "2" finds the number, and a percent sign is plain text and no
  // wildcard.
  for (const [consulta, numeros] of [
    ['', [1]],
    ['estado=anulada', [2]],
    ['estado=todas&q=rios fiat', [2, 1]],
    ['estado=todas&q=AB 123', [1]],
    ['estado=todas&q=2', [2]],
    ['estado=todas&q=%25', []],
    ['estado=todas&desde=2026-03-03', [2]],
    ['estado=todas&hasta=2026-03-03&desde=0001-01-01', [1]],
  ] as const) {
    expect(
      (await leer(`/operaciones?${consulta}`)).map((o: { numero: number }) => o.numero),
      consulta,
    ).toEqual(numeros);
  }
  const [titulos, fila] = await planilla('/operaciones/exportar');
  // Seven centavos are 0.07 pesos in the sheet.
  expect([titulos?.length, titulos?.[15], fila?.[8], fila?.[15] ?? null]).toEqual([
    18,
    'Ganancia estimada',
    0.07,
    null,
  ]);
  // A seller's sheet lacks the profit column altogether.
  expect((await planilla('/operaciones/exportar', vendedor))[0]).toHaveLength(17);
});

test('what went away with an undone or annulled reservation is not undone a second time', async () => {
  const { dueno, unidad, clienteId, deshacer } = await agenciaDePrueba();
  const reserva = await dueno.post('/operaciones', { unidadId: await unidad(), clienteId });
  const usado = { marca: 'Ford', modelo: 'Ka', dominio: 'KKK111', valorCentavos: 500 };
  // Changes of the first operation, whose log entries outlive it.
  const cambios = [
    await dueno.post('/operaciones/1/pagos', { importeCentavos: 500 }),
    await dueno.post('/operaciones/1/tomas', usado),
  ];
  bien(await deshacer(reserva));
  // The same unit is reserved again, so a late undo that went through would disturb a different
  // sale.
  const otra = await dueno.post('/operaciones', { unidadId: 1, clienteId });
  await dueno.post('/operaciones/2/anular', { motivo: 'Desistió' });
  for (const cambio of [...cambios, otra])
    expect(rechazo(await deshacer(cambio))).toBe('400 Esa operación está anulada.');
});

// 8110 US cents at 1233 are 9,999,630 centavos, 370 short, and 7871 at 1270.5 are 105.5 over. No
// other number of cents comes nearer to 10,000,000, so each settles the debt in full.
test.each([
  ['a little less', 1233, 8110],
  ['a little more', 1270.5, 7871],
])(
  'paid in dollars, the nearest cent settles a debt in pesos: %s',
  async (_, cotizacion, importeCentavos) => {
    const { dueno, unidad, operacion, plan, leer } = await agenciaDePrueba();
    const dolares = { moneda: 'USD', importeCentavos, cotizacion };
    const vender = async (datos = {}) =>
      operacion({ unidadId: await unidad({ precioCentavos: 10_000_000 }), ...datos });
    // The same money three ways: as a payment, as a deposit and as an instalment. Each has to be
    // credited as exactly the amount owed.
    await dueno.post(`/operaciones/${await vender()}/pagos`, dolares);
    await vender({ sena: dolares });
    for (const id of [1, 2]) {
      expect(await leer(`/operaciones/${id}`)).toMatchObject({
        pagadoCentavos: 10_000_000,
        faltaCentavos: 0,
      });
    }
    const planId = await plan({ operacionId: await vender() });
    await dueno.post(`/financiacion/planes/${planId}/cobrar`, dolares);
    expect(await leer(`/financiacion/planes/${planId}`)).toMatchObject({
      estado: 'terminado',
      saldoCentavos: 0,
    });
  },
);

// The debt is 2,272.73 dollars. 2272 fall 73 cents short and 2273 are 27 cents over, both less
// than a dollar.
test.each([2272, 2273])('whole dollars settle what is less than one off: US$ %i', async (dolares) => {
  const { dueno, unidad, operacion, plan, leer } = await agenciaDePrueba();
  const pago = { moneda: 'USD', importeCentavos: dolares * 100, cotizacion: 1100 };
  // US$ 2.272,73
  const enPesos = { unidadId: await unidad({ precioCentavos: 250_000_000 }) };
  const enDolares = { unidadId: await unidad({ moneda: 'USD', precioCentavos: 227_273 }) };
  for (const datos of [enPesos, enDolares]) {
    const id = await operacion(datos);
    expect(bien(await dueno.post(`/operaciones/${id}/pagos`, pago)).faltaCentavos).toBe(0);
    // Frees the unit for the second sale of this round and returns the dollars, so this payment
    // adds nothing to the final count.
    bien(await dueno.post(`/operaciones/${id}/anular`, { motivo: 'No', pagos: 'devolver' }));
    // Two instalments of it, and the second one is paid off.
    const planId = await plan({
      operacionId: await operacion({
        ...datos,
        precioCentavos: 2 * (await leer(`/operaciones/${id}`)).precioCentavos,
      }),
      cuotas: 2,
    });
    const { plan: cobrado } = bien(await dueno.post(`/financiacion/planes/${planId}/cobrar`, pago));
    expect(cobrado.detalle.map((c: { saldoCentavos: number }) => c.saldoCentavos > 0)).toEqual([false, true]);
    bien(await dueno.post(`/financiacion/planes/${planId}/cancelar`, pago));
    expect((await leer(`/financiacion/planes/${planId}`)).estado).toBe('cancelado');
  }
  // Two currencies with two payments each that weren't returned: with 2272 dollars, 908,800 US
  // cents.
  expect((await leer('/caja')).actual.dolares.esperadoCentavos).toBe(4 * dolares * 100);
});

// The deposit is 70,000 and the lender's part 30,000; each case gives what is asked for, what
// leaves the till and how the log tells it. In the third the lender isn't mentioned, and its money
// goes back as well.
test.each([
  [
    { pagos: 'quedan', credito: 'devolver' },
    -30_000,
    'la seña queda para la agencia, a Banco Sur se le devolvieron $ 300,00',
  ],
  [
    { pagos: 'devolver', credito: 'quedan' },
    -70_000,
    'se devolvieron $ 700,00, el crédito de Banco Sur queda para la agencia',
  ],
  [{ pagos: 'devolver' }, -100_000, 'se devolvieron $ 700,00, a Banco Sur se le devolvieron $ 300,00'],
])('the buyer’s money and the lender’s are two matters: %o', async (que, sale, como) => {
  const { dueno, operacion, anotado, leer } = await agenciaDePrueba();
  const credito = { creditoTerceroCentavos: 30_000, creditoTerceroEntidad: 'Banco Sur' };
  await operacion({ ...credito, sena: { importeCentavos: 70_000 } });
  await dueno.post('/operaciones/1/pagos', { tipo: 'credito', importeCentavos: 30_000 });
  bien(await dueno.post('/operaciones/1/anular', { ...que, motivo: 'Desistió' }));
  expect(anotado()).toBe(`Anuló la operación N.º 1 (FIAT UNO, MARTA RÍOS): Desistió; ${como}`);
  // The total of the refunds of both, and negative because it left the till.
  expect((await leer('/caja')).actual.cobrosPorTipo.unidad_devolucion).toBe(sale);
});
