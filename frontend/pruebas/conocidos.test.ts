/*
 * Types loosely remembered names into the pickers of a real screen and checks which record each
 * one settles on: an article, a customer, a supplier, a driver or a vehicle's owner. Every test
 * creates its shop's records with requests sent as the owner, works the screen with the keyboard
 * helpers of puestoDe, and then reads the outcome from a total, a field or the API. After typing,
 * most steps wait for an option or a total to appear before the next key, since the key acts on
 * whatever the list offers at that moment.
 */
import { expect, test } from 'vitest';
import { mayorista } from '#pruebas/distribucion.ts';
import { mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('the till sells the article and charges the customer that were named, whoever else has those words', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { dueno } = comercio;
  // The prices fall with the index, to 300,000, 200,000 and 100,000 cents, so the total alone
  // tells which article was taken. The 1/2" one makes $ 2.000,00, where the 2" one would have made
  // $ 3.000,00.
  for (const [i, nombre] of ['Llave de paso 2"', 'Llave de paso 1/2"', 'TORNILLO FIX 4X40'].entries()) {
    const codigos = [{ codigo: String(1001 + i), tipo: 'interno' }];
    await dueno.post('/productos', { nombre, precioCentavos: (3 - i) * 100_000, codigos });
  }
  // The longer name is created first and contains all of the shorter one, so taking the first
  // customer that has the words would charge the wrong person.
  for (const nombre of ['José Luis García', 'Luis García']) await dueno.post('/clientes', { nombre });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total, registrada } = mirarMostrador(pagina);
  await listo();
  await teclear('llave de paso 1/2\n');
  await total('$ 2.000,00');
  // The spaces around the x aren't in the article's name, which has 4X40. It adds $ 1.000,00 to
  // the $ 2.000,00 already there.
  await teclear('tornillo 4 x 40');
  await pagina.getByRole('option', { name: /^TORNILLO FIX/ }).waitFor();
  await pulsar('Enter');
  await total('$ 3.000,00');
  await pulsar('F3');
  await teclear('luis garcia');
  await pagina.getByRole('option', { name: /^LUIS GARCÍA/ }).waitFor();
  await pulsar('Enter', 'F9');
  await registrada(1);
  expect((await dueno.get('/ventas/1')).cuerpo).toMatchObject({ cliente: 'LUIS GARCÍA' });
});

test('a part of a name is the supplier that has it, and a new one has to be picked', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { dueno } = comercio;
  const { id } = (await dueno.post('/productos', { nombre: 'Martillo', precioCentavos: 100 })).cuerpo;
  for (const nombre of ['El Norteño', 'Mayorista Norte'])
    await dueno.post('/catalogos/proveedores', { nombre });
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, `/productos/${id}/editar`);
  const campo = pagina.getByRole('combobox', { name: 'Proveedor' });
  const proveedores = async () =>
    (await dueno.get('/productos/catalogos')).cuerpo.proveedores
      .map((p: { nombre: string }) => p.nombre)
      .sort();

  await campo.focus();
  // Both suppliers contain these letters once the ñ is read as an n, but only one has them as a
  // whole word, and Enter has to take that one rather than the offer to create.
  await teclear('norte');
  await pagina.getByRole('option', { name: 'Crear «norte»' }).waitFor();
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await expect.poll(() => campo.inputValue()).toBe('Mayorista Norte');
  await campo.selectText();
  await teclear('norteñ');
  await pulsar('Tab');
  await expect.poll(() => campo.inputValue()).toBe('El Norteño');

  await campo.focus();
  await teclear('Norte');
  await pagina.getByRole('option', { name: 'Crear «Norte»' }).waitFor();
  // Creating is a deliberate choice: the arrow has to move to that option before Enter, and the
  // field then keeps the text as typed.
  await pulsar('ArrowUp', 'Enter');
  expect(await campo.inputValue()).toBe('Norte');
  await campo.selectText();
  await teclear('mayorista');
  await pulsar('Control+Enter');
  expect(await campo.inputValue()).toBe('Mayorista Norte');
  // The first Control+Enter settled the name and left the form open; this second one saves it,
  // which is why the field goes away.
  await pulsar('Control+Enter');
  await campo.waitFor({ state: 'detached' });
  // The new name was picked and then replaced before saving, so it must not have been left behind
  // as a supplier.
  expect(await proveedores()).toEqual(['El Norteño', 'Mayorista Norte']);
});

test('a driver is known without the accents of their name', async () => {
  const comercio = await comercioConPantallas('distribuidora');
  const { db, dueno } = comercio;
  mayorista(db).preparado();
  const { id } = await comercio.empleado({ chofer: 'ver' }, 'Carla Ríos');
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/reparto');
  await pagina.getByText('No hay hojas de ruta abiertas').waitFor();
  await pulsar('F2');
  await dice(pagina.getByRole('dialog')).toContain('ALMACÉN DON JOSÉ');
  await pulsar('F4');
  await pagina.getByRole('combobox', { name: 'Chofer' }).focus();
  await teclear('carla rios');
  await pagina.getByRole('option', { name: 'CARLA RÍOS' }).waitFor();
  await pulsar('Tab', 'Control+Enter');
  await expect.poll(() => pagina.getByRole('dialog').count()).toBe(0);
  // The id is compared as well as the name, because the name alone wouldn't show that the sheet is
  // tied to the employee created above.
  expect((await dueno.get('/reparto/1')).cuerpo).toMatchObject({ choferId: id, chofer: 'CARLA RÍOS' });
});

test("a click on the form's button knows the owner who was named, as a key does", async () => {
  const comercio = await comercioConPantallas('taller');
  const { dueno } = comercio;
  await dueno.post('/clientes', { nombre: 'Rosa Díaz' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/vehiculos');
  const dialogo = pagina.getByRole('dialog', { name: 'Nuevo vehículo' });
  await pagina.getByRole('button', { name: /Nuevo vehículo/ }).waitFor();
  await pulsar('F2');
  await dialogo.getByLabel('Patente').fill('AB123CD');
  await dialogo.getByRole('combobox', { name: 'Cliente' }).focus();
  await teclear('rosa diaz');
  // No key confirms the option first, so the click has to settle the typed name before the form is
  // sent.
  await dialogo.getByRole('button', { name: /^Guardar/ }).click();
  await dialogo.waitFor({ state: 'detached' });
  expect((await dueno.get('/vehiculos')).cuerpo).toMatchObject([{ cliente: 'ROSA DÍAZ' }]);
});
