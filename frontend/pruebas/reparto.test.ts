/*
 * Drives the wholesale screens in a browser, mostly by keyboard, and checks each stage twice: by
 * what the page says and by what the database holds. Orders are seeded through `mayorista(db)` or
 * the API, then prepared, loaded on a route sheet, settled or delivered on screen. The steps of a
 * test build on each other, since order and sheet numbers, stock and debts carry over from one to
 * the next.
 */
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { mayorista } from '#pruebas/distribucion.ts';
import { guardarInforme } from '#servidor/lib/distribucion/reparto/rendicion.ts';
import { interceptar } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('by keyboard: an order over the limit, a shortage, and a route with a full, a partial and a closed stop', async () => {
  const comercio = await comercioConPantallas('distribuidora');
  const { db, dueno } = comercio;
  const { cerveza, pedir, stock, deuda, pedido } = mayorista(db);
  const alta = async (nombre: string, datos = {}) =>
    (await dueno.post('/clientes', { nombre, ...datos })).cuerpo.id;
  const [bar, kiosco, rotiseria] = [
    await alta('Bar Sur', { topeCentavos: 10_000 }),
    await alta('Kiosco Norte'),
    await alta('Rotisería Oeste'),
  ];
  // These two become orders 1 and 2, so the one taken on screen is N.º 3.
  pedir({ clienteId: kiosco });
  pedir({ clienteId: rotiseria });
  const vendedor = await comercio.empleado({
    pedidos: 'editar',
    reparto: 'editar',
    ventas: 'ver',
    productos: 'ver',
    actividad: 'editar',
  });

  const { pagina, pulsar, teclear, barreras, impreso } = await puestoDe(comercio, vendedor, '/pedidos');
  // A locator is resolved at each use, so this one follows whichever dialog is last in the page at
  // that moment.
  const dialogo = pagina.getByRole('dialog').last();
  // Keys go to whatever has the focus, so this waits until the labelled field has it before
  // anything is typed.
  const enCampo = (nombre: string | RegExp) =>
    pagina.getByLabel(nombre).and(pagina.locator(':focus')).waitFor();
  const abrir = async (tecla: string, titulo: string) => {
    await pulsar(tecla);
    await pagina.getByRole('dialog', { name: titulo }).waitFor();
  };
  // Waits for no dialog at all, so it only suits a step that leaves none underneath.
  const cerrar = async (tecla: string) => {
    await pulsar(tecla);
    await expect.poll(() => pagina.getByRole('dialog').count()).toBe(0);
  };

  // Two packs, for a customer whose limit takes less than one.
  await pagina.getByText('KIOSCO NORTE').waitFor();
  await abrir('F2', 'Nuevo pedido');
  await teclear('cerveza x12');
  await pulsar('Enter');
  await enCampo('Cantidad de Cerveza x12');
  await teclear('2');
  // 100 in stock less the 10 of each seeded order leaves 80 units, and 80 / 12 gives 6 whole
  // packs.
  await dice(dialogo).toContain('Libre: 6 bultos (80 u.)');
  await pulsar('F9');
  await teclear('bar');
  await pulsar('Enter');
  // Two packs at $ 110 make $ 220, which is $ 120 over the limit of $ 100.
  await dice(dialogo).toMatch(/Lo pasa por\s+\$ 120,00/);
  expect(await barreras()).toEqual([]);
  await abrir('Control+Enter', 'El pedido pasa el tope');
  await teclear('1234');
  await abrir('Enter', 'Pedido N.º 3');
  // The order is the seller's, but the authorisation is recorded under the owner of the PIN typed
  // in the limit's dialog.
  expect(pedido(3)).toMatchObject({ estado: 'armar', autorizado: { usuario: 'ANA GÓMEZ' } });
  await cerrar('Escape');

  // All three are prepared; the kiosk gets 8 of its 10.
  await dice(pagina.getByRole('button', { name: /^Preparar / })).toContain('3');
  await abrir('F7', 'Preparar 3 pedidos');
  await dice(dialogo).toContain('ROTISERÍA');
  await teclear('kiosco');
  await pulsar('Enter');
  await teclear('8');
  await pulsar('Enter');
  await dice(dialogo).toContain('Faltó algo en 1 renglón');
  await cerrar('Enter');
  // 8 units at 1,000 centavos: the total follows what was prepared and not the 10 ordered.
  expect(pedido(1)).toMatchObject({ estado: 'preparado', totalCentavos: 8000 });

  // The sheet, with its last stop moved up.
  await pagina.getByRole('link', { name: 'Reparto' }).click();
  await pagina.getByText('No hay hojas de ruta abiertas').waitFor();
  await abrir('F2', 'Armar una hoja de ruta');
  await dice(dialogo).toContain('BAR SUR');
  await pulsar('F4', 'F6', 'ArrowDown', 'Shift+ArrowDown', 'Tab');
  await enCampo('Chofer');
  await teclear('Rubén');
  expect(await barreras()).toEqual([]);
  await cerrar('Enter');
  const paradas = pagina.getByRole('grid', { name: 'Paradas' });
  // This order matters further down: it makes the kiosk stop 3, the one that `End` reaches.
  await dice(paradas).toMatch(/BAR SUR.*ROTISERÍA OESTE.*KIOSCO NORTE/s);
  await abrir('F9', '¿Cerrar la carga');
  await cerrar('Enter');
  await dice(paradas).toContain('Sin rendir');
  // Closing the load takes out what was prepared: 100 - 24 - 8 - 10 = 58.
  expect(stock(cerveza)).toBe(58);

  // Opens whichever row has the focus, without choosing it. The customer in the title proves that
  // the focus moved on to the right stop, and the last wait keeps the next call from starting
  // before this one shows as settled.
  const rendir = async (cliente: string, ...teclas: string[]) => {
    await abrir('Enter', `Rendir la parada de ${cliente}`);
    await pulsar(...teclas);
    await cerrar('Control+Enter');
    await dice(paradas.getByRole('row', { name: cliente })).not.toContain('Sin rendir');
  };
  await rendir('BAR SUR', 'F4');
  await rendir('ROTISERÍA OESTE', 'F8');
  await rendir('KIOSCO NORTE', 'F4');

  // The kiosk had two broken: its stop is undone and settled again.
  await pulsar('End');
  await abrir('Enter', 'Parada 3');
  await cerrar('F7');
  await dice(paradas).toContain('Sin rendir');
  // Two of the kiosk's 8 come off as broken, so it pays for 6.
  await rendir('KIOSCO NORTE', 'F7', '2', 'Tab', 'r', 'F4');

  await abrir('F9', 'Cerrar la rendición');
  await teclear('275');
  // The bar's $ 220 and the kiosk's $ 60 make $ 280 to hand in, and 275 were counted.
  await dice(dialogo).toContain('Faltan $ 5,00');
  await cerrar('Enter');
  await pagina.getByRole('button', { name: 'Deshacer el cierre' }).waitFor();
  expect(await barreras()).toEqual([]);
  await abrir('Control+p', 'Papeles de la hoja');
  // The printing has to be started inside the callback, so that `impreso` can catch what it
  // produces.
  expect(await impreso(() => pulsar('Control+p'))).toMatch(
    /2 × Cerveza \(roto\).*\$ 280,00.*Faltan \$ 5,00/s,
  );

  // Only the closed stop's 10 units return to stock, 58 + 10 = 68; the two broken ones don't.
  expect([stock(cerveza), deuda(bar), deuda(kiosco), deuda(rotiseria)]).toEqual([68, 0, 0, 0]);
  expect([1, 2, 3].map((id) => pedido(id).estado)).toEqual(['parcial', 'preparado', 'entregado']);
});

test('an order under another customer stays with whoever took it, and asks for what the stock lacks', async () => {
  const comercio = await comercioConPantallas('distribuidora');
  const { db, dueno } = comercio;
  const { pack, queso, pedir, pedido } = mayorista(db);
  await dueno.post('/clientes', { nombre: 'Bar Sur' });
  const caro = (await dueno.post('/usuarios', { nombre: 'Caro Sosa', pin: '4455', permisos: {} })).cuerpo.id;
  const yerba = unica(producto(db, 'Yerba', { precioCentavos: 2000 }));
  pedir({
    preventistaId: caro,
    items: [
      { varianteId: pack, cantidad: 9 },
      { varianteId: queso, cantidad: 26 },
      { varianteId: yerba, cantidad: 5 },
    ],
  });

  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/pedidos/1');
  const dialogo = pagina.getByRole('dialog').last();
  await dice(dialogo).toContain('Queso: pide 26, hay 20');
  // Nobody has told how much of it there is.
  expect(await dialogo.innerText()).not.toContain('Yerba: pide');
  await pagina.getByRole('button', { name: 'Cambiar' }).click();
  await dialogo.getByLabel('Preventista').waitFor();
  // Selecting all first makes `bar` replace the customer already written there.
  await pulsar('F9', 'Control+a');
  await teclear('bar');
  await pulsar('Enter', 'Control+Enter');
  // One dialog stays: the order itself, under the form that was just saved.
  await expect.poll(() => pagina.getByRole('dialog').count()).toBe(1);
  expect(pedido(1)).toMatchObject({ cliente: 'BAR SUR', preventista: 'CARO SOSA' });

  // Nor before it knows what to ask.
  await interceptar(pagina, '**/api/pedidos/armado*', async (ruta) => {
    // Confirms while the request is still held back. Were it let through first, the form could
    // already know its shortages and this would prove nothing.
    await pulsar('Control+Enter');
    await ruta.continue();
  });
  await pulsar('p');
  // Two and not three: the yerba has no known stock to fall short of.
  await dice(dialogo).toContain('No alcanza el stock: decí cuánto se preparó en 2 renglones');
  await dice(dialogo).toMatch(/hay 8 bultos \(100 u\.\)[\s\S]*pidió 26 kg · hay 20 kg/);
  // It asks before it takes a whole order for found.
  await pulsar('Control+Enter');
  expect(pedido(1).estado).toBe('armar');
  // What is looked for comes before what is asked.
  await pagina.getByLabel('Buscar lo que faltó').focus();
  // The yerba is found by searching and gets 4 of its 5; the next Enter leads to the two lines
  // that are short, for 8 packs and 20 kg.
  await teclear('yerba\n4\n');
  await pulsar('Enter');
  await teclear('8\n20');
  await dice(dialogo).toContain('Faltó algo en 3 renglones');
  await pulsar('Enter', 'Enter');
  await expect.poll(() => pedido(1).estado).toBe('preparado');
  // 8 packs at 11,000, 20 kg of cheese at 5,000 and 4 yerbas at 2,000: 88,000 + 100,000 + 8,000.
  expect(pedido(1).totalCentavos).toBe(196_000);
});

test("what a driver delivered after all, once its stop's till was closed, is delivered and charged once", async () => {
  const comercio = await comercioConPantallas('distribuidora');
  const { db, dueno } = comercio;
  const { cerveza, preparado, pedido, stock, deuda, almacen } = mayorista(db);
  const pedidos = [preparado()];
  await dueno.post('/reparto', { pedidos });
  const { lista } = (await dueno.post('/reparto/1/salida')).cuerpo;
  await dueno.post(`/reparto/1/paradas/${lista[0].id}/rendir`, {
    resultado: 'no_entregado',
    reprogramar: true,
  });
  await dueno.post('/caja/cerrar', { contadoCentavos: 0 });
  const fecha = new Date().toISOString();
  const cobros = [{ medio: 'efectivo' as const, importeCentavos: 10_000 }];
  // Saved straight in the database as a late report: the stop is already settled as not delivered
  // and the till closed, so it contradicts both without changing the order.
  guardarInforme(db, lista[0].id, { resultado: 'entregado', cobros, fecha, chofer: 'CARO', tarde: fecha });
  // The rescheduled order goes out again on sheet 2, which is why the first advice is to take it
  // off that sheet.
  await dueno.post('/reparto', { pedidos });

  const { pagina, pulsar } = await puestoDe(comercio, dueno, '/reparto/1');
  const dialogo = pagina.getByRole('dialog').last();
  const verLaParada = async (consejo: string) => {
    await pagina.getByRole('row', { name: /ALMACÉN DON JOSÉ/ }).click();
    await dice(dialogo).toContain(consejo);
  };
  await verLaParada('Si fue así, sacá el pedido N.º 1 de la hoja N.º 2, entregá ese pedido desde Pedidos');
  await dueno.post('/reparto/2/anular');
  await pagina.reload();
  await verLaParada('Si fue así, entregá el pedido N.º 1 desde Pedidos y anotá en su cuenta lo que pagó.');
  // Without `exact`, the name would also match any longer one that contains it.
  await dialogo.getByRole('link', { name: 'N.º 1', exact: true }).click();
  await dice(dialogo).toContain('Pedido N.º 1');
  await pulsar('n');
  await dice(dialogo).toContain('Entregar el pedido N.º 1');
  await pulsar('Enter');
  await expect.poll(() => pedido(1).estado).toBe('entregado');
  await dueno.post(`/clientes/${almacen}/pago`, { medio: 'efectivo', importeCentavos: 10_000 });
  // Stock falls once, 100 - 10 = 90, and the payment of 10,000 cancels a single charge; a second
  // one would leave a debt.
  expect([stock(cerveza), deuda()]).toEqual([90, 0]);
  await pagina.goto(`${comercio.url}/reparto/1`);
  await verLaParada('si es esta misma entrega, dejá la parada como está.');
});
