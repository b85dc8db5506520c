/*
 * Checks where the cursor stands when a dialog opens or a step ends, by typing straight away
 * without first choosing a field. If the focus were elsewhere, the text would land in another
 * field and the saved record or the field's value would differ. Records are prepared and read back
 * through the API, while the keys go to the page.
 */
import { expect, test } from 'vitest';
import { dentroDe, formatearDia } from '#shared/formato.ts';
import { comercioConPantallas, puestoDe } from './puesto.ts';

test('a new pet leads on to what follows, and an appointment is moved from its day on', async () => {
  const comercio = await comercioConPantallas('petshop');
  const { dueno } = comercio;
  const clienteId = (await dueno.post('/clientes', { nombre: 'CARLA RUIZ' })).cuerpo.id;
  const { productoId } = (await dueno.post('/turnos/servicios', { nombre: 'Baño', precioCentavos: 900 }))
    .cuerpo;
  const turno = { fecha: dentroDe(0), hora: '10:00', cliente: 'CARLA RUIZ', clienteId, productoId };
  const { id } = (await dueno.post('/turnos', turno)).cuerpo;
  const leer = async () => (await dueno.get(`/turnos/${id}`)).cuerpo;
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/turnos');
  const cambiar = pagina.getByRole('dialog', { name: 'Cambiar el turno' });

  await pagina.getByRole('row', { name: /CARLA RUIZ/ }).press('Enter');
  await pulsar('F3');
  await cambiar.getByRole('button', { name: 'Nueva mascota' }).press('Enter');
  await teclear('Toby');
  await pulsar('Control+Enter');
  // The new pet has to come back already chosen, because the plain Enter that follows saves the
  // appointment with whatever is selected.
  await cambiar.getByRole('radio', { name: 'TOBY', checked: true }).waitFor();
  await pulsar('Enter');
  await cambiar.waitFor({ state: 'detached' });
  expect(await leer()).toMatchObject({ mascota: 'TOBY' });

  await pagina.getByRole('row', { name: /CARLA RUIZ/ }).click();
  await pagina.getByRole('dialog', { name: 'TOBY' }).waitFor();
  await pulsar('F3');
  await cambiar.waitFor();
  // The appointment has its pet by now, so the dialog opens on the day: the date replaces the old
  // one and the newline saves.
  await teclear(`${formatearDia(dentroDe(2))}\n`);
  await cambiar.waitFor({ state: 'detached' });
  // The telephone is still null, so nothing that was typed ended up in it.
  expect(await leer()).toMatchObject({ fecha: dentroDe(2), telefono: null });
});

test('the amount of a correction comes first, and a top-up is for a telephone', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const { id } = (await dueno.post('/proveedores', { nombre: 'Mayorista Sur' })).cuerpo;
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/proveedores');
  await pagina.getByRole('row', { name: /Mayorista Sur/ }).press('Enter');
  await pagina.getByRole('button', { name: 'Ajustar' }).waitFor();
  await pulsar('F7');
  await pagina.getByRole('dialog', { name: /^Ajustar/ }).waitFor();
  // The amount goes first, the empty line accepts the next field as it stands, and the last one
  // gives the reason and saves. The 5000 are pesos, stored as 500,000 cents.
  await teclear('5000\n\nDe antes\n');
  await pagina.getByText(/^Ajuste anotado/).waitFor();
  expect((await dueno.get(`/compras/cuentas/${id}`)).cuerpo.cuenta.saldoCentavos).toBe(500_000);

  await pagina.goto(`${comercio.url}/vender`);
  await pagina.getByRole('button', { name: 'Recarga' }).waitFor();
  await pulsar('Alt+r');
  await pagina.getByRole('dialog', { name: /^Recarga/ }).waitFor();
  await teclear('Claro\n2000\n');
  // Both conditions must hold for the same element, so it isn't enough for the field to be
  // visible: the cursor has to have arrived there after the two answers.
  await pagina.locator(':focus').and(pagina.getByLabel('Teléfono o número de cliente')).waitFor();
});

test('what the calculator proposes to look for gives way to what is typed', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { dueno } = comercio;
  const { pagina, pulsar, teclear } = await puestoDe(comercio, dueno, '/calculadora');
  await pagina.getByLabel('Largo').fill('4');
  await pagina.getByLabel('Alto').fill('3');
  await pagina
    .getByRole('row', { name: /Elegir/ })
    .first()
    .click();
  const buscar = pagina.getByRole('dialog').getByRole('searchbox');
  await buscar.waitFor();
  await teclear('latex');
  // Shift writes nothing but is still a key press, and the field must hold just the typed word
  // after it. A proposal that had stayed would show up joined to that word.
  await pulsar('Shift');
  expect(await buscar.inputValue()).toBe('latex');
});
