/*
 * Plays promotions and a clearance through the screens of a shop, with keys and scans as somebody
 * at the counter would give them, and compares what a screen promised with what the API charges or
 * keeps. The tests start from a shop that comercioConPantallas sets up, load articles with cargar,
 * and open a page as the owner with puestoDe. Prices given to cargar are in pesos, while the API
 * speaks in centavos, so 3500 on a screen is 350_000 in a request.
 */
import { expect, test, vi } from 'vitest';
import { enElMomento } from '#pruebas/momento.ts';
import { cargar, demorar, mirarMostrador } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('a combo put together with the reader is charged as its example said', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const pancho = await cargar(dueno, 'Pancho', 1500, '7790001');
  const gaseosa = await cargar(dueno, 'Gaseosa', 1200, '7790002');
  const { pagina, pulsar, teclear, escanear, impreso, barreras } = await puestoDe(
    comercio,
    dueno,
    '/promociones',
  );
  // Locators are looked up anew at each use, so dialogo is whichever dialog stands last at that
  // moment, not one that was there at the start.
  const [pantalla, dialogo] = [pagina.getByRole('main'), pagina.getByRole('dialog').last()];

  await dice(pantalla).toContain('Todavía no hay promociones');
  await pulsar('F2', 'ArrowLeft', 'Tab');
  await teclear('3500');
  // All three are read before the first is answered.
  const soltar = await demorar(pagina, '/productos/leer-codigo*');
  // Two hot dogs and a soda come to 2 × 1.500 + 1.200 = $ 4.200, so a combo at $ 3.500 has to show
  // $ 700 off. The repeated code must end up as 2 × Pancho, not as a second line.
  await escanear(pancho.codigo, gaseosa.codigo, pancho.codigo);
  soltar();
  await dice(pagina.getByRole('region', { name: 'Ejemplo' })).toMatch(
    /2 × Pancho.*-\$ 700,00\s+Paga\s+\$ 3\.500,00/s,
  );
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await dice(pantalla).toContain('Combo a $ 3.500');
  await pulsar('Enter', 'Control+p');
  await dice(dialogo).toContain('Cartel');
  expect(await impreso(() => pulsar('Control+p'))).toMatch(/\$ 3\.500.*2 × Pancho.*En vez de.*\$ 4\.200/s);

  const items = [];
  for (const { id } of [pancho, gaseosa]) {
    const { variantes } = (await dueno.get(`/productos/${id}`)).cuerpo;
    // The same make-up as the combo: two of the first and one of the second.
    items.push({ varianteId: variantes[0].id, cantidad: id === pancho.id ? 2 : 1 });
  }
  const venta = await dueno.post('/ventas', {
    items,
    pagos: [{ medio: 'debito', importeCentavos: 350_000 }],
  });
  // The sale sends no price, so the total comes from the combo as the server has it.
  expect(venta.cuerpo.totalCentavos).toBe(350_000);
});

test.each([
  ['as soon as the till knows', 'Terminó la promoción 2 x 1. Ya no son $ 1.500,00'],
  [
    'to whoever charges it first',
    'Terminó la promoción 2 x 1, y la venta no se registró. El total ya no es $ 1.500,00',
  ],
])(
  'a promotion that ends at midnight, while the customer looks for the money, is told %s',
  async (cuando, aviso) => {
    // Ten minutes before the end of the last day on which the promotion holds. The clock is set
    // before the shop exists.
    enElMomento('2026-03-31T23:50');
    const comercio = await comercioConPantallas('kiosco');
    const { dueno } = comercio;
    const { id: productoId, codigo } = await cargar(dueno, 'Pancho', 1500, '7790001');
    const regla = { nombre: '2 x 1', tipo: 'nxm', lleva: 2, paga: 1, productos: [{ productoId }] };
    await dueno.post('/promociones', { ...regla, hasta: '2026-03-31' });
    const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, dueno, '/vender');
    const { listo, total, vuelto, dialogo } = mirarMostrador(pagina);
    await listo();
    await escanear(codigo, codigo);
    await total('$ 1.500,00');
    await pulsar('Enter');
    await dialogo('¿Cómo paga?');

    const manana = new Date('2026-04-01T00:00');
    // There are two clocks to move: this one is the Date of the test's own process, and the next
    // line sets the one in the browser.
    vi.setSystemTime(manana);
    await pagina.clock.setSystemTime(manana);
    // Whoever comes back to the window has everything read again.
    if (cuando.startsWith('as')) await pagina.evaluate("dispatchEvent(new Event('visibilitychange'))");
    else await pulsar('Enter');
    await dice(pagina.getByRole('dialog')).toContain(aviso);
    await dice(pagina.getByRole('dialog').getByLabel('Total')).toContain('$ 3.000,00');
    await total('$ 3.000,00');
    // The line break is the Enter that confirms. With 2 x 1 gone, two at $ 1.500 are $ 3.000,
    // which leaves $ 2.000 of change out of 5.000.
    await teclear('5000\n');
    await vuelto('$ 2.000,00');
  },
);

test('a clearance lowers what its preview showed, changes while it runs, and gives the prices back', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const buzo = await cargar(dueno, 'Buzo', 30_050, '7790001');
  const campera = await cargar(dueno, 'Campera', 80_000, '7790002');
  // Gives pesos in the order of the list, Buzo first and Campera second, which the comparisons
  // below rely on.
  const precios = async () =>
    (await dueno.get('/productos')).cuerpo.productos.map(
      (p: { precioCentavos: number }) => p.precioCentavos / 100,
    );
  const { pagina, pulsar, teclear, escanear, barreras } = await puestoDe(comercio, dueno, '/liquidacion');
  const [pantalla, dialogo] = [pagina.getByRole('main'), pagina.getByRole('dialog').last()];

  await dice(pantalla).toContain('Todavía no hubo ninguna liquidación');
  await pulsar('F2');
  await dice(pantalla).toContain('Con esos días no entra nada');
  await pulsar('Tab');
  // Zero days lets in articles that were loaded a moment ago.
  await teclear('0');
  // A fifth comes off and the result goes up to the next hundred: 30.050 becomes 24.040 and then
  // 24.100, while 80.000 gives an even 64.000.
  await dice(pantalla).toMatch(/\$ 24\.100,00.*\$ 64\.000,00.*Bajan 2 artículos/s);
  expect(await barreras()).toEqual([]);
  await pulsar('F9');
  await dice(pantalla).toMatch(/En curso.*Campera/s);
  expect(await precios()).toEqual([24_100, 64_000]);

  // Taking one article out of a running clearance gives that one its old price back and leaves the
  // other lowered.
  await pagina.getByRole('grid').press('Delete');
  await dice(pantalla).not.toContain('Buzo');
  expect(await precios()).toEqual([30_050, 64_000]);
  await pulsar('F2');
  await escanear(buzo.codigo);
  await dialogo.getByLabel('Descuento de Buzo').fill('50');
  // Half of 30.050 is 15.025, which goes up to 15.100.
  await dice(dialogo).toContain('$ 15.100,00');
  await pulsar('Enter');
  await dice(pantalla).toContain('$ 15.100,00');
  expect(await barreras()).toEqual([]);

  // A price set by hand during the clearance must outlive it: F7 puts Buzo back at 30.050 and
  // leaves Campera at 70.000.
  await dueno.patch(`/productos/${campera.id}`, { precioCentavos: 7_000_000 });
  await pulsar('F7');
  await pagina.getByText('1 artículo volvió a su precio y 1 quedó con el precio puesto a mano').waitFor();
  expect(await precios()).toEqual([30_050, 70_000]);
  await pagina.getByRole('button', { name: 'Deshacer' }).click();
  // Undoing the end lowers Buzo to its clearance price again. It polls because the click doesn't
  // wait for the prices to be written.
  await expect.poll(precios).toEqual([15_100, 70_000]);
});
