/*
 * Runs workshop orders through the HTTP routes, from the quote to the sale, its annulment and its
 * return, and checks what each step does to stock, vehicles, commissions and counts. Each test
 * builds its own workshop with `tallerDePrueba` and works with the helpers it hands back. In these
 * tests `bien` gives the body of a successful answer and `rechazo` the message of a refused one. A
 * response kept whole, without `bien`, is what `deshacer` later takes to undo that change. Amounts
 * are in cents, and the workshop's clock is moved by the tests themselves.
 */
import { expect, test } from 'vitest';
import type { Respuesta } from '#pruebas/servidor.ts';
import { bien, tallerDePrueba } from '#pruebas/talleres.ts';
import { vender as venderSinPasarPorLaCaja } from '#pruebas/ventas.ts';
import { loQueHay } from '#shared/recuentos.ts';
import { columna, dato, ejecutar, sql } from '../db/sql.ts';

/**
 * The labour line that most tests reuse. With no quantity given it counts as one, so an order with
 * this line alone comes to 8000.
 */
const TRABAJO = { descripcion: 'Frenos', precioCentavos: 8000 };

test('an order goes from quote to delivered, is charged as it stands, and comes back with its sale', async () => {
  const t = await tallerDePrueba('taller');
  const { db, dueno, pasar, cobrar, rechazo, ultimoCambio } = t;
  const filtro = t.articulo('Filtro', 1500, { stockInicial: 10, costoCentavos: 900 });
  const stock = () => dato(db, sql`SELECT stock FROM variantes WHERE id = ${filtro.varianteId}`);
  // The values are typed the way a person would: a dot for thousands, a comma for decimals, and a
  // lower-case name. The last line is the customer's own part, sent with a price on purpose.
  const orden = await bien(
    t.abrir({
      km: '51.000',
      renglones: [
        { varianteId: filtro.varianteId, cantidad: 2 },
        { descripcion: 'Motor (horas)', cantidad: '1,5', precioCentavos: 2001, mecanico: 'raúl' },
        { descripcion: 'Bujías', delCliente: true, precioCentavos: 999 },
      ],
    }),
  );
  const { id } = orden;
  // 2 × 1500 is 3000, and 1.5 × 2001 is 3001.5, which rounds up to 3002. The customer's own part
  // is saved at price 0 in spite of the 999 sent, so the total is 6002.
  expect(orden).toMatchObject({ numero: 1, estado: 'presupuesto', totalCentavos: 6002, siniestro: null });
  expect(orden.renglones).toMatchObject([
    { tipo: 'articulo', descripcion: 'Filtro', totalCentavos: 3000 },
    { tipo: 'trabajo', mecanico: 'RAÚL', totalCentavos: 3002 },
    { tipo: 'articulo', precioCentavos: 0 },
  ]);
  expect(ultimoCambio()).toBe('Abrió la orden N.º 1 del Fiat Cronos 2020 (AB123CD)');
  expect(await rechazo(() => dueno.get(`/ordenes/${id}/caja`))).toBe(
    'La orden N.º 1 todavía no está aprobada.',
  );

  expect(await bien(pasar(id, 'en_taller', { aprobadoComo: 'WhatsApp' }))).toMatchObject({
    aprobadoComo: 'WhatsApp',
  });
  expect(ultimoCambio()).toBe('Anotó que el cliente aprobó la orden N.º 1');
  // An employee who can only view sales is enough to open the order at the till and to charge it
  // further down. The cost is left out of what they receive, while the owner gets the 900.
  const cajero = await t.empleado({ ventas: 'ver' });
  const { items } = await bien(cajero.get(`/ordenes/${id}/caja`));
  expect(items).toMatchObject([{ stock: 10 }, { nombre: 'Motor (horas)', stock: null }]);
  expect(items[0]).not.toHaveProperty('costo');
  expect((await bien(dueno.get(`/ordenes/${id}/caja`))).items[0].costo).toBe(900);
  // Approval lets the till look at the order, but charging also needs it finished. These are two
  // separate refusals, with their own messages.
  expect(await rechazo(() => cobrar(id))).toBe('La orden N.º 1 no está terminada.');

  const sugerido = await bien(dueno.get(`/ordenes/${id}/service-sugerido`));
  // The defaults add 10,000 km to the order's 51,000 and twelve months to the day the workshop
  // lives in, 31 March 2026.
  expect(sugerido).toEqual({ proximoKm: 61_000, proximaFecha: '2027-03-31' });
  await bien(pasar(id, 'terminada', { ...sugerido, garantiaDias: 90 }));
  // Finishing the order leaves the shelf figure alone. The two filters leave the stock with the
  // sale, which brings it from 10 to 8.
  expect(stock()).toBe(10);
  // The till sends back quantity 1 and price 1 for every line, and the sale still comes to 6002
  // with two filters taken: quantities and prices come from the order, not from the request.
  const alterados = items.map((i: object) => ({ ...i, cantidad: 1, precioUnitarioCentavos: 1 }));
  const venta = await bien(cobrar(id, { items: alterados }, cajero));
  expect([venta.totalCentavos, stock()]).toEqual([6002, 8]);
  expect(await bien(dueno.get(`/vehiculos/${t.vehiculoId}`))).toMatchObject({ km: 51_000, ...sugerido });
  expect(await bien(dueno.get(`/vehiculos/${t.vehiculoId}/historial`))).toMatchObject([
    {
      estado: 'entregada',
      ventaNumero: 1,
      garantiaDias: 90,
      detalle: 'Filtro · Motor (horas) · Bujías',
      totalCentavos: 6002,
    },
  ]);
  expect(await rechazo(() => t.vender({ ordenId: id, items }, 6002))).toBe(
    'Esa orden ya no se puede cobrar.',
  );
  expect(await rechazo(() => dueno.put(`/ordenes/${id}`, {}))).toBe('La orden N.º 1 ya está entregada.');
  expect(await rechazo(() => pasar(id, 'en_taller'))).toBe('La orden N.º 1 ya se entregó.');

  // Annulling the sale puts the order back to finished and clears both its sale and its delivery.
  // Undoing the annulment ties it to the same sale again, and takes the two filters out once more.
  const anulacion = await t.anular(venta.id);
  expect(await bien(dueno.get(`/ordenes/${id}`))).toMatchObject({
    estado: 'terminada',
    ventaId: null,
    entregado: null,
  });
  await bien(t.deshacer(anulacion));
  expect(await bien(dueno.get(`/ordenes/${id}`))).toMatchObject({ estado: 'entregada', ventaId: venta.id });
  expect(stock()).toBe(8);
});

test('what is wrong with an order is said, and nothing is saved', async () => {
  const { dueno, vehiculoId, abrir, articulo, rechazo } = await tallerDePrueba('chapa');
  const { varianteId } = articulo('Óptica', 100);
  // Changes one field of an otherwise valid labour line, so that a refusal can only come from that
  // field.
  const renglon = (cambio: object) => ({ renglones: [{ ...TRABAJO, ...cambio }] });
  // Each row overrides part of a valid order and gives the exact message expected. The limits are
  // tried just past the edge: 201 lines, 61 panels, 21 keys. For prices, 1e11 passes for one unit,
  // but two units, or one more line of 8000, take the amount over the limit. A null line and an
  // object in place of an id must also end in a message and not in a crash.
  for (const [datos, mensaje] of [
    [{ vehiculoId: 'x' }, 'Elegí el vehículo de la orden.'],
    [{ km: 49_949 }, 'Los kilómetros son menos que la última vez (50.000).'],
    [{ prometido: '31/02/2026' }, 'Revisá la fecha prometida.'],
    [{ renglones: Array(201).fill(TRABAJO) }, 'La orden tiene demasiados renglones.'],
    [{ renglones: [null] }, 'Escribí qué trabajo se hizo.'],
    [renglon({ cantidad: 0 }), 'Revisá las cantidades de la orden.'],
    [renglon({ precioCentavos: '' }), 'Escribí el precio de "Frenos".'],
    [renglon({ precioCentavos: 1e300 }), 'Revisá los precios de la orden.'],
    [renglon({ precioCentavos: 1e11, cantidad: 2 }), 'Revisá los precios de la orden.'],
    [{ renglones: [{ ...TRABAJO, precioCentavos: 1e11 }, TRABAJO] }, 'Revisá los precios de la orden.'],
    [renglon({ varianteId, cantidad: '1,5' }), 'Óptica va sin decimales.'],
    [renglon({ varianteId: {} }), '404 No encontramos uno de los artículos de la orden.'],
    [{ siniestro: { aseguradoraId: 99 } }, 'No encontramos esa aseguradora.'],
    [{ siniestro: { franquiciaCentavos: -1 } }, 'Revisá la franquicia.'],
    [{ piezas: Array(61).fill({}) }, 'La orden tiene demasiadas piezas.'],
    [{ recepcion: 'sí' }, 'Revisá la planilla de recepción.'],
    [{ recepcion: { llaves: 21 } }, 'Revisá cuántas llaves dejó.'],
  ] as const) {
    expect(await rechazo(() => abrir(datos))).toBe(mensaje);
  }
  // A reading may fall up to 50 km short of the last one: 49,950 is taken against 50,000, where
  // 49,949 was refused above. The vehicle keeps the higher figure.
  await bien(abrir({ km: 49_950 }));
  expect((await bien(dueno.get(`/vehiculos/${vehiculoId}`))).km).toBe(50_000);
  // The order just opened is number 1, so none of the refused attempts above used up a number or
  // left an order behind.
  expect(await rechazo(abrir)).toBe('Ese vehículo ya tiene la orden N.º 1 en el taller.');
});

test('a claim, its panels and the sheet outlive a save that leaves them out, and the insurer pays its share', async () => {
  const { dueno, abrir, pasar, cobrar } = await tallerDePrueba('chapa');
  const { id: aseguradoraId } = await bien(dueno.post('/ordenes/aseguradoras', { nombre: 'La Austral' }));
  // Half of this is untidy on purpose: an unknown action, an empty panel, an unknown fuel level,
  // the same item twice but for a space, and a damage with no text.
  const { id } = await bien(
    abrir({
      pedido: 'Choque',
      siniestro: { aseguradoraId, numero: 'a-1', franquiciaCentavos: 3000 },
      piezas: [{ pieza: 'capot', accion: 'pintar' }, { pieza: 'óptica', accion: 'otra' }, {}],
      recepcion: {
        llaves: 0,
        combustible: 'mucho',
        elementos: ['Gato', ' Gato'],
        danios: { Frente: 'Hundido', Techo: '' },
      },
    }),
  );
  // This save sends only the lines. The request text is cleared because it was left out, but the
  // claim, the panels and the sheet stay. They come back tidied: the unknown action became
  // `reparar`, the empty panel and the empty damage are gone, the repeated item is there once, and
  // 0 keys is kept as a real answer.
  expect(await bien(dueno.put(`/ordenes/${id}`, { renglones: [TRABAJO] }))).toMatchObject({
    pedido: null,
    siniestro: { aseguradora: 'LA AUSTRAL', numero: 'A-1' },
    piezas: [
      { pieza: 'Capot', pintar: true },
      { pieza: 'Óptica', accion: 'reparar', pintar: false },
    ],
    recepcion: { llaves: 0, combustible: null, elementos: ['Gato'], danios: { Frente: 'Hundido' } },
  });
  // To clear the sheet or the panels they have to be sent empty: both `{}` and `null` do it,
  // unlike leaving them out.
  const vaciada = await bien(
    dueno.put(`/ordenes/${id}`, { renglones: [TRABAJO], recepcion: {}, piezas: null }),
  );
  expect(vaciada).toMatchObject({ recepcion: null, piezas: [] });

  // The order goes straight from quote to finished, and with no word on how it was approved it is
  // noted as approved in person.
  expect((await bien(pasar(id, 'terminada'))).aprobadoComo).toBe('En persona');
  // The insurer owes the total less the deductible: 8000 − 3000 = 5000. The customer pays the
  // other 3000 in cash, and only the insurer's part stays as a balance on an account.
  expect((await bien(dueno.get(`/ordenes/${id}/caja`))).aseguradora).toMatchObject({ importeCentavos: 5000 });
  const pagos = [
    { medio: 'cuenta', refId: aseguradoraId, importeCentavos: 5000 },
    { medio: 'efectivo', importeCentavos: 3000 },
  ];
  const venta = await bien(cobrar(id, { pagos }));
  expect(venta.pagos).toMatchObject([{ aCuentaDe: 'LA AUSTRAL' }, { aCuentaDe: null }]);
  expect(await bien(dueno.get('/ordenes/aseguradoras'))).toMatchObject([{ saldoCentavos: 5000 }]);
});

test('finishing checks the next service, and going back clears it on the order alone', async () => {
  const { dueno, vehiculoId, abrir, pasar, rechazo } = await tallerDePrueba('taller');
  const { id } = await bien(abrir({ km: 60_000 }));
  expect(await rechazo(() => pasar(id, 'terminada'))).toBe('La orden no tiene trabajos ni artículos.');
  // A customer's own part is enough to finish the order, though it adds nothing to charge. That is
  // why the till refuses it further down.
  await bien(
    dueno.put(`/ordenes/${id}`, { km: 60_000, renglones: [{ descripcion: 'Correa', delCliente: true }] }),
  );
  // `entregada` cannot be chosen by hand; in these tests an order gets there through its sale. The
  // next service has to lie strictly ahead: the same 60,000 km is refused, and so is today's date,
  // 31 March 2026.
  for (const [datos, mensaje] of [
    [{ estado: 'entregada' }, 'Elegí qué pasa con la orden.'],
    [{ proximoKm: 60_000 }, 'El próximo service tiene que ser con más kilómetros que los de hoy.'],
    [{ proximaFecha: '31/3/2026' }, 'La fecha del próximo service tiene que ser futura.'],
    [{ garantiaDias: 3651 }, 'Revisá los días de garantía.'],
  ] as const) {
    expect(await rechazo(() => pasar(id, 'terminada', datos))).toBe(mensaje);
  }
  await bien(
    pasar(id, 'terminada', {
      proximaFecha: '1/4/2026',
      proximoDetalle: 'Aceite y filtros',
      garantiaKm: 5000,
    }),
  );
  expect(await rechazo(() => dueno.get(`/ordenes/${id}/caja`))).toBe('La orden no tiene nada para cobrar.');
  // Going back to the workshop clears the date and the guarantee on the order. The vehicle still
  // keeps the next service that was noted on it, and the suggestions below start from that.
  expect(await bien(pasar(id, 'en_taller'))).toMatchObject({
    terminado: null,
    proximaFecha: null,
    garantiaKm: null,
  });
  expect((await bien(dueno.get(`/vehiculos/${vehiculoId}`))).proximaFecha).toBe('2026-04-01');

  // With 5,000 km and one month as the interval, 60,000 becomes 65,000 and 31 March becomes 30
  // April, the last day that April has.
  await bien(dueno.put('/ordenes/service', { km: '5.000', meses: 1 }));
  const otro = { proximoKm: 65_000, proximaFecha: '2026-04-30' };
  const anotado = { proximoKm: null, proximaFecha: '2026-04-01', proximoDetalle: 'Aceite y filtros' };
  // This order only has a belt, so what it gets back is the service already noted on the vehicle,
  // unchanged.
  expect(await bien(dueno.get(`/ordenes/${id}/service-sugerido`))).toEqual(anotado);
  await bien(pasar(id, 'cancelada'));
  // An order with no lines yet gets both: the newly worked out service, and the noted one beside
  // it under `anotado`. Once it has an air filter, which goes with the noted "Aceite y filtros",
  // the new figures carry that detail and `anotado` is gone.
  const { id: siguiente } = await bien(abrir({ km: 60_000, renglones: [] }));
  const sugerido = () => bien(dueno.get(`/ordenes/${siguiente}/service-sugerido`));
  expect(await sugerido()).toEqual({ ...otro, anotado });
  // Only the order that does that service leads to the next one.
  const renglones = [{ descripcion: 'Filtro de aire', delCliente: true }];
  await bien(dueno.put(`/ordenes/${siguiente}`, { km: 60_000, renglones }));
  expect(await sugerido()).toEqual({
    ...otro,
    proximoDetalle: 'Aceite y filtros',
  });
});

test('mistyped kilometres are put right in their order, or at the next visit', async () => {
  const { dueno, vehiculoId, abrir, pasar, rechazo } = await tallerDePrueba('taller');
  const km = async () => (await bien(dueno.get(`/vehiculos/${vehiculoId}`))).km;
  // The order that brought the reading in may put it right, upwards or downwards. The vehicle
  // follows it from 460,000 down to 45,000 with no confirmation asked.
  const { id } = await bien(abrir({ km: 450_000 }));
  await bien(dueno.put(`/ordenes/${id}`, { km: 460_000 }));
  await bien(dueno.put(`/ordenes/${id}`, { km: 45_000 }));
  expect(await km()).toBe(45_000);

  await bien(dueno.put(`/ordenes/${id}`, { km: 450_000 }));
  // Cancelling does not take back the reading, so the vehicle is left at 450,000. The next order
  // with a lower figure is refused until `kmCorregidos` says that it is a correction.
  await bien(pasar(id, 'cancelada'));
  expect(await rechazo(() => abrir({ km: 46_000 }))).toBe(
    'Los kilómetros son menos que la última vez (450.000).',
  );
  await bien(abrir({ km: 46_000, kmCorregidos: true }));
  expect(await km()).toBe(46_000);
});

test('a cancelled order comes back only to a vehicle that is free for it, and as a quote if never approved', async () => {
  const { dueno, vehiculoId, abrir, pasar, deshacer, rechazo } = await tallerDePrueba('taller');
  const { id } = await bien(abrir());
  const cancelacion = await pasar(id, 'cancelada');
  // An order can come back in two ways, by changing its state or by undoing its cancellation. Both
  // must meet the same check, or one would be a way round the other.
  const noVuelve = async (mensaje: string) => {
    expect(await rechazo(() => pasar(id, 'en_taller'))).toBe(mensaje);
    expect(await rechazo(() => deshacer(cancelacion))).toBe(mensaje);
  };
  // Two obstacles are tried in turn: the vehicle is retired, and then another order holds it. The
  // first is undone before the second is set up, so each message has a single cause.
  const baja = await dueno.post(`/vehiculos/${vehiculoId}/baja`);
  await noVuelve('Ese vehículo está dado de baja.');
  await bien(deshacer(baja));
  const otra = await bien(abrir({ renglones: [TRABAJO] }));
  await noVuelve('Ese vehículo ya tiene la orden N.º 2 en el taller.');
  // Finishing the other order is enough to free the vehicle; it need not be charged. The first one
  // is asked to go to `en_taller` and lands in `presupuesto`, because nobody ever approved it.
  await bien(pasar(otra.id, 'terminada'));
  expect((await bien(pasar(id, 'en_taller'))).estado).toBe('presupuesto');
});

test('changes are undone newest first, and never over later work', async () => {
  const { dueno, abrir, deshacer, rechazo } = await tallerDePrueba('chapa');
  const apertura = await abrir({ renglones: [TRABAJO], piezas: [{ pieza: 'Capot' }] });
  const ruta = `/ordenes/${apertura.cuerpo.id}`;
  // Without lines, their ids are the same each time.
  const cambios = [apertura];
  const lavado = { descripcion: 'Lavado', precioCentavos: 900 };
  // Each save touches another part of the order: its lines, their sequence and mechanic, a price
  // alone, the panels, the request, the claim, the sheet. `pedido` is repeated because a save
  // without it would clear it, and that would be a second change in the same step.
  for (const datos of [
    { renglones: [lavado, { ...TRABAJO, mecanico: 'Raúl' }] },
    { renglones: [{ ...TRABAJO, mecanico: 'Eva' }, lavado] },
    { renglones: [{ ...TRABAJO, mecanico: 'Eva', precioCentavos: 7 }, lavado] },
    { piezas: [] },
    { pedido: 'Ruido' },
    { pedido: 'Ruido', siniestro: { perito: 'Paz' } },
    { pedido: 'Ruido', recepcion: { llaves: 1 } },
  ]) {
    cambios.push(await dueno.put(ruta, datos));
  }
  // Takes the newest change off the list, checks that the order reads exactly as that change
  // answered, sees every older one refused, and undoes it. With the opening and seven saves that
  // makes eight rounds. The last undoes the opening itself, which is why the order is not found
  // afterwards.
  for (let ultimo = cambios.pop(); ultimo; ultimo = cambios.pop()) {
    expect(await bien(dueno.get(ruta))).toEqual(ultimo.cuerpo);
    for (const viejo of cambios)
      expect(await rechazo(() => deshacer(viejo))).toBe('La orden se cambió después de esto.');
    await bien(deshacer(ultimo));
  }
  expect(await rechazo(() => dueno.get(ruta))).toBe('404 No encontramos esa orden.');
});

test('a sale takes the whole order and nothing else in the name of its labour', async () => {
  const t = await tallerDePrueba('lubricentro');
  const { db, dueno, rechazo } = t;
  const aceite = t.articulo('Aceite', 500, { stockInicial: 5 });
  const abono = t.servicio('Abono', 500);
  await bien(dueno.put(`/vehiculos/estetica/producto/${abono.productoId}`, { abono: { lavados: 4 } }));
  const kit = t.servicio('Kit', 500);
  // The flag is set straight in the table, so this product is a kit with no parts in it.
  ejecutar(db, sql`UPDATE productos SET es_kit = 1 WHERE id = ${kit.productoId}`);
  // Two identical lines, so that the checks below cannot rely on description or price to tell one
  // from the other.
  const { id } = await bien(t.abrir({ renglones: [TRABAJO, TRABAJO] }));
  await bien(t.pasar(id, 'terminada'));
  const [uno, otro] = (await bien(dueno.get(`/ordenes/${id}/caja`))).items;
  // Labour goes to the till on a product of its own, as its `productoId` shows. That product must
  // not turn up among the products waiting for a price.
  expect(await bien(dueno.get('/productos?sinPrecio=1'))).toMatchObject({ total: 0, sinPrecio: 0 });

  // Putting another product in the place of a labour line is refused, even when it keeps no stock,
  // as with the wash plan and the kit.
  for (const { varianteId } of [aceite, abono, kit]) {
    const items = [uno, { ...otro, varianteId }];
    expect(await rechazo(() => t.cobrar(id, { items }))).toBe('Un renglón ya no coincide con la orden.');
  }
  // One line short, one line twice in place of the other, and one line too many. The amount passed
  // grows with the items, 8000 for each, so that it is the lines that fail.
  for (const items of [[uno], [uno, uno], [uno, otro, otro]]) {
    expect(await rechazo(() => t.vender({ ordenId: id, items }, items.length * 8000))).toBe(
      'La venta no tiene todos los renglones de la orden.',
    );
  }

  // With its product deactivated, labour is given another one the next time the till asks. The
  // order can still be charged, and other goods may go along: 2 × 8000 + 500 = 16,500.
  ejecutar(db, sql`UPDATE productos SET activo = 0 WHERE id = ${uno.productoId}`);
  const { items } = await bien(dueno.get(`/ordenes/${id}/caja`));
  expect(items[0].varianteId).not.toBe(uno.varianteId);
  await bien(t.vender({ ordenId: id, items: [...items, { ...aceite, cantidad: 1 }] }, 16_500));

  // A register that was cut off charged it too.
  const pagos = [{ medio: 'efectivo', importeCentavos: 8000 }];
  // A sale made without connection has already happened, so it is recorded although it holds one
  // of the two lines. What would have refused it is written down as a difference for someone to
  // look at.
  const repetida = { ordenId: id, items: [{ ...uno, precioUnitarioCentavos: 8000 }], pagos };
  expect(venderSinPasarPorLaCaja(db, repetida, { sinConexion: true }).totalCentavos).toBe(8000);
  expect(columna(db, sql`SELECT detalle FROM diferencias_sin_conexion`)).toEqual([
    'Orden de trabajo: La venta no tiene todos los renglones de la orden.',
  ]);
});

test('an annulment is undone only while the order holds what the sale charged', async () => {
  const { dueno, clienteId, abrir, pasar, cobrar, anular, deshacer, rechazo } = await tallerDePrueba('chapa');
  const pintura = { descripcion: 'Pintura', precioCentavos: 100 };
  const renglones = [TRABAJO, pintura];
  const { id } = await bien(abrir({ renglones }));
  await bien(pasar(id, 'terminada'));
  const anulacion = await anular((await bien(cobrar(id))).id);
  // One change at a time to what the sale charged: a line less, a quantity, a price, the
  // deductible, the insurer. Each of them is enough to block the undo.
  for (const cambio of [
    { renglones: [TRABAJO] },
    { renglones: [TRABAJO, { ...pintura, cantidad: 2 }] },
    { renglones: [TRABAJO, { ...pintura, precioCentavos: 101 }] },
    { renglones, siniestro: { franquiciaCentavos: 1 } },
    { renglones, siniestro: { aseguradoraId: clienteId } },
  ]) {
    await bien(dueno.put(`/ordenes/${id}`, cambio));
    expect(await rechazo(() => deshacer(anulacion))).toBe(
      'No se puede deshacer: la orden cambió después de esa venta.',
    );
  }
  // Back to the same work and no claim, but with the lines in another sequence and a mechanic on
  // one. The undo goes through, so neither of those counts as a change to what was charged.
  await bien(
    dueno.put(`/ordenes/${id}`, { renglones: [pintura, { ...TRABAJO, mecanico: 'Raúl' }], siniestro: null }),
  );
  await bien(deshacer(anulacion));
});

test('a repair whose sale came back whole is open again, and counts once however that goes on', async () => {
  const t = await tallerDePrueba('taller');
  const { dueno } = t;
  const { varianteId } = t.articulo('Filtro', 500, { stockInicial: 10 });
  const renglones = [{ ...TRABAJO, precioCentavos: 1000, mecanico: 'Raúl' }, { varianteId }];
  const { id } = await bien(t.abrir({ renglones }));
  await bien(dueno.put('/ordenes/comisiones', { nombre: 'Raúl', porcentaje: 10 }));
  // The sale and the closing of the till happen twenty days back, so the returns below fall in
  // another day and another till session. The count of 1500 is the 1000 of labour plus the 500 of
  // the filter. The delivery date is kept, to check later that the original one is what comes
  // back.
  const { vendida, entregado } = await t.haceDias(20, async () => {
    await bien(t.pasar(id, 'terminada'));
    const vendida = await bien(t.cobrar(id));
    await bien(dueno.post('/caja/cerrar', { contadoCentavos: 1500 }));
    return { vendida, ...(await bien(dueno.get(`/ordenes/${id}`))) };
  });
  // Returns what is still left to return of a sale, for cash. Lines already returned in full are
  // skipped; `hasta` limits how many go, and without it `slice` takes them all.
  const vuelve = async ({ id: ventaId }: { id: number }, hasta?: number) => {
    const items = (await bien(dueno.get(`/ventas/${ventaId}`))).renglones
      .filter((r: { cantidad: number; devueltoCantidad: number }) => r.devueltoCantidad < r.cantidad)
      .slice(0, hasta)
      .map((r: { id: number }) => ({ ...r, devuelveItemId: r.id }));
    return bien(t.vender({ items, reintegro: { medio: 'efectivo' } }, 0));
  };
  // Reads the repair from three sides at once: the order, the mechanic's commission and the labour
  // in the reports. They have to move together, or the same work would count twice or not at all.
  const comoQuedo = async () => {
    const { estado, ventaId, entregado: desde } = await bien(dueno.get(`/ordenes/${id}`));
    const [raul] = await bien(dueno.get('/ordenes/mecanicos?desde=2026&hasta=2027'));
    const { taller } = await bien(
      dueno.get('/reportes/indicadores?desde=2026-01-01T00:00Z&hasta=2026-12-01T00:00Z'),
    );
    return [estado, ventaId, desde, raul?.comisionCentavos, taller?.manoDeObraCentavos];
  };
  // The commission is 10 % of the 1000 of labour, the filter left out. While the order is open
  // there is no row for Raúl and no workshop figure, hence the two undefined values.
  const cobrada = ['entregada', vendida.id, entregado, 100, 1000];
  const abierta = ['terminada', null, null, undefined, undefined];

  // Returning one of the two lines changes nothing. The order opens again only when the second
  // return completes the sale, and annulling that return closes it with its first delivery date.
  await vuelve(vendida, 1);
  expect(await comoQuedo()).toEqual(cobrada);
  const resto = await vuelve(vendida);
  expect(await comoQuedo()).toEqual(abierta);
  const anulacion = await t.anular(resto.id);
  expect(await comoQuedo()).toEqual(cobrada);
  await bien(t.deshacer(anulacion));
  expect(await comoQuedo()).toEqual(abierta);

  // Annulling the return would give the order back to the first sale, so it is refused while the
  // order no longer holds what that sale charged.
  const cambio = await dueno.put(`/ordenes/${id}`, { renglones: [{ ...TRABAJO, precioCentavos: 700 }] });
  expect(await t.rechazo(() => t.anular(resto.id))).toBe(
    'No se puede anular: la orden que volvió cambió después.',
  );
  await bien(t.deshacer(cambio));
  // Charged a second time, the labour still adds up to 1000 and the commission to 100. Now the
  // first return cannot be annulled, since the order belongs to the new sale.
  const otra = await bien(t.cobrar(id));
  expect(await comoQuedo()).toEqual(['entregada', otra.id, expect.any(String), 100, 1000]);
  expect(await t.rechazo(() => t.anular(resto.id))).toBe(
    `No se puede anular: la orden que volvió ya se cobró de nuevo en la venta N.º ${otra.numero}.`,
  );
  await vuelve(otra);
  expect(await comoQuedo()).toEqual(abierta);
  // Once the second sale has come back too, the first return can be annulled again. The order
  // returns to its first sale even from cancelled.
  await bien(t.pasar(id, 'cancelada'));
  await bien(t.anular(resto.id));
  expect(await comoQuedo()).toEqual(cobrada);
});

test('a repair that came back is open again, whatever else was on its ticket', async () => {
  const t = await tallerDePrueba('taller');
  const { varianteId } = t.articulo('Perfumina', 500);
  const { id: ordenId } = await bien(t.abrir({ renglones: [{ ...TRABAJO, precioCentavos: 1000 }] }));
  await bien(t.pasar(ordenId, 'terminada'));
  const { items, clienteId } = await bien(t.dueno.get(`/ordenes/${ordenId}/caja`));
  const venta = await bien(
    t.vender({ ordenId, clienteId, items: [{ varianteId, cantidad: 1 }, ...items] }, 1500),
  );
  // The position in the list is the line returned: the article leaves the order delivered, the
  // labour opens it. Each return is annulled before the next, so both start from the same sale.
  for (const [i, estado] of ['entregada', 'terminada'].entries()) {
    const vuelve = { ...venta.renglones[i], devuelveItemId: venta.renglones[i].id };
    const cambio = await bien(t.vender({ items: [vuelve], reintegro: { medio: 'efectivo' } }, 0));
    expect((await bien(t.dueno.get(`/ordenes/${ordenId}`))).estado).toBe(estado);
    await bien(t.anular(cambio.id));
    expect((await bien(t.dueno.get(`/ordenes/${ordenId}`))).estado).toBe('entregada');
  }
});

test('a repair is open again once it came back for its money, and not for another part under guarantee', async () => {
  const t = await tallerDePrueba('taller');
  const { varianteId } = t.articulo('Alternador', 15_000_000, { stockInicial: 5 });
  const escobillas = t.articulo('Escobillas', 50_000, { stockInicial: 5 });
  const { id } = await bien(t.abrir({ renglones: [{ varianteId }] }));
  await bien(t.pasar(id, 'terminada'));
  const { renglones } = await bien(t.cobrar(id));
  const vuelve = { ...renglones[0], devuelveItemId: renglones[0].id };
  // The same part comes back both times, and what is taken in exchange decides. An alternator for
  // an alternator leaves no money to return, and the repair stands. Brushes of 50,000 against
  // 15,000,000 leave 14,950,000 to give back, and the order opens again.
  for (const [sale, estado] of [
    [varianteId, 'entregada'],
    // They take something else along, and the rest of their money.
    [escobillas.varianteId, 'terminada'],
  ]) {
    const items = [vuelve, { varianteId: sale, cantidad: 1 }];
    const cambio = await bien(t.vender({ items, reintegro: { medio: 'efectivo' } }, 0));
    expect((await bien(t.dueno.get(`/ordenes/${id}`))).estado).toBe(estado);
    await bien(t.anular(cambio.id));
  }
});

test("last time's lines come at today's prices, or else the parts that the same model took", async () => {
  const { db, dueno, fiat, vehiculoId, abrir, pasar, articulo } = await tallerDePrueba('lubricentro');
  const aceite = articulo('Aceite', 500);
  const viejo = articulo('Filtro viejo', 300);
  const ultimaVez = (id: number) => bien(dueno.get(`/vehiculos/${id}/ultima-vez`));
  expect(await ultimaVez(vehiculoId)).toEqual({ origen: null, renglones: [] });
  // One line of each kind: a part still on sale, a part about to be deactivated, labour, and
  // something of the customer's own.
  const renglones = [
    { ...aceite, cantidad: 4, mecanico: 'Raúl' },
    viejo,
    TRABAJO,
    { descripcion: 'Suyo', delCliente: true },
  ];
  await bien(pasar((await bien(abrir({ renglones }))).id, 'terminada'));
  // Sets every product to 600 and leaves only the old filter inactive.
  ejecutar(db, sql`UPDATE productos SET precio_centavos = 600, activo = id <> ${viejo.productoId}`);

  const deHoy = { descripcion: 'Aceite', cantidad: 4, totalCentavos: 2400, mecanico: null };
  // The oil comes at today's price, 4 × 600 = 2400, and without its mechanic. The vehicle's own
  // history also brings the inactive filter and the labour, but not what the customer supplied.
  expect(await ultimaVez(vehiculoId)).toMatchObject({
    origen: 'vehiculo',
    renglones: [deHoy, viejo, TRABAJO],
  });
  // A vehicle with no history of its own takes it from another of the same model, however the
  // capitals are typed. Only the part that is still active comes along, with no labour.
  const igual = await bien(dueno.post('/vehiculos', { ...fiat, patente: 'ZZZ999', modelo: 'CRONOS' }));
  expect(await ultimaVez(igual.id)).toMatchObject({ origen: 'modelo', renglones: [deHoy] });
});

test('orders are listed by state and by what is typed, the closed ones for some days', async () => {
  const { db, dueno, abrir, pasar } = await tallerDePrueba('lubricentro');
  await bien(pasar((await bien(abrir())).id, 'cancelada'));
  // Gives the only order there is a number and an old date. The next one gets 78, so numbering
  // goes on from the highest.
  ejecutar(db, sql`UPDATE ordenes_trabajo SET numero = 77, actualizado = '2026-03-01'`);
  await bien(abrir());
  // With no state asked for, the cancelled order stays out. A number has to match whole, so `7`
  // does not find 77. An enormous number of days must not break the date, and a repeated `estado`
  // lists both orders.
  for (const [consulta, numeros] of Object.entries({
    '': [78],
    'estado=cancelada': [77],
    'estado=cancelada&dias=7': [],
    'estado=cancelada&dias=99999999999': [77],
    'estado=todas&q=77': [77],
    'estado=todas&q=7': [],
    'estado=a&estado=b&q=cronos': [78, 77],
    'q=núñez': [78],
  })) {
    const halladas: { numero: number }[] = await bien(dueno.get(`/ordenes?${consulta}`));
    expect(
      halladas.map((o) => o.numero),
      consulta,
    ).toEqual(numeros);
  }
});

test('labour is added up by person with their commission, and undoing a percentage leaves the others', async () => {
  const { dueno, abrir, pasar, cobrar, articulo, deshacer, rechazo, ultimoCambio } =
    await tallerDePrueba('lubricentro');
  // Raúl has 2.5 × 200 = 500 and 300 more, 800 in all. The oil under his name is a part and adds
  // nothing, and only the line sold by the hour adds to his hours. At 12.5 % he earns 100.
  const { id } = await bien(
    abrir({
      renglones: [
        { descripcion: 'Motor (Horas)', cantidad: 2.5, precioCentavos: 200, mecanico: 'Raúl' },
        { descripcion: 'Frenos', precioCentavos: 300, mecanico: 'Raúl' },
        { descripcion: 'Lavado', precioCentavos: 50 },
        { ...articulo('Aceite', 500), mecanico: 'Raúl' },
      ],
    }),
  );
  await bien(pasar(id, 'terminada'));
  await bien(cobrar(id));
  const deRaul = await dueno.put('/ordenes/comisiones', { nombre: 'raúl', porcentaje: 12.5 });
  expect(ultimoCambio()).toBe('Puso la comisión de RAÚL en 12,5 %');
  // The clock stands still here, so this is also the instant of the sale. A range that starts at
  // it includes the sale and one that ends at it does not, so two periods that meet never count it
  // twice.
  const ahora = new Date().toISOString();
  expect(await bien(dueno.get(`/ordenes/mecanicos?desde=${ahora}&hasta=2027`))).toMatchObject([
    { mecanico: 'RAÚL', ordenes: 1, horas: 2.5, totalCentavos: 800, comisionCentavos: 100 },
    { mecanico: 'SIN INDICAR', totalCentavos: 50, comisionCentavos: 0 },
  ]);
  expect(await bien(dueno.get(`/ordenes/mecanicos?desde=2026&hasta=${ahora}`))).toEqual([]);

  // Set after Raúl's percentage, so undoing his must leave this one alone. He stays on the list
  // with 0 because he has work to his name.
  await bien(dueno.put('/ordenes/comisiones', { nombre: 'Ángel', porcentaje: 20 }));
  await bien(deshacer(deRaul));
  expect(await bien(dueno.get('/ordenes/comisiones'))).toEqual([
    { nombre: 'ÁNGEL', porcentaje: 20 },
    { nombre: 'RAÚL', porcentaje: 0 },
  ]);
  for (const [que, datos, mensaje] of [
    ['comisiones', { nombre: 'Raúl', porcentaje: 101 }, 'Revisá el porcentaje.'],
    ['valor-hora', { valorHoraCentavos: 1e11 + 1 }, 'Revisá el valor de la hora.'],
    ['service', { km: 1, meses: 0 }, 'Escribí cada cuántos kilómetros y meses se hace el service.'],
    ['recepcion', { zonas: [...Array(31).keys()] }, 'Son demasiados renglones en las zonas.'],
  ] as const) {
    expect(await rechazo(() => dueno.put(`/ordenes/${que}`, datos))).toBe(mensaje);
  }
});

test('a mechanic is the same one without the accents of their name', async () => {
  const t = await tallerDePrueba('taller');
  const { dueno } = t;
  const trabajo = (mecanico: string) => ({ descripcion: 'Frenos', precioCentavos: 1000, mecanico });
  // Three lines of 1000: two spellings of one person, and a longer name that must not be taken for
  // the same.
  const { id } = await bien(t.abrir({ renglones: ['Martín', 'martin', 'Martina'].map(trabajo) }));
  await bien(t.pasar(id, 'terminada'));
  await bien(t.cobrar(id));
  const comision = (nombre: string, porcentaje: number) =>
    dueno.put('/ordenes/comisiones', { nombre, porcentaje });
  // Puts the earnings and the saved percentages in one list of short texts. The percentages have
  // no `ordenes`, and `join` writes nothing for undefined, which is where the two spaces in the
  // expected values come from.
  const ganan = async () => {
    const filas = await bien(dueno.get('/ordenes/mecanicos?desde=2026&hasta=2027'));
    const personas = await bien(dueno.get('/ordenes/comisiones'));
    return [...filas, ...personas].map((f) =>
      [f.mecanico ?? f.nombre, f.ordenes, f.comisionCentavos ?? f.porcentaje].join(' '),
    );
  };
  await bien(comision('Martín', 30));
  // Both spellings add up to 2000, and 30 % of that is 600. Setting the percentage as `martin`
  // changes the same person, who keeps the accented name, and 20 % makes it 400.
  expect(await ganan()).toEqual(['MARTÍN 1 600', 'MARTINA 1 0', 'MARTÍN  30', 'MARTINA  0']);
  const otra = await comision('martin', 20);
  expect(await ganan()).toEqual(['MARTÍN 1 400', 'MARTINA 1 0', 'MARTÍN  20', 'MARTINA  0']);
  await bien(t.deshacer(otra));
  await bien(comision('martin', 0));
  expect(await ganan()).toEqual(['MARTÍN 1 0', 'MARTINA 1 0', 'MARTÍN  0', 'MARTINA  0']);
});

test('what keeps no stock is labour, but for what waits to be completed or was bought with nobody calling it a job', async () => {
  const t = await tallerDePrueba('taller');
  const { dueno, vehiculoId } = t;
  // Loaded from the till with a name and a price and nothing more, so it is still waiting for
  // someone to complete it.
  const camara = await bien(
    dueno.post('/productos/desde-caja', { nombre: 'Cámara 14', precioCentavos: 900 }),
  );
  const varianteId: number = camara.variantes[0].id;
  const alineacion = t.servicio('Alineación', 600);
  const { id } = await bien(
    t.abrir({
      renglones: [varianteId, alineacion.varianteId].map((v) => ({ varianteId: v, mecanico: 'Raúl' })),
    }),
  );
  await bien(t.pasar(id, 'en_taller'));
  await bien(t.pasar(id, 'terminada'));
  await bien(t.cobrar(id));
  // Asks in three places whether the product is a part: the order's line, the price lookup, which
  // gives no `tipo` for labour, and Raúl's total. The order was charged before this, so the answer
  // follows the product as it is now and not as it was sold.
  const esRepuesto = async () => {
    const [suyo] = (await bien(dueno.get(`/ordenes/${id}`))).renglones;
    const precio = await bien(dueno.get(`/vehiculos/${vehiculoId}/precio/${varianteId}`));
    const [raul] = await bien(dueno.get('/ordenes/mecanicos?desde=2026&hasta=2027'));
    return [suyo.tipo, precio.tipo ?? 'trabajo', raul.totalCentavos];
  };
  // The alignment is labour in both cases, 600. When the inner tube counts as labour too, its 900
  // makes 1500.
  const [repuesto, trabajo] = [
    ['articulo', 'articulo', 600],
    ['trabajo', 'trabajo', 1500],
  ];
  const comprar = () =>
    dueno.post('/compras', { renglones: [{ varianteId, cantidad: 10, costoCentavos: 500 }] });
  expect(await esRepuesto()).toEqual(repuesto);
  // What its materials cost says nothing, and nobody says whether it is to keep its stock.
  await bien(dueno.patch(`/productos/${camara.id}`, { costoCentavos: 500, completado: true }));
  expect(await esRepuesto()).toEqual(trabajo);
  // Buying it makes it a part, and undoing the purchase makes it labour again, so the kind is
  // worked out from the purchases that stand.
  const compra = await comprar();
  expect(await esRepuesto()).toEqual(repuesto);
  await bien(t.deshacer(compra));
  expect(await esRepuesto()).toEqual(trabajo);
  // Bought again, but this time somebody says outright that it keeps no stock, and that outweighs
  // the purchase.
  await bien(comprar());
  await bien(dueno.patch(`/productos/${camara.id}`, { controlaStock: false }));
  expect(await esRepuesto()).toEqual(trabajo);
});

test('a kit of parts alone is no labour', async () => {
  const t = await tallerDePrueba('taller');
  const [correa, tensor] = [t.articulo('Correa', 700), t.articulo('Tensor', 300)];
  const armado = t.servicio('Armado', 500);
  // The number of parts goes into the name only to tell the two kits apart. A lookup without
  // `tipo` means labour, so the kit of two parts is `articulo`, and the one that includes the
  // assembly service gives undefined.
  const tipoDe = async (...partes: { varianteId: number }[]) => {
    const kit = partes.map(({ varianteId }) => ({ varianteId, cantidad: 1 }));
    const { varianteId } = t.articulo(`Kit de ${partes.length}`, 900, { kit });
    return (await bien(t.dueno.get(`/vehiculos/${t.vehiculoId}/precio/${varianteId}`))).tipo;
  };
  expect([await tipoDe(correa, tensor), await tipoDe(correa, tensor, armado)]).toEqual([
    'articulo',
    undefined,
  ]);
});

test('a count finds the parts that are on vehicles, as far as they are missing from the shelf', async () => {
  const t = await tallerDePrueba('taller');
  const { dueno } = t;
  const [filtro, bujia] = ['Filtro', 'Bujía'].map((nombre) => t.articulo(nombre, 1500, { stockInicial: 10 }));
  if (!filtro || !bujia) throw new Error('Faltan');
  const renglones = [filtro, bujia].map(({ varianteId }) => ({ varianteId, cantidad: 4 }));
  const { id } = await bien(t.abrir({ renglones }));
  await bien(t.pasar(id, 'en_taller'));
  const recuento = `/recuentos/${(await bien(dueno.post('/recuentos', {}))).id}`;
  const contar = (varianteId: number, cantidad: number) =>
    bien(dueno.post(`${recuento}/contar`, { varianteId, cantidad }));
  // Six on the shelf and four on a vehicle make the ten of the system, so there is no difference
  // to report.
  expect(await contar(filtro.varianteId, 6)).toMatchObject({ sistema: 10, afuera: 4 });
  const afuera = await bien(dueno.get(`/productos/variantes/${filtro.varianteId}/afuera`));
  expect(afuera).toEqual({ afuera: 4 });
  // All ten plugs are on the shelf although the order lists four. None is missing, so none is
  // taken as being on the vehicle; adding the four would have invented a surplus.
  await contar(bujia.varianteId, 10);
  expect((await bien(dueno.get(recuento))).diferencias).toBe(0);

  // The sale comes between the count and its application. Applying must not put back what was
  // sold: both end at 10 − 4 = 6.
  await bien(t.pasar(id, 'terminada'));
  await bien(t.cobrar(id));
  await bien(dueno.post(`${recuento}/aplicar`, { conMovido: true }));
  const stock = ({ productoId }: { productoId: number }) => bien(dueno.get(`/productos/${productoId}`));
  expect([(await stock(filtro)).stock, (await stock(bujia)).stock]).toEqual([6, 6]);
});

/**
 * Two ways for a product to have no stock figure to trust before its first count.
 */
const SIN_CONTAR = [
  ['loaded without its stock', {}],
  ['loaded at the till', { controlaStock: false, alPaso: true }],
] as const;

// Five situations for each way of loading, ten tests in all. `quedan` is what must be left once
// the four on the vehicle are charged. With nothing bought, 10 counted are the shelf alone: 10 + 4
// − 4 = 10. With 10 bought and 10 counted the four were still on the shelf, so 6 are left. With 15
// bought and 5 sold the result is the same.
test.each(
  SIN_CONTAR.flatMap(([como, datos]) => [
    [`${como}, of 4 on a vehicle`, datos, { comprados: 0, contados: 10, quedan: 10 }] as const,
    [`${como}, of the last 4 on a vehicle`, datos, { comprados: 0, contados: 0, quedan: 0 }] as const,
    [`${como} and bought, of 4 on a vehicle`, datos, { comprados: 10, contados: 6, quedan: 6 }] as const,
    [`${como} and bought, of 4 on the shelf`, datos, { comprados: 10, contados: 10, quedan: 6 }] as const,
    [
      `${como}, bought and sold, of 4 on the shelf`,
      datos,
      { comprados: 15, vendidos: 5, contados: 10, quedan: 6 },
    ] as const,
  ]),
)('the first count of a part that was %s, holds once their order is charged', async (_, datos, cuantos) => {
  // Only one case sells anything, so the others take 0 from here.
  const { comprados, vendidos, contados, quedan } = { vendidos: 0, ...cuantos };
  const { dueno, ...t } = await tallerDePrueba('taller');
  // Every case runs twice, each with its own product: once through the adjustment by hand and once
  // through a full count. The two paths have to agree.
  for (const aMano of [true, false]) {
    const { varianteId, productoId } = t.articulo(`Filtro ${aMano}`, 1500, datos);
    if (comprados > 0) {
      const renglones = [{ varianteId, cantidad: comprados, costoCentavos: 500 }];
      await bien(dueno.post('/compras', { renglones, medio: 'transferencia' }));
    }
    if (vendidos > 0) {
      await bien(t.vender({ items: [{ varianteId, cantidad: vendidos }] }, vendidos * 1500));
    }
    const { id } = await bien(t.abrir({ renglones: [{ varianteId, cantidad: 4 }] }));
    await bien(t.pasar(id, 'en_taller'));
    if (aMano) {
      const afuera = await bien(dueno.get(`/productos/variantes/${varianteId}/afuera`));
      const { stock: sistema } = await bien(dueno.get(`/productos/${productoId}`));
      // The adjustment takes a final stock and not a count, so the test works it out first with
      // the shared function, from what was counted, what the system holds and what is out on
      // vehicles.
      const stock = loQueHay({ contado: contados, sistema, movido: 0, ...afuera });
      await bien(dueno.post(`/productos/variantes/${varianteId}/ajuste`, { stock }));
    } else {
      const recuento = `/recuentos/${(await bien(dueno.post('/recuentos', {}))).id}`;
      await bien(dueno.post(`${recuento}/contar`, { varianteId, cantidad: contados }));
      await bien(dueno.post(`${recuento}/aplicar`, { conMovido: true }));
    }
    await bien(t.pasar(id, 'terminada'));
    await bien(t.cobrar(id));
    expect(await bien(dueno.get(`/productos/${productoId}`))).toMatchObject({ stock: quedan });
  }
});

// The same sums as in the previous test, but the figure comes in as `stockInicial` when the
// product is completed. With 10 bought, 6 on the shelf mean that the four are out, and 10 mean
// that they are not. Either way 6 are left after charging.
test.each([
  [10, 0, 0, 10],
  [0, 0, 0, 0],
  [6, 10, 0, 6],
  [10, 10, 0, 6],
  [10, 15, 5, 6],
])(
  '%i on the shelf, %i bought and %i sold, said as a part from the till is completed, are %i once its order is charged',
  async (hay, comprados, vendidos, quedan) => {
    const { dueno, ...t } = await tallerDePrueba('taller');
    const { varianteId, productoId } = t.articulo('Filtro', 1500, { controlaStock: false, alPaso: true });
    if (comprados > 0) {
      const renglones = [{ varianteId, cantidad: comprados, costoCentavos: 500 }];
      await bien(dueno.post('/compras', { renglones, medio: 'transferencia' }));
    }
    if (vendidos > 0) await bien(t.vender({ items: [{ varianteId, cantidad: vendidos }] }, vendidos * 1500));
    const { id } = await bien(t.abrir({ renglones: [{ varianteId, cantidad: 4 }] }));
    await bien(t.pasar(id, 'en_taller'));
    // This happens while the order is in the workshop and not yet charged, which is what makes the
    // four on the vehicle matter.
    await bien(dueno.patch(`/productos/${productoId}`, { controlaStock: true, stockInicial: hay }));
    await bien(t.pasar(id, 'terminada'));
    await bien(t.cobrar(id));
    expect(await bien(dueno.get(`/productos/${productoId}`))).toMatchObject({ stock: quedan });
  },
);

test('a count on paper goes by what was on vehicles at its hour, whatever became of their orders since', async () => {
  const t = await tallerDePrueba('taller');
  const { dueno } = t;
  const filtro = t.articulo('Filtro', 1500, { stockInicial: 10 });
  const con = (cantidad: number) => ({ renglones: [{ varianteId: filtro.varianteId, cantidad }] });
  const { id } = await bien(t.abrir(con(2)));
  await bien(t.pasar(id, 'en_taller'));
  t.pasanMinutos(30);
  // The hour the paper count was made, with two filters on a vehicle and so eight on the shelf. It
  // can change because the last part of the test counts again at later hours, and `quedan` reads
  // it on each call.
  let lasDiez = new Date().toISOString();

  /** With so many counted at ten, and typed now. */
  async function quedan(contados: number) {
    // Every probe is applied, read, undone and discarded, so it leaves the stock as it found it
    // and the next one starts from the same place.
    const recuento = `/recuentos/${(await bien(dueno.post('/recuentos', {}))).id}`;
    const datos = { varianteId: filtro.varianteId, cantidad: contados, modo: 'fijar', empezado: lasDiez };
    await bien(dueno.post(`${recuento}/contar`, datos));
    const aplicado = await dueno.post(`${recuento}/aplicar`, { conMovido: true });
    const { stock } = await bien(dueno.get(`/productos/${filtro.productoId}`));
    await bien(t.deshacer(aplicado));
    await bien(dueno.post(`${recuento}/descartar`));
    return stock;
  }
  /** All were there, or one was missing. */
  async function despuesDe(suceder: () => Promise<Respuesta>) {
    // The minute that passes puts the event clearly after the hour of the count.
    t.pasanMinutos(1);
    const respuesta = await suceder();
    // Checks that the step succeeded but goes on with the whole response, which `deshacer` needs
    // later.
    await bien(Promise.resolve(respuesta));
    return { ...respuesta, quedan: [await quedan(8), await quedan(7)] };
  }
  // None of these five steps sells anything, and all come after the hour of the count. What was
  // out then is still two, so 8 counted give 10 and 7 give 9, even while the order says one filter
  // or another order asks for three.
  const otro = await bien(dueno.post('/vehiculos', { ...t.fiat, patente: 'AC 456 DE' }));
  const abierta = await despuesDe(() => t.abrir({ vehiculoId: otro.id, ...con(3) }));
  const aprobada = await despuesDe(() => t.pasar(abierta.cuerpo.id, 'en_taller'));
  const sinEllos = await despuesDe(() => dueno.put(`/ordenes/${id}`, con(1)));
  const conEllos = await despuesDe(() => t.deshacer(sinEllos));
  const terminada = await despuesDe(() => t.pasar(id, 'terminada'));
  for (const { quedan } of [abierta, aprobada, sinEllos, conEllos, terminada])
    expect(quedan).toEqual([10, 9]);

  // The sale takes two after the count: 8 + 2 − 2 = 8, and 7 with one missing. Annulling it gives
  // them back, and undoing the annulment takes them out again.
  const venta = await despuesDe(() => t.cobrar(id));
  const anulada = await despuesDe(() => t.anular(venta.cuerpo.id));
  const repuesta = await despuesDe(() => t.deshacer(anulada));
  expect([venta.quedan, anulada.quedan, repuesta.quedan]).toEqual([
    [8, 7],
    [10, 9],
    [8, 7],
  ]);

  // The repair comes back after the count, and that is annulled and done again.
  const otraHora = () => {
    t.pasanMinutos(1);
    lasDiez = new Date().toISOString();
  };
  // Out of the way before the new hour, so that the three filters of that order play no part in
  // the counts that follow.
  await bien(t.pasar(abierta.cuerpo.id, 'cancelada'));
  otraHora();
  const items = venta.cuerpo.renglones.map((r: { id: number }) => ({ ...r, devuelveItemId: r.id }));
  // At the new hour the repair was sold and eight were left, so nothing was out on a vehicle. The
  // two that come back afterwards are added to the count: 8 gives 10, and 7 gives 9.
  const vuelta = await despuesDe(() => t.vender({ items, reintegro: { medio: 'efectivo' } }, 0));
  otraHora();
  // The hour is now one at which the order was open again with its two filters. They count as out,
  // which makes 10, and annulling the return sells them again, which leaves 8.
  const vueltaAnulada = await despuesDe(() => t.anular(vuelta.cuerpo.id));
  otraHora();
  const otraVez = await despuesDe(() => t.deshacer(vueltaAnulada));
  expect([vuelta.quedan, vueltaAnulada.quedan, otraVez.quedan]).toEqual([
    [10, 9],
    [8, 7],
    [10, 9],
  ]);
});
