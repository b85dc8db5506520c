import { expect, test } from 'vitest';
import { mayoristaConCelulares, PIN_PROPIO, telefonoDe } from '#pruebas/preventa.ts';
import type { CatalogoChofer } from '#shared/preventa.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { dice, puestoDe } from './puesto.ts';

test("by keyboard: link a driver's phone, bring its report and confirm it, and unlink it", async () => {
  const comercio = await mayoristaConCelulares({ carpetaPantalla: CARPETA_PANTALLA });
  const { dueno, contratar, enLaCalle, servicio, deuda } = comercio;
  const hoja = enLaCalle((await contratar('Caro Sosa', { chofer: 'ver' })).id);
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, '/reparto');
  const [cuerpo, dialogo] = [pagina.locator('body'), pagina.getByRole('dialog').last()];

  await dice(cuerpo).toContain('CARO SOSA');
  await pulsar('F8');
  await dice(dialogo).toContain('Todavía no hay celulares vinculados');
  await pulsar('F2');
  await dice(dialogo).toContain('Su PIN');
  await pulsar('Tab');
  await teclear('1357');
  await pulsar('Enter');
  await dice(dialogo).toContain('Ese PIN no coincide.');
  await teclear(PIN_PROPIO);
  await pulsar('Enter', 'Enter');
  await dice(dialogo).toContain('Abrí este enlace en el celular de CARO SOSA');
  expect(await barreras()).toEqual([]);
  const telefono = await telefonoDe<CatalogoChofer>(await dialogo.getByRole('textbox').inputValue());
  await pulsar('Escape');

  await expect.poll(async () => (await telefono.catalogo()).hojas).toHaveLength(1);
  const cobros = [{ medio: 'efectivo', importeCentavos: 10_000 }];
  await telefono.mandar({
    parada: { hojaId: hoja.id, paradaId: hoja.lista[0]?.id, resultado: 'entregado', cobros },
  });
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
  await expect(telefono.catalogo()).rejects.toThrow('ya no está vinculado');

  await pulsar('Escape');
  await expect.poll(() => dialogo.count()).toBe(0);
  await pulsar('Enter');
  await dice(cuerpo).toContain('El chofer anotó');
  await pulsar('c');
  await expect.poll(() => deuda()).toBe(0);
});

test('somebody who may only take orders in the street links their own phone, from their menu', async () => {
  const comercio = await mayoristaConCelulares({ carpetaPantalla: CARPETA_PANTALLA });
  const beto = await comercio.contratar('Beto Ruiz', { preventa: 'ver' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, beto);
  await pagina.getByRole('button', { name: 'BETO RUIZ' }).click();
  await pagina.getByRole('menuitem', { name: 'Vincular mi celular' }).click();
  await pagina.getByLabel('Tu PIN').and(pagina.locator(':focus')).waitFor();
  await teclear(PIN_PROPIO);
  await pulsar('Enter');
  const telefono = await telefonoDe(await pagina.getByRole('textbox', { name: 'Enlace' }).inputValue());
  await expect.poll(telefono.catalogo).toMatchObject({ persona: 'BETO RUIZ' });
});
