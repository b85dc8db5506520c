/*
 * Drives the financing routes over a test agency, from making a plan to collecting, paying off,
 * annulling and undoing it. Each test builds its own agency, so plan, operation and instalment
 * numbers start again at 1. The steps inside a test depend on each other: most start from the
 * balance the step before left. `llega` moves the current day forward, which is what makes
 * instalments late and notices due. Refusals are compared as the status and message that `rechazo`
 * returns, so wording is part of what is checked.
 */
import { expect, test } from 'vitest';
import { cliente } from '#pruebas/clientes.ts';
import { agenciaDePrueba, bien, rechazo } from '#pruebas/rodados.ts';

/**
 * The first plan of the test's own agency.
 */
const PLAN = '/financiacion/planes/1';

test('a plan finances what is missing, within its limits', async () => {
  const { dueno, operacion, leer, anotado } = await agenciaDePrueba();
  // 1000 less the deposit of 400 leaves 600 to finance, which makes 601 the smallest capital
  // refused below.
  const operacionId = await operacion({ precioCentavos: 1000, sena: { importeCentavos: 400 } });
  const armar = (datos: object) =>
    dueno.post('/financiacion/planes', { operacionId, cuotas: 6, primerVencimiento: '2026-03-31', ...datos });
  // Each row spoils one field of a request that is otherwise good. None may leave a plan behind,
  // or the good request further down would be refused for having one already.
  for (const [datos, mensaje] of [
    [{ capitalCentavos: 0 }, 'Escribí cuánto se financia.'],
    [{ capitalCentavos: 601 }, 'Se puede financiar hasta lo que falta cobrar ($ 6,00).'],
    [{ cuotas: 121 }, 'Revisá la cantidad de cuotas.'],
    [{ primerVencimiento: '9999-12-31' }, 'Elegí cuándo vence la primera cuota.'],
    [{ primerVencimiento: '2026-03-01' }, 'La primera cuota tiene que vencer hoy o después.'],
    [{ tasa: 1000.01 }, 'Revisá la tasa.'],
    [{ metodo: 'directo', tasa: '50,5' }, 'Revisá la tasa.'],
    [{ moraDiaria: 5.01 }, 'Revisá el interés por mora.'],
    [{ garantia: 'pagares', pagaresCantidad: 201 }, 'Revisá la cantidad de pagarés.'],
  ] as const) {
    expect(rechazo(await armar(datos))).toBe(`400 ${mensaje}`);
  }

  await dueno.put('/financiacion/config', { moraDiaria: '0,2504' });
  // The pledge's date isn't a date and the number of notes belongs to another kind of guarantee.
  // Neither stops the plan: both are read back as null below.
  await armar({ tasa: '60,0', garantia: 'prenda', prendaInscripcion: 'ayer', pagaresCantidad: 3 });
  expect(anotado()).toBe(
    'Financió $ 6,00 de la operación N.º 1 (MARTA RÍOS) en 6 cuotas mensuales de $ 1,18',
  );
  // An empty rate means 0 and 15.4 days is taken as 15. This comes after the plan was made, which
  // must still show the 0.25 it was created with.
  expect((await dueno.put('/financiacion/config', { moraDiaria: '', diasAviso: 15.4 })).cuerpo).toEqual({
    moraDiaria: 0,
    diasAviso: 15,
  });
  // 60 % a year is 5 % a month, so 600 in six instalments gives 118 each. Rounding leaves 120 for
  // the last one: 5 × 118 + 120 = 710.
  expect(await leer(PLAN)).toMatchObject({
    contadoCentavos: 1000,
    anticipoCentavos: 400,
    totalCentavos: 710,
    saldoCentavos: 710,
    cft: 79.59,
    moraDiaria: 0.25,
    prendaInscripcion: null,
    pagaresCantidad: null,
    proximoVencimiento: '2026-03-31',
  });
  expect(await leer('/operaciones/1')).toMatchObject({
    faltaCentavos: 0,
    plan: { cuotaCentavos: 118, saldoCentavos: 710 },
  });
  // The operation now has nothing left to finance either, so this also fixes which of the two
  // refusals comes first.
  expect(rechazo(await armar({}))).toBe('400 Esa operación ya tiene un plan de cuotas.');
});

test('an annulled plan comes back only while its balance is still open', async () => {
  const { dueno, vendedor, plan, deshacer, leer } = await agenciaDePrueba();
  await plan();
  const cobro = await dueno.post(`${PLAN}/cobrar`, { importeCentavos: 5 });
  expect(rechazo(await vendedor.post(`${PLAN}/anular`))).toBe('400 El plan ya tiene cuotas cobradas.');
  // Once undone, the collection no longer counts as one, and the plan can be annulled.
  await deshacer(cobro);
  const anulado = await dueno.post(`${PLAN}/anular`);
  expect((await leer('/operaciones/1')).faltaCentavos).toBe(100_000);
  expect(rechazo(await dueno.post(`${PLAN}/cobrar`, { importeCentavos: 5 }))).toBe(
    '400 El plan está anulado.',
  );

  // No capital is given, so it finances the whole 100000 that the annulment put back.
  const otro = await dueno.post('/financiacion/planes', {
    operacionId: 1,
    cuotas: 1,
    primerVencimiento: '2026-03-02',
  });
  expect(rechazo(await deshacer(anulado))).toBe('400 La operación ya tiene otro plan.');
  await deshacer(otro);
  // One cent paid leaves 99999 open, less than the 100000 the annulled plan needs to return.
  const pago = await dueno.post('/operaciones/1/pagos', { importeCentavos: 1 });
  expect(rechazo(await deshacer(anulado))).toBe('400 La operación cambió después: ya no queda ese saldo.');
  await deshacer(pago);
  await deshacer(anulado);
  expect(await leer('/operaciones/1')).toMatchObject({ financiadoCentavos: 100_000, plan: { id: 1 } });
  for (const [consulta, ids] of [
    ['', [1]],
    ['estado=todos', [1, 2]],
    ['estado=anulado&q=1', [2]],
    ['q=a 101', [1]],
    ['q=_', []],
  ] as const) {
    expect(
      (await leer(`/financiacion/planes?${consulta}`)).map((p: { id: number }) => p.id),
      consulta,
    ).toEqual(ids);
  }
});

test('what a plan brought in until the owner ended it stays paid, but for its interest', async () => {
  const { dueno, plan, deshacer, leer, cerrarCaja } = await agenciaDePrueba();
  // 10 % a month on 80000 is 8000 of interest in each of four instalments, so each is 28000.
  await plan({ metodo: 'directo', tasa: 10, capitalCentavos: 80_000 });
  // Pays instalment 1 in full and 10000 of the second, interest first: 20000 + 2000 = 22000 of
  // capital. That is the part that stays in the sale after the plan is annulled.
  const cobro = await dueno.post(`${PLAN}/cobrar`, { importeCentavos: 38_000 });
  await cerrarCaja();
  const anulado = await dueno.post(`${PLAN}/anular`);
  const operacion = () => leer('/operaciones/1');
  expect(await operacion()).toMatchObject({
    deOtrosPlanesCentavos: 22_000,
    faltaCentavos: 78_000,
    plan: null,
  });
  expect(rechazo(await deshacer(cobro))).toBe('400 El plan está anulado.');

  // Takes the 78000 still missing. With the 22000 kept from the first plan, the whole price is
  // covered.
  const otro = await plan({ operacionId: 1 });
  expect(await operacion()).toMatchObject({
    financiadoCentavos: 100_000,
    faltaCentavos: 0,
    plan: { id: otro },
  });
  await dueno.post(`/financiacion/planes/${otro}/anular`);
  // The first plan can return because the other one is annulled. Its 58000 of unpaid capital joins
  // the 22000 again, which makes 80000.
  await deshacer(anulado);
  expect(await operacion()).toMatchObject({
    financiadoCentavos: 80_000,
    faltaCentavos: 20_000,
    plan: { id: 1 },
  });
  await dueno.post(`${PLAN}/cancelar`);
  // The owner may annul a plan with collections, but not one that is already paid.
  expect(rechazo(await dueno.post(`${PLAN}/anular`))).toBe('400 El plan ya está pagado.');
});

test('late interest is lowered or forgiven, never raised, and starts again at each collection', async () => {
  const { dueno, plan, llega, leer, anotado, cobros } = await agenciaDePrueba();
  await plan({ moraDiaria: 1, frecuencia: 'semanal' });
  await llega('2026-03-20');
  const cobrar = (importeCentavos: number, moraCentavos?: unknown) =>
    dueno.post(`${PLAN}/cobrar`, { importeCentavos, moraCentavos });
  // On the 20th, instalment 1 is 10 days late and instalment 2 is 3 days late. At 1 % a day on
  // 25000 each, that is 2500 and 750.
  expect(await leer(PLAN)).toMatchObject({ atrasadoCentavos: 50_000, moraPropuestaCentavos: 2500 + 750 });
  expect(rechazo(await cobrar(9000, 3251))).toBe(
    '400 La mora no puede pasar lo que propone Torvelo ($ 32,50).',
  );
  expect(rechazo(await cobrar(9000, 'mucha'))).toBe('400 Revisá la mora.');
  // A collection has to cover the late interest before anything goes to an instalment. With none
  // given, all 3250 proposed is charged, and 3249 falls one cent short.
  expect(rechazo(await cobrar(3249))).toBe('400 Lo que paga no alcanza para la mora.');
  expect(rechazo(await cobrar(100_101, 0))).toBe('400 Eso supera lo que falta del plan ($ 1.000,00).');

  // 1000 goes to late interest and 10000 to instalment 1, which is left owing 15000. The other
  // 2250 proposed is forgiven for good, so nothing is proposed again that day.
  const { plan: despues } = bien(await cobrar(11_000, 1000));
  expect(anotado()).toBe(
    'Cobró $ 110,00 de MARTA RÍOS: cuota 1 de 4, mora $ 10,00 (perdonó $ 22,50 de mora)',
  );
  expect(despues).toMatchObject({ moraPropuestaCentavos: 0, pagadoCentavos: 10_000, saldoCentavos: 90_000 });
  await llega('2026-03-22');
  // The days late still count from the due date, but the interest counts from the collection two
  // days before: 15000 gives 300 and 25000 gives 500.
  expect((await leer(PLAN)).detalle).toMatchObject([
    { estado: 'vencida', diasAtraso: 12, moraCentavos: 300 },
    { estado: 'vencida', diasAtraso: 5, moraCentavos: 500 },
    { estado: 'pendiente' },
    { estado: 'pendiente' },
  ]);
  // Exactly the late interest of 300 + 500, so no instalment is paid down.
  await cobrar(800);
  // No new late interest has built up since the collection just made. The 100 cents over the
  // balance of 90000 are accepted, where 101 over was refused above.
  expect(bien(await cobrar(90_100)).plan).toMatchObject({
    estado: 'terminado',
    cuotasPagadas: 4,
    proximoVencimiento: null,
  });
  expect(anotado()).toBe('Cobró $ 901,00 de MARTA RÍOS: cuotas 1 a 4 de 4. El plan quedó pagado');
  expect(cobros()).toMatchObject(
    ['Cuota 1 de 4 con mora', 'Mora con mora', 'Cuotas 1 a 4 de 4'].map((que) => ({
      tipo: 'cuota',
      concepto: `${que} · operación N.º 1 (FIAT UNO)`,
    })),
  );
  expect(rechazo(await cobrar(1))).toBe('400 El plan ya está pagado.');
});

test('a payoff waives the interest not yet due; receipts are undone newest first, and keep their numbers', async () => {
  const { dueno, plan, llega, leer, anotado, deshacer, cobros, cerrarCaja } = await agenciaDePrueba();
  // Four instalments of 25000 capital and 10000 interest each.
  await plan({ metodo: 'directo', tasa: 10, moraDiaria: 0 });
  await llega('2026-04-10');
  const intacto = await leer(PLAN);
  // With 5000 paid, the first instalment owes 30000 and the second, due this very day, its full
  // 35000. The last two aren't due and cost only their 25000 of capital: 115000 in all, with 20000
  // of interest waived.
  const cobro = await dueno.post(`${PLAN}/cobrar`, { importeCentavos: 5000 });
  const cancelar = (datos?: object) => dueno.post(`${PLAN}/cancelar`, datos);
  expect(rechazo(await cancelar({ moraCentavos: 1 }))).toBe('400 La mora va de cero a $ 0,00.');
  expect(rechazo(await cancelar({ importeCentavos: 114_899 }))).toBe(
    '400 Para cancelar tiene que pagar $ 1.150,00.',
  );

  const cancelado = await cancelar();
  expect(anotado()).toBe(
    'Canceló el plan de MARTA RÍOS (operación N.º 1) con $ 1.150,00: se le quitaron $ 200,00 de intereses',
  );
  expect(cancelado.cuerpo.plan).toMatchObject({
    estado: 'cancelado',
    cuotasPagadas: 4,
    cancelacionCentavos: 0,
  });
  expect(cancelado.cuerpo.plan.pagos[1].aplicado.slice(1, 3)).toEqual([
    { cuota: 2, importeCentavos: 35_000, quitaCentavos: 0 },
    { cuota: 3, importeCentavos: 25_000, quitaCentavos: 10_000 },
  ]);

  // The payoff was worked out on the balance this collection left, so it has to be undone first.
  expect(rechazo(await deshacer(cobro))).toBe('400 Después de ese cobro hubo otros del mismo plan.');
  await deshacer(cancelado);
  await deshacer(cobro);
  // Undone receipts stay in the plan's list, so the receipts are set aside. Everything else must
  // be just as it was before the first collection.
  expect({ ...(await leer(PLAN)), pagos: [] }).toEqual(intacto);
  expect(cobros()).toEqual([]);
  const otro = await cancelar();
  // Receipts 1 and 2 were undone, but their numbers aren't used again.
  expect(otro.cuerpo.plan.pagos.at(-1).numero).toBe(3);
  await cerrarCaja();
  expect(rechazo(await deshacer(otro))).toBe('400 Ese cobro es de una caja que ya se cerró.');
});

test('a payoff in the other currency takes the total converted, to the nearest cent', async () => {
  const { dueno, plan, operacion, cobros } = await agenciaDePrueba();
  await plan();
  await plan({ operacionId: await operacion({ moneda: 'USD', precioCentavos: 500 }) });
  const enDolares = { moneda: 'USD', cotizacion: 1230 };
  expect(rechazo(await dueno.post(`${PLAN}/cancelar`, { moneda: 'USD' }))).toBe(
    '400 Escribí la cotización del dólar.',
  );
  // 100000 cents at 1230 is 81.3, so the payoff is 81 cents of a dollar. One cent more is refused,
  // and those 81 are recorded as 81 × 1230 = 99630 in pesos.
  expect(rechazo(await dueno.post(`${PLAN}/cancelar`, { ...enDolares, importeCentavos: 82 }))).toBe(
    '400 Para cancelar tiene que pagar $ 1.000,00.',
  );
  bien(await dueno.post(`${PLAN}/cancelar`, enDolares));
  // With no currency given, the payment is in pesos even for a plan in dollars: 500 × 1000 =
  // 500000.
  bien(await dueno.post('/financiacion/planes/2/cancelar', { cotizacion: 1000 }));
  expect(cobros()).toMatchObject([
    { dolares: 81, pesos: 99_630 },
    { dolares: null, pesos: 500_000 },
  ]);
});

test('a reminder goes once, and an overdue notice every seven days', async () => {
  const { db, dueno, plan, operacion, llega, leer } = await agenciaDePrueba();
  await plan();
  // Instalments are numbered across plans: the first plan has 1 to 4, this one has 5, and the next
  // one starts at 6.
  await plan({ primerVencimiento: '2026-03-09', cuotas: 1 });
  await plan({
    operacionId: await operacion({ clienteId: cliente(db, 'ABEL SOSA') }),
    primerVencimiento: '2026-03-14',
  });
  const avisos = async (dia: string) => {
    await llega(dia);
    const { avisos } = await leer('/financiacion/cobranza');
    expect((await leer('/rodados/resumen')).avisosCuotas).toBe(avisos.length);
    return avisos.map(
      (a: { tipo: string; cuotas: { cuotaId: number }[] }) => `${a.tipo} ${a.cuotas.map((c) => c.cuotaId)}`,
    );
  };
  const marcar = (cuotas: unknown) => dueno.post('/financiacion/avisos', { cuotas });

  expect(await avisos('2026-03-05')).toEqual([]);
  // Instalments 5 and 1 fall due on the 9th and the 10th. They belong to different plans of one
  // buyer, so they share a notice, the earliest first.
  expect(await avisos('2026-03-07')).toEqual(['recordatorio 5,1']);
  // Entries that can't be an id are passed over without failing the request.
  expect((await marcar([5, '5', 0, 'x', 1])).cuerpo).toEqual({ marcadas: 3 });
  expect(await avisos('2026-03-09')).toEqual([]);
  // The reminder was marked only four days earlier, yet it doesn't hold back the first overdue
  // notice.
  expect(await avisos('2026-03-11')).toEqual(['atraso 5,1', 'recordatorio 6']);
  await marcar([5, 1]);
  // Six days after the last notice, 5 and 1 stay quiet and return on the seventh. Instalment 6 was
  // never marked, so it keeps showing, now as overdue.
  expect(await avisos('2026-03-17')).toEqual(['atraso 6']);
  expect(await avisos('2026-03-18')).toEqual(['atraso 5,1', 'atraso 6']);
  expect(rechazo(await marcar('5'))).toBe('400 No hay cuotas para marcar.');
});

test('the board and the portfolio keep each currency apart, until the guarantee is given back', async () => {
  const { dueno, plan, operacion, llega, leer, anotado, deshacer, planilla } = await agenciaDePrueba();
  await plan({ cuotas: 3, capitalCentavos: 900 });
  await plan({
    operacionId: await operacion({ moneda: 'USD', precioCentavos: 50 }),
    cuotas: 1,
    primerVencimiento: '2026-04-27',
  });
  await plan({ garantia: 'prenda' });
  // Made in March, so the April total on the board must not include it. It leaves 200 owing on the
  // first instalment of 300.
  await dueno.post(`${PLAN}/cobrar`, { importeCentavos: 100 });
  await llega('2026-04-20');
  await deshacer(await dueno.post(`${PLAN}/cobrar`, { importeCentavos: 100 }));
  await dueno.post('/financiacion/planes/3/cancelar', { moraCentavos: 7 });

  // The month's takings hold only the payoff of plan 3 with its 7 of late interest, because the
  // other April collection was undone. The dollar instalment due on the 27th is exactly seven days
  // away and still belongs to the week.
  expect(await leer('/financiacion/cobranza')).toMatchObject({
    atrasadas: [{ numero: 1, de: 3, diasAtraso: 41, saldoCentavos: 200, moraCentavos: 8 }, { numero: 2 }],
    semana: [{ planId: 2, moneda: 'USD' }],
    cobradoMes: [{ moneda: 'ARS', importeCentavos: 100_007, moraCentavos: 7, cobros: 1 }],
    garantias: [{ id: 3, garantiaPorLiberar: true }],
  });
  // What is overdue from March is added to the current month: 200 + 300 = 500 in April.
  expect(await leer('/financiacion/cartera')).toEqual({
    planesVigentes: 2,
    pendiente: [
      { moneda: 'ARS', saldoCentavos: 800, atrasadoCentavos: 500 },
      { moneda: 'USD', saldoCentavos: 50, atrasadoCentavos: 0 },
    ],
    porMes: [
      { mes: '2026-04', pesosCentavos: 500, dolaresCentavos: 50, cuotas: 3 },
      { mes: '2026-05', pesosCentavos: 300, dolaresCentavos: 0, cuotas: 1 },
    ],
  });
  expect((await planilla('/financiacion/cartera/exportar'))[1]).toEqual(['Abril 2026', 5, 0.5, 3]);
  expect((await planilla('/financiacion/planes/exportar?estado=cerrados'))[1]).toContain('Cancelado antes');

  // Today is the 20th: the next day is refused and today itself is accepted.
  const liberar = (garantiaLiberada: string) =>
    dueno.put('/financiacion/planes/3/garantia', { garantiaLiberada });
  expect(rechazo(await liberar('2026-04-21'))).toBe(
    '400 La fecha de liberación no puede ser posterior a hoy.',
  );
  const liberada = await liberar('2026-04-20');
  expect(anotado()).toBe('Levantó la prenda del plan de la operación N.º 3 (MARTA RÍOS)');
  expect((await leer('/rodados/resumen')).garantiasPorLiberar).toBe(0);
  await deshacer(liberada);
  expect((await leer('/rodados/resumen')).garantiasPorLiberar).toBe(1);
});

test('a plan is seen by who sells and by who collects, and collected only by the latter', async () => {
  const { vendedor, empleado, plan } = await agenciaDePrueba();
  await plan();
  const cobrador = await empleado({ cobranza: 'editar' }, 'Ciro Paz');
  const cadete = await empleado({ inicio: 'ver' }, 'Dino Paz');
  expect([await vendedor.get(PLAN), await cobrador.get(PLAN), await cadete.get(PLAN)].map(rechazo)).toEqual([
    '200',
    '200',
    '403 No tenés permiso para ver los planes de cuotas.',
  ]);
  // Sent without an amount, and the answer is still about permission, so that check comes before
  // the request is read.
  expect(rechazo(await vendedor.post(`${PLAN}/cobrar`))).toBe('403 No tenés permiso para cobrar cuotas.');
  expect(rechazo(await cobrador.post(`${PLAN}/anular`))).toBe(
    '403 No tenés permiso para armar planes de cuotas.',
  );
});
