/*
 * Checks that notices stay out of the way at the counter, and that a sale is tied to the right
 * pet. `tapados` compares rectangles in the page: it returns each button, title or input that
 * overlaps the notices, leaving out their own contents, anything inert behind a dialog and
 * elements a pixel wide or less. Edges that merely touch don't count, and an empty list means
 * nothing is covered. The second test follows the chosen pet from the customer to the stored sale.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { dato, sql } from '#servidor/db/sql.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/** The buttons and titles that lie under a notice, by what they say. */
const tapados = (pagina: Page) =>
  pagina.evaluate<string[]>(`(() => {
    const avisos = document.querySelector('[aria-label=Avisos]');
    const a = avisos.getBoundingClientRect();
    return [...document.querySelectorAll('button, h1, h2, input')]
      .filter((cosa) => !avisos.contains(cosa) && !cosa.closest('[inert]'))
      .filter((cosa) => {
        const c = cosa.getBoundingClientRect();
        return c.width > 1 && c.right > a.left && c.left < a.right && c.bottom > a.top && c.top < a.bottom;
      })
      .map((cosa) => cosa.innerText || cosa.getAttribute('aria-label') || cosa.outerHTML);
  })()`);

test('a notice covers neither buttons nor titles, on the smallest screen and under a dialog that opens later', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const { codigo } = await cargar(dueno, 'Remera', 100, '7790000000017');
  await cargar(dueno, 'Jean', 100, '7790000000024');
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender', {
    viewport: { width: 1024, height: 640 },
  });
  const { listo, total, dialogo } = mirarMostrador(pagina);
  await listo();
  await escanear(codigo, '7790000000024');
  await total('$ 200,00');
  // Takes off the last article scanned, which brings up the notice the test needs.
  await pulsar('Delete');
  const avisos = pagina.getByLabel('Avisos');
  await dice(avisos).toContain('Quitaste Jean');
  expect(await tapados(pagina)).toEqual([]);
  await pulsar('F6');
  await dialogo('Cambio o devolución');
  // Polled, unlike the check before it: the dialog opens with the notice already there, and the
  // layout may need a moment to settle.
  await expect.poll(() => tapados(pagina)).toEqual([]);
  await pulsar('Escape');

  // The entry of the open screen brings the cursor back to where the screen starts.
  const entrada = pagina.getByRole('link', { name: 'Clientes' });
  await entrada.click();
  // Matches the search box only while it has the focus, so waiting for it is waiting for the
  // cursor to arrive.
  const buscador = pagina.getByRole('searchbox').and(pagina.locator(':focus'));
  await buscador.waitFor();
  // Moves the cursor away; without this the second click would pass even if it did nothing.
  await pulsar('Tab');
  await entrada.click();
  await buscador.waitFor();
  await pulsar('F2');
  await dialogo('Nuevo cliente');
  await teclear('Ana Paz');
  await pulsar('Control+Enter');
  await dice(avisos).toContain('Agregaste a ANA PAZ');
  await expect.poll(() => tapados(pagina)).toEqual([]);
});

test("a customer's only pet is whom the sale is for, and one that is added is the next one's", async () => {
  const comercio = await comercioConPantallas('petshop');
  const { db, dueno } = comercio;
  // Written straight into the database, with the barcode the scanner will read.
  producto(db, 'Pipeta', { precioCentavos: 100_000, codigos: [{ codigo: '7790000000017' }] });
  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Carla Núñez' })).cuerpo;
  const { id } = (await dueno.post('/mascotas', { clienteId, nombre: 'Toby' })).cuerpo;
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, dialogo, registrada, total } = mirarMostrador(pagina);
  await listo();
  await escanear('7790000000017');
  await total('$ 1.000,00');
  await pulsar('F3');
  await dialogo('Cliente de la venta');
  await teclear('carla\n');
  // Toby is the customer's one pet, so he is chosen without a question.
  await dice(pagina.getByRole('main')).toContain('Para TOBY');
  await pulsar('F9');
  await registrada(1);
  // No condition is needed, as this is the first and only sale so far. It must carry Toby's id,
  // not just show his name on screen.
  expect(dato(db, sql`SELECT mascota_id FROM ventas`)).toBe(id);

  await escanear('7790000000017');
  await pulsar('F3');
  await dialogo('Cliente de la venta');
  await teclear('carla\n');
  // Toby is set on this sale as well, so Luna has to replace a pet already chosen and not fill an
  // empty place.
  await dice(pagina.getByRole('main')).toContain('Para TOBY');
  await pulsar('F3');
  await pagina.getByRole('button', { name: 'Nueva mascota' }).press('Enter');
  await dialogo('Nueva mascota');
  await teclear('Luna\n');
  // Nobody adds another one by Enter.
  await pagina.getByRole('radio', { name: 'LUNA', checked: true }).waitFor();
  await pulsar('Enter', 'Escape');
  await dice(pagina.getByRole('main')).toContain('Para LUNA');
  // Had that Enter pressed "Nueva mascota" again, Escape would have closed the new form and left
  // the customer's dialog open.
  expect(await pagina.getByRole('dialog').count()).toBe(0);
});
