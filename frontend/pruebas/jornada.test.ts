/*
 * Plays whole sales at the counter through keys and scans, then checks through the API what was
 * left in the till, the stock, the sales and the customer's account. The long test is a single
 * chain: sale numbers, cash and stock accumulate from one step to the next, so a sale added or
 * removed in the middle changes the numbers and the final sums. The short test covers charging by
 * Enter after the mouse has been used.
 */
import { expect, test } from 'vitest';
import { codigoDeVenta } from '@/caja/venta/codigo.ts';
import { cargar, demorar, mirarMostrador, vendido } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

test('a day at the till with the keyboard and the reader alone, from opening it to closing with a difference', async () => {
  const comercio = await comercioConPantallas('general');
  const { dueno } = comercio;
  const taza = await cargar(dueno, 'Taza', 3000, '7790000000017');
  const termo = await cargar(dueno, 'Termo', 20_000, '7790000000024');
  const mate = await cargar(dueno, 'Mate de vidrio', 5000, '7790000000031');
  const eva = (await dueno.post('/clientes', { nombre: 'Eva Paz' })).cuerpo;
  const beto = await comercio.empleado({ ventas: 'ver', caja: 'editar', productos: 'ver', fiado: 'editar' });
  const { pagina, escanear, pulsar, teclear, impreso, barreras } = await puestoDe(comercio, beto, '/vender');
  const { listo, total, dialogo, sinDialogo, registrada } = mirarMostrador(pagina);
  const escribir = async (texto: string) => {
    await teclear(texto);
    await pulsar('Enter');
  };
  // With noopener, window.open returns null, so the new page has to be caught from the context's
  // event, and the wait must be in place when the window opens.
  const [pantallaCliente] = await Promise.all([
    pagina.context().waitForEvent('page'),
    pagina.evaluate("window.open('/#pantalla-cliente', '', 'noopener')"),
  ]);
  const veElCliente = () => dice(pantallaCliente.locator('main'));
  await veElCliente().toContain('Kiosco La Esquina');

  await pagina.getByText('La caja está cerrada.').waitFor();
  await pulsar('F2');
  await escribir('10000');
  await sinDialogo();

  // By scan and by search, in cash with change.
  await pulsar('3', '*');
  await escanear(taza.codigo);
  await escribir('mate');
  // Three cups at 3.000 plus one mate at 5.000. The 20.000 handed over below leaves 6.000 of
  // change.
  await total('$ 14.000,00');
  await veElCliente().toMatch(/Mate de vidrio.*Total\s+\$ 14\.000,00/s);
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  expect(await barreras()).toEqual([]);
  await escribir('20000');
  await registrada(1);
  await veElCliente().toMatch(/Tu vuelto\s+\$ 6\.000,00/);
  expect(await impreso(() => pulsar('Control+p'))).toContain('Mate de vidrio');

  // On credit.
  await escanear(termo.codigo);
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await pulsar('f');
  await pagina.getByLabel('A quién').waitFor();
  await escribir('eva');
  // Enter is pressed once the button is enabled, that is, once the customer has been taken;
  // earlier it could be lost.
  await pagina.getByRole('button', { name: 'Fiar', disabled: false }).waitFor();
  await pulsar('Enter');
  await registrada(2);

  // An exchange: the ticket, the cup that comes back, what goes out; the difference by debit card.
  await escanear(codigoDeVenta(1));
  await dialogo('¿Qué vuelve de la venta N.º 1?');
  // One of the three cups comes back. Its 3.000 count against the mate's 5.000, which leaves 2.000
  // to pay.
  await escribir('1');
  await pulsar('Enter');
  await escanear(mate.codigo);
  await total('$ 2.000,00');
  await pulsar('Enter', 'd', 'Enter');
  await registrada(3);

  // A discount that Beto may not give by himself.
  await escanear(termo.codigo);
  await pulsar('F4');
  await escribir('10');
  // 10 % of 20.000 is 2.000, the same amount the request for authorisation names.
  await total('$ 18.000,00');
  // Who may authorise it is still being read when the first PIN has been typed.
  const leerQuienes = await demorar(pagina, '/ventas/autorizan');
  await pulsar('F9');
  // Each round waits for its notice before typing. The first PIN goes in while the list is held
  // back and is then let through; it must be refused, and the second one accepted.
  for (const [pin, aviso] of [
    ['9876', 'Descuento de $ 2.000,00 en toda la venta'],
    ['1234', 'El PIN no es correcto.'],
  ] as const) {
    await pagina.getByText(aviso).waitFor();
    await escribir(pin);
    leerQuienes();
  }
  await registrada(4);
  // The PIN that authorised the discount must not stay behind in the browser's session storage.
  expect(await pagina.evaluate('JSON.stringify(sessionStorage)')).not.toMatch(/"pin|"1234/);

  // Charged by mistake. Ana takes over, annuls it and closes the till $ 500 short.
  await escanear(taza.codigo);
  await pulsar('F9');
  await registrada(5);
  await dueno.post('/mi-recorrido');
  await pulsar('Control+l');
  await pagina.getByLabel(/^PIN de/).waitFor();
  await pulsar('a');
  await escribir('1234');
  await listo();
  await pulsar('F10', 't');
  await pagina.getByRole('button', { name: 'Anular' }).waitFor();
  await pulsar('Delete');
  await escribir('Se cobró de más');
  // An exact match, so that a longer text containing these words does not end the wait early.
  await pagina.getByText('Venta anulada', { exact: true }).waitFor();
  await pulsar('Escape', 'Control+k');
  await escribir('caja');
  await pagina.getByRole('button', { name: 'Cerrar la caja' }).waitFor();
  await pulsar('F9');
  await escribir('41500');
  await dialogo('¿Cerrar la caja?');
  await pulsar('Enter');
  await dialogo('Caja cerrada');

  // Cash expected: 10.000 at opening, 14.000 from sale 1 and 18.000 from sale 4, so 42.000.
  // Credit, debit and the annulled sale add nothing. Counting 41.500 gives the difference of -500.
  expect((await dueno.get('/caja')).cuerpo.anteriores).toMatchObject([
    { inicialCentavos: 1_000_000, efectivoEsperadoCentavos: 4_200_000, diferenciaCentavos: -50_000 },
  ]);
  expect((await vendido(dueno))[2]).toBe('-1 Vuelve: Taza (venta N.º 1), 1 Mate de vidrio');
  // Two fewer of each. Cups: three sold, one returned, and the annulled one back in stock.
  // Thermoses: one on credit, one discounted. Mates: one sold, one in the exchange.
  expect([await taza.stock(), await termo.stock(), await mate.stock()]).toEqual([18, 18, 18]);
  expect((await dueno.get(`/clientes/${eva.id}`)).cuerpo.cliente.saldoCentavos).toBe(2_000_000);
});

test('Enter charges after a click on how it is paid', async () => {
  const comercio = await comercioConPantallas('ropa');
  const campera = await cargar(comercio.dueno, 'Campera', 90_000, '7790000000017');
  const { pagina, escanear, pulsar } = await puestoDe(comercio, comercio.dueno, '/vender');
  const { listo, dialogo, registrada } = mirarMostrador(pagina);
  await listo();
  await escanear(campera.codigo);
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await pagina.getByRole('radio', { name: 'Crédito' }).click();
  // The click leaves the focus on this button, where Enter would normally press it again; here it
  // has to charge the sale.
  await pagina.getByRole('button', { name: '3 cuotas' }).click();
  await pulsar('Enter');
  await registrada(1);
  // The array must match in length too: a single payment, in 3 instalments.
  expect((await comercio.dueno.get('/ventas/1')).cuerpo.pagos).toMatchObject([{ cuotas: 3 }]);
});
