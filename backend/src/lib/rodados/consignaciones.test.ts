/*
 * Follows units left on consignment through the agency's routes, from the agreement with the owner
 * to the sale, the settlement and its undoing. Each test sets up its own agency with
 * agenciaDePrueba and drives it in sequence, so the order of the calls matters and fixed ids such
 * as /unidades/1 rely on what was created first. The figures checked are linked: what the owner is
 * due is the price less the commission and the expenses charged to them, less what they already
 * got. Paying it changes the till, the unit's cost and the profit of the sale, and undoing it has
 * to put them back.
 */
import { expect, test } from 'vitest';
import { agenciaDePrueba, bien, rechazo } from '#pruebas/rodados.ts';

/**
 * A cost of 11 matches no amount worked out in these tests, so finding it again shows that the
 * original cost was put back. The name comes out in capitals in the messages.
 */
const CONSIGNADA = { origen: 'consignacion', origenNombre: 'Raúl Díaz', costoCentavos: 11 };
const LIQUIDACION = '/unidades/1/liquidacion';

test('the agreement has its limits, and is undone to what it was', async () => {
  const { dueno, unidad, anotado, deshacer, leer } = await agenciaDePrueba();
  await unidad(CONSIGNADA);
  const acordar = (datos: object, id = 1) => dueno.put(`/unidades/${id}/consignacion`, datos);
  // Refused in turn: no value at all, a percentage of 50.01, and a fixed amount just over 1e13.
  // Without comisionTipo the value is taken as a percentage.
  for (const datos of [{}, { comisionValor: 50.01 }, { comisionTipo: 'fija', comisionValor: 1e13 + 1 }]) {
    expect(rechazo(await acordar(datos))).toBe('400 Revisá la comisión.');
  }
  // The unit made here with the defaults isn't on consignment; its id replaces the default 1.
  expect(rechazo(await acordar({ comisionValor: 5 }, await unidad()))).toBe(
    '400 Esa unidad no está en consignación.',
  );

  const primero = await acordar({ comisionValor: 7.125, vence: '2026-03-09' });
  expect(anotado()).toBe('Acuerdo de consignación de FIAT UNO: comisión 7,125 %, hasta el 09/03/2026');
  expect((await leer('/rodados/resumen')).consignacionesPorVencer).toBe(1);
  // The new agreement replaces the old one whole: vence wasn't sent, so it ends up null instead of
  // keeping the earlier date. The fixed amount is rounded to a whole centavo, 600.4 to 600.
  const segundo = await acordar({ comisionTipo: 'fija', comisionValor: 600.4 });
  expect(segundo.cuerpo.consignacion).toEqual({ comisionTipo: 'fija', comisionValor: 600, vence: null });
  await deshacer(segundo);
  // 7.125 reads back with two decimals, as 7.13.
  expect((await leer('/unidades/1')).consignacion).toEqual({
    comisionTipo: 'porcentaje',
    comisionValor: 7.13,
    vence: '2026-03-09',
  });
  // Undone in reverse order, the first agreement leaves none behind, since there was none before
  // it.
  await deshacer(primero);
  expect((await leer('/unidades/1')).consignacion).toBeNull();
});

test('the owner is paid once, out of the till, and that becomes the cost', async () => {
  const { dueno, unidad, operacion, firmar, plan, leer, anotado, deshacer, cerrarCaja } =
    await agenciaDePrueba();
  await unidad(CONSIGNADA);
  const pagar = (datos?: object) => dueno.post(LIQUIDACION, datos);
  expect(rechazo(await pagar())).toBe('400 Falta el acuerdo con el dueño.');
  await dueno.put('/unidades/1/consignacion', { comisionValor: 7.5 });
  // Only the battery is charged to the owner. The wash, without descuentaDueno, is borne by the
  // agency and shows up later in the profit.
  await dueno.post('/unidades/1/gastos', { detalle: 'Batería', importeCentavos: 2500, descuentaDueno: true });
  await dueno.post('/unidades/1/gastos', { detalle: 'Lavado', importeCentavos: 300 });
  expect(rechazo(await pagar())).toBe('400 La unidad todavía no se vendió.');
  // Of a price of 100,000 the buyer puts down 60,000, so 40,000 centavos are still owed: the $
  // 400,00 of the refusal below. The financing plan doesn't count as payment.
  await operacion({ unidadId: 1, sena: { importeCentavos: 60_000 } });
  expect(rechazo(await pagar())).toBe('400 Primero firmá el boleto.');
  await firmar(1);
  await plan({ operacionId: 1 });
  expect(rechazo(await pagar())).toBe('400 El comprador todavía debe $ 400,00.');
  // While the buyer owes, the unit isn't announced as ready to pay.
  expect((await leer('/rodados/resumen')).liquidacionesPendientes).toBe(0);
  expect(await leer('/unidades?aviso=paraPagar')).toEqual([]);

  // aunqueFalte pays in spite of the buyer's debt. 7.5 % of 100,000 is 7,500, and with the 2,500
  // of the battery the owner is left 90,000. lista stays false because the debt is still there.
  const pagada = await pagar({ aunqueFalte: true });
  expect(pagada.cuerpo).toMatchObject({
    comisionCentavos: 7500,
    gastosCentavos: 2500,
    netoCentavos: 90_000,
    lista: false,
  });
  expect(anotado()).toBe('Pagó la liquidación de FIAT UNO a RAÚL DÍAZ: $ 900,00 (de la caja)');
  expect((await leer('/caja')).movimientos).toMatchObject([{ tipo: 'retiro', importeCentavos: 90_000 }]);
  // The 7,500 of commission less the 300 of the wash.
  expect((await leer('/operaciones/1')).gananciaCentavos).toBe(7200);
  expect(rechazo(await pagar())).toBe('400 Esa liquidación ya se pagó.');
  expect(await leer('/unidades?estado=liquidar')).toEqual([]);

  await deshacer(pagada);
  expect((await leer('/caja')).movimientos).toEqual([]);
  // The undo brings back the cost of 11. estado=liquidar lists the unit although the buyer still
  // owes, unlike aviso=paraPagar.
  expect(await leer('/unidades?estado=liquidar')).toMatchObject([{ costoCentavos: 11 }]);
  // With the plan cancelled the buyer owes nothing, so the settlement becomes pending and can be
  // paid without aunqueFalte.
  await dueno.post('/financiacion/planes/1/cancelar');
  expect((await leer('/rodados/resumen')).liquidacionesPendientes).toBe(1);
  expect(await leer('/unidades?aviso=paraPagar')).toHaveLength(1);
  const otraVez = await pagar();
  // Once the till that paid is closed, undoing would alter a finished count, so it is refused.
  await cerrarCaja();
  expect(rechazo(await deshacer(otraVez))).toBe(
    '400 No se puede deshacer: el pago salió de una caja que ya se cerró.',
  );
});

test('an owner who was paid for a sale that was annulled gives it back, or gets the rest of the next one', async () => {
  const { dueno, unidad, operacion, firmar, leer, cerrarCaja } = await agenciaDePrueba();
  await unidad(CONSIGNADA);
  await dueno.put('/unidades/1/consignacion', { comisionValor: 10 });
  // The deposit covers the whole price, so no debt stands in the way of settling.
  const vender = async (precioCentavos: number) => {
    const id = await operacion({ unidadId: 1, precioCentavos, sena: { importeCentavos: precioCentavos } });
    await firmar(id);
    return id;
  };
  const anular = (id: number, liquidacion?: string) =>
    dueno.post(`/operaciones/${id}/anular`, { motivo: 'No', liquidacion });
  const primera = await vender(100_000);
  await dueno.post(LIQUIDACION);
  // Closing the till here leaves the later checks of its movements with only what comes
  // afterwards.
  await cerrarCaja();

  // Annulled without saying what to do with the settlement, the 90,000 stays with the owner and
  // counts towards the next sale.
  await anular(primera);
  const segunda = await vender(120_000);
  expect((await leer('/rodados/resumen')).liquidacionesPendientes).toBe(1);
  // 10 % off 120,000 leaves 108,000, less the 90,000 already paid: 18,000. pagada is null because
  // the earlier payment doesn't settle this sale.
  expect(await leer(LIQUIDACION)).toMatchObject({
    yaCobradoCentavos: 90_000,
    netoCentavos: 18_000,
    pagada: null,
  });
  expect(bien(await dueno.post(LIQUIDACION))).toMatchObject({ yaCobradoCentavos: 90_000, pagada: {} });
  // The cost is the owner's whole share, 108,000, not just the 18,000 of the last payment.
  expect((await leer('/unidades/1')).costoCentavos).toBe(108_000);

  // Only the 18,000 paid for this sale comes back; the 90,000 of the first one is still counted
  // below. Movements are listed newest first.
  await anular(segunda, 'devolver');
  expect((await leer('/caja')).movimientos).toMatchObject([
    { tipo: 'ingreso', importeCentavos: 18_000 },
    { tipo: 'retiro' },
  ]);
  await vender(50_000);
  // Less than they got already: the rest comes back.
  expect(await leer(LIQUIDACION)).toMatchObject({ yaCobradoCentavos: 90_000, netoCentavos: -45_000 });
  // The share of 50,000 is 45,000, so the settlement runs the other way and enters the till as
  // income. The profit is still the commission, 5,000.
  const { cuerpo } = await dueno.post(LIQUIDACION);
  expect(cuerpo).toMatchObject({ netoCentavos: -45_000, deEstaVentaCentavos: -45_000, pagada: {} });
  expect((await leer('/caja')).movimientos[0]).toMatchObject({ tipo: 'ingreso', importeCentavos: 45_000 });
  expect((await leer('/operaciones/3')).gananciaCentavos).toBe(5000);
});

test('an unpaid settlement waits for the quote; a paid one stays in the currency it was paid in', async () => {
  const { dueno, unidad, operacion, firmar, leer, cotizar } = await agenciaDePrueba();
  await unidad(CONSIGNADA);
  await dueno.put('/unidades/1/consignacion', { comisionTipo: 'fija', comisionValor: 1000 });
  await firmar(await operacion({ unidadId: 1, sena: { importeCentavos: 100_000 } }));
  // An expense in dollars on a unit in pesos can't be deducted without a quote, so both reading
  // and paying the settlement fail until it is removed.
  const gastar = () =>
    dueno.post('/unidades/1/gastos', {
      detalle: 'Óptica',
      moneda: 'USD',
      importeCentavos: 9,
      descuentaDueno: true,
    });
  await gastar();
  for (const respuesta of [await dueno.get(LIQUIDACION), await dueno.post(LIQUIDACION)]) {
    expect(rechazo(respuesta)).toBe('400 Falta la cotización del dólar.');
  }
  // The summary doesn't fail for lack of a quote: it leaves that unit out of the count.
  expect((await leer('/rodados/resumen')).liquidacionesPendientes).toBe(0);

  await dueno.post('/unidades/1/gastos/1/quitar');
  bien(await dueno.post(LIQUIDACION, { medio: 'transferencia' }));
  // Changing the unit's currency and loading a quote would alter a fresh calculation. The paid
  // settlement keeps its 100,000 less 1,000 in pesos.
  await dueno.put('/unidades/1', { moneda: 'USD' });
  await cotizar(1000);
  expect(await leer(LIQUIDACION)).toMatchObject({
    moneda: 'ARS',
    netoCentavos: 99_000,
    pagada: { medio: 'transferencia' },
  });
});

test('an owner who is paid in whole dollars had neither paid nor been paid before', async () => {
  const { dueno, unidad, operacion, firmar } = await agenciaDePrueba();
  await unidad({ ...CONSIGNADA, moneda: 'USD', costoCentavos: 0 });
  await dueno.put('/unidades/1/consignacion', { comisionValor: 10 });
  // 10 % off 110,950 leaves 99,855, which is paid as 99,900, the nearest whole dollar. The 45
  // cents of difference must not appear as something paid before.
  await firmar(await operacion({ unidadId: 1, moneda: 'USD', precioCentavos: 110_950 }));
  // US$ 998,55
  expect(bien(await dueno.post(LIQUIDACION, { aunqueFalte: true }))).toMatchObject({
    yaCobradoCentavos: 0,
    netoCentavos: 99_900,
  });
});

test('undoing a settlement puts back no cost of another currency', async () => {
  const { dueno, unidad, operacion, firmar, deshacer, leer } = await agenciaDePrueba();
  const unidadId = await unidad({ origen: 'consignacion', costoCentavos: 80_000 });
  await dueno.put('/unidades/1/consignacion', { comisionValor: 5 });
  await firmar(await operacion({ unidadId }));
  const pagada = await dueno.post('/unidades/1/liquidacion', { aunqueFalte: true });
  // The 80,000 that the undo would put back is in pesos, and the unit is now in dollars. The cost
  // of 76 stays, and the message asks for it to be looked at.
  await dueno.put('/unidades/1', { moneda: 'USD', costoCentavos: 76 });

  expect(bien(await deshacer(pagada)).descripcion).toContain('revisá su costo');
  expect(await leer('/unidades/1')).toMatchObject({ moneda: 'USD', costoCentavos: 76 });
});

test('a unit goes back to its owner once they returned what they were paid for it', async () => {
  const { dueno, unidad, operacion, firmar, leer, cerrarCaja, anotado, deshacer } = await agenciaDePrueba();
  await unidad(CONSIGNADA);
  await dueno.put('/unidades/1/consignacion', { comisionValor: 10 });
  const vender = async () => firmar(await operacion({ unidadId: 1, sena: { importeCentavos: 100_000 } }));
  await vender();
  const pagada = await dueno.post(LIQUIDACION);
  // The till's half has no undo of its own.
  const conVuelta = (await leer('/actividad')).filter((a: { sePuedeDeshacer: boolean }) => a.sePuedeDeshacer);
  expect(conVuelta.map((a: { entidad: string }) => a.entidad)).not.toContain('caja_movimiento');
  await cerrarCaja();
  // The refusal also says how to go on: it points to "Consignación", as the closed till rules out
  // the undo.
  expect((await deshacer(pagada)).cuerpo.error.comoSeguir).toContain('"Consignación"');
  await dueno.post('/operaciones/1/anular', { motivo: 'No', pagos: 'devolver' });

  const llevarsela = () => dueno.post('/unidades/1/estado', { estado: 'devuelta' });
  // Annulling the sale returned the buyer's payments, not the owner's, so the unit can't leave
  // while the owner holds the 90,000.
  expect(rechazo(await llevarsela())).toBe('400 RAÚL DÍAZ ya cobró $ 900,00 por esa unidad.');
  const devolver = () => dueno.post(`${LIQUIDACION}/devolver`, { medio: 'efectivo' });
  const devuelta = await devolver();
  expect(anotado()).toBe('RAÚL DÍAZ devolvió $ 900,00 que había cobrado por FIAT UNO (a la caja)');
  expect((await leer('/caja')).movimientos).toMatchObject([{ tipo: 'ingreso', importeCentavos: 90_000 }]);
  expect(rechazo(await devolver())).toBe('400 El dueño no cobró nada por esa unidad.');
  // Undoing the return takes the income out of the till and makes the owner a debtor again, so the
  // unit is held back once more.
  await deshacer(devuelta);
  expect((await leer('/caja')).movimientos).toEqual([]);
  expect(rechazo(await llevarsela())).toContain('ya cobró $ 900,00');

  bien(await devolver());
  // With the money returned the unit has its first cost again, and the next sale starts from
  // nothing paid: the full 90,000 is due.
  expect((await leer('/unidades/1')).costoCentavos).toBe(11);
  await vender();
  expect(await leer(LIQUIDACION)).toMatchObject({ yaCobradoCentavos: 0, netoCentavos: 90_000 });
});

test('a price that goes up after the owner was paid leaves them the rest', async () => {
  const { dueno, unidad, operacion, firmar, leer } = await agenciaDePrueba();
  await unidad(CONSIGNADA);
  await dueno.put('/unidades/1/consignacion', { comisionValor: 10 });
  await firmar(await operacion({ unidadId: 1, sena: { importeCentavos: 100_000 } }));
  await dueno.post(LIQUIDACION);
  // Corrects the price of the signed sale and reads the settlement again, without paying anything.
  const corregir = async (precioCentavos: number) => {
    bien(await dueno.put('/operaciones/1/condiciones', { precioCentavos }));
    return leer(LIQUIDACION);
  };
  const conResto = { yaCobradoCentavos: 90_000, netoCentavos: 18_000, pagada: null };
  expect(await corregir(120_000)).toMatchObject(conResto);
  expect(await leer('/unidades?estado=liquidar')).toHaveLength(1);
  // Back at 100,000 the 90,000 paid is exactly the share, so the settlement counts as paid again.
  // At 120,000 the share is 108,000 and 18,000 is missing.
  expect(await corregir(100_000)).toMatchObject({ netoCentavos: 90_000, pagada: {} });
  expect(await corregir(120_000)).toMatchObject(conResto);
  // The buyer paid 100,000 of a price that is now 120,000, hence aunqueFalte.
  expect(bien(await dueno.post(LIQUIDACION, { aunqueFalte: true }))).toMatchObject({
    netoCentavos: 18_000,
    pagada: {},
  });
  expect((await leer('/unidades/1')).costoCentavos).toBe(108_000);
  // Both payments belong to the same sale, so both come back, each as its own income.
  await dueno.post('/operaciones/1/anular', { motivo: 'No', liquidacion: 'devolver' });
  expect((await leer('/caja')).movimientos).toMatchObject([
    { tipo: 'ingreso', importeCentavos: 90_000 },
    { tipo: 'ingreso', importeCentavos: 18_000 },
    { tipo: 'retiro' },
    { tipo: 'retiro' },
  ]);
});

test('what the owner of a unit owes is said and collected: of one that went back unsold, and after they were paid', async () => {
  const { dueno, unidad, operacion, firmar, leer, anotado, deshacer, cotizar } = await agenciaDePrueba();
  const gastar = async (id: number, importeCentavos: number) =>
    bien(
      await dueno.post(`/unidades/${id}/gastos`, {
        detalle: 'Cubiertas',
        importeCentavos,
        descuentaDueno: true,
      }),
    );
  const porArreglar = async () => (await leer('/unidades?aviso=paraPagar')).map((u: { id: number }) => u.id);
  await unidad(CONSIGNADA);
  await gastar(1, 16_000);
  // Without a sale there is only the expense, so the net is what the owner owes. It can't be
  // collected while the unit is still with the agency.
  expect(await leer(LIQUIDACION)).toMatchObject({ operacionId: null, netoCentavos: -16_000, lista: false });
  expect(rechazo(await dueno.post(LIQUIDACION))).toBe('400 Falta el acuerdo con el dueño.');
  expect(await porArreglar()).toEqual([]);
  bien(await dueno.post('/unidades/1/estado', { estado: 'devuelta' }));
  expect(await porArreglar()).toEqual([1]);
  const cobrada = await dueno.post(LIQUIDACION);
  expect(anotado()).toBe('Cobró lo que debía RAÚL DÍAZ por FIAT UNO: $ 160,00 (a la caja)');
  // Collecting a debt doesn't touch the unit's cost, unlike paying a sale.
  expect([await porArreglar(), (await leer('/unidades/1')).costoCentavos]).toEqual([[], 11]);
  await deshacer(cobrada);
  expect([await porArreglar(), (await leer('/caja')).movimientos]).toEqual([[1], []]);
  bien(await dueno.post(LIQUIDACION, { medio: 'transferencia' }));
  expect(rechazo(await dueno.post(`${LIQUIDACION}/devolver`))).toBe(
    '400 El dueño no cobró nada por esa unidad.',
  );
  // They paid for what wasn't theirs.
  const ajeno = await dueno.post('/unidades/1/gastos/1/quitar');
  // With the expense gone the 16,000 they paid is owed back to them, so the sign turns.
  expect([await porArreglar(), (await leer(LIQUIDACION)).netoCentavos]).toEqual([[1], 16_000]);
  await deshacer(ajeno);
  expect(await porArreglar()).toEqual([]);
  // Written down anew, it comes to the same.
  bien(await dueno.post('/unidades/1/gastos/1/quitar'));
  await gastar(1, 16_000);
  // The net is 0 but the unit is still listed: the new expense has to be settled, even if no money
  // moves.
  expect([await porArreglar(), (await leer(LIQUIDACION)).netoCentavos]).toEqual([[1], 0]);
  bien(await dueno.post(LIQUIDACION));
  expect(await porArreglar()).toEqual([]);

  // It comes back, and is sold: what they paid for is theirs.
  bien(await dueno.post('/unidades/1/estado', { estado: 'disponible' }));
  await dueno.put('/unidades/1/consignacion', { comisionValor: 10 });
  await firmar(await operacion({ unidadId: 1, sena: { importeCentavos: 100_000 } }));
  // 100,000 less 10,000 of commission and 16,000 of tyres is 74,000. They had paid those 16,000
  // already, which counts as a negative receipt, so 90,000 is due.
  expect(await leer(LIQUIDACION)).toMatchObject({ yaCobradoCentavos: -16_000, netoCentavos: 90_000 });
  bien(await dueno.post(LIQUIDACION));
  expect((await leer('/operaciones/1')).gananciaCentavos).toBe(10_000);

  // A fine arrives; it was none of theirs after all.
  const multa = await dueno.post('/unidades/1/gastos', {
    detalle: 'Multa',
    importeCentavos: 700,
    descuentaDueno: true,
  });
  // The fine reopens a paid settlement only for its own 700; collecting it leaves the profit at
  // the commission.
  expect(await leer(LIQUIDACION)).toMatchObject({ netoCentavos: -700, pagada: null });
  expect(await porArreglar()).toEqual([1]);
  bien(await dueno.post(LIQUIDACION));
  expect((await leer('/operaciones/1')).gananciaCentavos).toBe(10_000);
  await dueno.post(`/unidades/1/gastos/${multa.cuerpo.gastos.at(-1).id}/quitar`);
  expect(await leer(LIQUIDACION)).toMatchObject({ netoCentavos: 700, pagada: null });

  // In dollars, sold in pesos: what was settled stays settled, and the profit is the commission, whatever the dollar does.
  await cotizar(1000);
  const enDolares = await unidad({ ...CONSIGNADA, moneda: 'USD', precioCentavos: 2_000_000 });
  await dueno.put(`/unidades/${enDolares}/consignacion`, { comisionValor: 10 });
  // 2,000,000,000 centavos at 1,000 pesos are 2,000,000 cents of a dollar, the unit's price; the
  // commission is 200,000.
  const venta = { unidadId: enDolares, moneda: 'ARS', precioCentavos: 2_000_000_000 };
  await firmar(await operacion({ ...venta, sena: { importeCentavos: 2_000_000_000 } }));
  // Give or take a cent of a dollar.
  const ganancia = async () => Math.round((await leer('/operaciones/2')).gananciaCentavos / 1000);
  expect(await ganancia()).toBe(200_000);
  await cotizar(1100);
  const liquidacion = `/unidades/${enDolares}/liquidacion`;
  // Unpaid, it follows the day's quote: the owner's 1,800,000,000 centavos at 1,100 give 1,636,364
  // cents. Paying rounds them to whole dollars, 1,636,400.
  expect((await leer(liquidacion)).netoCentavos).toBe(1_636_364);
  expect(bien(await dueno.post(liquidacion)).netoCentavos).toBe(1_636_400);
  await cotizar(1500);
  expect(await leer(liquidacion)).toMatchObject({ netoCentavos: 1_636_400, pagada: {} });
  await gastar(enDolares, 15_000_000);
  // The sale stays at the 1,100 of its settlement and the new expense goes at 1,500, which makes
  // it 10,000 cents. 1,636,364 less 10,000 less the 1,636,400 paid is -10,036.
  expect((await leer(liquidacion)).netoCentavos).toBe(-10_036);
  expect(await ganancia()).toBe(200_000);
});
