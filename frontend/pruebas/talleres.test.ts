/*
 * Drives the screens of workshops, car washes, body shops, pet shops and a detailing shop mostly
 * by keyboard, then checks through the API what was stored. Tests usually start in `local`, which
 * has a shop filled through its `preparar` callback, opens the till and hands back one object with
 * keys, locators and an API reader. Control alternates between typing and waiting for the field,
 * dialog or text that the next keys depend on, so dropping a wait can send keys to the wrong
 * place. Ids and numbers such as 1 or 2 count on records being created in the order written.
 * Amounts are sent in cents and read on screen in pesos, so 900_000 shows as $ 9.000,00.
 */
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { dentroDe } from '#shared/formato.ts';
import type { Rubro } from '#shared/rubros.ts';
import { mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/**
 * The order matters: `preparar` fills the shop before the page is opened on `camino`, so the first
 * screen already shows that data. The till is opened with nothing in it, also for tests that never
 * charge. The desk belongs to the owner, so a test about an employee's permissions can't start
 * here.
 */
async function local(rubro: Rubro, camino: string, preparar: (comercio: Comercio) => unknown) {
  const comercio = await comercioConPantallas(rubro);
  await preparar(comercio);
  await comercio.dueno.post('/caja/abrir', { inicialCentavos: 0 });
  const puesto = await puestoDe(comercio, comercio.dueno, camino);
  const { pagina } = puesto;
  // The locators are lazy: `ventana` looks for the last dialog again at each use, so one name
  // follows whichever dialog is on top as they open and close. `enCampo` demands the label and the
  // focus on the same element, which makes it a check that the keys led there as well as a wait.
  return {
    ...puesto,
    dueno: comercio.dueno,
    caja: mirarMostrador(pagina),
    ventana: pagina.getByRole('dialog').last(),
    // Reads with the owner's session and not through the page, so an assertion sees what was
    // stored even if the screen still shows something older.
    leer: async (ruta: string) => (await comercio.dueno.get(ruta)).cuerpo,
    /** Waits for the field that the keys go to. */
    enCampo: (nombre: string | RegExp) =>
      pagina.getByLabel(nombre, { exact: true }).and(pagina.locator(':focus')).waitFor(),
  };
}

/**
 * Taken from the helper's own return value, so that a `preparar` callback can destructure `db`,
 * `dueno` and the rest with their types and without a second declaration to keep in step.
 */
type Comercio = Awaited<ReturnType<typeof comercioConPantallas>>;

/**
 * The first test gives this code to a product. The test of a new wash scans it where no product
 * has it, to see that the reader is turned down there.
 */
const FILTRO = '7790000000010';

test('a new plate gets its quote, which is approved, finished and charged; the sale is annulled and brought back', async () => {
  const t = await local('taller', '/ordenes', ({ db }) =>
    producto(db, 'Filtro de aceite', {
      precioCentavos: 900_000,
      stockInicial: 5,
      codigos: [{ codigo: FILTRO }],
    }),
  );
  const { pagina, pulsar, teclear, enCampo, ventana, caja, leer } = t;
  await pagina.getByText('No hay órdenes abiertas').waitFor();
  await teclear('ab123cd');
  await pagina.getByRole('button', { name: 'Nueva orden para «ab123cd»' }).waitFor();
  expect(await t.barreras()).toEqual([]);
  await pulsar('F2');
  await enCampo('Vehículo');
  await pagina.getByRole('option', { name: 'Agregar el AB 123 CD' }).waitFor();
  await pulsar('Enter');
  await enCampo('Cliente');
  // One string fills four fields, as the line break moves on to the next: name, telephone, make
  // and model. The heading checked below, with Fiat Cronos in it, proves that the last two landed
  // where they belong.
  await teclear('Carla Núñez\n11 5555 1234\nFiat\nCronos\n');

  await enCampo('Qué pide el cliente');
  await dice(ventana).toContain('Nueva orden · Fiat Cronos · AB 123 CD');
  await pulsar('Enter');
  // The kilometres, typed with a thousands separator. The service proposal further down starts
  // from this figure.
  await teclear('51.000\n');
  await t.escanear(FILTRO);
  await enCampo('Cantidad de Filtro de aceite');
  await teclear('2\n');
  await pulsar('F2');
  await teclear('Cambio de frenos\n35000\n');
  // Two filters at $ 9.000 and the labour at $ 35.000: 18.000 + 35.000 = 53.000.
  await dice(ventana.getByLabel('Total')).toContain('$ 53.000,00');
  expect(await t.barreras()).toEqual([]);
  await pulsar('Enter');

  await dice(ventana).toContain('Falta aprobar');
  // It sends from anywhere, also from a search that has found something.
  await pulsar('F3');
  await enCampo('Qué pide el cliente');
  await teclear('Frena mal');
  await ventana.getByRole('combobox').first().click();
  await teclear('filtro');
  // The search must have an option highlighted before the keys are sent, or the next step would
  // only test an empty search.
  await pagina.locator('[data-combobox-selected]').waitFor();
  await pulsar('Control+Enter');
  await dice(ventana).toContain('Qué pidió');
  // The total is still 5_300_000 cents, so Control+Enter saved the new request without also adding
  // the filter that was highlighted in the search.
  expect(await leer('/ordenes/1')).toMatchObject({ pedido: 'Frena mal', totalCentavos: 5_300_000 });
  await pulsar('Escape', 'F2');
  await enCampo('Vehículo');
  await teclear('ab123cd\n');
  // Typing the plate of a car that already has an open order leads to that order, and Enter goes
  // there instead of starting a second one.
  await caja.dialogo('Ya tiene la orden N.º 1 en el taller');
  await pulsar('Enter');
  await dice(ventana).toContain('Falta aprobar');
  // The `s` flag lets the dots run across line breaks, so the pattern checks the order of heading,
  // job and total on the paper, whatever lies between them.
  expect(await t.impreso(() => pulsar('Control+p'))).toMatch(
    /Presupuesto · Orden N.º 1.*Cambio de frenos.*53.000,00/s,
  );
  await pulsar('a');
  await caja.dialogo('El cliente aprobó');
  // One step to the right leaves the answer that is offered first and picks another. The next line
  // shows that it was the one for WhatsApp.
  await pulsar('ArrowRight', 'Enter');
  await dice(ventana).toContain('Por WhatsApp');
  await dice(ventana).toContain('En el taller');
  await pulsar('t');
  await enCampo('Próximo service a los');
  await pulsar('Enter');
  // The proposed figure was accepted with a bare Enter: 51.000 km typed at the start plus 10.000
  // gives 61.000.
  await dice(ventana).toContain('A los 61.000 km');
  expect(await t.barreras()).toEqual([]);

  await pulsar('F4');
  await caja.total('$ 53.000,00');
  // A line that came from the order can't be changed at the till, neither in quantity nor by
  // editing. The total below proves that the plus had no effect.
  await pulsar('+', 'F2');
  await pagina.getByText('Este renglón se cambia en la orden.').waitFor();
  await t.escanear(FILTRO);
  // The scanned filter becomes a sale of its own beside the order's lines: 53.000 + 9.000 =
  // 62.000. Had the plus been obeyed as well, the total would be higher.
  await caja.total('$ 62.000,00');
  await pulsar('F9');
  await caja.registrada(1);
  expect(await leer('/ordenes/1')).toMatchObject({
    estado: 'entregada',
    ventaNumero: 1,
    cliente: 'CARLA NÚÑEZ',
  });
  // Five in stock, less two on the order and one scanned at the till, leaves two.
  expect((await leer('/productos/1')).stock).toBe(2);

  await pagina.getByRole('button', { name: /^Más/ }).click();
  await pulsar('t');
  await ventana.getByRole('button', { name: /^Anular/ }).click();
  await caja.dialogo(/Anular/);
  await pulsar('Enter');
  // Annulling the sale gives the order back its earlier state, so that it can be charged again. It
  // is polled because the key returns before the server has answered.
  await expect.poll(async () => (await leer('/ordenes/1')).estado).toBe('terminada');
  // The undo button is the sign that the window has caught up with the annulment; F7 pressed
  // sooner might find nothing to undo.
  await ventana.getByRole('button', { name: /^Deshacer/ }).waitFor();
  await pulsar('F7');
  await expect.poll(async () => (await leer('/ordenes/1')).estado).toBe('entregada');
  // Bringing the sale back must leave the stock where the first charge left it, at 2, and not take
  // the three filters off once more.
  expect((await leer('/productos/1')).stock).toBe(2);
});

test("what an order's search doesn't find goes into it as it was typed, or is loaded for good", async () => {
  // Balanceo is loaded here first and so gets product id 1, which is why the Bieleta loaded on the
  // way is expected as 2. Raúl's commission makes his name known to the field that asks who does a
  // job.
  const t = await local('taller', '/ordenes/1', async ({ dueno }) => {
    const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana' })).cuerpo;
    await dueno.post('/vehiculos', { clienteId, patente: 'ABC123', marca: 'Fiat', modelo: 'Uno' });
    await dueno.post('/ordenes', { vehiculoId: 1 });
    await dueno.post('/productos/desde-caja', { nombre: 'Balanceo', precioCentavos: 900_000 });
    await dueno.put('/ordenes/comisiones', { nombre: 'Raúl', porcentaje: 30 });
  });
  const { pagina, pulsar, teclear, enCampo, ventana, leer } = t;
  await ventana.getByRole('button', { name: /^Cambiar/ }).waitFor();
  await pulsar('F3');
  await enCampo('Qué pide el cliente');
  await pulsar('Control+f');
  await teclear('rectificar discos\n');
  await enCampo('Precio de Rectificar discos');
  // Enter on a text that the catalogue lacks makes it a free line and asks for its price. 8000
  // pesos are stored as 800_000 cents, with `productoId` null.
  await teclear('8000\n');
  await teclear('alinear');
  // F2 does for "alinear" what Enter did for the line before it: it goes in as typed, with no
  // product behind it.
  await pulsar('F2');
  await teclear('5000\n');
  await teclear('bieleta');
  await pagina.getByRole('option', { name: 'Cargar «bieleta»' }).waitFor();
  // The first option isn't the one wanted here: one step down is the option that loads "bieleta"
  // into the catalogue, which then asks for a sale price.
  await pulsar('ArrowDown', 'Enter');
  await enCampo('Precio de venta');
  await teclear('12000\n');
  await enCampo('Cantidad de Bieleta');
  await pulsar('Enter');
  await teclear('balanceo\n');
  await enCampo('Cantidad de Balanceo');
  // It was loaded in a hurry: nobody has said yet that it is a job, but somebody did it.
  await pagina.getByLabel('Lo hace: Balanceo').focus();
  await teclear('ra');
  await pagina.getByRole('option', { name: 'RAÚL' }).waitFor();
  expect(await t.barreras()).toEqual([]);
  // Leaving the field with Tab takes the highlighted name, so "ra" becomes RAÚL.
  await pulsar('Tab');
  await pagina.getByLabel('Lo hace: Alinear').focus();
  await teclear('ra');
  await pagina.getByRole('option', { name: 'Es otra persona: RA' }).waitFor();
  // The same two letters, but the option below says that it is somebody else, so RA is kept as
  // typed and not completed to RAÚL.
  await pulsar('ArrowDown', 'Enter');
  await enCampo('Agregar un repuesto o un servicio');
  // Enter in the empty search field saves the order, so the check below has to poll until the
  // lines arrive.
  await pulsar('Enter');
  // `toMatchObject` also compares the length of an array, so a fifth line or a line entered twice
  // would fail. The order is that of typing.
  await expect
    .poll(async () => (await leer('/ordenes/1')).renglones)
    .toMatchObject([
      { descripcion: 'Rectificar discos', precioCentavos: 800_000, productoId: null },
      { descripcion: 'Alinear', precioCentavos: 500_000, productoId: null, mecanico: 'RA' },
      { descripcion: 'Bieleta', precioCentavos: 1_200_000, productoId: 2 },
      { descripcion: 'Balanceo', precioCentavos: 900_000, productoId: 1, mecanico: 'RAÚL' },
    ]);
});

test('a vehicle that nobody finds by its model or its owner is added as theirs', async () => {
  // One name is the beginning of the other, so "maria ruiz" fits both customers. The vehicle has
  // to go to the one whose whole name was typed, who has id 1.
  const t = await local('taller', '/ordenes', async ({ dueno }) => {
    for (const nombre of ['María Ruiz', 'María Ruiz Paz']) await dueno.post('/clientes', { nombre });
  });
  const { pagina, pulsar, teclear, enCampo, ventana, leer } = t;
  await pagina.getByText('No hay órdenes abiertas').waitFor();
  await pulsar('F2');
  await enCampo('Vehículo');
  await teclear('peugeot 504');
  await pagina.getByRole('option', { name: 'Agregar un vehículo modelo «Peugeot 504»' }).waitFor();
  // Selects what was typed so that the next text replaces it; otherwise the owner's name would be
  // added to the model.
  await pulsar('Control+a');
  await teclear('maria ruiz');
  await pagina.getByRole('option', { name: 'Agregar un vehículo de MARIA RUIZ' }).waitFor();
  await pulsar('Enter');
  await enCampo('Patente');
  // The name was typed without its accent, and the form shows it as the record has it. That tells
  // an existing customer from a new one made out of the typed text.
  expect(await ventana.getByLabel('Cliente').inputValue()).toBe('MARÍA RUIZ');
  await teclear('ab123cd');
  await pulsar('Control+Enter');
  await dice(ventana).toContain('Nueva orden · AB 123 CD');
  expect(await leer('/vehiculos')).toMatchObject([
    { patente: 'AB123CD', cliente: 'MARÍA RUIZ', clienteId: 1 },
  ]);
});

test('a car that was taken off the list since it was booked is added anew for its order', async () => {
  const t = await local('taller', '/agenda', async ({ dueno }) => {
    const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana Ruiz' })).cuerpo;
    await dueno.post('/vehiculos', { clienteId, patente: 'AB123CD', marca: 'Fiat', modelo: 'Uno' });
    await dueno.post('/turnos', { fecha: dentroDe(0), hora: '10:00', clienteId, vehiculoId: 1 });
    // The car is taken off the list after the appointment was made, so the appointment still
    // points to vehicle 1, which can no longer receive an order.
    await dueno.post('/vehiculos/1/baja');
  });
  const { pagina, pulsar, teclear, enCampo, ventana, leer } = t;
  await pagina.getByRole('row', { name: /ANA RUIZ/ }).click();
  await dice(ventana).toContain('Sin precio');
  await pulsar('F4');
  await dice(ventana).toContain('Fiat Uno · AB 123 CD se dio de baja.');
  await enCampo('Vehículo');
  await teclear('ab123cd');
  // The pattern has no end because the option's text may go on after the plate.
  await pagina.getByRole('option', { name: /^Agregar el AB 123 CD/ }).waitFor();
  await pulsar('Enter');
  await dice(ventana).toContain('Nuevo vehículo');
  await pulsar('Control+Enter');
  await dice(ventana).toContain('Nueva orden · AB 123 CD');
  await pulsar('Control+Enter');
  await dice(ventana).toContain('Orden N.º 1');
  // The same plate now belongs to vehicle 2, so the old record wasn't revived. The customer comes
  // over from the appointment, and so does a request that nobody typed.
  expect(await leer('/ordenes/1')).toMatchObject({ vehiculoId: 2, cliente: 'ANA RUIZ', pedido: 'Revisión' });
});

test('a car that comes with its new owner is put in their name, and its order is theirs', async () => {
  const t = await local('taller', '/agenda', async ({ dueno }) => {
    const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana Ruiz' })).cuerpo;
    await dueno.post('/vehiculos', { clienteId, patente: 'AB123CD' });
    await dueno.post('/turnos', { fecha: dentroDe(0), hora: '10:00', cliente: 'beto paz', vehiculoId: null });
    // Beto gets his record after the appointment was made, so the appointment holds only a name,
    // and it has to be matched to customer 2 when the car comes in.
    await dueno.post('/clientes', { nombre: 'Beto Paz' });
  });
  const { pagina, pulsar, teclear, enCampo, ventana, leer } = t;
  await pagina.getByRole('row', { name: /BETO PAZ/ }).click();
  await dice(ventana).toContain('Sin precio');
  await pulsar('F4');
  await enCampo('Vehículo');
  await teclear('ab123cd');
  await pagina.getByRole('option', { name: /^AB 123 CD/ }).waitFor();
  await pulsar('Enter');
  // The car is Ana's and the appointment is Beto's, so the window asks before it changes an owner.
  // The Enter below accepts what it offers.
  await dice(ventana).toContain('El AB 123 CD está a nombre de ANA RUIZ, y el turno es de BETO PAZ.');
  expect(await t.barreras()).toEqual([]);
  await pulsar('Enter');
  await dice(ventana).toContain('Nueva orden · AB 123 CD');
  await pulsar('Control+Enter');
  await dice(ventana).toContain('Orden N.º 1');
  // Both the order and the car must end with customer 2. Changing only the order would leave the
  // car in Ana's name for its next visit.
  expect([(await leer('/ordenes/1')).clienteId, (await leer('/vehiculos/1')).clienteId]).toEqual([2, 2]);
});

test('a car wash without subscriptions loads its first and sells it', async () => {
  const t = await local('lavadero', '/abonos', ({ dueno }) => dueno.post('/clientes', { nombre: 'Ana Paz' }));
  const { pagina, pulsar, teclear, enCampo, ventana, caja, leer } = t;
  await pagina.getByText('Nadie tiene un abono con lavados').waitFor();
  expect(await t.barreras()).toEqual([]);
  await pulsar('F2');
  await enCampo('Nombre');
  await teclear('Abono de diez\n60000\n');
  await enCampo('Cuántos lavados trae');
  await teclear('10\n');
  await caja.total('$ 60.000,00');
  // A subscription needs an owner, so charging stops to ask for one before it asks how it is paid.
  await pulsar('Enter');
  await dice(ventana).toContain('¿De quién es el abono?');
  await teclear('ana paz\n');
  await caja.dialogo('¿Cómo paga?');
  await pulsar('Enter');
  await caja.registrada(1);
  // The ten washes are credited to the customer by the sale itself, with none used yet.
  expect(await leer('/vehiculos/abonos')).toMatchObject([{ cliente: 'ANA PAZ', quedan: 10 }]);

  // Whose it is may make it another amount than the one that somebody has in hand.
  await t.dueno.put('/clientes/frecuentes/config', { descuentoFijo: { activo: true } });
  // A fixed discount of ten per cent for Ana, which can't show until the till knows that she is
  // the buyer.
  await t.dueno.patch('/clientes/1', { descuentoPorcentaje: 10 });
  await teclear('abono\n');
  await caja.total('$ 60.000,00');
  await pulsar('F9');
  await dice(ventana).toContain('¿De quién es el abono?');
  await teclear('ana paz\n');
  // Naming her lowers 60.000 by ten per cent to 54.000, and the window says that the earlier
  // amount no longer holds instead of charging it.
  await dice(ventana).toMatch(/\$ 54\.000,00.*Ya no son \$ 60\.000,00/s);
});

test("a car wash's car is priced by its size, charged to nobody by name, and comes back with two keys", async () => {
  const t = await local('lavadero', '/lavadero', async ({ db, dueno }) => {
    // The plain price is $ 20.000, and a large car pays $ 28.000. The test picks large, so a total
    // of 20.000 would mean that the size was ignored.
    const { id } = producto(db, 'Lavado completo', { precioCentavos: 2_000_000, controlaStock: false });
    await dueno.put(`/vehiculos/estetica/producto/${id}`, { preciosTamano: { grande: 2_800_000 } });
  });
  const { pagina, pulsar, teclear, enCampo, ventana, caja, leer } = t;
  const columna = (name: string) => pagina.getByRole('region', { name });
  await enCampo('Patente');
  await teclear('ab123cd\n');
  await dice(ventana).toContain('Es la primera vez que viene');
  // The letter sets the size and the digit picks the first service; neither needs the focus to be
  // moved.
  await pulsar('g', '1');
  await dice(ventana.getByLabel('Total')).toContain('$ 28.000,00');
  expect(await t.barreras()).toEqual([]);
  await pulsar('Enter');
  await dice(columna('En espera')).toContain('AB 123 CD');

  await pulsar('ArrowDown', 'Enter');
  // Opening a waiting car asks who washes it, and giving the name is what moves it on to the next
  // column.
  await enCampo('Lavador');
  await teclear('Nico\n');
  await dice(columna('Lavando')).toContain('NICO');
  expect(await t.barreras()).toEqual([]);
  await pulsar('Enter');
  await pulsar('Enter');
  await dice(columna('Listo')).toContain('AB 123 CD');
  // The next car arrives while that one still has the focus.
  await teclear('cd456ef\n');
  await dice(ventana).toContain('CD 456 EF');
  // Closes the second car's window without receiving it, so the ready car is still the one that
  // the arrow reaches below.
  await pulsar('Escape');
  await enCampo('Patente');
  await pulsar('ArrowDown', 'Enter');
  await pulsar('Enter');
  await caja.total('$ 28.000,00');
  await pulsar('F9');
  await caja.registrada(1);
  // Nobody was named on the way, so the sale is stored without a customer, and at the price for a
  // large car.
  expect(await leer('/ventas/1')).toMatchObject({ clienteId: null, totalCentavos: 2_800_000 });

  await pagina.getByRole('link', { name: 'Lavadero' }).click();
  await enCampo('Patente');
  await teclear('ab123cd\n');
  await dice(ventana).toContain('Ya vino antes');
  // On a second visit the size and service are remembered, so one Enter after the plate is enough
  // to reach the same $ 28.000.
  await pulsar('Enter');
  await dice(columna('En espera')).toContain('$ 28.000,00');
});

test('a customer brings another car to the wash, and their subscription pays for it', async () => {
  const t = await local('lavadero', '/lavadero', async ({ db, dueno }) => {
    producto(db, 'Lavado completo', { precioCentavos: 2_000_000, controlaStock: false });
    const abono = producto(db, 'Abono de diez', { precioCentavos: 6_000_000, controlaStock: false });
    await dueno.put(`/vehiculos/estetica/producto/${abono.id}`, { abono: { lavados: 10 } });
    const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'María Gómez' })).cuerpo;
    // Sells the subscription through the API, paid in full at $ 60.000, so that María has ten
    // washes before the page opens.
    await dueno.post('/ventas', {
      clienteId,
      items: [{ varianteId: unica(abono), cantidad: 1 }],
      pagos: [{ medio: 'efectivo', importeCentavos: 6_000_000 }],
    });
  });
  await t.enCampo('Patente');
  await t.teclear('ab123cd\n');
  await dice(t.ventana).toContain('Es la primera vez que viene');
  await t.pulsar('m', '1');
  await t.ventana.getByLabel('Cliente').first().click();
  await t.teclear('maria gomez');
  await t.pagina.getByRole('option', { name: 'MARÍA GÓMEZ' }).waitFor();
  await t.pulsar('Enter');
  await dice(t.ventana).toContain('Abono de diez: quedan 10');
  // The wash costs $ 20.000, but the subscription covers it, so there is nothing left to pay.
  await dice(t.ventana.getByLabel('Total')).toContain('$ 0,00');
  expect(await t.barreras()).toEqual([]);
  await t.pulsar('Enter');
  await dice(t.pagina.getByRole('region', { name: 'En espera' })).toContain('MARÍA GÓMEZ');
  // The new car is stored under the existing customer, although her name was typed without accents
  // or capitals.
  expect(await t.leer('/vehiculos')).toMatchObject([{ patente: 'AB123CD', cliente: 'MARÍA GÓMEZ' }]);

  // After a click, Enter still saves.
  await t.pulsar('ArrowDown', 'Enter');
  await t.enCampo('Lavador');
  await t.pulsar('F3');
  await t.enCampo('Agregar un artículo o un servicio');
  // Takes the wash out of the subscription, so its price of $ 20.000 has to be paid after all. The
  // click leaves the focus on a button, which is the case that the next Enter tries.
  await t.ventana.getByRole('button', { name: 'Cobrarlo aparte' }).click();
  await t.pulsar('Enter');
  await dice(t.ventana).toMatch(/A cobrar\s+\$ 20\.000,00/);

  await t.pulsar('Escape', 'F2');
  await t.enCampo('Patente');
  await t.teclear('cd456ef\n');
  await dice(t.ventana).toContain('Es la primera vez que viene');
  await t.pulsar('m', '1');
  await t.ventana.getByLabel('Cliente').first().click();
  // A click knows her as well, and shows what it comes to before it sends that.
  await t.teclear('maria gomez');
  // The name has been typed but no option picked. The first click settles who she is and stops
  // there, since that changes the total to zero; only the second one sends the car in.
  await t.ventana.getByRole('button', { name: 'Entra' }).click();
  await dice(t.ventana).toContain('Abono de diez: quedan 10');
  await dice(t.ventana.getByLabel('Total')).toContain('$ 0,00');
  await t.ventana.getByRole('button', { name: 'Entra' }).click();
  await dice(t.pagina.getByRole('region', { name: 'En espera' })).toMatch(/CD 456 EF.*MARÍA GÓMEZ/s);
  // Still one customer: typing her name twice must not have made a second record.
  expect(await t.leer('/clientes')).toHaveLength(1);
});

test('the first car that a new wash receives comes in with the service that is loaded for it', async () => {
  const t = await local('lavadero', '/lavadero', () => {});
  await t.enCampo('Patente');
  await t.escanear(FILTRO);
  await t.pagina.getByText('Acá no se usa el lector.').waitFor();
  await t.teclear('ab123cd\n');
  // Only the typed plate is shown, so the digits that were scanned before it didn't end up in the
  // field.
  await dice(t.ventana).toMatch(/AB 123 CD.*Todavía no hay servicios/s);
  await t.pulsar('Enter');
  await t.enCampo('Nombre');
  await t.teclear('Lavado común\n15000\n');
  // The service just loaded is already chosen for the waiting car, so all that remains is the size
  // and an Enter.
  await dice(t.ventana.getByLabel('Total')).toContain('$ 15.000,00');
  await t.pulsar('m', 'Enter');
  await dice(t.pagina.getByRole('region', { name: 'En espera' })).toContain('AB 123 CD');
});

test('whoever only washes notes the whole name of who did, also on a car that is ready', async () => {
  const comercio = await comercioConPantallas('lavadero');
  const { db, dueno } = comercio;
  const ficha = producto(db, 'Lavado completo', { precioCentavos: 2_000_000, controlaStock: false });
  const lavado = { productoId: ficha.id, varianteId: unica(ficha) };
  await dueno.post('/lavadero/entrada', { patente: 'AB123CD', tamano: 'chico', servicios: [lavado] });
  await dueno.post('/lavadero/1/etapa', { etapa: 'listo' });
  // This employee may edit orders and is given nothing else, so the desk is set up here directly
  // instead of through `local`, which would sign in the owner.
  const lavador = await comercio.empleado({ ordenes: 'editar' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, lavador, '/lavadero');
  const listos = dice(pagina.getByRole('region', { name: 'Listo' }));
  await listos.toContain('AB 123 CD');
  await pulsar('ArrowDown', 'Enter');
  await pagina.getByLabel('Lavador').waitFor();
  await teclear('Brian\n');
  // The car had gone to Listo with no washer noted. Adding one must keep it in that column and
  // store the whole name, not some shorter form.
  await listos.toContain('BRIAN');
});

test('a key of the form takes the one person whose name was begun, unless another was picked', async () => {
  const t = await local('lavadero', '/lavadero', async ({ db, dueno }) => {
    const ficha = producto(db, 'Lavado completo', { precioCentavos: 2_000_000, controlaStock: false });
    const lavado = { productoId: ficha.id, varianteId: unica(ficha) };
    // With this setting the wash is charged as the car enters, so the form has a second key that
    // leads to the till, and the loop tries both.
    await dueno.put('/lavadero/config', { cobro: 'entrar' });
    await dueno.post('/lavadero/entrada', {
      patente: 'AA111AA',
      tamano: 'chico',
      servicios: [lavado],
      lavador: 'Martín',
    });
  });
  const { pagina, pulsar, teclear, enCampo, ventana } = t;
  const lavadores = async () =>
    (await t.leer('/lavadero')).lavados.map((l: { lavador: string }) => l.lavador);
  const lavaron = ['MARTÍN'];
  // The round that stores MAR has to come last: from then on two names begin with "mar", and a
  // bare key could no longer tell which was meant.
  for (const [patente, tecla, lavador] of [
    ['AA222AA', 'Control+p', 'MARTÍN'],
    ['AA333AA', 'F4', 'MARTÍN'],
    ['AA444AA', 'F4', 'MAR'],
  ] as const) {
    // The key of the round before may have left this screen, so each round returns to it through
    // the menu.
    await pagina.getByRole('link', { name: 'Lavadero' }).click();
    await enCampo('Patente');
    await teclear(`${patente}\n`);
    await dice(ventana).toContain('Es la primera vez que viene');
    await pulsar('m', '1');
    await ventana.getByLabel('Lavador').focus();
    await teclear('mar');
    if (lavador === 'MAR') {
      await pagina.getByRole('option', { name: 'Es otra persona: MAR' }).waitFor();
      await pulsar('ArrowDown', 'Enter');
    }
    await pulsar(tecla);
    lavaron.push(lavador);
    // The whole list is compared, so each round also proves that the earlier cars kept their
    // washer. After the last one it reads MARTÍN, MARTÍN, MARTÍN, MAR.
    await expect.poll(lavadores).toEqual(lavaron);
  }
});

test('the dose that is applied is the one that was picked among those due, not another of that pet', async () => {
  const t = await local('petshop', '/mascotas/dosis', async ({ dueno }) => {
    const { cuerpo } = await dueno.post('/clientes', { nombre: 'Carla Núñez' });
    await dueno.post('/mascotas', { clienteId: cuerpo.id, nombre: 'Toby' });
    // The days are counted from today: one dose is eight days late, one is due in two days, and
    // one is so far off that it isn't among those due.
    for (const [nombre, dias] of Object.entries({ Comprimido: -8, Pipeta: 2, Antirrábica: 190 })) {
      await dueno.post('/mascotas/recordatorios', { mascotaId: 1, nombre, proxima: dentroDe(dias) });
    }
  });
  await t.pagina.getByText('Pipeta').waitFor();
  await t.pulsar('ArrowDown', 'Enter');
  await dice(t.ventana).toContain('Antirrábica');
  await t.pulsar('Enter');
  await t.enCampo('Se le dio el');
  await t.pulsar('Enter');
  // The arrow went from Comprimido to Pipeta, and Pipeta was the one applied. Comprimido is
  // therefore what remains due; had the pet's oldest dose been taken instead, Pipeta would be left
  // here.
  await expect.poll(() => t.leer('/mascotas/recordatorios')).toMatchObject([{ nombre: 'Comprimido' }]);
});

test('an appointment goes on from a pet that is added on the way, and is moved from its day', async () => {
  // Set before the shop and its screens exist, so that the day is fixed from the start. It is the
  // last of a month, and at noon the hours typed below are still to come.
  enElMomento('2026-03-31T12:00');
  const t = await local('petshop', '/turnos', async ({ dueno }) => {
    await dueno.post('/turnos/servicios', { nombre: 'Baño', precioCentavos: 900_000 });
    const { cuerpo } = await dueno.post('/clientes', { nombre: 'Carla Núñez' });
    for (const nombre of ['Toby', 'Michi']) await dueno.post('/mascotas', { clienteId: cuerpo.id, nombre });
  });
  const { pagina, pulsar, teclear, enCampo } = t;
  await pagina.getByRole('button', { name: 'Nuevo turno' }).first().waitFor();
  await pulsar('F2');
  await enCampo('Cliente');
  await teclear('carla núñez');
  await pagina.getByRole('option', { name: /CARLA/ }).waitFor();
  await pulsar('Enter');
  await enCampo('Celular');
  await pulsar('Enter');
  await enCampo('Mascota');
  // The new pet is added from inside the appointment, and afterwards the focus is on the hour,
  // with customer and pet already in place.
  await pagina.getByRole('button', { name: 'Nueva mascota' }).press('Enter');
  await enCampo('Nombre');
  await teclear('Luna\n');
  await enCampo('Hora');
  await teclear('18:00\n');
  await enCampo('Servicio');
  await teclear('baño');
  await pagina.locator('[data-combobox-selected]').waitFor();
  // The first key takes the highlighted service and the second saves the appointment.
  await pulsar('Enter', 'Control+Enter');
  await expect.poll(() => t.leer('/turnos/1')).toMatchObject({ mascota: 'LUNA', hora: '18:00' });

  // Of several pets, the one whose name is typed.
  await pulsar('F2');
  await enCampo('Cliente');
  await teclear('carla nuñez\n');
  await enCampo('Celular');
  await pulsar('Enter');
  await enCampo('Mascota');
  expect(await t.barreras()).toEqual([]);
  // "michi" picks one of the customer's three pets, and a bare 19 is completed to 19:00. Michi was
  // the second pet created, hence `mascotaId` 2.
  await teclear('michi\n19\nbaño\n');
  await pulsar('Control+Enter');
  await expect
    .poll(() => t.leer('/turnos/2'))
    .toMatchObject({ mascotaId: 2, mascota: 'MICHI', hora: '19:00' });

  // Nobody gave a telephone, which isn't what it is changed for.
  await pagina.getByRole('row', { name: /LUNA/ }).click();
  await pagina.getByRole('button', { name: 'Cambiar o mover' }).waitFor();
  await pulsar('F3');
  // The empty telephone is passed over: the focus goes to the day, as a change is usually a move.
  await enCampo('Día');
});

test('the baths of one family are charged together, from the agenda or by their key, and each once', async () => {
  const t = await local('petshop', '/turnos', async ({ dueno }) => {
    const { productoId } = (
      await dueno.post('/turnos/servicios', { nombre: 'Baño', precioCentavos: 900_000 })
    ).cuerpo;
    // The agreed price is $ 8.000 while the catalogue says $ 9.000, which lets the totals below
    // show where each price came from. `en` is the number of days from today.
    const dar = (cliente: string, mascota: string, hora: string, en = 0) =>
      dueno.post('/turnos', {
        fecha: dentroDe(en),
        hora,
        cliente,
        mascota,
        productoId,
        precioCentavos: 800_000,
      });
    await dueno.post('/clientes', { nombre: 'Carla Núñez' });
    for (const mascota of ['Luna', 'Rocky', 'Toby', 'Michi']) await dar('Carla Núñez', mascota, '10:00');
    await dar('Carla Núñez', 'Coco', '10:00', 1);
    await dar('Ana Paz', 'Pipo', '11:00');
  });
  const { pagina, pulsar, teclear, ventana, caja, leer } = t;
  const estados = async () =>
    (await leer(`/turnos?desde=${dentroDe(0)}&hasta=${dentroDe(1)}`)).map(
      (turno: { mascota: string; estado: string }) => `${turno.mascota} ${turno.estado}`,
    );
  // Goes back to the agenda each time, since F4 leads to the till. It waits for the charge button
  // so that the key finds the appointment's window open.
  const llevar = async (mascota: string) => {
    await pagina.getByRole('link', { name: 'Peluquería' }).click();
    await pagina.getByRole('row', { name: mascota }).click();
    await ventana.getByRole('button', { name: /^Cobrar/ }).waitFor();
    await pulsar('F4');
  };
  await llevar('LUNA');
  await caja.total('$ 8.000,00');
  await llevar('ROCKY');
  await caja.total('$ 16.000,00');
  await pagina.getByText('Baño · ROCKY').waitFor();
  // Pipo belongs to another customer, so he can't join the sale of Luna and Rocky. Escape leaves
  // that sale as it was, and F9 charges the two.
  await llevar('PIPO');
  await caja.dialogo('Ya hay una venta empezada');
  await pulsar('Escape', 'F9');
  await caja.registrada(1);

  await pulsar('Enter');
  await teclear('2*baño\n');
  // Two baths typed at the till cost the catalogue price: 2 × 9.000 = 18.000. No appointment is
  // linked to them yet.
  await caja.total('$ 18.000,00');
  await pulsar('F3');
  await caja.dialogo(/Cliente/);
  await teclear('carla\n');
  await caja.sinDialogo();
  // Meant for "¿Cómo paga?", which it doesn't answer.
  await teclear('\nd\n');
  // The keys typed ahead must not answer this question, or an appointment would be marked as
  // charged without anybody having read whose it was.
  await caja.dialogo('¿Es el turno de TOBY?');
  expect(await t.barreras()).toEqual([]);
  await pulsar('Enter');
  await caja.dialogo('¿Es el turno de MICHI?');
  // Enter said yes for Toby, and F2 says no for Michi. One bath goes to the agreed 8.000 and the
  // other stays at 9.000, which gives the 17.000 checked below.
  await pulsar('F2');
  // One was agreed for less.
  await dice(ventana).toContain('$ 17.000,00');
  await pulsar('Enter');
  await caja.registrada(2);
  // Michi stays booked because of the no, and Pipo because his charge was given up. Coco is for
  // tomorrow and was never asked about, although he has the same owner.
  expect(await estados()).toEqual([
    'LUNA cobrado',
    'ROCKY cobrado',
    'TOBY cobrado',
    'MICHI reservado',
    'PIPO reservado',
    'COCO reservado',
  ]);
});

test("a body shop's panels are typed one after the other, and the empty one saves the order", async () => {
  const t = await local('chapa', '/ordenes', async ({ dueno }) => {
    const { cuerpo } = await dueno.post('/clientes', { nombre: 'Carla Núñez' });
    await dueno.post('/vehiculos', { clienteId: cuerpo.id, patente: 'AB123CD' });
  });
  await t.pagina.getByText('No hay órdenes abiertas').waitFor();
  await t.pulsar('F2');
  await t.enCampo('Vehículo');
  await t.teclear('ab123cd\n');
  await t.ventana.getByRole('tab', { name: 'Piezas' }).click();
  await t.pulsar('F2');
  // The last line break falls on an empty panel field, and that is what saves the order.
  await t.teclear('Capot\nTecho\n\n');
  await dice(t.ventana).toContain('Falta aprobar');
  expect((await t.leer('/ordenes/1')).piezas).toMatchObject([{ pieza: 'Capot' }, { pieza: 'Techo' }]);
});

test('an insurer that is corrected while its order is being charged pays its share as it is now', async () => {
  const renglones = [{ descripcion: 'Chapa', precioCentavos: 50_000_000 }];
  // Of the $ 500.000 for the work, the customer pays the first $ 100.000 and the insurer the rest.
  // Insurer 1 is La Austral and 2 is Federada, by order of creation.
  const siniestro = { aseguradoraId: 1, franquiciaCentavos: 10_000_000 };
  const t = await local('chapa', '/ordenes/1', async ({ dueno }) => {
    for (const nombre of ['La Austral', 'Federada']) await dueno.post('/ordenes/aseguradoras', { nombre });
    const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana' })).cuerpo;
    await dueno.post('/vehiculos', { clienteId, patente: 'ABC123' });
    await dueno.post('/ordenes', { vehiculoId: 1, renglones, siniestro });
    await dueno.post('/ordenes/1/estado', { estado: 'terminada' });
  });
  await t.ventana.getByRole('button', { name: /^Cobrar/ }).waitFor();
  await t.pulsar('F4');
  await t.caja.total('$ 100.000,00');
  const corregido = { aseguradoraId: 2, franquiciaCentavos: 5_000_000 };
  // Changes insurer and share behind the open till, so what the page holds no longer matches the
  // order.
  await t.dueno.put('/ordenes/1', { renglones, siniestro: corregido });
  // The till reads what it has as it opens, and again before it charges.
  await t.pagina.reload();
  await t.caja.total('$ 50.000,00');
  await t.pulsar('F9');
  await t.caja.registrada(1);
  // The customer's share is now $ 50.000, so the insurer owes 500.000 − 50.000 = 450.000, and it
  // is Federada that owes it. Together both payments make up the whole work.
  expect((await t.leer('/ventas/1')).pagos).toMatchObject([
    { aCuentaDe: 'FEDERADA', importeCentavos: 45_000_000 },
    { medio: 'efectivo', importeCentavos: 5_000_000 },
  ]);
});

// The piece costs $ 150.000 and $ 40.000 were left as a deposit. With one ordered, the work order
// brings 150 and the deposit lowers it to 110; the other way round, the order adds nothing to the
// 110. With two, one is in the work order and one isn't: 300 − 40 = 260, whichever paper comes
// first.
test.each([
  { pidio: '1', papeles: ['Órdenes de trabajo', 'Encargos'], totales: [150, 110] },
  { pidio: '1', papeles: ['Encargos', 'Órdenes de trabajo'], totales: [110, 110] },
  { pidio: '2', papeles: ['Órdenes de trabajo', 'Encargos'], totales: [150, 260] },
  { pidio: '2', papeles: ['Encargos', 'Órdenes de trabajo'], totales: [260, 260] },
])(
  'of $pidio ordered with a deposit, the part that went into a work order is charged once: $papeles',
  async ({ pidio, papeles, totales }) => {
    const t = await local('chapa', '/', async ({ db, dueno }) => {
      const optica = producto(db, 'Óptica', { precioCentavos: 15_000_000 });
      const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana Paz' })).cuerpo;
      await dueno.post('/vehiculos', { clienteId, patente: 'ABC123' });
      await dueno.post('/ordenes', { vehiculoId: 1, renglones: [{ varianteId: unica(optica) }] });
      await dueno.post('/ordenes/1/estado', { estado: 'terminada' });
      // `producto_id` ties the deposit to the same catalogue product that is on the work order,
      // and only this lets the till see that both papers speak of one piece.
      const encargo = { cliente: 'Ana Paz', descripcion: 'Óptica', cantidad: pidio, producto_id: optica.id };
      await dueno.post('/encargos', { ...encargo, sena_centavos: 4_000_000 });
    });
    for (const [i, papel] of papeles.entries()) {
      await t.pagina.getByRole('link', { name: papel }).click();
      await t.pagina.getByRole('row', { name: /ANA PAZ/ }).click();
      await t.ventana.getByRole('button', { name: /^Cobrar/ }).click();
      await t.caja.total(`$ ${totales[i]}.000,00`);
    }
    await t.pulsar('F9');
    await t.caja.registrada(1);
    // One line for each piece sold: a second line with one ordered would mean that it was charged
    // twice.
    expect((await t.leer('/ventas/1')).renglones).toHaveLength(Number(pidio));
    expect((await t.leer('/encargos/1')).estado).toBe('entregado');
  },
);

// Here no product links the two papers, so only the customer can. The deposit joins the order if
// it has her whole name, or a telephone that is hers though written differently. "Ana" alone could
// be someone else, so that row expects the question instead.
test.each([
  { de: 'Ana Paz', papeles: ['Órdenes de trabajo', 'Encargos'] },
  { de: 'Ana Paz', papeles: ['Encargos', 'Órdenes de trabajo'] },
  // Written down before she had a record, which says her whole name.
  { de: 'Anita', telefono: '+54 9 11 5555-1234', papeles: ['Órdenes de trabajo', 'Encargos'] },
  { de: 'Ana', papeles: ['Órdenes de trabajo', 'Encargos'], pregunta: true },
])(
  "a deposit for what isn't in the catalogue goes with its customer's order, and nobody else's: $de, $papeles",
  async ({ de, telefono, papeles, pregunta = false }) => {
    const t = await local('chapa', '/', async ({ dueno }) => {
      const ana = { nombre: 'Ana Paz', telefono: '11 5555 1234' };
      const { id: clienteId } = (await dueno.post('/clientes', ana)).cuerpo;
      await dueno.post('/vehiculos', { clienteId, patente: 'ABC123' });
      const renglones = [{ descripcion: 'Chapa', precioCentavos: 10_000_000 }];
      await dueno.post('/ordenes', { vehiculoId: 1, renglones });
      await dueno.post('/ordenes/1/estado', { estado: 'terminada' });
      const encargo = { cliente: de, telefono, descripcion: 'Óptica', sena_centavos: 6_000_000 };
      await dueno.post('/encargos', encargo);
    });
    // The order shows the name on the customer's record, while the deposit shows what was written
    // down, so the row to click differs between the two lists.
    const [orden, encargo] = ['ANA PAZ', de.toUpperCase()];
    for (const papel of papeles) {
      await t.pagina.getByRole('link', { name: papel }).click();
      await t.pagina.getByRole('row', { name: papel === 'Encargos' ? encargo : orden }).click();
      await t.ventana.getByRole('button', { name: /^Cobrar/ }).waitFor();
      await t.pulsar('F4');
      await t.caja.listo();
    }
    // The deposit has stayed out of the sale that was begun, so this case ends at the question,
    // with nothing charged.
    if (pregunta) return t.caja.dialogo('Ya hay una venta empezada');
    // The work costs $ 100.000 and the deposit was $ 60.000, which leaves 40.000 in either order
    // of the papers.
    await t.caja.total('$ 40.000,00');
    await t.pulsar('F9');
    await t.caja.registrada(1);
    expect((await t.leer('/encargos/1')).estado).toBe('entregado');
  },
);

test('of two people who change the lines of one order, neither takes away what the other wrote', async () => {
  const t = await local('taller', '/ordenes/1', async ({ dueno }) => {
    const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana' })).cuerpo;
    const fiat = { clienteId, patente: 'ABC123', marca: 'Fiat', modelo: 'Uno' };
    const { id: vehiculoId } = (await dueno.post('/vehiculos', fiat)).cuerpo;
    await dueno.post('/ordenes', { vehiculoId, renglones: [{ descripcion: 'Frenos', precioCentavos: 100 }] });
  });
  const { dueno, pulsar, teclear, enCampo, ventana, leer } = t;
  const nombres = async () =>
    (await leer('/ordenes/1')).renglones.map((r: { descripcion: string }) => r.descripcion);
  await dice(ventana).toContain('Frenos');
  await pulsar('F3');
  await enCampo('Qué pide el cliente');
  await pulsar('F2');
  // There is no line break after the price: it is still being typed when the other person saves,
  // and Control+Enter has to take it along.
  await teclear('Luces\n2000');
  const { renglones } = await leer('/ordenes/1');
  // Sends the stored lines back together with a new one, as a second person would, while the first
  // still edits a list that has only Frenos in it.
  await dueno.put('/ordenes/1', {
    renglones: [...renglones, { descripcion: 'Embrague', precioCentavos: 100 }],
  });
  await pulsar('Control+Enter');
  // The save keeps Embrague, which the open form never saw, and puts Luces after Frenos, where it
  // was typed.
  await expect.poll(nombres).toEqual(['Frenos', 'Luces', 'Embrague']);
});

test('a car booked by telephone pays what its size costs, and its mistyped kilometres are put right on the way', async () => {
  enElMomento('2026-03-31T12:00');
  const t = await local('estetica', '/agenda', async ({ db, dueno }) => {
    const { id } = producto(db, 'Pulido', { precioCentavos: 25_000_000, controlaStock: false });
    await dueno.put(`/vehiculos/estetica/producto/${id}`, { preciosTamano: { grande: 35_000_000 } });
    const turno = { fecha: dentroDe(0), hora: '23:00', cliente: 'Ramón Prado', telefono: '1155557777' };
    await dueno.post('/turnos', { ...turno, productoId: id, vehiculoId: null });
    const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Lía Sosa' })).cuerpo;
    const auto = { patente: 'AC 111 AC', clienteId, marca: 'Fiat', modelo: 'Cronos', tamano: 'chico' };
    // The kilometres are ten times too high, a slip that the second half of the test corrects. The
    // plate is stored from a text with spaces and is later found without them.
    await dueno.post('/vehiculos', { ...auto, km: 450_000 });
    const eva = (await dueno.post('/clientes', { nombre: 'Eva Ríos', telefono: '1144445555' })).cuerpo;
    await dueno.post('/vehiculos', { clienteId: eva.id, patente: 'AD 222 AD' });
  });
  const { pagina, pulsar, teclear, enCampo, ventana, leer } = t;
  await pagina.getByRole('row', { name: /RAMÓN PRADO/ }).waitFor();
  // Her only car comes with her, and asks nothing of who goes on typing.
  await pulsar('F2');
  await enCampo('Cliente');
  // Only the customer and the hour are typed. Vehicle 2 fills itself in, and the 10 still lands in
  // the hour because no question comes up in between.
  await teclear('eva\n10\n');
  await expect
    .poll(() => leer('/turnos/2'))
    .toMatchObject({ cliente: 'EVA RÍOS', vehiculoId: 2, hora: '10:00' });
  await pagina.getByRole('row', { name: /RAMÓN PRADO/ }).click();
  await dice(ventana).toContain('RAMÓN PRADO · 1155557777');
  await pulsar('F4');
  await enCampo('Vehículo');
  await teclear('ab123cd');
  await pagina.getByRole('option', { name: /^Agregar el AB 123 CD/ }).waitFor();
  await pulsar('Enter');
  await dice(ventana).toContain('Nuevo vehículo');
  // The telephone given when booking is carried into the new vehicle's form, so nobody has to ask
  // for it again.
  expect(await ventana.getByLabel('Celular').inputValue()).toBe('1155557777');
  await pulsar('Control+Enter');
  // The service has a price for large cars, so the size must be known before the order can have a
  // total. Large turns 250.000 into 350.000.
  await dice(ventana).toContain('¿De qué tamaño es?');
  await pulsar('g');
  await dice(ventana.getByLabel('Total')).toContain('$ 350.000,00');
  await pulsar('Control+Enter');
  await dice(ventana).toContain('Orden N.º 1');
  await pulsar('Control+z');
  await pagina.getByText('No hay órdenes abiertas').waitFor();
  // Waits until the window of the undone order is really gone, as F2 would otherwise be pressed
  // while it is still there.
  await ventana.waitFor({ state: 'detached' });

  await pulsar('F2');
  await enCampo('Vehículo');
  await teclear('ac111ac\n');
  await ventana.getByLabel('Kilómetros').fill('46000');
  await pulsar('Control+Enter');
  // 46.000 is less than the 450.000 on record, so the form asks instead of saving. Confirming is
  // the way to correct a figure that was too high.
  await dice(ventana).toContain('La última vez se anotaron 450.000 km');
  await ventana.getByRole('button', { name: /^Están bien/ }).click();
  // The undone order had number 1, and its number isn't given out again.
  await dice(ventana).toContain('Orden N.º 2');
  expect((await leer('/vehiculos?q=ac111ac'))[0].km).toBe(46_000);
});
