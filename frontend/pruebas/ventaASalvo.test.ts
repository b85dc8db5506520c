/*
 * Drives the till in a real browser to check that a sale in progress is neither lost nor charged
 * twice, and that it is booked as it was shown. Each test opens a shop of its own, scans goods,
 * presses keys, and then compares the screen with what the service holds. Failures are staged by
 * cutting, delaying or refusing requests between page and service. Sales are numbered from 1
 * within a test, so `registrada(n)` also proves that no extra sale came before. The order of steps
 * matters: a request is held or cut before the key that sends it is pressed.
 */
import { expect, test } from 'vitest';
import { llenarDisco } from '#pruebas/disco.ts';
import type { Rubro } from '#shared/rubros.ts';
import { codigoDeVenta } from '@/caja/venta/codigo.ts';
import { esperarQueCalle } from './calma.ts';
import { cargar, demorar, mirarMostrador, vendido } from './mostrador.ts';
import { interceptar } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/**
 * Opens a shop with two products and a till at `/vender`, and returns only once the till is ready
 * for scans. Prices here are in pesos, while the service counts in centavos: Pan at 100 shows as $
 * 100,00 and is booked as 10_000. Both products start with 20 in stock, which the later stock
 * checks count down from.
 */
async function kiosco(rubro: Rubro = 'kiosco') {
  const comercio = await comercioConPantallas(rubro);
  const pan = await cargar(comercio.dueno, 'Pan', 100, '7790000000017');
  const leche = await cargar(comercio.dueno, 'Leche', 1000, '7790000000024');
  const puesto = await puestoDe(comercio, comercio.dueno, '/vender');
  const mostrador = mirarMostrador(puesto.pagina);
  await mostrador.listo();
  return { ...comercio, ...puesto, ...mostrador, pan, leche };
}

test('the sale in progress outlives another screen, a reload, a lock, being put on hold and a refusal', async () => {
  const { pagina, escanear, pulsar, teclear, listo, total, dialogo, registrada, entrar, ...resto } =
    await kiosco();
  const { pan, leche } = resto;
  const dueno = await entrar(resto.dueno.id, '1234');
  await escanear(pan.codigo);
  await total('$ 100,00');
  await pagina.getByRole('navigation').getByRole('link', { name: 'Caja' }).click();
  await pagina.getByRole('heading', { name: 'Caja', exact: true }).waitFor();
  await pulsar('F1');
  await total('$ 100,00');

  // Also a scan that had no answer yet.
  const contestar = await demorar(pagina, '/productos/leer-codigo*');
  // The answer to this scan is held back until the page has been reloaded, so the second Pan can
  // only reach the total if the till remembered the scan itself: 2 × $ 100,00.
  await escanear(pan.codigo);
  await pagina.reload();
  contestar();
  await total('$ 200,00');

  // Whoever signs in over the question reads everything anew, and nothing of it has changed.
  const quieta = esperarQueCalle(pagina, []);
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  // Locks the screen with the payment question open. After the PIN the same question has to be
  // back, without a notice that something changed.
  await pulsar('Control+l');
  await pagina.getByLabel(/^PIN de/).waitFor();
  await teclear('1234');
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await quieta();
  expect(await pagina.getByRole('dialog').innerText()).not.toContain('Cambió');
  await pulsar('Escape');
  await listo();
  await total('$ 200,00');

  // Taking the first sale back puts the second in its place.
  await pulsar('F7', 'Enter');
  await pagina.getByRole('button', { name: 'Retomar (1)' }).waitFor();
  await escanear(leche.codigo);
  // Leche is in progress when the held sale is taken up again, so the two trade places: Pan
  // returns to the till with its $ 200,00 and Leche is the only one left on hold.
  await pulsar('F8');
  await pagina.getByRole('row', { name: /Pan/ }).waitFor();
  await pulsar('Enter');
  await total('$ 200,00');
  expect((await dueno.get('/ventas/espera')).cuerpo).toMatchObject([{ nombre: 'Leche' }]);

  // The price goes up while the customer looks for the money.
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  // Changed through the service, so the open question still shows the old total. The first Enter
  // is refused and the till moves to 2 × $ 150,00; only the second Enter, given with the new total
  // on show, books the 30_000.
  await dueno.patch(`/productos/${pan.id}`, { precioCentavos: 15_000 });
  await pulsar('Enter');
  await pagina.getByText('El total ya no es $ 200,00').waitFor();
  await total('$ 300,00');
  await pulsar('Enter');
  await registrada(1);
  expect((await dueno.get('/ventas')).cuerpo).toMatchObject([{ totalCentavos: 30_000 }]);
});

test('a charge without an answer is registered once, and a ticket that fails is still a sale', async () => {
  const { dueno, pagina, escanear, pulsar, listo, registrada, pan } = await kiosco();
  // Sells one Pan with the charge going through `corte`, which decides what becomes of the
  // request. `times: 1` lets any later attempt pass untouched, and the pattern doesn't match the
  // reads that carry `?limite=50`.
  const vender = async (corte: Parameters<typeof pagina.route>[1]) => {
    await interceptar(pagina, '**/api/ventas', corte, { times: 1 });
    await escanear(pan.codigo);
    await pulsar('F9');
  };

  // The first look at the latest sales fails too.
  await interceptar(pagina, '**/api/ventas?limite=50', (ruta) => ruta.fulfill({ status: 500 }), { times: 1 });
  // The service registers the sale but the page sees a broken connection. It has to find out that
  // the sale exists instead of charging again, even though its first look at the latest sales gets
  // a 500.
  await vender(async (ruta) => {
    await ruta.fetch();
    await ruta.abort();
  });
  await registrada(1);

  // This one never arrives, and the same goods sold a moment ago aren't taken for it.
  await vender((ruta) => ruta.abort());
  await pagina.getByText('La venta no llegó a registrarse.').waitFor();
  await pulsar('Enter');
  await registrada(2);

  // Here the page itself goes away between the registration and its answer, so what it knew of the
  // pending charge has to survive the reload for sale 3 to be recognised.
  await vender(async (ruta) => {
    await ruta.fetch();
    await pagina.reload();
  });
  await registrada(3);

  await dueno.put('/ventas/ticket', { imprimir: 'siempre' });
  // Stands in for the desktop shell: whatever method is called on it answers that it failed. An
  // init script only runs when a page loads, hence the reload that follows.
  await pagina.addInitScript(
    "tvlEscritorio = new Proxy({}, { get: () => async () => ({ ok: false, error: 'No contesta' }) })",
  );
  await pagina.reload();
  await listo();
  await vender((ruta) => ruta.continue());
  await dice(pagina.getByRole('alert')).toContain('La venta N.º 4 quedó cobrada, pero el ticket no salió.');
  await registrada(4);
  // Four sales of one Pan each and 20 − 4 = 16 in stock: none of the cuts booked a sale twice or
  // dropped one.
  expect([await vendido(dueno), await pan.stock()]).toEqual([Array(4).fill('1 Pan'), 16]);
});

test('with a full disk the cashier is told, and the sale waits on the till until there is room', async () => {
  const { db, dueno, pagina, escanear, pulsar, total, registrada, pan } = await kiosco();
  await escanear(pan.codigo, pan.codigo);
  await total('$ 200,00');
  // Returns the function that makes room again. It is called only after checking that the refused
  // charge left neither a sale nor a stock movement behind.
  const liberar = llenarDisco(db);
  await pulsar('F9');
  await pagina.getByText('El disco está lleno: esta operación no se guardó.').waitFor();
  await total('$ 200,00');
  expect([await vendido(dueno), await pan.stock()]).toEqual([[], 20]);

  liberar();
  // The goods were never scanned again: the sale that stayed on the till is charged as it was, and
  // 20 − 2 leaves 18.
  await pulsar('Enter');
  await registrada(1);
  expect([await vendido(dueno), await pan.stock()]).toEqual([['2 Pan'], 18]);
});

test('what is booked is what was on the screen, whatever the owner changed meanwhile', async () => {
  const { dueno, pagina, escanear, pulsar, total, dialogo, registrada, pan, leche } = await kiosco();
  const rechazada = () => pagina.getByText(/la venta no se registró/).waitFor();
  await dueno.put('/comercio/funciones', { funcion: 'recargo_medio_pago', usar: true });

  await escanear(leche.codigo);
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  // The surcharge arrives with the payment question already open, so the till still offers debit
  // at $ 1.000,00. That charge is refused, and the next Enter books 1.000 plus 10 %, the 110_000
  // checked at the end.
  await dueno.put('/ventas/medios', [{ id: 'debito', recargo: 10 }]);
  await pulsar('d', 'Enter');
  await rechazada();
  await pulsar('Enter');
  await registrada(1);

  // An even exchange sends no payments, which the service would take for cash of whatever it comes to.
  await dueno.patch(`/productos/${pan.id}`, { precioCentavos: 100_000 });
  await escanear(codigoDeVenta(1));
  await dialogo(/Qué vuelve/);
  await pulsar('F2', 'Enter');
  await escanear(pan.codigo);
  await total('$ 0,00');
  await pulsar('Enter');
  await dialogo('No queda nada por cobrar');
  // With Pan at $ 1.500,00 the exchange is no longer even. It must be refused and show the $
  // 500,00 difference, and the list of sales must still hold just the first one.
  await dueno.patch(`/productos/${pan.id}`, { precioCentavos: 150_000 });
  await pulsar('Enter');
  await rechazada();
  await total('$ 500,00');
  expect((await dueno.get('/ventas')).cuerpo).toMatchObject([{ totalCentavos: 110_000 }]);
});

test('a held Enter, a double click and a slip in an amount charge nothing', async () => {
  const { dueno, pagina, escanear, pulsar, teclear, total, dialogo, registrada, leche } = await kiosco();
  await escanear(leche.codigo);
  await total('$ 1.000,00');
  await pagina.keyboard.down('Enter');
  await dialogo('¿Cómo paga?');
  // A second `down` without an `up` between them is what a browser reports as a repeated key. It
  // must not answer the question that the first one opened.
  await pagina.keyboard.down('Enter');
  await pagina.keyboard.up('Enter');

  // Amounts take a comma for decimals, so this could be a slip for 1.500. The till asks for
  // another look instead of choosing a reading.
  await teclear('1,500');
  await pulsar('Enter');
  await pagina.getByText('Revisá el número.').waitFor();
  await teclear('300');
  // The second click must not charge another part: 1.000 − 300 leaves $ 700,00, and the sale ends
  // with exactly two payments.
  await pagina.getByRole('button', { name: 'Cobrar esta parte' }).dblclick();
  await total('$ 700,00');
  await pulsar('d', 'Enter');
  await registrada(1);
  expect((await dueno.get('/ventas/1')).cuerpo.pagos).toMatchObject([
    { medio: 'efectivo', importeCentavos: 30_000 },
    { medio: 'debito', importeCentavos: 70_000 },
  ]);
});

test('a quick key asks for the weight also of whoever may not see the catalogue', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const queso = await dueno.post('/productos', { nombre: 'Queso', unidad: 'kg', precioCentavos: 1_000_000 });
  await dueno.put('/ventas/teclas', { variantes: [queso.cuerpo.variantes[0].id] });
  // An employee with no more than a view of sales: the key has to bring the unit and the price
  // along, since the catalogue isn't open to them.
  const beto = await comercio.empleado({ ventas: 'ver' });
  const { pagina, pulsar, teclear } = await puestoDe(comercio, beto, '/vender');
  const { total, dialogo, registrada } = mirarMostrador(pagina);
  await pagina.getByRole('button', { name: /Queso/ }).click();
  await dialogo('Queso');
  // A quarter of a kilo at $ 10.000,00 a kilo comes to $ 2.500,00.
  await teclear('0,25');
  await pulsar('Enter');
  await total('$ 2.500,00');
  await pulsar('F9');
  await registrada(1);
  expect(await vendido(dueno)).toEqual(['0.25 Queso']);
});

test('of two people who arrange the quick keys, neither takes away those of the other', async () => {
  const comercio = await comercioConPantallas('kiosco');
  const { dueno } = comercio;
  const [pan, leche, hielo] = [
    await cargar(dueno, 'Pan', 100, '7790000000017'),
    await cargar(dueno, 'Leche', 100, '7790000000024'),
    await cargar(dueno, 'Hielo', 100, '7790000000031'),
  ].map(({ id }) => id);
  await dueno.put('/ventas/teclas', { variantes: [pan] });
  // Starts on another screen so that the read of the quick keys, made on entering the till, is
  // already being held when it goes out.
  const { pagina, pulsar, escanear } = await puestoDe(comercio, dueno, '/clientes');
  const contestar = await demorar(pagina, '/ventas/teclas');
  await pagina.getByRole('link', { name: 'Vender' }).click();
  await pagina.getByRole('button', { name: 'Armar las teclas rápidas' }).click();
  // Also before those that there are have been read.
  await escanear('7790000000024');
  await dice(pagina.getByRole('dialog')).toContain('1 de ');
  contestar();
  await dice(pagina.getByRole('dialog')).toMatch(/Pan[\s\S]*Leche/);
  // Someone else adds Hielo while this dialog is open without it. Saving must send the change made
  // here, not overwrite the list: Leche is added and Hielo stays.
  await dueno.put('/ventas/teclas', { variantes: [pan, hielo] });
  await pulsar('Control+Enter');
  const teclas = async () =>
    (await dueno.get('/ventas/teclas')).cuerpo.map((t: { varianteId: number }) => t.varianteId);
  await expect.poll(teclas).toEqual([pan, leche, hielo]);
});

test('what is pressed or answered after charging is for the sale on show, and never for the next customer', async () => {
  const {
    dueno,
    pagina,
    escanear,
    pulsar,
    teclear,
    listo,
    total,
    dialogo,
    sinDialogo,
    registrada,
    ...resto
  } = await kiosco('ropa');
  const { pan, leche } = resto;
  await dueno.put('/comercio/funciones', { funcion: 'factura_electronica', usar: true });
  const vale = (await dueno.post('/vales', { importeCentavos: 50_000, medio: 'efectivo' })).cuerpo;
  await pagina.reload();
  await listo();
  const venta = async (id: number) => (await dueno.get(`/ventas/${id}`)).cuerpo;

  // The invoice goes to whoever asked for it, also while their sale is still being registered.
  await escanear(pan.codigo);
  await total('$ 100,00');
  // The `3` and `*` typed just before charging belong to this sale. The next scan has to total $
  // 100,00, not $ 300,00.
  await pulsar('3', '*', 'F9');
  await registrada(1);
  await pulsar('F5');
  await dialogo('¿A quién va la factura?');
  await pulsar('Enter');
  await sinDialogo();
  await pulsar('F3');
  await pagina.getByText('La venta N.º 1 ya está registrada: su cliente no se cambia.').waitFor();
  await escanear(pan.codigo);
  await total('$ 100,00');
  const registrar = await demorar(pagina, '/ventas');
  // F5 is pressed while the charge still has no answer. The question has to wait for sale 2 to
  // exist and then refer to it.
  await pulsar('F9', 'F5');
  registrar();
  await dialogo('¿A quién va la factura?');
  await pulsar('Enter');
  await registrada(2);
  await escanear(pan.codigo);
  await total('$ 100,00');
  await pulsar('F9');
  await registrada(3);
  const conFactura = await Promise.all([1, 2, 3].map(async (id) => (await venta(id)).comprobantes.length));
  // Sales 1 and 2 asked for an invoice; sale 3 did not, and must not inherit one.
  expect(conFactura).toEqual([1, 1, 0]);

  // The service was still looking up a voucher when the sale was paid in cash after all, or taken back.
  for (const [seFue, numero] of [
    ['F9', 5],
    ['Delete', 6],
  ] as const) {
    // With F9 the Leche is sold as sale 4 and Pan becomes 5. With Delete the Leche is dropped
    // without taking a number, so Pan is 6.
    await escanear(leche.codigo);
    await total('$ 1.000,00');
    await pulsar('Enter');
    await dialogo('¿Cómo paga?');
    const contestar = await demorar(pagina, '/vales/consultar/*');
    await pulsar('v');
    await pagina.getByLabel('Código del vale').waitFor();
    await teclear(vale.codigo);
    await pulsar('Enter', 'Escape');
    await sinDialogo();
    await pulsar(seFue);
    await escanear(pan.codigo);
    await total('$ 100,00');
    // Listening starts before the answer is let go, or it could pass unnoticed. The $ 500,00
    // voucher then arrives with Pan on the till, whose total and single cash payment must not
    // change.
    const respuesta = pagina.waitForResponse(/vales\/consultar/);
    contestar();
    await respuesta;
    await total('$ 100,00');
    await pulsar('F9');
    await registrada(numero);
    expect((await venta(numero)).pagos).toMatchObject([{ medio: 'efectivo', importeCentavos: 10_000 }]);
  }
});
