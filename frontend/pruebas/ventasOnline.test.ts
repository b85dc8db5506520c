/*
 * Follows one order from a simulated store through the whole shop: connecting, matching the
 * listing to an article, preparing, despatching with an invoice, and a cancellation that comes too
 * late. Two tabs take part, the shop's screen and the store's, and the service between them can be
 * made to fail through `servicio.intervenir`. The automatic service is off, so the test presses F7
 * when it wants news read. Each step builds on the state that the one before it left.
 */
import { expect, test } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { dice, puestoDe } from './puesto.ts';

test('by keyboard: connect a store, and take its order from arrival to despatch and to its late cancellation', async () => {
  const servicio = await servicioEnLineaIntervenido({ simular: true });
  const opciones = {
    carpetaPantalla: CARPETA_PANTALLA,
    urlServicio: servicio.url,
    sinServicioAutomatico: true,
  };
  const comercio = await comercioDePrueba('ropa', opciones);
  const { db, dueno } = comercio;
  producto(db, 'Remera de algodón', { precioCentavos: 2_000_000, stockInicial: 5 });
  const { pagina, pulsar, teclear, barreras, impreso } = await puestoDe(
    comercio,
    dueno,
    '/configuracion/tiendas',
  );
  // Both are looked up anew on each use, and `last()` picks the topmost dialog when one opens over
  // another.
  const [cuerpo, dialogo] = [pagina.locator('body'), pagina.getByRole('dialog').last()];

  // The store opens in a tab of its own. Waiting for it has to start together with the click, or
  // the event could be missed.
  const [tienda] = await Promise.all([
    pagina.context().waitForEvent('page'),
    pagina.getByRole('button', { name: 'Conectar Tiendanube' }).click(),
  ]);
  await tienda.getByRole('button', { name: 'Autorizar', exact: true }).click();
  await dice(cuerpo).toContain('Falta decir qué artículo es en 3 publicaciones.');
  expect(await barreras()).toEqual([]);
  await pagina.getByRole('link', { name: 'Ventas online' }).click();
  await dice(cuerpo).toContain('No hay ventas para despachar');

  const remera = tienda.getByRole('listitem').filter({ hasText: 'SIM-REMERA-M' });
  await remera.getByRole('button', { name: 'Comprar' }).click();
  await tienda.getByText('SIM-1001').waitFor();
  // Cuts the line after the purchase, so the screen must warn that there may be sales it can't see
  // yet. Restoring it and pressing F7 again brings the order in.
  servicio.intervenir = () => 'corte';
  await pulsar('F7');
  await dice(cuerpo).toContain(
    'No hay conexión con el servicio de Torvelo. Puede haber ventas que todavía no ves',
  );
  servicio.intervenir = () => undefined;
  await pulsar('F7');
  await dice(cuerpo).toMatch(/Falta elegir cuál es/i);
  expect(await barreras()).toEqual([]);

  await pulsar('Enter');
  await dice(dialogo).toContain('Calle de Prueba 123');
  await pulsar('e');
  await dice(dialogo).toContain('¿Qué artículo es?');
  await teclear('reme');
  // The option has to be on show before Enter can pick it, and the button enabled before the
  // second Enter can confirm it; pressed sooner, the keys would have nothing to act on.
  await pagina.getByRole('option', { name: /^Remera/ }).waitFor();
  await pulsar('Enter');
  await expect.poll(() => dialogo.getByRole('button', { name: 'Elegir' }).isEnabled()).toBe(true);
  await pulsar('Enter');
  await dice(dialogo).toContain('1 × Remera de algodón');
  await pulsar('p');
  await dice(dialogo).toContain('Volver a nueva');
  expect(await barreras()).toEqual([]);
  await pulsar('d');
  await dice(dialogo).toMatch(/Total de la venta\s+\$ 18\.500,00/);
  await pulsar('F5', 'Enter');
  await dice(dialogo).toContain('¿A quién va la factura?');
  await pulsar('Enter');
  await dice(dialogo).toContain('Despachada: es la venta N.º 1');
  expect(await impreso(() => pulsar('Control+p'))).toContain('Tiendanube N.º SIM-1001');
  expect((await dueno.get('/ventas/1')).cuerpo.comprobantes).toMatchObject([
    { receptor: { docNro: '30111222' } },
  ]);

  // Of five, one left and one stays for the counter.
  await expect.poll(() => tienda.reload().then(() => remera.innerText())).toContain('$ 20.000,00 · stock 3');
  // The order is already despatched here, so the cancellation can't just remove it: it has to show
  // up in the list, as a notice on the home screen, and in the order itself.
  await tienda.getByRole('button', { name: 'Cancelar' }).click();
  await tienda.getByText('cancelada').waitFor();
  await pulsar('Escape', 'Escape');
  await expect.poll(() => dialogo.count()).toBe(0);
  await pulsar('F7');
  await dice(cuerpo).toMatch(/Cancelada en la tienda/i);
  await pagina.getByRole('link', { name: 'Inicio' }).click();
  await pagina.getByRole('link', { name: /venta online cancelada después de despachada/ }).click();
  // The `s` flag lets the dot cross line breaks, as the heading and the order number stand on
  // different lines.
  await dice(cuerpo).toMatch(/Sólo las canceladas en la tienda.*SIM-1001/s);
  await pulsar('Enter');
  await dice(dialogo).toContain('La tienda la canceló después de despachada');
  await pulsar('v');
  await dice(dialogo).toContain('Tienda online');
  // Once `r` has been pressed in the order, the filtered list has nothing left to attend to.
  await pulsar('Escape', 'r', 'Escape');
  await dice(cuerpo).toContain('No queda nada acá');
});
