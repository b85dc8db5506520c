/*
 * Follows papers such as quotes, orders, garments on trial, layaways, vouchers and appointments
 * from their own screens to the till, and checks that each is charged once, at the right price and
 * to the right customer. mostrador sets up a shop with the same four articles, opens the till and
 * gives back the page together with shortcuts for what the tests repeat. The tests mix keys on
 * that page with direct calls to the API, which stand for another till or an earlier day. Screens
 * show pesos and the API takes centavos, so $ 20.000,00 is 2_000_000.
 */
import { expect, test } from 'vitest';
import { AUTOR, producto, unica } from '#pruebas/catalogo.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { cambiarActivo } from '#servidor/lib/catalogo/productos/guardar.ts';
import { leerStock } from '#servidor/lib/catalogo/stock.ts';
import type { Rubro } from '#shared/rubros.ts';
import { demorar } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

const [REMERA, JEAN, CANILLA] = ['7790000000010', '7790000000027', '7790000000034'];

/** The owner at one of the screens, with the till open. */
async function mostrador(rubro: Rubro, camino: string) {
  const comercio = await comercioConPantallas(rubro);
  const { dueno, db } = comercio;
  // Written straight to the database, with five of each in stock. The stock counts at the end of
  // the tests start from there.
  const cargar = (nombre: string, codigo: string, precioCentavos: number) =>
    producto(db, nombre, { precioCentavos, stockInicial: 5, codigos: [{ codigo, tipo: 'barras' }] });
  // The cable is the odd one: it is sold by the metre, there are 100 of it, and it has no barcode,
  // so tests reach it by name.
  const articulos = {
    remera: cargar('Remera lisa', REMERA, 1_500_000),
    jean: cargar('Jean recto', JEAN, 4_000_000),
    canilla: cargar('Canilla de cocina', CANILLA, 2_000_000),
    cable: producto(db, 'Cable unipolar', { precioCentavos: 80_000, unidad: 'm', stockInicial: 100 }),
  };
  // Opens with nothing in it, so the cash expected later is just what the test took in and gave
  // back.
  await dueno.post('/caja/abrir', { inicialCentavos: 0 });
  const puesto = await puestoDe(comercio, dueno, camino);
  const { pagina, pulsar } = puesto;
  // Looked up anew at each use: with one dialog over another, it is the last of them.
  const dialogo = pagina.getByRole('dialog').last();
  const caja = pagina.getByRole('region', { name: 'Cobro' });
  return {
    ...puesto,
    ...articulos,
    db,
    dueno,
    dialogo,
    caja,
    /** For which pets there were sales. */
    mascotas: () => columna(db, sql`SELECT mascota_id FROM ventas`),
    // Reads the database and not a screen, so it tells what was really taken out.
    stock: (cual: keyof typeof articulos) => leerStock(db, unica(articulos[cual])),
    leer: async (ruta: string) => (await dueno.get(ruta)).cuerpo,
    /** Waits for the field that the keys go to. */
    enCampo: (nombre: string) =>
      pagina.getByLabel(nombre, { exact: true }).and(pagina.locator(':focus')).waitFor(),
    async ir(pantalla: string) {
      await pagina.getByRole('link', { name: pantalla }).click();
      // The heading is awaited because the click returns before the new screen is there to receive
      // keys.
      await pagina.getByRole('heading', { level: 1, name: pantalla }).waitFor();
    },
    async nuevo() {
      // A key press waits for nothing. The search box shows that the screen is up before F2 goes
      // out.
      await pagina.getByRole('searchbox').waitFor();
      await pulsar('F2');
      await dialogo.waitFor();
    },
    /** Opens the till with that paper. As it opens, it reads once more what it has. */
    async traer(origen: string, ruta: string) {
      // Counts the finished reads of this paper. A test that changes the paper afterwards needs
      // both over first, or the second read would bring the change in before the till is asked to
      // charge.
      let lecturas = 0;
      pagina.on('requestfinished', (pedido) => pedido.url().endsWith(`/api${ruta}`) && lecturas++);
      // The last piece of the route is the number of the paper: encargo with /encargos/3 opens
      // /vender?encargo=3.
      await pagina.goto(`${new URL('/vender', pagina.url())}?${origen}=${ruta.split('/').at(-1)}`);
      await expect.poll(() => lecturas).toBe(2);
    },
    async cobrarEnEfectivo(importe: string) {
      // The amount comes first, since F9 charges at once whatever the ticket holds by then.
      await dice(caja).toContain(importe);
      await pulsar('F9');
      await dice(caja).toContain('Nueva venta');
    },
  };
}

test('a quote keeps its prices through an increase, and an order its deposit, until the till charges them', async () => {
  const m = await mostrador('ferreteria', '/presupuestos');
  const { pagina, pulsar, teclear, escanear, dialogo, enCampo, leer } = m;

  await m.nuevo();
  await teclear('cable');
  await pulsar('Enter');
  await enCampo('Cantidad de Cable unipolar');
  // 12,5 m at $ 800 are $ 10.000. With two taps at $ 20.000 the total below is $ 50.000.
  await teclear('12.5');
  await pulsar('Enter');
  await escanear(CANILLA, CANILLA);
  await dice(dialogo.getByLabel('Total')).toBe('$ 50.000,00');
  await pulsar('Enter', 'Enter');
  await teclear('Rosa Díaz');
  // Ten per cent of 50.000 leaves the 45.000 that is printed and, later, charged.
  await dialogo.getByLabel('Descuento', { exact: true }).fill('10');
  expect(await m.barreras()).toEqual([]);
  // Nothing is stored while the form is open; the Enter that follows saves the quote.
  expect(await leer('/presupuestos')).toEqual([]);
  await pulsar('Enter');
  await dice(dialogo).toContain('Presupuesto N.º 1 · ROSA DÍAZ');
  expect(await m.impreso(() => pulsar('Control+p'))).toContain('$ 45.000,00');

  // The tap goes up to $ 25.000 after the quote was made. At today's prices it would be 10.000 +
  // 50.000 less 10 %, that is 54.000, which is shown beside the old price but not charged.
  await m.dueno.patch(`/productos/${m.canilla.id}`, { precioCentavos: 2_500_000 });
  await pagina.reload();
  await dice(dialogo).toMatch(/Con los precios de hoy\s+\$ 54\.000,00/);
  expect(await m.barreras()).toEqual([]);
  await pulsar('F4');
  await m.cobrarEnEfectivo('$ 45.000,00');
  expect(await leer('/presupuestos/1')).toMatchObject({ estado: 'vendido', ventaNumero: 1 });

  await m.ir('Encargos');
  await m.nuevo();
  await teclear('Hugo Paz');
  await pulsar('Enter');
  await teclear('11 5555 1234');
  await escanear(CANILLA);
  // The scan comes while the keys go to another field, and must fill in the article instead of
  // being typed there.
  await expect.poll(() => dialogo.getByLabel('Qué encargó').inputValue()).toBe('Canilla de cocina');
  await dialogo.getByLabel('Seña').fill('5000');
  await pulsar('Enter');
  await dice(dialogo).toContain('Encargo de HUGO PAZ');
  await pulsar('s');
  await enCampo('Cuánto deja');
  await teclear('3000');
  await pulsar('Enter');
  // 5.000 at first and 3.000 now: the second deposit is added to the first.
  await dice(dialogo).toMatch(/Seña\s+\$ 8\.000,00/);
  expect(await m.barreras()).toEqual([]);

  // Replaces window.open to keep the address instead of opening it. Without void the expression
  // would give a function, which Playwright would call.
  await pagina.evaluate('void (window.open = (url) => (window.abierto = url))');
  await pulsar('a');
  await enCampo('Celular');
  await pulsar('Enter');
  await dice(dialogo).toContain('Cliente avisado');
  // The number was typed as 11 5555 1234 and goes out with 549 before it and no spaces.
  expect(decodeURIComponent(await pagina.evaluate('window.abierto'))).toMatch(
    /wa\.me\/5491155551234.*Llegó lo que encargaste: Canilla de cocina/,
  );
  await pulsar('F4');
  // The tap costs 25.000 by now, less the 8.000 that was left.
  await m.cobrarEnEfectivo('$ 17.000,00');

  expect(await leer('/encargos/1')).toMatchObject({ estado: 'entregado', senaDisponibleCentavos: 0 });
  // 45.000 for the quote and 25.000 for the order, whose 8.000 of deposit came in as cash before
  // the other 17.000.
  expect((await leer('/caja')).actual.efectivoEsperadoCentavos).toBe(4_500_000 + 2_500_000);
  // 100 − 12,5 of cable, and 5 − 2 − 1 taps. Neither the quote nor the order took anything out a
  // second time.
  expect([m.stock('cable'), m.stock('canilla')]).toEqual([87.5, 2]);
});

test('a quote that is redone for a part of it takes its percentage off that part', async () => {
  const m = await mostrador('ferreteria', '/presupuestos');
  const { pagina, pulsar, dueno, dialogo } = m;
  const total = dice(dialogo.getByLabel('Total'));
  // 15.000 + 20.000 + 10 × 800 make 43.000, so the 4.300 off, given as an amount, is 10 %.
  const { id } = (
    await dueno.post('/presupuestos', {
      items: [
        { varianteId: unica(m.remera), cantidad: 1, precioUnitarioCentavos: 1_500_000 },
        { varianteId: unica(m.canilla), cantidad: 1, precioUnitarioCentavos: 2_000_000 },
        { varianteId: unica(m.cable), cantidad: 10, precioUnitarioCentavos: 80_000 },
      ],
      descuentoCentavos: 430_000,
    })
  ).cuerpo;
  // An article that is no longer active is left out when the quote is redone: 23.000 less 10 % is
  // the 20.700 below. Taking off 4.300 as it stood would give 18.700.
  cambiarActivo(m.db, m.canilla.id, false, AUTOR);
  await pagina.goto(`${pagina.url()}/${id}`);
  await dice(dialogo).toContain('Presupuesto N.º 1');
  await pulsar('r');
  await total.toBe('$ 20.700,00');
  await dialogo.getByLabel('Quitar Remera lisa').click();
  // Just the cable is left: 8.000 less its 10 %.
  await total.toBe('$ 7.200,00');
  expect(await dialogo.getByLabel('Descuento', { exact: true }).inputValue()).toBe('10');
});

test('a quote for what the shop never had takes it in with two keys, and so does a scan', async () => {
  const m = await mostrador('ferreteria', '/presupuestos');
  const { pagina, pulsar, teclear, escanear, dialogo, enCampo, leer } = m;
  await m.nuevo();
  await teclear('10*cable\n');
  await dice(dialogo.getByLabel('Total')).toBe('$ 8.000,00');
  // The quantity is typed and the code is scanned behind it: two taps add 40.000 to the 8.000 of
  // cable.
  await teclear('2*');
  await escanear(CANILLA);
  await dice(dialogo.getByLabel('Total')).toBe('$ 48.000,00');
  await teclear('codo de bronce');
  // Enter loads the new article once this option is there.
  await pagina.getByRole('option', { name: 'Cargar «codo de bronce»' }).waitFor();
  await pulsar('Enter');
  await enCampo('Precio de venta');
  await teclear('3500');
  await pulsar('Enter');
  await enCampo('Cantidad de Codo de bronce');
  await teclear('2\n');
  // A code that no article has opens the same form as a word that finds nothing.
  await escanear('7791111111112');
  await enCampo('Nombre');
  // One text for two fields: the first Enter goes on from the name to the price, and the second
  // saves.
  await teclear('Teflón\n900\n');
  await enCampo('Cantidad de Teflón');
  await pulsar('Enter', 'Enter', 'Control+Enter');
  await dice(dialogo).toContain('Presupuesto N.º 1');
  // 48.000 so far, two elbows at 3.500 and one roll at 900 make 55.900.
  expect(await leer('/presupuestos/1')).toMatchObject({ totalCentavos: 5_590_000 });
});

test('garments go on trial and on layaway, and leave the stock once, whatever pays for them', async () => {
  const m = await mostrador('ropa', '/a-prueba');
  const { pagina, pulsar, teclear, escanear, dialogo, enCampo, leer } = m;

  // On a slow line the garments come while somebody types already for whom they are.
  await m.nuevo();
  // Holds back the answers to five scans. One of the codes is unknown, and it must not stop the
  // one behind it.
  const contestar = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(REMERA, REMERA, '7791111111112', REMERA, JEAN);
  await pulsar('Tab');
  await teclear('Rosa');
  contestar();
  await dice(pagina.getByLabel('Avisos')).toContain('No encontramos el código 7791111111112');
  // Three shirts at 15.000 and one pair of jeans at 40.000.
  await dice(dialogo.getByLabel('Total')).toBe('$ 85.000,00');
  // The rest of the name goes on where it was. Had the garments taken the focus as they came, it
  // would end up in another field.
  await teclear(' Díaz');
  await pulsar('Control+Enter');
  await dice(dialogo).toContain('4 prendas');
  // What is on trial is out of the stock already: 5 − 3 and 5 − 1.
  expect([m.stock('remera'), m.stock('jean')]).toEqual([2, 4]);

  // The label of what comes back finds who has it; the next two give back two of the three alike.
  await pulsar('Escape');
  // This first scan just opens the paper and gives nothing back, which is why the count below goes
  // from four to two and not to one.
  await escanear(REMERA);
  await dice(dialogo).toContain('A prueba: ROSA DÍAZ');
  await escanear(REMERA, REMERA);
  await dice(dialogo).toContain('2 prendas');
  expect(await m.barreras()).toEqual([]);
  await pulsar('F4');
  // The shirt and the jeans that stayed: 15.000 + 40.000.
  await m.cobrarEnEfectivo('$ 55.000,00');
  expect((await leer('/pruebas')).abiertas).toEqual([]);

  await m.ir('Reservas');
  await m.nuevo();
  await escanear(JEAN);
  await enCampo('Cantidad de Jean recto');
  await pulsar('Enter', 'Enter');
  await teclear('Lía Sosa');
  await pulsar('Enter', 'Enter');
  await teclear('10000');
  await pulsar('Enter');
  // The jeans cost 40.000 and 10.000 was left for them.
  await dice(dialogo).toMatch(/Reserva de LÍA SOSA.*Falta\s+\$ 30\.000,00/s);
  await pulsar('p');
  await enCampo('Cuánto deja');
  // A stray scan is no amount, and its Enter charges nothing.
  await escanear('00012345');
  // Typed right after the stray code. The 25.000 still missing below shows that 5.000 was taken,
  // with none of the code's digits.
  await teclear('5000');
  await pulsar('Enter');
  await dice(dialogo).toMatch(/Falta\s+\$ 25\.000,00/);
  expect(await m.barreras()).toEqual([]);
  await pulsar('F4');
  // The layaway now waits on the ticket, uncharged, while the test goes off to make a voucher.
  await dice(m.caja).toContain('$ 25.000,00');

  await m.ir('Vales y regalos');
  await m.nuevo();
  await teclear('20000');
  await pulsar('Enter');
  await dice(dialogo).toContain('Le queda');
  const [{ codigo }] = await leer('/vales');
  // The paper carries the code without its dash.
  expect(await m.impreso(() => pulsar('Control+p'))).toContain(`Código ${codigo.replace('-', '')}`);
  await pulsar('F4');
  // The voucher of 20.000 joins the ticket that was left open and pays for part of the 25.000.
  await m.cobrarEnEfectivo('$ 5.000,00');

  expect((await leer('/senas/1')).estado).toBe('retirada');
  expect((await leer(`/vales/consultar/${codigo}`)).saldoCentavos).toBe(0);
  await m.pagina.goto(new URL(`/vales/${codigo}`, m.pagina.url()).href);
  await dice(dialogo).toContain('Usado');
  // A voucher with nothing left on it is printed as used, and without the words that invite to
  // present it.
  const usado = await m.impreso(() => pulsar('Control+p'));
  expect([usado.includes('USADO'), usado.includes('Presentá el código')]).toEqual([true, false]);
  // 55.000 from the trial and 40.000 for the jeans: 15.000 in deposits, 20.000 for the voucher and
  // 5.000 at the till. Paying with the voucher adds no cash, since that came in when it was sold.
  expect((await leer('/caja')).actual.efectivoEsperadoCentavos).toBe(5_500_000 + 4_000_000);
  // One shirt sold and two pairs of jeans, one from each paper. Charging them must not take out
  // again what had left already.
  expect([m.stock('remera'), m.stock('jean')]).toEqual([4, 3]);
});

test('a code of all sizes brings back the one that the customer has, and asks only between several', async () => {
  const m = await mostrador('ropa', '/a-prueba');
  const { pagina, pulsar, teclear, escanear, dueno, dialogo, leer } = m;
  // The shirt gets sizes while its barcode stays on the article as a whole, so a scan alone
  // doesn't tell the size.
  const datos = { variantes: ['S', 'M', 'L'].map((talle) => ({ talle, stock: 2 })) };
  const { variantes } = (await dueno.patch(`/productos/${m.remera.id}`, datos)).cuerpo;
  const [, s, l] = variantes.map(({ id }: { id: number }) => ({ varianteId: id }));
  // Two of the sizes go on trial, so the code could mean either of them.
  await dueno.post('/pruebas', { cliente: 'Rosa Díaz', items: [s, l] });

  await pagina.getByText('ROSA DÍAZ').waitFor();
  await escanear(REMERA);
  await dice(dialogo).toContain('A prueba: ROSA DÍAZ');
  // Two scans, and the first already needs an answer. The second has to wait for it.
  await escanear(REMERA, REMERA);
  await dice(dialogo).toContain('Elegí el talle');
  // The heading and the two sizes that are out; the third size isn't offered.
  expect(await dialogo.getByRole('row').count()).toBe(3);
  await teclear('s');
  await pulsar('Enter');
  // One answer was enough for both scans: with one size returned, the other is the sole one left
  // and needs no question.
  await expect.poll(async () => (await leer('/pruebas')).abiertas).toEqual([]);
});

test('garments on trial are charged as they are by then, whichever till took the others back', async () => {
  const m = await mostrador('ropa', '/a-prueba');
  const { pagina, pulsar, escanear, dueno, dialogo, caja, leer } = m;
  const items = [m.remera, m.canilla, m.jean].map((prenda) => ({ varianteId: unica(prenda) }));
  const [, canilla, jean] = (await dueno.post('/pruebas', { cliente: 'Rosa Díaz', items })).cuerpo.items;
  // Gives a garment back through the API, behind the back of the page, as another till would.
  const vuelve = ({ id }: { id: number }) => dueno.post(`/pruebas/items/${id}`, { estado: 'devuelta' });
  const abrir = async () => {
    await pagina.getByRole('grid').getByText('ROSA DÍAZ').click();
    await dice(dialogo).toContain('A prueba: ROSA DÍAZ');
  };
  // Opens the question of how it is paid to see the amount, and leaves with Escape, so nothing is
  // charged.
  const preguntarCuanto = async (importe: string) => {
    await pulsar('Enter');
    await dice(dialogo).toContain(importe);
    await pulsar('Escape');
  };

  await abrir();
  // The shirt's scan is still unanswered when F4 goes to the till. Its return must count all the
  // same: of 15.000 + 20.000 + 40.000, 60.000 is left.
  const contestar = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(REMERA);
  await pulsar('F4');
  await pagina.getByRole('heading', { level: 1, name: 'Vender' }).waitFor();
  contestar();
  await preguntarCuanto('$ 60.000,00');

  await vuelve(canilla);
  await pulsar('Enter');
  // The tap was given back elsewhere, so 40.000 is left. The till says so before it charges, and
  // names what is gone.
  await dice(dialogo).toMatch(/\$ 40\.000,00.*Ya no son \$ 60\.000,00/s);
  await dice(pagina.getByLabel('Avisos')).toContain('ya no está a prueba: Canilla de cocina');
  await pulsar('Escape');
  await m.ir('A prueba');
  await abrir();
  await pulsar('F4');
  await preguntarCuanto('$ 40.000,00');
  // Bringing the same trial to the till again didn't put the ticket that was there on hold, where
  // it could be charged a second time.
  expect(await leer('/ventas/espera')).toEqual([]);

  await vuelve(jean);
  await pulsar('F9');
  await dice(pagina.getByLabel('Avisos')).toContain('ya no está a prueba: Jean recto');
  await dice(caja).toContain('$ 0,00');
  // With the last garment gone, F9 has nothing to charge: no sale is made, not even one of zero,
  // and no dialog stays open.
  expect([await leer('/ventas'), await pagina.getByRole('dialog').count()]).toEqual([[], 0]);
});

test('a quote on hold is charged once: its own screen takes it up, and one that can be sold no more says so', async () => {
  const m = await mostrador('ferreteria', '/vender');
  const { pagina, pulsar, escanear, leer, dueno, dialogo } = m;
  const items = [{ varianteId: unica(m.canilla), cantidad: 1, precioUnitarioCentavos: 2_000_000 }];
  for (const cliente of ['Rosa Díaz', 'Hugo Paz']) await dueno.post('/presupuestos', { cliente, items });
  const dejarEnEspera = async (id: number) => {
    // Cuts the address from /vender on, so it works whatever paper was opened before.
    await pagina.goto(pagina.url().replace(/\/vender.*/, `/vender?presupuesto=${id}`));
    await dice(m.caja).toContain('20.000,00');
    await pulsar('F7', 'Enter');
    // The empty ticket shows that the hold is done; leaving the page sooner could cut it short.
    await dice(m.caja).toContain('$ 0,00');
  };
  const enEspera = async () => (await leer('/ventas/espera')).map((v: { nombre: string }) => v.nombre);

  await dejarEnEspera(1);
  await dejarEnEspera(2);
  await pagina.goto(pagina.url().replace(/\/vender.*/, '/vender?obra=1'));
  await dice(dialogo).toContain('Entregar por partes');
  // Opening it to be delivered in parts takes the first quote off hold. The one of another
  // customer stays.
  expect(await enEspera()).toEqual(['HUGO PAZ']);
  await pulsar('Escape');
  await dejarEnEspera(1);
  // With what was added to it at the till, if anything.
  await pagina.goto(pagina.url().replace(/\/vender.*/, '/vender?presupuesto=1'));
  // The quote is opened by its number while it also waits on hold. After this it must be gone from
  // there, or it could be charged again.
  await m.cobrarEnEfectivo('$ 20.000,00');
  expect(await leer('/presupuestos/1')).toMatchObject({ estado: 'vendido' });
  expect(await enEspera()).toEqual(['HUGO PAZ']);

  // Annulled through the API while its ticket is on hold, so the till finds out when it takes the
  // ticket up.
  await dueno.post('/presupuestos/2/anular');
  await pulsar('F8');
  await dialogo.getByRole('row', { name: /HUGO PAZ/ }).waitFor();
  await pulsar('Enter');
  await dice(pagina.getByRole('alert')).toContain('El presupuesto N.º 2 ya está anulado.');
  await escanear(JEAN);
  // The tap stays on the ticket, at 20.000, and the till goes on working: the jeans add their
  // 40.000.
  await dice(m.caja).toContain('$ 60.000,00');
});

test('the last article takes along all that was on its ticket, and brings it back; a customer keeps what is theirs', async () => {
  const m = await mostrador('ferreteria', '/vender');
  const { pagina, pulsar, teclear, escanear, dueno, dialogo, caja } = m;
  const avisos = pagina.getByLabel('Avisos');
  const cliente = pagina.locator('[aria-keyshortcuts=F3]');
  const traer = (papel: string) => pagina.goto(pagina.url().replace(/\/vender.*/, `/vender?${papel}`));

  await caja.waitFor();
  await escanear(REMERA);
  await dice(caja).toContain('$ 15.000,00');
  await pulsar('F4');
  await dialogo.waitFor();
  // Twenty per cent off 15.000 is the 12.000 below.
  await teclear('20');
  await pulsar('Enter');
  await dice(caja).toContain('$ 12.000,00');
  await pulsar('Delete');
  // A discount without articles makes no sense on the next ticket, so it leaves with the last one
  // and is named in the notice.
  await dice(avisos).toMatch(/Quitaste Remera lisa.*Salió de la venta: Descuento/s);
  await pulsar('Control+z');
  await dice(caja).toContain('$ 12.000,00');
  await pulsar('Delete');
  await escanear(JEAN);
  // The full price: the discount of the deleted shirt doesn't fall on what is scanned next.
  await dice(caja).toContain('$ 40.000,00');
  // The next one's waits on hold.
  await avisos.getByRole('button', { name: /Deshacer/ }).click();
  await dice(caja).toContain('$ 12.000,00');
  // Undo needs the counter for the old ticket, so the one with the jeans goes on hold and isn't
  // lost.
  await pagina.getByRole('button', { name: /Retomar \(1\)/ }).waitFor();

  await pulsar('Enter');
  await dialogo.waitFor();
  await teclear('5000');
  // Enter takes 5.000 as a part payment, and Escape closes the dialog with 7.000 still to pay.
  await pulsar('Enter', 'Escape');
  await dice(caja).toContain('$ 7.000,00');
  await pulsar('Delete');
  // Money that was received is no part of the article: it stays on the ticket after the last line
  // is gone.
  await dice(caja).toMatch(/Ya pagó\s+\$ 5\.000,00/);
  await pulsar('F10', 'x');
  await dice(caja).toContain('$ 0,00');

  const { id: clienteId } = (await dueno.post('/clientes', { nombre: 'Ana Paz' })).cuerpo;
  const items = [{ varianteId: unica(m.canilla), cantidad: 1, precioUnitarioCentavos: 2_000_000 }];
  await dueno.post('/presupuestos', { clienteId, items });
  await dueno.post('/presupuestos', { items });
  // The quote was made out to Ana Paz. The till has to show the name that the record has now.
  await dueno.patch(`/clientes/${clienteId}`, { nombre: 'María Ruiz' });
  await traer('presupuesto=1');
  await dice(cliente).toContain('MARÍA RUIZ');
  // Empties the ticket of its quote and opens the customer search, so that this time she is chosen
  // by hand.
  await pulsar('Delete', 'F3');
  await dialogo.waitFor();
  await teclear('ruiz');
  await pagina.getByRole('option', { name: /MARÍA RUIZ/ }).waitFor();
  await pulsar('Enter');
  await dice(cliente).toContain('MARÍA RUIZ');
  await traer('presupuesto=2');
  await dice(caja).toContain('$ 20.000,00');
  // The second quote names nobody, so it leaves the customer who was chosen.
  await dice(cliente).toContain('MARÍA RUIZ');
});

test('a quote that turns out to be for somebody else costs what they pay, and has their telephone', async () => {
  const m = await mostrador('ferreteria', '/presupuestos');
  const { pagina, pulsar, teclear, dueno, dialogo } = m;
  const { id: listaId } = (await dueno.post('/catalogos/listas', { nombre: 'Gremio' })).cuerpo;
  // The tap costs 20.000, and 15.000 on this list. Rosa has the list and Hugo has none, so the
  // total tells which prices are in use.
  await dueno.patch(`/productos/${m.canilla.id}`, { precios: { [listaId]: 1_500_000 } });
  await dueno.post('/clientes', { nombre: 'Rosa Díaz', listaId, telefono: '11 5555 1234' });
  await dueno.post('/clientes', { nombre: 'Hugo Paz' });
  await m.nuevo();
  await m.escanear(CANILLA);
  await dice(dialogo.getByLabel('Total')).toBe('$ 20.000,00');
  const elegir = async (cliente: string, total: string) => {
    await dialogo.getByLabel('Cliente').fill(cliente);
    await pagina.getByRole('option', { name: cliente }).waitFor();
    await pulsar('ArrowDown', 'Enter');
    await dice(dialogo.getByLabel('Total')).toBe(total);
  };
  // A list that was chosen by hand is for whoever has none.
  await dialogo.getByLabel('Lista de precios').selectOption('Gremio');
  // He has no list of his own, so the one chosen by hand holds for him.
  await elegir('HUGO PAZ', '$ 15.000,00');
  await elegir('ROSA DÍAZ', '$ 15.000,00');
  // Rosa's own list took the place of the one chosen by hand. Going back to Hugo must not leave
  // him with hers.
  await elegir('HUGO PAZ', '$ 20.000,00');
  await elegir('ROSA DÍAZ', '$ 15.000,00');
  const celular = () => dialogo.getByLabel('Celular').inputValue();
  expect(await celular()).toBe('11 5555 1234');
  await dialogo.getByLabel('Cliente').fill('Hugo, el hijo de Rosa');
  await dice(dialogo.getByLabel('Total')).toBe('$ 20.000,00');
  // A name that is no customer gets the normal price, and loses the telephone that came from
  // Rosa's record.
  expect(await celular()).toBe('');
  await dialogo.getByLabel('Celular').fill('11 2222 3333');
  await dialogo.getByLabel('Cliente').fill('');
  await teclear('rosa diaz');
  await pagina.getByRole('option', { name: 'ROSA DÍAZ' }).waitFor();
  await pulsar('Enter');
  await dice(dialogo.getByLabel('Total')).toBe('$ 15.000,00');
  // Her record puts its number over the one typed by hand.
  expect(await celular()).toBe('11 5555 1234');
  await dialogo.getByLabel('Cliente').fill('Hugo');
  // With Rosa gone, the number typed by hand comes back: it was set aside, not lost.
  expect(await celular()).toBe('11 2222 3333');
});

test('a whole name on a paper is that customer at the till, unless two are called so', async () => {
  const m = await mostrador('ferreteria', '/vender');
  const { dueno, leer } = m;
  const anotar = async (ruta: string, datos: object) => (await dueno.post(ruta, datos)).cuerpo.id;
  // Written without capitals or an accent, and with no customer id. The name is all that can tie
  // it to a record.
  const encargo = { cliente: 'juan perez', descripcion: 'Canilla', producto_id: m.canilla.id };
  const [primero, segundo] = [await anotar('/encargos', encargo), await anotar('/encargos', encargo)];
  // The order was there before his record, and that before his prices.
  const juan = await anotar('/clientes', { nombre: 'Juan Pérez' });
  const listaId = await anotar('/catalogos/listas', { nombre: 'Gremio' });
  await dueno.patch(`/productos/${m.canilla.id}`, { precios: { [listaId]: 1_500_000 } });
  await dueno.patch(`/clientes/${juan}`, { listaId });
  await m.traer('encargo', `/encargos/${primero}`);
  // The order has no price of its own, so it takes the one of the list that Juan got later: 15.000
  // and not 20.000.
  await m.cobrarEnEfectivo('$ 15.000,00');
  expect(await leer('/ventas/1')).toMatchObject({ clienteId: juan, cliente: 'JUAN PÉREZ' });

  // Made under another name and then renamed, which leaves two customers called the same.
  const otro = await anotar('/clientes', { nombre: 'Juan Pérez hijo' });
  await dueno.patch(`/clientes/${otro}`, { nombre: 'Juan Pérez' });
  await m.traer('encargo', `/encargos/${segundo}`);
  await m.cobrarEnEfectivo('$ 20.000,00');
  // Between two alike the till picks neither. The sale keeps the name that was on the paper and
  // has the normal price.
  expect(await leer('/ventas/2')).toMatchObject({ clienteId: null, cliente: 'JUAN PEREZ' });
});

test('what was paid before the till was counted goes back out of today’s, and off its paper', async () => {
  const m = await mostrador('ferreteria', '/vender');
  const { pagina, pulsar, teclear, dueno, dialogo, leer } = m;
  const ir = (camino: string) => pagina.goto(new URL(camino, pagina.url()).href);
  // Cash expected since the till was last closed. It goes below zero when more is given back than
  // came in.
  const efectivo = async () => (await leer('/caja')).actual.efectivoEsperadoCentavos;
  // This deposit and the sale below are paid before the till is closed, so they are no part of the
  // cash that is counted from then on.
  await dueno.post('/encargos', { cliente: 'Hugo Paz', descripcion: 'Canilla', sena_centavos: 3_000_000 });
  const items = [{ varianteId: unica(m.canilla), cantidad: 2 }];
  await dueno.post('/ventas', { items, cliente: 'Rosa Díaz', obra: { nombre: 'Casa Díaz' } });
  await dueno.post('/caja/cerrar', { contadoCentavos: 0 });
  await dueno.put('/ventas/medios', [{ id: 'transferencia', activo: false }]);

  await ir('/actividad');
  await pagina.getByRole('searchbox').waitFor();
  await teclear('un encargo de Hugo');
  await pulsar('Enter');
  await dice(dialogo).toContain('Anotó un encargo');
  await pulsar('d');
  await dice(dialogo).toContain('¿Deshacer este cambio?');
  await pulsar('Enter');
  await dice(dialogo).toMatch(/Devolver \$ 30\.000,00.*Ese cambio cobró una seña/s);
  expect(await m.barreras()).toEqual([]);
  await m.enCampo('Cuánto le devolvés');
  // Less than the 30.000 that was left: the other 3.000 stays on the order as its deposit.
  await teclear('27000');
  await pulsar('Enter');
  await dice(pagina.getByLabel('Avisos')).toContain('Devolviste $ 27.000,00');
  expect([(await leer('/encargos/1')).senaCentavos, await efectivo()]).toEqual([300_000, -2_700_000]);
  await pulsar('Control+z');
  // Undo puts the whole deposit back, and with it the 27.000 in cash. The last count of this test
  // depends on that.
  await expect.poll(async () => (await leer('/encargos/1')).senaCentavos).toBe(3_000_000);

  await ir('/obras/1');
  await dice(dialogo).toContain('Por entregar');
  await pulsar('F6');
  await dice(dialogo).toContain('¿Qué se cancela de la venta');
  // F2 takes everything that is still to be delivered: two taps, 40.000.
  await pulsar('F2', 'Enter');
  await dice(m.caja).toContain('$ 40.000,00');
  await pulsar('Enter');
  await dice(dialogo).toContain('¿Cómo se lo devolvés?');
  await pulsar('Enter');
  await dice(m.caja).toContain('Nueva venta');
  expect((await leer('/obras/1')).estado).toBe('anulada');
  // Just the 40.000 of the cancelled sale is missing from the cash, and both taps are in stock
  // again.
  expect([await efectivo(), m.stock('canilla')]).toEqual([-4_000_000, 5]);
});

test('what is paid at another till after the ticket was read is not charged again, and what was paid twice is given back', async () => {
  const m = await mostrador('ropa', '/vender');
  const { pagina, pulsar, dueno, dialogo, leer } = m;
  const items = [{ varianteId: unica(m.jean), cantidad: 1 }];
  // Leaves a layaway open at the till with 10.000 paid of the 40.000 for the jeans. What is paid
  // through pagar after that is unknown to this page.
  const reservar = async () => {
    const datos = { cliente: 'Lía Sosa', items, medio: 'efectivo', senaCentavos: 1_000_000 };
    const { id } = (await dueno.post('/senas', datos)).cuerpo;
    await m.traer('sena', `/senas/${id}`);
    await dice(m.caja).toContain('$ 30.000,00');
    return id;
  };
  const pagar = (id: number, importeCentavos: number) =>
    dueno.post(`/senas/${id}/pago`, { medio: 'efectivo', importeCentavos });

  // One key to charge it all in cash must not take what the customer was never told.
  const primera = await reservar();
  // 10.000 + 25.000 are paid by now. F9 would take 30.000 in cash, so it has to stop and show the
  // 5.000 that is really missing.
  await pagar(primera, 2_500_000);
  await pulsar('F9');
  await dice(dialogo).toMatch(/\$ 5\.000,00.*Ya no son \$ 30\.000,00/s);
  expect(await m.barreras()).toEqual([]);
  // The last 5.000 comes in elsewhere while the dialog is open, so even the amount just shown is
  // out of date.
  await pagar(primera, 500_000);
  await pulsar('Enter');
  await dice(dialogo).toContain('La seña que dejó el cliente ahora es de $ 40.000,00.');
  await dice(dialogo).toContain('No queda nada por cobrar');
  await pulsar('Enter');
  await dice(m.caja).toContain('Nueva venta');
  // One payment, the deposit of 40.000, and no cash line: neither of the amounts shown before was
  // charged.
  expect((await leer('/ventas/1')).pagos).toMatchObject([{ medio: 'sena', importeCentavos: 4_000_000 }]);

  // A part was paid on the ticket already: the rest of the deposit stays the customer's.
  const segunda = await reservar();
  await pulsar('Enter');
  await m.enCampo('Pagó con');
  await m.teclear('10000');
  await pulsar('Enter');
  // 40.000 less the deposit of 10.000 and the 10.000 just paid on the ticket.
  await dice(dialogo).toContain('$ 20.000,00');
  await pagar(segunda, 3_000_000);
  await pulsar('Enter');
  // The deposit has grown to 40.000, but with 10.000 paid on the ticket the sale needs 30.000 of
  // it.
  await dice(dialogo).toContain('Sobran $ 10.000,00 de la seña.');
  await pulsar('Enter');
  await dice(m.caja).toContain('Nueva venta');
  await pagina.goto(pagina.url().replace(/\/vender.*/, `/apartados/${segunda}`));
  await dice(dialogo).toMatch(/Quedó de la seña\s+\$ 10\.000,00/);
  await pulsar('d');
  // The dialog asks before it gives money back; Enter sent sooner might go to the one beneath.
  await pagina.getByRole('dialog', { name: /Devolver \$/ }).waitFor();
  await pulsar('Enter');
  await expect.poll(async () => (await leer(`/senas/${segunda}`)).sobraCentavos).toBe(0);
  // 40.000 for each of the two. The second took in 50.000 and gave 10.000 back.
  expect((await leer('/caja')).actual.efectivoEsperadoCentavos).toBe(8_000_000);
});

test('a deposit that is left for an order on the ticket comes off it', async () => {
  const m = await mostrador('ferreteria', '/encargos');
  const { pulsar, dueno, dialogo, leer } = m;
  const encargo = { cliente: 'Hugo Paz', descripcion: 'Canilla', producto_id: m.canilla.id };
  const { id } = (await dueno.post('/encargos', encargo)).cuerpo;
  await m.traer('encargo', `/encargos/${id}`);
  await dice(m.caja).toContain('$ 20.000,00');
  // The deposit is left after the till read the order, so the ticket still says 20.000 until Enter
  // checks it.
  await dueno.patch(`/encargos/${id}`, { sena_centavos: 500_000, medio: 'efectivo' });
  await pulsar('Enter');
  await dice(dialogo).toMatch(/\$ 15\.000,00.*Ya no son \$ 20\.000,00/s);
  await pulsar('Enter');
  await dice(m.caja).toContain('Nueva venta');
  expect(await leer(`/encargos/${id}`)).toMatchObject({ estado: 'entregado', senaDisponibleCentavos: 0 });
  // 5.000 of deposit and 15.000 at the till. Charging the price as it was first read would make
  // 25.000.
  expect((await leer('/caja')).actual.efectivoEsperadoCentavos).toBe(2_000_000);
});

test('an order brings as much as it says, and the till asks for what only people know', async () => {
  const m = await mostrador('ferreteria', '/encargos');
  const { pagina, pulsar, teclear, dueno, dialogo } = m;
  // Makes an order with the quantity in somebody's own words and opens it at the till. If another
  // order is on the ticket already, the tests then answer a dialog before the new one comes in.
  const traer = async (articulo: number, cantidad: string, descripcion = 'Lo suyo') => {
    const datos = { cliente: 'Hugo Paz', descripcion, producto_id: articulo, cantidad };
    const { id } = (await dueno.post('/encargos', datos)).cuerpo;
    await pagina.goto(`${new URL('/vender', pagina.url())}?encargo=${id}`);
  };
  // Sold by the metre, so 20m is read as a quantity: 20 × 800.
  await traer(m.cable.id, '20m');
  await dice(m.caja).toContain('$ 16.000,00');
  await traer(m.canilla.id, 'x3');
  await dialogo.getByText('Trajiste').waitFor();
  await pulsar('Enter');
  // Three taps at 20.000, without the 16.000 of cable that was on the ticket before.
  await dice(m.caja).toContain('$ 60.000,00');
  await traer(m.canilla.id, '', '10 canillas');
  await dialogo.getByText('Trajiste').waitFor();
  await pulsar('Enter');
  // The number stands in the description and not in the quantity, so the till shows the words and
  // asks instead of taking it as read.
  await dice(dialogo).toContain('Encargó 10 canillas.');
  await teclear('10\n');
  await dice(m.caja).toContain('$ 200.000,00');
  await traer(m.jean.id, '2 cajas');
  await dialogo.getByText('Trajiste').waitFor();
  await pulsar('Enter');
  // A box may hold any number of pieces. The till doesn't take the 2 for two pairs, and 1 is
  // typed.
  await dice(dialogo).toContain('Encargó 2 cajas.');
  await teclear('1\n');
  await dice(m.caja).toContain('$ 40.000,00');

  // Sold by the piece, which may be what is wrong.
  await teclear('1,5*canilla\n');
  await dice(dialogo).toContain('Se vende por unidad. Eso se cambia en su ficha.');
  // Answers with whole pieces: two taps add 40.000 to the jeans on the ticket.
  await teclear('2\n');
  await dice(m.caja).toContain('$ 80.000,00');
});

test('an appointment is charged as it stands by then: its price, its pet and its customer', async () => {
  const m = await mostrador('petshop', '/vender');
  const { pagina, pulsar, dueno, dialogo, leer } = m;
  const crear = async (camino: string, datos: object) => (await dueno.post(camino, datos)).cuerpo;
  const { productoId } = await crear('/turnos/servicios', { nombre: 'Baño', precioCentavos: 900_000 });
  const conMascota = async (nombre: string, mascota: string) => {
    const { id: clienteId } = await crear('/clientes', { nombre });
    return { clienteId, mascotaId: (await crear('/mascotas', { clienteId, nombre: mascota })).id };
  };
  // Two customers with a pet each, so a mix of the one's name and the other's pet would show.
  const [carla, omar] = [await conMascota('Carla Núñez', 'Toby'), await conMascota('Omar Sur', 'Michi')];
  const turno = { fecha: '2026-03-31', hora: '09:30', productoId, ...carla };
  const { id } = await crear('/turnos', turno);
  await m.traer('turno', `/turnos/${id}`);
  await dice(m.caja).toContain('$ 9.000,00');
  await dice(pagina.getByRole('main')).toContain('Para TOBY');

  // It was written down for somebody else.
  await dueno.put(`/turnos/${id}`, { ...turno, ...omar, precioCentavos: 1_200_000 });
  // The page still has Carla, Toby and 9.000. Asking for payment brings the appointment as it is
  // now.
  await pulsar('Enter');
  await dice(dialogo).toMatch(/\$ 12\.000,00.*Ya no son \$ 9\.000,00/s);
  await pulsar('Enter');
  await dice(m.caja).toContain('Nueva venta');
  expect(await leer('/ventas/1')).toMatchObject({ clienteId: omar.clienteId, totalCentavos: 1_200_000 });
  // The pet is read from the database, as the customer alone wouldn't tell whether the sale is
  // still down for Toby.
  expect(m.mascotas()).toEqual([omar.mascotaId]);
});

test('a promotion that begins with the day is for the ticket that was on the counter at midnight', async () => {
  const m = await mostrador('kiosco', '/vender');
  const { pagina, pulsar, escanear, dueno, dialogo } = m;
  await dice(m.caja).toContain('$ 0,00');
  await escanear(REMERA, REMERA);
  await dice(m.caja).toContain('$ 30.000,00');
  // Midnight at the start of today, in milliseconds.
  const hoy = new Date().setHours(0, 0, 0, 0);
  // The page believes that it is ten seconds before midnight, yesterday still, while the server
  // keeps its own time. The reload makes it start with that date.
  await pagina.clock.setSystemTime(hoy - 10_000);
  await pagina.reload();
  await dice(m.caja).toContain('$ 30.000,00');
  const promo = { nombre: '2x1', tipo: 'nxm', lleva: 2, paga: 1, productos: [{ productoId: m.remera.id }] };
  // Made after the page has read everything, and without dates. The page learns of it when it
  // charges.
  await dueno.post('/promociones', promo);
  // Twenty seconds later for the page, and another day. The two shirts of 15.000 now cost what one
  // does, and F9 shows that before it takes the money.
  await pagina.clock.setSystemTime(hoy + 10_000);
  await pulsar('F9');
  await dice(dialogo).toMatch(/\$ 15\.000,00.*Ya no son \$ 30\.000,00/s);
  await pulsar('Enter');
  await dice(m.caja).toContain('Nueva venta');
});
