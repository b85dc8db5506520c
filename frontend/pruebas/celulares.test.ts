import { expect, test } from 'vitest';
import { cliente } from '#pruebas/clientes.ts';
import { mayoristaConCelulares, PIN_PROPIO, telefonoDe } from '#pruebas/preventa.ts';
import { servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { celularDe, escanearCalco } from '#pruebas/telefono.ts';
import type { CatalogoChofer } from '#shared/preventa.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { dice, puestoDe } from './puesto.ts';

test("by keyboard: link a driver's phone, bring its report and confirm it, and unlink it", async () => {
  const comercio = await mayoristaConCelulares({ carpetaPantalla: CARPETA_PANTALLA });
  const { dueno, contratar, enLaCalle, servicio, deuda } = comercio;
  const hoja = enLaCalle((await contratar('Caro Sosa', { chofer: 'ver' })).id);
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, '/reparto');
  // Locators are looked up anew at each use, so `dialogo` means whichever dialog is last at that
  // moment: the list, the PIN, the link or the question.
  const [cuerpo, dialogo] = [pagina.locator('body'), pagina.getByRole('dialog').last()];

  await dice(cuerpo).toContain('CARO SOSA');
  await pulsar('F8');
  await dice(dialogo).toContain('Todavía no hay celulares vinculados');
  await pulsar('F2');
  await dice(dialogo).toContain('Su PIN');
  await teclear('1357');
  await pulsar('Enter');
  await dice(dialogo).toContain('Ese PIN no coincide.');
  // The right PIN is typed straight after the refusal, with no key to clear the field, so the
  // refused digits must not stay in front of it.
  await teclear(PIN_PROPIO);
  await pulsar('Enter', 'Enter');
  await dice(dialogo).toContain('Abrí este enlace en el celular de CARO SOSA');
  expect(await barreras()).toEqual([]);
  // The link is read while its dialog is still open, because the Escape below closes that.
  const telefono = await telefonoDe<CatalogoChofer>(await dialogo.getByRole('textbox').inputValue());
  await pulsar('Escape');

  await expect.poll(async () => (await telefono.catalogo()).hojas).toHaveLength(1);
  const cobros = [{ medio: 'efectivo', importeCentavos: 10_000 }];
  await telefono.mandar({
    parada: { hojaId: hoja.id, paradaId: hoja.lista[0]?.id, resultado: 'entregado', cobros },
  });
  // The cut comes after the phone has sent its report, so what fails is the shop fetching it. The
  // same F7 must bring that one stop once the connection is back: a failed attempt loses nothing.
  servicio.intervenir = () => 'corte';
  await pulsar('F7');
  await dice(cuerpo).toContain('No se pudo traer lo que mandaron los celulares.');
  await dice(dialogo).toContain('No hay conexión con el servicio de Torvelo.');
  servicio.intervenir = () => undefined;
  await pulsar('F7');
  await dice(cuerpo).toContain('Llegó 1 parada para confirmar');
  await dice(dialogo).toMatch(/CARO SOSA\s+Celular\s+Vinculado/i);
  expect(await barreras()).toEqual([]);

  await pulsar('Delete');
  await dice(dialogo).toContain('¿Desvincular el celular de CARO SOSA?');
  await pulsar('Enter');
  await dice(dialogo).toContain('Todavía no hay celulares vinculados');
  // Unlinking has to hold at the service too: the phone still has its link, and is refused.
  await expect(telefono.catalogo()).rejects.toThrow('ya no está vinculado');

  await pulsar('Escape');
  // The next Enter is meant for the sheet behind, so no dialog may be left to take it.
  await expect.poll(() => dialogo.count()).toBe(0);
  await pulsar('Enter');
  await dice(cuerpo).toContain('El chofer anotó');
  // What the phone reported is shown as the driver's note first. The debt is expected at 0 after
  // this key confirms it, the reported payment being 10_000 centavos.
  await pulsar('c');
  await expect.poll(() => deuda()).toBe(0);
});

test('somebody who may only take orders in the street links their own phone, from their menu', async () => {
  const comercio = await mayoristaConCelulares({ carpetaPantalla: CARPETA_PANTALLA });
  const beto = await comercio.contratar('Beto Ruiz', { preventa: 'ver' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, beto);
  await pagina.getByRole('button', { name: 'BETO RUIZ' }).click();
  await pagina.getByRole('menuitem', { name: 'Vincular mi celular' }).click();
  // Typing goes to whatever has the focus, so it isn't enough that the PIN field is there: it must
  // be the focused one.
  await pagina.getByLabel('Tu PIN').and(pagina.locator(':focus')).waitFor();
  await teclear(PIN_PROPIO);
  await pulsar('Enter');
  const telefono = await telefonoDe(await pagina.getByRole('textbox', { name: 'Enlace' }).inputValue());
  await expect.poll(telefono.catalogo).toMatchObject({ persona: 'BETO RUIZ' });
});

test('by keyboard: an employee links their phone from their menu, after a wrong PIN, and unlinks it', async () => {
  const servicio = await servicioEnLineaIntervenido();
  const comercio = await comercioDePrueba('kiosco', {
    carpetaPantalla: CARPETA_PANTALLA,
    urlServicio: servicio.url,
  });
  const beto = await comercio.empleado({ celular: 'ver', caja: 'ver' });
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, beto);
  const dialogo = pagina.getByRole('dialog').last();
  await pagina.getByRole('button', { name: 'BETO RUIZ' }).click();
  await pagina.getByRole('menuitem', { name: 'Ver desde el celular' }).click();
  await dice(dialogo).toContain('Todavía no hay celulares vinculados');
  await pulsar('F2');
  await dice(dialogo).toContain('Tu PIN');
  // The name of the phone comes before the PIN. It is what the list and the question about
  // unlinking show further down.
  await teclear('El mío');
  await pulsar('Enter');
  await teclear('1357');
  await pulsar('Enter');
  await dice(dialogo).toContain('Ese PIN no coincide.');
  await teclear(PIN_PROPIO);
  await pulsar('Enter');
  await dice(dialogo).toMatch(/Abrí este enlace en el celular de BETO RUIZ.*vence:/s);
  const celular = await celularDe(await dialogo.getByRole('textbox').inputValue(), PIN_PROPIO);
  await expect.poll(celular.resumen).toMatchObject({ persona: 'BETO RUIZ', caja: { abiertas: [] } });

  await pulsar('Escape');
  await dice(dialogo).toMatch(/BETO RUIZ\s+El mío/);
  expect(await barreras()).toEqual([]);
  await pulsar('Delete');
  await dice(dialogo).toContain('¿Desvincular «El mío»?');
  await pulsar('Enter');
  await dice(dialogo).toContain('Todavía no hay celulares vinculados');
  // `catch(String)` turns the refusal into text, so the poll can go on asking while the phone is
  // still answered and ends once it is refused.
  await expect.poll(() => celular.resumen().catch(String)).toContain('ya no está vinculado');
});

test("by keyboard: a vehicle's decal is made without internet, printed, uploaded and dropped", async () => {
  const servicio = await servicioEnLineaIntervenido();
  const comercio = await comercioDePrueba('lubricentro', {
    carpetaPantalla: CARPETA_PANTALLA,
    urlServicio: servicio.url,
  });
  const { db, dueno } = comercio;
  await dueno.post('/vehiculos', {
    clienteId: cliente(db, 'CARLA NÚÑEZ'),
    patente: 'AB123CD',
    marca: 'Fiat',
    modelo: 'Cronos',
  });
  const { pagina, pulsar, impreso, barreras } = await puestoDe(comercio, dueno, '/vehiculos');
  const [cuerpo, dialogo] = [pagina.locator('body'), pagina.getByRole('dialog').last()];
  await dice(cuerpo).toContain('CARLA NÚÑEZ');
  await pulsar('Enter');
  await dice(dialogo).toContain('Calco con QR');
  await pulsar('F7');
  await dice(dialogo).toContain('Este vehículo no tiene calco');
  // Cut before the decal is made, so making and printing it must work without the service. What is
  // left pending is the upload of its page.
  servicio.intervenir = () => 'corte';
  await pulsar('Enter');
  await dice(dialogo).toMatch(/Falta subir la página/i);
  expect(await barreras()).toEqual([]);

  const papel = await impreso(() => pulsar('Control+p'));
  expect(papel).toMatch(/Kiosco La Esquina.*AB 123 CD/s);
  // The link is taken from the label in the printed markup, where an ampersand is escaped and has
  // to be turned back. Without a match it is empty, and the scan below would find no vehicle.
  const link = /aria-label="(.+?)"/.exec(papel)?.[1]?.replace('&amp;', '&') ?? '';
  await pulsar('F4');
  await dice(cuerpo).toContain('No se pudo subir la página.');
  servicio.intervenir = () => undefined;
  await pulsar('F4');
  await dice(dialogo).toMatch(/Página publicada/i);
  // The link that was printed before the upload is the one that opens the page now, so the paper
  // needn't be printed again.
  expect((await escanearCalco(link))?.vehiculo.patente).toBe('AB123CD');

  await dialogo.getByRole('button', { name: 'Dar de baja' }).click();
  await dice(dialogo).toContain('¿Dar de baja el calco?');
  await pulsar('Enter');
  await dice(cuerpo).toContain('Calco dado de baja');
  expect(await escanearCalco(link)).toBeNull();
});
