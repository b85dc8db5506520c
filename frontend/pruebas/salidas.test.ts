/*
 * Checks what becomes of typed data when a form is left, by whichever way. Some forms ask before
 * they close, others keep a draft that returns with them, and a draft must give way when the
 * stored value changed or another person signed in. The last two tests cover an edit that overlaps
 * with somebody else's and an undo that belongs to the field. Changes made elsewhere are imitated
 * by calling the API while the page stays open.
 */
import { expect, test } from 'vitest';
import { cargar } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('no way out of a form loses more than one answer without asking', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { pagina, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/ventas');
  const formulario = pagina.getByRole('dialog', { name: 'Nuevo cliente' });
  const pregunta = pagina.getByRole('dialog', { name: '¿Salir sin guardar?' });
  const lugar = () => new URL(pagina.url()).pathname;

  // Goes through `/ventas` first, so that `/fiado` is entered anew in each round and the browser's
  // Back has another screen to return to.
  const abrir = async () => {
    await pagina.locator('nav a[href="/ventas"]').click();
    await pagina.locator('nav a[href="/fiado"]').click();
    await pagina.getByRole('searchbox').waitFor();
    await pulsar('F2');
    await formulario.waitFor();
  };
  await abrir();
  // A single answer is below the threshold: Escape closes the form without a question.
  await teclear('Rosa');
  await pulsar('Escape');
  await expect.poll(() => pagina.getByRole('dialog').count()).toBe(0);

  // Functions, so that nothing is pressed until the loop calls them. They run in the order
  // written, and `Ctrl+L` has to stay last: it locks the screen, and `abrir` could not use the
  // menu after it.
  const salidas = {
    Escape: () => pulsar('Escape'),
    'the cross': () => formulario.getByRole('button', { name: 'Cerrar' }).click(),
    Volver: () => formulario.getByRole('button', { name: 'Volver' }).click(),
    Back: () => pagina.evaluate('history.back()'),
    F1: () => pulsar('F1'),
    'Ctrl+L': () => pulsar('Control+l'),
  };
  for (const [cual, salir] of Object.entries(salidas)) {
    await abrir();
    await teclear('Rosa');
    await pulsar('Tab');
    // The phone is the second answer, enough to make the form ask.
    await teclear('2215551234');
    const estaba = lugar();
    await salir();
    await pregunta.waitFor();
    // While the question is open the address must not have moved, not even for Back.
    expect(lugar(), cual).toBe(estaba);
    // Escape answers the question with staying: one dialog is left, the form, with its name
    // untouched.
    await pulsar('Escape');
    await expect.poll(() => pagina.getByRole('dialog').count(), { message: cual }).toBe(1);
    expect(await formulario.getByLabel('Nombre').inputValue()).toBe('Rosa');
    await salir();
    await pregunta.waitFor();
    // Enter answers with leaving. The next round types the name again and still expects exactly
    // `Rosa`, so nothing of this one may come back.
    await pulsar('Enter');
    await expect.poll(() => pagina.getByRole('dialog').count(), { message: cual }).toBe(0);
    // Only these two ways out lead to another screen, so only they have an address to check.
    if (cual === 'Back') expect(lugar()).not.toBe(estaba);
    if (cual === 'F1') expect(lugar()).toBe('/vender');
  }
  await pagina.getByText('PIN').first().waitFor();
});

test('what a search has hidden since counts as typed', async () => {
  const comercio = await comercioConPantallas('distribuidora');
  const { dueno } = comercio;
  const items = [];
  for (const nombre of ['Aceite', 'Yerba']) {
    const { id } = await cargar(dueno, nombre, 100, nombre);
    const [variante] = (await dueno.get(`/productos/${id}`)).cuerpo.variantes;
    items.push({ varianteId: variante.id, cantidad: 5 });
  }
  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Rosa Paz' })).cuerpo;
  await dueno.post('/pedidos', { clienteId, items });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/pedidos');

  await pagina.getByText('ROSA PAZ').waitFor();
  await pulsar('F7');
  const buscador = pagina.getByRole('textbox', { name: 'Buscar lo que faltó' });
  for (const nombre of ['Aceite', 'Yerba']) {
    // Searching for the second article takes the first off the list, along with the 2 already
    // typed for it.
    await buscador.fill(nombre);
    await pagina.getByLabel(`Se preparó de ${nombre}`).waitFor();
    await pulsar('Enter');
    await teclear('2');
  }
  // Both amounts have to count: with just the visible one there would be a single answer, and
  // Escape would close without asking.
  await pulsar('Escape');
  await pagina.getByRole('dialog', { name: '¿Salir sin guardar?' }).waitFor();
});

test('a half-filled product, and prices typed in a list, are still there after a visit to the till', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { pagina, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/productos');
  const formulario = pagina.getByRole('dialog');

  await pagina.getByRole('searchbox').waitFor();
  await pulsar('F2');
  await formulario.waitFor();
  await teclear('Alfajor');
  await formulario.getByLabel('Precio de venta').click();
  await teclear('1200');
  // Unlike the new customer's form, this one lets F1 through without a question, because what was
  // typed is kept.
  await pulsar('F1');
  await expect.poll(() => new URL(pagina.url()).pathname).toBe('/vender');
  expect(await pagina.getByRole('dialog').count()).toBe(0);
  await pagina.locator('nav a[href="/productos"]').click();
  await pagina.getByRole('searchbox').waitFor();
  await pulsar('F2');
  await expect.poll(() => formulario.getByLabel('Nombre').inputValue()).toBe('Alfajor');
  // Escape does ask, since closing this way would discard the draft. The second Escape goes back
  // to the form, and only then is it saved.
  await pulsar('Escape');
  await dice(formulario.last()).toContain('Se pierde lo que cargaste');
  await pulsar('Escape', 'Control+Enter');
  await dice(pagina.getByRole('grid')).toContain('1.200');

  await pagina.goto(`${comercio.url}/productos/tipicos`);
  const precio = pagina.getByRole('main').getByRole('textbox').first();
  await precio.click();
  await teclear('950');
  await pulsar('F1');
  await expect.poll(() => new URL(pagina.url()).pathname).toBe('/vender');
  // The prices typed in the list belong to that page and must return with it, though none was
  // saved.
  await pagina.goBack();
  await expect.poll(() => precio.inputValue()).toContain('950');
});

test('a price left half typed says that it came back, unless it changed or somebody else signed in since', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { id } = await cargar(dueno, 'Alfajor', 1000, '7790000000017');
  const beto = await comercio.empleado({ productos: 'editar' });
  await beto.post('/mi-recorrido');
  // This is the PIN with which Beto signs in on the same screen at the end.
  await beto.post('/mi-pin', { pin: '2468' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, `/productos/${id}/editar`);
  const formulario = pagina.getByRole('dialog', { name: 'Cambiar el producto' });
  const precio = formulario.getByLabel('Precio de venta');
  const volvio = formulario.getByText('Volvió lo que dejaste sin guardar: precio de venta.');
  // Leaves a price of 1 unsaved, and waits for the form to be gone so that going back really opens
  // it again.
  const dejarAMedias = async () => {
    await precio.fill('1');
    await pulsar('F1');
    await formulario.waitFor({ state: 'detached' });
  };

  await dejarAMedias();
  await pagina.goBack();
  await volvio.waitFor();
  expect(await precio.inputValue()).toBe('1');
  // F8 drops what came back: the notice disappears and the stored price of 1,000 returns.
  await pulsar('F8');
  await volvio.waitFor({ state: 'detached' });
  expect(await precio.inputValue()).toBe('1.000');

  await dejarAMedias();
  // The stored price changes while the draft waits, so the draft no longer applies: the form shows
  // 1,200 and no notice.
  await dueno.patch(`/productos/${id}`, { precioCentavos: 120_000 });
  await pagina.goBack();
  await expect.poll(() => precio.inputValue()).toBe('1.200');
  // Counted after the price has arrived; sooner, the notice could be missing just because the form
  // was not ready.
  expect(await volvio.count()).toBe(0);

  await dejarAMedias();
  // The owner's draft is still pending when the screen is locked and Beto signs in.
  await pulsar('Control+l', 'b');
  await teclear('2468\n');
  await pagina.getByRole('link', { name: 'Productos' }).click();
  await pagina.getByText('Alfajor').click();
  await pagina.getByRole('dialog').getByRole('button', { name: 'Cambiar' }).waitFor();
  await pulsar('F3');
  await formulario.waitFor();
  // Beto gets the stored 1,200 and not the 1 that the owner left typed.
  expect(await precio.inputValue()).toBe('1.200');
});

test('a record left open changes only what is typed in it, from what is stored by then', async () => {
  const comercio = await comercioConPantallas('taller');
  const { dueno } = comercio;
  const datos = { marca: 'Fiat', modelo: 'Cronos', patente: 'AB123CD' };
  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Rosa Paz' })).cuerpo;
  const { id } = (await dueno.post('/vehiculos', { ...datos, clienteId })).cuerpo;
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, `/vehiculos/${id}`);
  const formulario = pagina.getByRole('dialog', { name: 'Cambiar el vehículo' });
  await pagina.getByText('AB 123 CD').first().waitFor();
  await pulsar('Control+k');
  await pagina.getByRole('dialog', { name: 'Buscar' }).waitFor();
  await pulsar('Escape');

  // Changed behind a page that has already loaded the vehicle: the form must open with the red
  // stored now, not with the earlier data.
  await dueno.put(`/vehiculos/${id}`, { ...datos, clienteId, color: 'Rojo' });
  await pulsar('F3');
  await expect.poll(() => formulario.getByLabel('Color').inputValue()).toBe('Rojo');
  // The form still holds red when the stored colour turns blue. Only the notes are typed, so
  // saving must send the notes and leave the blue alone.
  await dueno.put(`/vehiculos/${id}`, { ...datos, clienteId, color: 'Azul' });
  await formulario.getByLabel('Notas').click();
  await teclear('Pierde aceite');
  await pulsar('Control+Enter');
  // The form closes and the vehicle's own dialog remains under it.
  await expect.poll(() => pagina.getByRole('dialog').count()).toBe(1);
  expect((await dueno.get(`/vehiculos/${id}`)).cuerpo).toMatchObject({
    color: 'Azul',
    notas: 'Pierde aceite',
  });
});

test("Ctrl+Z in a field in which somebody typed is that field's, also when it is empty", async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { pagina, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/fiado');
  await pagina.getByRole('searchbox').waitFor();
  await pulsar('F2');
  await teclear('Rosa Paz');
  await pulsar('Enter');
  await pagina.getByRole('dialog', { name: 'ROSA PAZ' }).waitFor();
  // Creating Rosa Paz leaves a recent action that an undo outside the field could take back.
  await pulsar('Escape', 'F2');
  await pagina.getByRole('dialog', { name: 'Nuevo cliente' }).waitFor();
  await teclear('Ana');
  // Deleting the three letters leaves the field empty but already typed in, the case in which
  // Ctrl+Z could be taken for the screen's.
  await pulsar('Backspace', 'Backspace', 'Backspace', 'Control+z');
  // How much text comes back is up to the browser, so any will do. The one customer still stored
  // shows that the creation was not undone.
  await expect.poll(() => pagina.getByRole('textbox', { name: 'Nombre' }).inputValue()).not.toBe('');
  expect((await comercio.dueno.get('/clientes')).cuerpo).toHaveLength(1);
});
