/*
 * Exercises units through the API's routes, as the owner and as a seller. Each test starts its own
 * agency with `agenciaDePrueba` and takes from it the people, the fixtures and the undo it needs.
 * Ids are counted from 1 in the order of loading, so the order of the calls matters within a test.
 * Refusals are compared as one text, status and message together, and activity texts are checked
 * to the letter.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { agenciaDePrueba, bien, rechazo } from '#pruebas/rodados.ts';

/**
 * Untidy on purpose, with lower case, a double space and dashes in the plate, so that loading it
 * shows the clean-up.
 */
const GOL = { marca: 'Volkswagen', modelo: 'Gol  Trend', version: '1.6', anio: 2015, dominio: 'ab-123-cd' };
const REPETIDO = '400 Ya hay una unidad con el dominio AB 123 CD en el local.';

test('a unit is loaded tidy, and an edit keeps what it leaves out', async () => {
  const { dueno, anotado, deshacer, leer } = await agenciaDePrueba();
  // Asks to be available but gives no price, so it must end up in preparation. The kilometres have
  // a fraction, to be rounded away.
  const cargada = await dueno.post('/unidades', {
    ...GOL,
    chasis: '9bw ab 45',
    km: '81000.4',
    origenNombre: 'juan pérez',
    estado: 'disponible',
    papeles: { verificacion: { fecha: '2026-03-02' }, titulo: 1, cedula: false, llaves: 12, otra: 'cosa' },
  });
  expect(cargada.cuerpo).toMatchObject({
    modelo: 'GOL TREND',
    dominio: 'AB123CD',
    chasis: '9BWAB45',
    km: 81_000,
    origen: 'compra',
    origenNombre: 'JUAN PÉREZ',
    estado: 'preparacion',
    ingreso: '2026-03-02',
    historial: [{ estado: 'preparacion', detalle: 'Ingresó', usuario: 'ANA GÓMEZ' }],
  });
  // The expiry is worked out from the date, 210 days later. Of the other papers only the title
  // stays: 1 becomes true, while a false one, a number that isn't a flag and an unknown key are
  // dropped.
  expect(cargada.cuerpo.papeles).toEqual({
    verificacion: { fecha: '2026-03-02', vence: '2026-09-28' },
    titulo: true,
  });
  expect(anotado()).toBe('Cargó la unidad VOLKSWAGEN GOL TREND 1.6 2015 (AB 123 CD)');

  // An empty edit changes nothing, so it leaves no activity entry to undo.
  expect((await dueno.put('/unidades/1', {})).cambio).toBeNull();
  const cambio = await dueno.put('/unidades/1', { moneda: 'USD', precioCentavos: 950, version: null });
  // Compared with the whole first answer, so a field that the edit left out and lost would show up
  // here.
  expect(cambio.cuerpo).toEqual({ ...cargada.cuerpo, moneda: 'USD', precioCentavos: 950, version: null });
  expect(anotado()).toBe('Cambió la unidad VOLKSWAGEN GOL TREND 2015 (precio US$ 9,50)');

  // Undoing the load before the later edit is refused; from the newest back, both work.
  expect(rechazo(await deshacer(cargada))).toBe('400 La unidad se cambió después de esto.');
  await deshacer(cambio);
  await deshacer(cargada);
  // Even with every state asked for, an undone load doesn't appear, because the unit is switched
  // off.
  expect(await leer('/unidades?estado=todas')).toEqual([]);
  expect(rechazo(await dueno.put('/unidades/0', GOL))).toBe('404 No encontramos esa unidad.');
});

test('what is wrong with a unit is said', async () => {
  const { dueno, unidad } = await agenciaDePrueba();
  // Holds the plate that one of the cases below repeats in another spelling.
  await unidad({ dominio: 'ZZZ999' });
  // Each case spoils one thing in an otherwise valid unit. The last is accepted: a new unit needs
  // no plate, a cost of exactly 1e13 is still within the limit that 1e13 + 1 passes, and a floor
  // without a sale price has nothing to exceed.
  for (const [datos, respuesta] of [
    [{ marca: ' ' }, '400 Escribí la marca.'],
    [{ modelo: {} }, '400 Escribí el modelo.'],
    [{ anio: 2028 }, '400 Revisá el año.'],
    [{ dominio: 'AB12CD' }, '400 Revisá el dominio (la patente).'],
    [{ dominio: '--' }, '400 Escribí el dominio (la patente).'],
    [{ dominio: 'zzz 999' }, '400 Ya hay una unidad con el dominio ZZZ 999 en el local.'],
    [{ costoCentavos: 1e13 + 1 }, '400 Revisá lo que pagaste.'],
    [{ precioMinimoCentavos: 0 }, '400 Revisá el precio mínimo.'],
    [
      { precioCentavos: 5, precioMinimoCentavos: 6 },
      '400 El precio mínimo no puede ser mayor que el de venta.',
    ],
    [{ km: 2_000_001 }, '400 Revisá los kilómetros.'],
    [{ origenClienteId: 99 }, '404 No encontramos ese cliente.'],
    [{ origenProveedorId: 99 }, '404 No encontramos ese proveedor.'],
    [{ dominio: '', condicion: '0km', costoCentavos: 1e13, precioMinimoCentavos: 6 }, '201'],
  ] as const) {
    expect(rechazo(await dueno.post('/unidades', { ...GOL, ...datos }))).toBe(respuesta);
  }
});

test('a seller neither sees nor changes what a unit cost', async () => {
  const { dueno, vendedor, unidad, leer, planilla } = await agenciaDePrueba();
  // A cost, a floor and, further on, a commission: each of them alone would lock the currency for
  // a seller.
  await unidad({ origen: 'consignacion', costoCentavos: 70_000, precioMinimoCentavos: 90_000 });
  await dueno.post('/unidades/1/gastos', { detalle: 'Service', importeCentavos: 500 });
  await dueno.put('/unidades/1/consignacion', { comisionValor: 5 });

  const oculto = { costoCentavos: null, gastosCentavos: null, precioMinimoCentavos: null };
  // The two figures must be ignored without an error, and repeating the present currency is
  // allowed.
  const editada = await vendedor.put('/unidades/1', {
    costoCentavos: 1,
    precioMinimoCentavos: 1,
    moneda: 'ARS',
  });
  expect(editada.cuerpo).toMatchObject({ ...oculto, gastos: [], consignacion: null });
  expect(bien(await vendedor.get('/unidades'))).toMatchObject([oculto]);
  // Read as the owner, to see that the stored figures survived the seller's edit.
  expect(await leer('/unidades/1')).toMatchObject({ costoCentavos: 70_000, precioMinimoCentavos: 90_000 });
  // The seller's sheet has the 17 common columns and no cost headings.
  expect((await planilla('/unidades/exportar', vendedor))[0]).toHaveLength(17);
  // From the currency on: price 1000, cost 700, expenses 5, their sum 705 and the floor 900, in
  // pesos and no longer in cents.
  expect((await planilla('/unidades/exportar'))[1]?.slice(15)).toEqual(['Pesos', 1000, 700, 5, 705, 900]);

  for (const [respuesta, mensaje] of [
    [vendedor.put('/unidades/1', { moneda: 'USD' }), 'La moneda de esta unidad la cambia el dueño.'],
    [vendedor.post('/unidades/1/gastos'), 'Los gastos de las unidades los anota el dueño.'],
    [vendedor.post('/unidades/1/gastos/1/quitar'), 'Los gastos de las unidades los maneja el dueño.'],
    [vendedor.put('/unidades/1/consignacion'), 'El acuerdo con el dueño lo carga el dueño de la agencia.'],
    [vendedor.get('/unidades/1/liquidacion'), 'La liquidación al dueño la ve el dueño de la agencia.'],
    [vendedor.post('/unidades/1/liquidacion'), 'La liquidación al dueño la paga el dueño de la agencia.'],
  ] as const) {
    expect(rechazo(await respuesta)).toBe(`403 ${mensaje}`);
  }
  // A unit without cost, floor or contract has no hidden figure to protect, so the seller may
  // change its currency.
  expect(rechazo(await vendedor.put(`/unidades/${await unidad()}`, { moneda: 'USD' }))).toBe('200');
});

test('nor does the activity tell them, or let them undo their way under the floor', async () => {
  const { dueno, vendedor, unidad, operacion, firmar, deshacer, leer } = await agenciaDePrueba();
  const permisos = { unidades: 'editar', operaciones: 'editar', actividad: 'editar' };
  // With these permissions the refusals below come from the rules on costs and prices, not from
  // lacking access to the sections.
  bien(await dueno.patch(`/usuarios/${vendedor.id}`, { permisos }));
  const conPiso = await dueno.put(`/unidades/${await unidad()}`, { precioMinimoCentavos: 90_000 });
  await operacion({ unidadId: 1, precioCentavos: 80_000 });
  // Raises a price that was under the floor of 90000. Undoing it would go back to 80000, which a
  // seller may not do.
  const masCara = await dueno.put('/operaciones/1/condiciones', { precioCentavos: 95_000 });
  await firmar(await operacion({ unidadId: await unidad({ origen: 'consignacion' }) }));
  // Kept in the order in which they happen, since they are undone from the last to the first
  // further on.
  const deCostos = [
    await dueno.post('/unidades/2/gastos', { detalle: 'Service', importeCentavos: 777, deCaja: true }),
    await dueno.post('/unidades/2/gastos/1/quitar'),
    await dueno.put('/unidades/2/consignacion', { comisionTipo: 'fija', comisionValor: 777 }),
    await dueno.post('/unidades/2/liquidacion', { aunqueFalte: true }),
  ];

  for (const { cambio } of deCostos) {
    expect(rechazo(await vendedor.deshacer(cambio))).toBe(
      '403 Los costos de las unidades los maneja el dueño.',
    );
  }
  expect(rechazo(await vendedor.deshacer(conPiso.cambio))).toBe(
    '403 No tenés permiso para deshacer ese cambio.',
  );
  expect(rechazo(await vendedor.deshacer(masCara.cambio))).toBe(
    '400 Ese precio está por debajo de lo que autorizó el dueño.',
  );
  // Shows that the seller can undo an ordinary edit, so the refusals above aren't a general ban.
  const pintada = await vendedor.put('/unidades/1', { color: 'Rojo' });
  bien(await vendedor.deshacer(pintada.cambio));
  // Newest first, because an older change can't be undone while a later one rests on it.
  for (const cambio of [...deCostos.toReversed(), masCara, conPiso]) bien(await deshacer(cambio));

  // A harmless entry that the seller must see; without it the check for absent figures would also
  // pass on an empty activity.
  await dueno.post('/caja/movimiento', { tipo: 'retiro', importeCentavos: 1, motivo: 'Yerba' });
  const vista = JSON.stringify(bien(await vendedor.get('/actividad')));
  expect(vista).toContain('Yerba');
  // 7,77 is the expense and the fixed commission. 992,23 is what the owner of the unit is paid:
  // 1000,00 less that commission, from which the hidden figure could be worked out.
  expect(vista).not.toMatch(/7,77|992,23/);
  // The owner does see both, which proves that the entries carry the figures and that they are
  // held back only from the seller.
  expect(JSON.stringify(await leer('/actividad'))).toMatch(/992,23.*7,77/);
});

test('states change by hand only where no operation has a say', async () => {
  const { dueno, unidad, operacion, anotado, deshacer, leer } = await agenciaDePrueba();
  const pasar = (id: number, estado: string) =>
    dueno.post(`/unidades/${id}/estado`, { estado, detalle: 'Chocó' });
  // The first starts out available, so asking for that same state is refused as no move at all.
  const [libre, sinPrecio] = [await unidad(), await unidad({ precioCentavos: 0 })];
  expect(rechazo(await pasar(libre, 'disponible'))).toBe('400 No se puede pasar la unidad a ese estado.');
  expect(rechazo(await pasar(libre, 'devuelta'))).toBe('400 Sólo se devuelven las unidades en consignación.');
  expect(rechazo(await pasar(sinPrecio, 'disponible'))).toBe(
    '400 Ponele precio de venta antes de pasarla a disponible.',
  );

  const baja = await pasar(libre, 'baja');
  expect(anotado()).toBe('FIAT UNO: dada de baja (Chocó)');
  await deshacer(baja);
  // The undo adds a line at the end of the history instead of removing the one it reverts.
  expect((await leer(`/unidades/${libre}`)).historial.at(-1)).toMatchObject({
    estado: 'disponible',
    detalle: 'Deshacer',
  });

  const aPreparacion = await pasar(libre, 'preparacion');
  // From here the operation governs the unit, so both a change by hand and the undo of an earlier
  // one are refused.
  await operacion({ unidadId: libre });
  expect(rechazo(await pasar(libre, 'baja'))).toBe('400 Esa unidad está en una operación.');
  expect(rechazo(await deshacer(aPreparacion))).toBe('400 Esa unidad ya está en una operación.');
});

test('no way back into stock puts one plate there twice', async () => {
  const { dueno, unidad, operacion, firmar, deshacer } = await agenciaDePrueba();
  // The same plate is loaded four times. That works because each unit gives it up before the next
  // comes in: one is written off, one gets another plate and one is sold and handed over. The
  // fourth then keeps it.
  const deBaja = await unidad(GOL);
  const baja = await dueno.post(`/unidades/${deBaja}/estado`, { estado: 'baja' });
  const edicion = await dueno.put(`/unidades/${await unidad(GOL)}`, { dominio: 'OTR111' });
  const venta = await operacion({ unidadId: await unidad(GOL), sena: { importeCentavos: 100_000 } });
  await firmar(venta);
  const entrega = await dueno.post(`/operaciones/${venta}/entrega`);
  await unidad(GOL);

  expect(rechazo(await dueno.post(`/unidades/${deBaja}/estado`, { estado: 'disponible' }))).toBe(REPETIDO);
  // The three undos take different roads back, a state, an edited plate and a delivery, and each
  // has to meet the same check.
  for (const cambio of [baja, edicion, entrega]) expect(rechazo(await deshacer(cambio))).toBe(REPETIDO);
});

test('a unit that left at night stopped counting on that local day', async () => {
  // At 23:30 there it is already the next day in UTC, so a departure counted by the UTC date would
  // give 4 days instead of 3.
  vi.stubEnv('TZ', 'America/Argentina/Buenos_Aires');
  // Registered at once, so the time zone is restored even if the test fails.
  onTestFinished(() => void vi.unstubAllEnvs());
  const { dueno, unidad, llega, leer } = await agenciaDePrueba();
  await llega('2026-03-02', '23:30');
  const id = await unidad();
  await llega('2026-03-05', '23:30');
  await dueno.post(`/unidades/${id}/estado`, { estado: 'baja' });
  // Almost a month later the count must still be the one of the day it left.
  await llega('2026-04-01');
  expect(await leer(`/unidades/${id}`)).toMatchObject({ ingreso: '2026-03-02', diasEnStock: 3 });
});

test('expenses come in both currencies, and out of the till while it is open', async () => {
  const { dueno, unidad, leer, cotizar, anotado, deshacer, cerrarCaja } = await agenciaDePrueba();
  await unidad();
  const gastar = (datos: object) => dueno.post('/unidades/1/gastos', { detalle: 'Cubiertas', ...datos });
  const enDolares = await gastar({ importeCentavos: 10_000, moneda: 'USD', deCaja: true });
  expect(anotado()).toBe('Anotó un gasto de US$ 100,00 en FIAT UNO: Cubiertas (salió de la caja)');
  // There is no quote yet, so the dollars are listed among the expenses but add 0 to a total in
  // pesos.
  expect(enDolares.cuerpo).toMatchObject({ gastosCentavos: 0, gastos: [{ deCaja: true }] });
  await cotizar(1250);
  // 10000 cents of a dollar at 1250.
  expect((await leer('/unidades/1')).gastosCentavos).toBe(12_500_000);
  expect((await leer('/caja')).movimientos).toMatchObject([
    { tipo: 'gasto', moneda: 'USD', motivo: 'Cubiertas (FIAT UNO)' },
  ]);
  // The till is still open, so undoing the expense also takes its movement out.
  await deshacer(enDolares);
  expect((await leer('/caja')).movimientos).toEqual([]);

  await gastar({ importeCentavos: 700, deCaja: true });
  // Closed between the expense and its removal, so the cash entry can no longer be withdrawn and
  // the text has to say so.
  await cerrarCaja();
  const quitado = await dueno.post('/unidades/1/gastos/2/quitar');
  expect(anotado()).toBe(
    'Quitó el gasto "Cubiertas" ($ 7,00): el gasto en la caja ya cerrada queda como estaba',
  );
  expect(quitado.cuerpo.gastos).toEqual([]);
  expect((await deshacer(quitado)).cuerpo.descripcion).toMatch(
    /\(si había salido de la caja, anotalo de nuevo en la caja\)$/,
  );
  // Only the second expense counts: the one in dollars was undone before.
  expect((await leer('/unidades/1')).gastosCentavos).toBe(700);
  // One cent above the highest amount accepted.
  expect(rechazo(await gastar({ importeCentavos: 1e11 + 1, deCaja: true }))).toBe('400 Revisá el importe.');
});

test('the list finds by words, plate, chassis and engine, and sorts dollars among pesos', async () => {
  const { dueno, unidad, leer, cotizar } = await agenciaDePrueba();
  // The four units differ in what the orders below compare: the second has no kilometres, the
  // third no year, and the fourth leaves stock, so it shows only when its state is asked for.
  await unidad({
    ...GOL,
    color: 'Marrón',
    motor: 'CFZ 778',
    precioCentavos: 900_000,
    ingreso: '2026-01-10',
    km: 5,
  });
  await unidad({ tipo: 'moto', chasis: '8CH555', moneda: 'USD', precioCentavos: 1000, anio: 2020 });
  await unidad({ modelo: '100% nafta', precioCentavos: 2_000_000, ingreso: '2025-12-01', km: 9 });
  await dueno.post(`/unidades/${await unidad()}/estado`, { estado: 'baja' });
  const ids = async (consulta: string) =>
    (await leer(`/unidades?${consulta}`)).map((u: { id: number }) => u.id);

  // Without a quote the price of 1000 in dollars counts as 1000 pesos and comes first; with the
  // quote set below it becomes 1000000 and goes in the middle.
  expect(await ids('orden=precio&dir=asc')).toEqual([2, 1, 3]);
  await cotizar(1000);
  // `%` and `_` are searched as plain characters, not as wildcards: the first finds the unit with
  // "100%" in its name and the second finds none. `constructor` isn't an order, so the newest come
  // first in spite of `asc`.
  for (const [consulta, esperadas] of [
    ['', [2, 1, 3]],
    ['orden=precio&dir=asc', [1, 2, 3]],
    ['orden=dias', [3, 1, 2]],
    ['orden=anio&dir=asc', [1, 2, 3]],
    ['orden=km', [3, 1, 2]],
    ['orden=constructor&dir=asc', [2, 1, 3]],
    ['q=marron gol 2015', [1]],
    ['q=b 123', [1]],
    ['q=ab', []],
    ['q=z778', [1]],
    ['q=ch555', [2]],
    ['q=%25', [3]],
    ['q=_', []],
    ['tipo=moto', [2]],
    ['estado=baja', [4]],
    ['estado=todas&condicion=rota', [4, 2, 1, 3]],
  ] as const) {
    // The query is passed as the message, to tell which case failed.
    expect(await ids(consulta), consulta).toEqual(esperadas);
  }
});

test('the settings keep their limits, and an emptied text goes back to its default', async () => {
  const { dueno, leer, cotizar } = await agenciaDePrueba();
  const inicial = await leer('/rodados/config');
  expect(inicial).toMatchObject({ cotizacion: null, diasAviso: 60 });
  // 0.004 is above zero but would be 0 once rounded to two decimals.
  for (const valor of [0, -5, 0.004, 1_000_001])
    expect(rechazo(await cotizar(valor))).toBe('400 Revisá la cotización.');
  expect((await cotizar(950.456)).cuerpo).toEqual({ valor: 950.46, fecha: '2026-03-02' });
  expect(rechazo(await dueno.put('/rodados/dias-aviso', { dias: 721 }))).toBe('400 Revisá los días.');
  // Days are rounded to whole ones, 6.6 to 7.
  expect((await dueno.put('/rodados/dias-aviso', { dias: 6.6 })).cuerpo).toEqual({ diasAviso: 7 });

  // The long text is cut to 8000 characters and not refused; the other loses the spaces at its
  // ends but keeps its blank line.
  await dueno.put('/rodados/textos', { boleto: 'x'.repeat(9000), sena: ' Una\n\nDos ' });
  expect((await leer('/rodados/config')).textos.sena).toBe('Una\n\nDos');
  // Only the emptied text returns to its default. The one that the request leaves out stays as it
  // was saved.
  expect((await dueno.put('/rodados/textos', { sena: '' })).cuerpo).toEqual({
    ...inicial.textos,
    boleto: 'x'.repeat(8000),
  });
});
