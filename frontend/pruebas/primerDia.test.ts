/*
 * Walks through a shop's first day in one sitting, almost wholly by keyboard: sign-up, recovery of
 * the keys typed wrong, the tour, locking and unlocking, loading products and printing their
 * labels. Each step starts from the focus that the one before it left, so their order can't be
 * changed. At the end the service is asked for the products, to compare them with what was typed
 * and printed.
 */
import { expect, test } from 'vitest';
import { servidorDePrueba } from '#pruebas/servidor.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { dice, puestoDe } from './puesto.ts';

/**
 * `precio` is what gets typed, `escrito` what the label must contain and `centavos` what must be
 * stored: "2499,5" is kept as 249,950 and its label has to contain "2.499". The order matters,
 * because the service's list is compared position by position.
 */
const PRODUCTOS = [
  { nombre: 'Alfajor casero', precio: '950', escrito: '950', centavos: 95_000 },
  { nombre: 'Budín', precio: '3.200', escrito: '3.200', centavos: 320_000 },
  { nombre: 'Pan de campo', precio: '2499,5', escrito: '2.499', centavos: 249_950 },
];

test('the first day: a shop is set up, loads three products and prints their labels', async () => {
  const servidor = await servidorDePrueba({ carpetaPantalla: CARPETA_PANTALLA });
  const { pagina, pulsar, teclear, impreso, barreras } = await puestoDe(servidor, servidor.nadie);

  await pagina.getByLabel('Nombre del comercio').waitFor();
  await pulsar('Enter');
  await dice(pagina.getByRole('alert')).toMatch(
    /Falta completar: Nombre del comercio, ¿De qué es\?, Tu nombre y apellido, Elegí tu PIN y Repetilo/,
  );
  await teclear('Lo de Ana');
  // Enter takes the first type, and the arrows go where they point.
  await pulsar('Enter', 'Enter', 'Shift+Tab', 'ArrowDown');
  await pagina.getByRole('radio', { name: 'Pet shop', checked: true }).waitFor();
  await pulsar('ArrowUp', 'Tab');
  await dice(pagina.getByRole('main')).toContain('Libreta de fiado');
  // The line break presses Enter. A first name alone is refused, and the surname typed next shows
  // that the focus is still in that field.
  await teclear('Ana\n');
  await dice(pagina.getByRole('alert')).toMatch(/^Falta completar: Tu nombre y apellido/);
  await teclear(' Gómez');
  // Spread out, the PIN becomes four separate key presses, once for each of its two fields.
  await pulsar('Tab', ...'4826', 'Tab', ...'4826');
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');

  const codigo = await pagina.getByText(/^\w{4}-\w{4}-\w{4}$/).innerText();
  expect(await impreso(() => pagina.getByRole('button', { name: 'Imprimir' }).click())).toContain(codigo);
  await pagina.getByLabel('Ya lo guardé').press('Space');
  await pulsar('Enter');
  await pagina.getByRole('dialog', { name: 'Recorrido' }).waitFor();
  await pulsar('Enter', 'Enter', 'Enter', 'Enter', 'Enter', 'Enter');

  await pulsar('Control+l');
  await pagina.getByLabel('PIN de ANA GÓMEZ').waitFor();
  await pulsar(...'4826', 'Enter');
  await pagina.getByText('Cargá tus productos').waitFor();
  // Signing in again must not bring the tour back.
  expect(await pagina.getByRole('dialog').count()).toBe(0);
  expect(await barreras()).toEqual([]);

  await pulsar('F2');
  await pagina.getByRole('dialog', { name: 'Nuevo producto' }).waitFor();
  for (const [i, { nombre, precio }] of PRODUCTOS.entries()) {
    await teclear(nombre);
    await pulsar('Tab');
    await teclear(precio);
    await pulsar('F2');
    // Without this wait, the next name could be typed into the form that is still being saved.
    await pagina.getByText(`Ya cargaste ${i + 1}`).waitFor();
  }
  await pulsar('Escape');
  await dice(pagina.getByRole('grid')).toContain('Pan de campo');
  await pagina.getByLabel('Marcar todo').press('Space');
  await pagina.getByRole('button', { name: 'Etiquetas' }).waitFor();
  await pulsar('F7');
  await pagina.getByText(/^3 etiquetas/).waitFor();
  const etiquetas = await impreso(() => pulsar('Control+p'));
  await pagina.getByRole('dialog', { name: '¿Salieron bien las etiquetas?' }).waitFor();
  await pulsar('Enter');
  await pagina.getByText('Etiquetas impresas').waitFor();

  // What is printed on each label is what the till will find.
  const ana = await servidor.entrar(1, '4826');
  const { productos } = (await ana.get('/productos')).cuerpo;
  expect(productos).toMatchObject(
    PRODUCTOS.map(({ nombre, centavos }) => ({ nombre, precioCentavos: centavos })),
  );
  for (const [i, { nombre, escrito }] of PRODUCTOS.entries()) {
    for (const texto of [nombre, escrito, productos[i].codigo]) expect(etiquetas).toContain(texto);
  }
  // Confirming that the labels came out well leaves none waiting to be printed for a new price.
  expect((await ana.get('/productos/etiquetas/precio-nuevo')).cuerpo).toEqual([]);
});
