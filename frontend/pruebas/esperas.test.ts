/*
 * Works the forms faster than the server answers, and checks that nothing typed is lost, put in
 * the wrong field or saved half done. Each test prepares its shop through the owner's session,
 * opens a page and slows or holds that page's requests. Keys are then sent without waiting for the
 * answers in between, and the result is read from the fields or back from the server. The delay
 * begins only after the first screen has loaded, so that it falls on the steps under test. Where
 * demorar is used, a single request is held until the test lets it go, which fixes the order of
 * events instead of leaving it to a time.
 */
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { cargar, demorar, mirarMostrador } from './mostrador.ts';
import { ahora, demorarTodo } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/** Four keys in a row are over before two answers are there. */
const DEMORA_MS = 250;

test('what is typed behind an article is its quantity, whether that has come or not', async () => {
  const comercio = await comercioConPantallas('taller');
  const { dueno } = comercio;
  // A "3" that were searched for would find it.
  const cable = await cargar(dueno, 'Cable 3x2,5', 100, '7790000000017');
  await cargar(dueno, 'Martillo', 1000, '7790000000024');
  // Nor is there anything to choose where one alone is called as it was typed.
  await cargar(dueno, 'Martillo de goma', 2000, '7790000000031');
  await dueno.put('/comercio/funciones', { funcion: 'presupuestos', usar: true });
  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana Ruiz' })).cuerpo;
  const { id: vehiculoId } = (await dueno.post('/vehiculos', { clienteId, patente: 'AB123CD' })).cuerpo;
  await dueno.post('/ordenes', { vehiculoId });
  const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, dueno, '/presupuestos');
  const ventana = pagina.getByRole('dialog').last();
  // Pairs each amount with its label, in the order of the lines. A quantity that landed on the
  // wrong article thus shows up as well as one that is missing.
  const cantidades = () =>
    ventana
      .getByLabel(/^Cantidad de/)
      .evaluateAll((campos) => campos.map((c) => `${c.ariaLabel}: ${(c as HTMLInputElement).value}`));
  await demorarTodo(pagina, DEMORA_MS);
  // The same keys go into a new quote and into an order that already exists, since both have lines
  // of articles but are opened in different ways.
  for (const abrir of [
    async () => {
      await pagina.getByText('No hay presupuestos').waitFor();
      await pulsar('F2');
      await ventana.getByLabel('Artículos').waitFor();
    },
    async () => {
      await pagina.goto(`${comercio.url}/ordenes/1`);
      await ventana.getByRole('button', { name: 'Cambiar' }).waitFor();
      await pulsar('F3');
      await ventana.getByLabel(/^Agregar un/).click();
    },
  ]) {
    await abrir();
    // The 3 is sent while the hammer is still being fetched. It has to wait and become the
    // hammer's quantity instead of a new search, and the 12 behind the scan has to do the same for
    // the cable.
    await teclear('martillo\n3\n');
    await escanear(cable.codigo);
    await teclear('12\n');
    await expect.poll(cantidades).toEqual(['Cantidad de Martillo: 3', 'Cantidad de Cable 3x2,5: 12']);
  }
  // What a click brings comes behind what was typed before it, also while that is still being written.
  await teclear('martillo\n4\nmartillo de goma\n5');
  await ventana.getByRole('tab', { name: 'Diagnóstico' }).click();
  await ventana.getByLabel('Diagnóstico').last().waitFor();
  await ventana.getByRole('tab', { name: 'Trabajos y repuestos' }).click();
  await expect.poll(cantidades).toContain('Cantidad de Martillo de goma: 5');
  await ventana.getByLabel(/^Agregar un/).click();
  await teclear('cable 3x2,5\n7\n');
  // The click moves to another field while the cable may still be on its way. The 7 belongs to the
  // cable and the 51000 to the kilometres, and neither may slip into the other.
  await ventana.getByLabel('Kilómetros').click();
  await teclear('51000');
  await expect.poll(cantidades).toContain('Cantidad de Cable 3x2,5: 7');
  await expect.poll(() => ventana.getByLabel('Kilómetros').inputValue()).toBe('51000');
});

test('what was typed before a question that nobody expected is not taken, and that is said', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  // Two sizes make the article ask which one is meant, a question that whoever typed ahead
  // couldn't foresee.
  const variantes = [{ talle: 'M' }, { talle: 'L' }];
  await dueno.post('/productos', { nombre: 'Remera', precioCentavos: 1_000_000, variantes });
  await dueno.put('/comercio/funciones', { funcion: 'presupuestos', usar: true });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/presupuestos');
  const ventana = pagina.getByRole('dialog').last();
  await pagina.getByText('No hay presupuestos').waitFor();
  await demorarTodo(pagina, DEMORA_MS);
  await pulsar('F2');
  await ventana.getByLabel('Artículos').waitFor();
  // The 3 was meant as a quantity but meets the question about the size. It is dropped with a
  // notice, so that it neither chooses a size nor turns up later.
  await teclear('remera\n3');
  await pagina.getByText('No se tomó lo que escribiste').waitFor();
  await teclear('l\n');
  await ventana.getByLabel('Cantidad de Remera').waitFor();
  // The size has been answered with L by now, and the quantity must be just 2. With the earlier 3
  // kept back it would read otherwise.
  await teclear('2\n');
  await expect.poll(() => ventana.getByLabel('Cantidad de Remera').inputValue()).toBe('2');
});

test('an order is saved with what its part costs, and with what was done the last time', async () => {
  const comercio = await comercioConPantallas('taller');
  const { dueno } = comercio;
  const { id: varianteId } = await cargar(dueno, 'Filtro', 9000, '7790000000017');
  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana Ruiz' })).cuerpo;
  const { id: vehiculoId } = (await dueno.post('/vehiculos', { clienteId, patente: 'AB123CD' })).cuerpo;
  // A part that the customer brings is charged at 0. Once that mark is taken off, the line must
  // get the shop's own price of 9,000 pesos, or 900,000 cents.
  const suyo = { tipo: 'articulo', varianteId, cantidad: 1, precioCentavos: 0, delCliente: true };
  await dueno.post('/ordenes', { vehiculoId, renglones: [{ ...suyo, descripcion: 'Filtro' }] });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/ordenes/1');
  const ventana = pagina.getByRole('dialog').last();
  await demorarTodo(pagina, DEMORA_MS);
  const renglones = async (orden: number) => (await dueno.get(`/ordenes/${orden}`)).cuerpo.renglones;
  await ventana.getByRole('button', { name: 'Cambiar' }).waitFor();
  await pulsar('F3');
  await ventana.getByLabel('Lo trae el cliente').click();
  // Both Enters follow the click at once, before the price can have come back. Saving has to wait
  // for it, or the order would keep the 0.
  await teclear('\n\n');
  await expect.poll(() => renglones(1)).toMatchObject([{ delCliente: false, precioCentavos: 900_000 }]);

  // The sale below needs the id of the order's line, which ties what was sold to the job it was
  // sold for.
  const [{ id: ordenItemId }] = await renglones(1);
  // One state after the other, because each request is awaited before the next is sent. The order
  // is finished and sold before the second one for the same vehicle is opened, which gives that
  // one a last time to look back to.
  for (const estado of ['en_taller', 'terminada']) await dueno.post('/ordenes/1/estado', { estado });
  await dueno.post('/ventas', { ordenId: 1, items: [{ varianteId, ordenItemId, cantidad: 1 }] });
  await dueno.post('/ordenes', { vehiculoId });
  await pagina.goto(`${comercio.url}/ordenes/2`);
  await ventana.getByRole('button', { name: 'Cambiar' }).waitFor();
  await pulsar('F3');
  await ventana.getByRole('button', { name: 'Lo de la última vez' }).waitFor();
  // F6 asks for the lines of the last job and Enter saves right behind it. The order must be saved
  // with the filter although that answer was still under way.
  await pulsar('F6', 'Enter');
  await expect.poll(() => renglones(2)).toMatchObject([{ descripcion: 'Filtro' }]);
});

test('a wash that is subscribed costs nothing, whichever button lets the car in', async () => {
  const comercio = await comercioConPantallas('lavadero');
  const { db, dueno } = comercio;
  // Set to charge on entry, so that there is a button that lets the car in and takes the money,
  // besides the one that lets it in with a ticket.
  await dueno.put('/lavadero/config', { cobro: 'entrar' });
  producto(db, 'Lavado completo', { precioCentavos: 2_000_000, controlaStock: false });
  const abono = producto(db, 'Abono de diez', { precioCentavos: 6_000_000, controlaStock: false });
  await dueno.put(`/vehiculos/estetica/producto/${abono.id}`, { abono: { lavados: 10 } });
  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'María Gómez' })).cuerpo;
  // Buying the product that carries the ten washes is what gives María her subscription, the one
  // found below with id 1.
  await dueno.post('/ventas', { clienteId, items: [{ varianteId: unica(abono), cantidad: 1 }] });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/lavadero');
  const ventana = pagina.getByRole('dialog').last();
  await demorarTodo(pagina, DEMORA_MS);
  // Each button gets a car of its own, ab120cd and then ab121cd. The cars are new to the shop, so
  // the subscription can only be found through the customer named in the form, and the orders are
  // numbers 1 and 2.
  for (const [i, boton] of ['Con ticket', 'Entra y paga'].entries()) {
    await pagina.getByLabel('Patente', { exact: true }).click();
    await teclear(`ab12${i}cd\n`);
    await dice(ventana).toContain('Es la primera vez que viene');
    await pulsar('m', '1');
    await ventana.getByLabel('Cliente').first().click();
    await teclear('maria gomez');
    await pagina.getByRole('option', { name: 'MARÍA GÓMEZ' }).waitFor();
    await pulsar('Enter');
    await ventana.getByRole('button', { name: boton }).click();
    // The wash has a price of 20,000 pesos. Getting 0 together with the subscription's id shows
    // that it was taken from the ten and not merely given a missing price.
    await expect
      .poll(async () => (await dueno.get(`/ordenes/${i + 1}`)).cuerpo.renglones)
      .toMatchObject([{ precioCentavos: 0, abonoId: 1 }]);
  }
});

test('whoever is named is the customer of that name, also where Enter comes before the answer', async () => {
  const comercio = await comercioConPantallas('bicicleteria');
  const { dueno } = comercio;
  await dueno.post('/clientes', { nombre: 'Marta Ríos', telefono: '11 4501 2246' });
  const { pagina, teclear, pulsar } = await puestoDe(comercio, dueno, '/presupuestos');
  const [cliente, celular] = [
    pagina.getByRole('combobox', { name: 'Cliente' }),
    pagina.getByLabel('Celular'),
  ];
  await pagina.getByText('No hay presupuestos').waitFor();
  // Twice the usual delay, so that the name, the Enter and the digits behind it are all in before
  // the search answers.
  await demorarTodo(pagina, 2 * DEMORA_MS);
  await pulsar('F2');
  // The first name matches nobody and stays as typed, with 11 as its phone. The second is a
  // customer, so the form takes the name and the phone from the card, and the 11 typed meanwhile
  // must not overwrite that phone.
  for (const [escrito, nombre, telefono] of [
    // All that was typed for her is there before somebody else is named.
    ['marta roldan', 'marta roldan', '11'],
    ['marta rios', 'MARTA RÍOS', '11 4501 2246'],
  ] as const) {
    // Selecting the old name lets the new one replace it instead of being added to its end.
    await cliente.selectText();
    await teclear(`${escrito}\n11`);
    await expect.poll(() => cliente.inputValue()).toBe(nombre);
    await expect.poll(() => celular.inputValue()).toBe(telefono);
    // In the next field that takes it, before the name is typed anew.
    await expect.poll(() => pagina.locator(':focus').inputValue()).toBe('11');
  }
});

test('a quote typed in one go is for its customer, at their prices, and a scan among it leaves nothing behind', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { dueno } = comercio;
  const { id, codigo } = await cargar(dueno, 'Martillo', 1000, '7790000000024');
  const { id: listaId } = (await dueno.post('/catalogos/listas', { nombre: 'Gremio' })).cuerpo;
  // The list Gremio sells the hammer at 800 pesos instead of 1,000. The customer of that list is
  // named only at the end, after the lines, so the prices already there have to change with her.
  await dueno.patch(`/productos/${id}`, { precios: { [listaId]: 800_00 } });
  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Marta Ríos', listaId })).cuerpo;
  const { pagina, teclear, pulsar, escanear } = await puestoDe(comercio, dueno, '/presupuestos');
  await pagina.getByText('No hay presupuestos').waitFor();
  await demorarTodo(pagina, 400);
  await pulsar('F2');
  await pagina.getByLabel('Artículos').waitFor();
  await teclear('martillo\n3\n');
  // Scanned right behind the typed quantity, with nothing awaited in between, so the code's digits
  // must not run into the 3 or the search.
  await escanear(codigo);
  // A busy PC hands the next code over in pieces.
  const teclado = await pagina.context().newCDPSession(pagina);
  // The keys bear times 1 ms apart from this moment on, although the loop stops for 150 ms before
  // the ninth. By their own times they are still one quick burst, and only their arrival is broken
  // in two.
  const desde = ahora() / 1000;
  for (const [i, key] of [...codigo, 'Enter'].entries()) {
    if (i === 8) await pagina.waitForTimeout(150);
    // Enter needs a carriage return as its text, since a raw key event without text produces no
    // character.
    const text = key === 'Enter' ? '\r' : key;
    await teclado.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text, timestamp: desde + i / 1000 });
  }
  // The 5 is the quantity of the code that has just come in pieces, and the empty Enter after it
  // leaves the articles for the customer.
  await teclear('5\n\nmarta rios\n');
  await pulsar('Control+Enter');
  await pagina.getByRole('dialog', { name: 'Presupuesto N.º 1' }).waitFor();
  // Five hammers at the list's 800 pesos are 4,000. At the usual price they would come to 5,000,
  // and a digit of the code left among the quantities would give something else again.
  expect((await dueno.get('/presupuestos/1')).cuerpo).toMatchObject({ clienteId, totalCentavos: 5 * 800_00 });
});

test('the quick keys are kept with those that sell most', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { id } = await cargar(dueno, 'Alfajor', 1000, '7790000000017');
  await dueno.put('/comercio/funciones', { funcion: 'teclas_rapidas', usar: true });
  // One sale is enough to have an article among those that sell most, which is where the keys are
  // proposed from.
  await dueno.post('/ventas', { items: [{ varianteId: id, cantidad: 1 }] });
  const { pagina, pulsar } = await puestoDe(comercio, dueno, '/vender');
  const { listo, dialogo } = mirarMostrador(pagina);
  await listo();
  await demorarTodo(pagina, DEMORA_MS);
  await pulsar('F10');
  await dialogo('Más opciones');
  await pulsar('k');
  await dialogo('Teclas rápidas');
  await pagina.getByText('Todavía no hay teclas').waitFor();
  // Enter comes at once after F2, while the proposal may still be loading. What is kept must be
  // the alfajor and not an empty set of keys.
  await pulsar('F2', 'Enter');
  await expect
    .poll(async () => (await dueno.get('/ventas/teclas')).cuerpo)
    .toMatchObject([{ varianteId: id }]);
});

test('what is typed while a photo or an article is being read stays, and an expense keeps its photo', async () => {
  // The online service is a test one that answers with a sample reading, so what it reads from the
  // file doesn't depend on the file's content.
  const torvelo = await servicioEnLineaIntervenido({ simular: true });
  const comercio = await comercioDePrueba('ferreteria', {
    urlServicio: torvelo.url,
    carpetaPantalla: CARPETA_PANTALLA,
  });
  const { dueno } = comercio;
  const { codigo } = await cargar(dueno, 'Canilla', 1000, '7790000000017');
  const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, dueno, '/gastos');
  await dueno.put('/compras/lectura', { activa: true });
  await pagina.getByText('No hay gastos en esos días').waitFor();
  // In the first round the reading arrives before the expense is saved, in the second only once
  // the form has closed. Either way the 77 typed meanwhile stays and the file goes with the
  // expense.
  for (const conLoLeido of [true, false]) {
    const contestar = await demorar(pagina, '/gastos/leer');
    await pulsar('F2');
    const boleta = { name: 'luz.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') };
    await pagina.locator('input[type=file]').setInputFiles(boleta);
    await pagina.getByText('Leyendo luz.pdf').waitFor();
    await pagina.getByLabel('Importe').click();
    await teclear('77');
    if (conLoLeido) contestar();
    // With the reading there, the description comes from it and only Enter is missing. Without it
    // the description is typed by hand, after an Enter that leaves the amount.
    if (conLoLeido) await pagina.getByText('Revisá lo que leímos de luz.pdf').waitFor();
    else await teclear('\nLuz de marzo');
    await teclear('\n');
    await pagina.getByText('Gasto de $ 77,00 anotado').waitFor();
    // Waiting until the form is gone makes the second answer a truly late one, with no form left
    // for it to fill.
    await pagina.getByRole('dialog').waitFor({ state: 'detached' });
    contestar();
  }
  // The newest comes first: the one described by hand, then the one with the sample's description.
  // Both keep the 77 pesos, 7,700 cents.
  expect((await dueno.get('/gastos')).cuerpo.gastos).toMatchObject([
    { importeCentavos: 7_700, detalle: 'Luz de marzo', conArchivo: true },
    { importeCentavos: 7_700, detalle: 'Simulación: un gasto de muestra', conArchivo: true },
  ]);

  await pagina.goto(`${comercio.url}/encargos`);
  await pagina.getByText('No hay encargos').waitFor();
  await pulsar('F2');
  await pagina.getByLabel('Qué encargó').click();
  // Holds what the scanned code stands for, so that the typing surely comes before it. The article
  // goes to its own field afterwards, and the text in the description must be left as it is.
  const contestar = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(codigo);
  await teclear('Como la de la foto');
  contestar();
  await expect.poll(() => pagina.getByLabel(/^Si es uno de tus/).inputValue()).toBe('Canilla');
  expect(await pagina.getByLabel('Qué encargó').inputValue()).toBe('Como la de la foto');
});

test('what is typed while one form is being sent is for the next, and is no less typed', async () => {
  const comercio = await comercioConPantallas('taller');
  const { dueno } = comercio;
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/ordenes');
  await demorarTodo(pagina, DEMORA_MS);
  await pagina.getByText('No hay órdenes abiertas').waitFor();
  await pulsar('F2');
  // Each line break moves on a field, from the plate through the customer, the phone, the make and
  // the model to what is asked for. The answers for the plate and the customer are still out while
  // the later fields are filled.
  await teclear('ab123cd\nCarla Paz\n11 5555 1234\nFiat\nCronos\nFrena mal');
  await pulsar('Tab');
  await teclear('51000');
  await expect.poll(() => pagina.getByLabel('Kilómetros').inputValue()).toBe('51000');
  // Escape must ask first, because there is typed text to lose. The second Escape only closes that
  // question and goes back to the form, which Control+Enter then saves whole.
  await pulsar('Escape');
  await pagina.getByRole('dialog', { name: '¿Salir sin guardar?' }).waitFor();
  await pulsar('Escape', 'Control+Enter');
  await expect
    .poll(async () => (await dueno.get('/ordenes/1')).cuerpo)
    .toMatchObject({ cliente: 'CARLA PAZ', pedido: 'Frena mal', km: 51_000 });
});

test('a form that is opened right behind a change starts from what that left', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { id } = (await dueno.post('/proveedores', { nombre: 'Distribuidora Sur' })).cuerpo;
  const cuenta = `/compras/cuentas/${id}`;
  // The adjustment puts the debt at 51,000 cents, the 510 pesos with which the page begins.
  await dueno.post(`${cuenta}/ajuste`, { importeCentavos: 51_000, detalle: 'Lo de antes' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, `/proveedores/${id}`);
  const pagar = pagina.getByLabel('Cuánto le pagás');
  await demorarTodo(pagina, DEMORA_MS);
  await pagina.getByText('Le debés $ 510,00').waitFor();
  await pulsar('F4');
  await pagar.waitFor();
  await teclear('100\n');
  await pagina.getByText(/anotado. Le quedás debiendo .*410/).waitFor();
  // Pressed as soon as the notice is there, while the account may still be being read again. The
  // form has to propose 510 less 100, not the 510 it was opened with before.
  await pulsar('F4');
  await expect.poll(() => pagar.inputValue()).toBe('410');
  await teclear('60\n');
  await pagina.getByText(/anotado. Le quedás debiendo .*350/).waitFor();
  // Nothing is typed this time, so the proposed amount itself is paid: 410 less 60 leaves 350. An
  // old figure would show in the last movement below.
  await pulsar('F4', 'Enter');
  const importes = async () =>
    (await dueno.get(cuenta)).cuerpo.movimientos.map((m: { importeCentavos: number }) => m.importeCentavos);
  // The latest movement comes first and payments are negative, in cents. Together they bring the
  // debt of 51,000 to 0.
  await expect.poll(importes).toEqual([-35_000, -6_000, -10_000, 51_000]);

  await cargar(dueno, 'Alfajor', 1000, '7790000000017');
  await pagina.goto(`${comercio.url}/productos`);
  const celda = pagina.getByTitle('Cambiar el precio');
  await celda.click();
  await teclear('2000\n');
  await pagina.getByText('Alfajor ahora sale').waitFor();
  // The same cell is opened again right after the notice, and must start from the new 2,000 and
  // not from the 1,000 of the list first loaded.
  await celda.click();
  await expect.poll(() => pagina.getByLabel('Precio de Alfajor').inputValue()).toBe('2.000');
});

test('an order that is changed again at once has its last lines, and whom somebody typed before they came', async () => {
  const comercio = await comercioConPantallas('distribuidora');
  const { dueno } = comercio;
  const { id: varianteId } = await cargar(dueno, 'Yerba', 1000, '7790000000017');
  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana Ruiz' })).cuerpo;
  await dueno.post('/clientes', { nombre: 'Eva Paz' });
  await dueno.post('/pedidos', { clienteId, items: [{ varianteId, cantidad: 1 }] });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/pedidos/1');
  const ventana = pagina.getByRole('dialog').last();
  const cantidad = ventana.getByLabel('Cantidad de Yerba');
  await ventana.getByRole('button', { name: 'Cambiar' }).waitFor();
  await demorarTodo(pagina, DEMORA_MS);
  await pulsar('F3');
  await cantidad.click();
  await teclear('5');
  await pulsar('Control+Enter');
  await pagina.getByText('Pedido N.º 1 guardado').waitFor();
  // F3 opens the order again right behind the notice, and F9 goes to the customer before the lines
  // have come. When they do, they must bring the saved 5 and leave the name being typed alone.
  await pulsar('F3', 'F9');
  // Faster than a reader.
  await pagina.keyboard.type('eva paz');
  await expect.poll(() => ventana.getByLabel('Cliente').first().inputValue()).toBe('eva paz');
  expect(await cantidad.inputValue()).toBe('5');
});

test('whoever leaves a form waits for nothing that was asked for there', async () => {
  const comercio = await comercioConPantallas('taller');
  const { dueno } = comercio;
  await cargar(dueno, 'Martillo', 1000, '7790000000024');
  await cargar(dueno, 'Pinza', 2000, '7790000000031');
  await dueno.put('/comercio/funciones', { funcion: 'presupuestos', usar: true });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/presupuestos');
  const ventana = pagina.getByRole('dialog').last();
  await pagina.getByText('No hay presupuestos').waitFor();
  // Only the hammer, loaded first and so product 1, is held. The pliers are answered as usual, so
  // the last quote can be finished while the hammer is still awaited.
  const contestar = await demorar(pagina, '/productos/1');
  // Both ways out are tried, the key and the button, each with a hammer and its quantity still
  // pending.
  for (const volver of [
    () => pulsar('Escape'),
    () => ventana.getByRole('button', { name: /^Volver/ }).click(),
  ]) {
    await pulsar('F2');
    await ventana.getByLabel('Artículos').waitFor();
    await teclear('martillo\n3');
    await pagina.getByText('Un momento…').waitFor();
    await volver();
    await ventana.waitFor({ state: 'detached' });
  }
  await pulsar('F2');
  await ventana.getByLabel('Artículos').waitFor();
  // The third form must take its article at once. If the typing were still queued behind the
  // hammer, the quote would never be saved, since the hammer is let go only after that.
  await teclear('pinza\n2\n');
  await pulsar('Control+Enter');
  await pagina.getByRole('dialog', { name: 'Presupuesto N.º 1' }).waitFor();
  // The answer that two closed forms had asked for comes only now, and the saved quote must hold
  // the pliers alone.
  contestar();
  expect((await dueno.get('/presupuestos/1')).cuerpo.items).toMatchObject([{ nombre: 'Pinza', cantidad: 2 }]);
});
