/*
 * Returns goods at the till and checks that the amount, the printed ticket, the sale's detail, the
 * customers' balances and the stock agree. The sales to be returned are mostly made through the
 * owner's session, and the returning is done by keys and scans on the page. A return is registered
 * as a sale with its own number, so the numbers that the tests wait for count both kinds. Prices
 * given to cargar are in pesos, while whatever is named Centavos is in cents.
 */
import { expect, test } from 'vitest';
import { AUTOR, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { modificarProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import { dentroDe } from '#shared/formato.ts';
import { cargar, mirarMostrador } from './mostrador.ts';
import { ahora } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

const REMERA = '7790000000010';

test('what comes back is worth the same at the till, on the ticket and in its detail, and lowers debts first', async () => {
  const comercio = await comercioConPantallas('bicicleteria');
  const { dueno } = comercio;
  const bici = await cargar(dueno, 'Bici rodado 29', 500_000, '7790001000019');
  const casco = await cargar(dueno, 'Casco', 10_000, '7790001000026');
  await dueno.put('/comercio/funciones', { funcion: 'recargo_medio_pago', usar: true });
  // Cash takes 10 % off, so the helmet of 10,000 is paid with 9,000. That is what one helmet must
  // be worth on its way back, and the ticket shows the 1,000 between the two.
  await dueno.put('/ventas/medios', [{ id: 'efectivo', nombre: 'Efectivo', recargo: -10, activo: true }]);
  const juan = (await dueno.post('/clientes', { nombre: 'Juan Pérez' })).cuerpo;

  const { id: conDescuento } = (
    await dueno.post('/ventas', { items: [{ varianteId: casco.id, cantidad: 2 }] })
  ).cuerpo;
  const caja = await puestoDe(comercio, dueno, `/ventas/${conDescuento}`);
  const { pagina, pulsar, impreso, barreras } = caja;
  const { dialogo, registrada } = mirarMostrador(pagina);
  const cobro = pagina.locator('[aria-label=Cobro]');
  const aFavor = (importe: string) => dice(cobro.getByLabel('A favor del cliente')).toContain(importe);
  // Starts from the detail of a sale that is already open. The button is waited for because F4
  // does nothing useful before the sale can be returned, and the line break behind the amount is
  // the Enter that accepts it.
  const devolver = async (cuantos: string) => {
    await dialogo(/^Venta N/);
    await pagina.getByRole('button', { name: /Cambio o devolución/ }).waitFor();
    await pulsar('F4');
    await dialogo(/¿Qué vuelve de la venta/);
    await caja.teclear(`${cuantos}\n`);
  };

  await devolver('1');
  await aFavor('9.000');
  await pulsar('Enter');
  await dialogo('¿Cómo se lo devolvés?');
  await pulsar('e');
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  // The return takes number 2, which is why the bicycle below is sale 3 and its return is sale 4.
  await registrada(2);
  const ticket = await impreso(() => pulsar('Control+p'));
  expect(ticket).toMatch(/Descuento que tuvo al pagar.*1\.000,00.*A favor del cliente.*9\.000,00/s);

  // Five instalments of 500,000 pesos in all are 100,000 each, without interest. The first one is
  // collected below, so the return of the bicycle splits into 100,000 handed back and 400,000
  // taken off what Juan still owes.
  const plan = { cuotas: 5, frecuencia: 'mensual', primerVencimiento: dentroDe(30), interesMensual: 0 };
  await dueno.post('/ventas', {
    items: [{ varianteId: bici.id, cantidad: 1 }],
    clienteId: juan.id,
    pagos: [{ medio: 'plan', importeCentavos: 50_000_000, refId: juan.id, plan }],
  });
  await dueno.post('/bicis/cuotas/1/cobrar', { importeCentavos: 10_000_000, medio: 'qr' });
  await pagina.goto(`${comercio.url}/ventas/3`);
  await devolver('1');
  await aFavor('500.000');
  await pulsar('Enter');
  await dialogo('¿Cómo se lo devolvés?');
  // A fifth was paid, and only that leaves the till.
  await dice(pagina.getByRole('dialog')).toMatch(/Para devolver\s+\$ 100\.000,00/);
  await pulsar('e', 'Enter');
  await registrada(4);
  await dice(cobro.getByLabel('Devuelto')).toContain('100.000');
  await dice(pagina.getByLabel('Venta cobrada')).toMatch(/Baja de sus cuotas\s+\$ 400\.000,00/);
});

// A scan has to find its line among those of the sale being returned, by weight for the cheese and
// by size for the shirt. The shirt's code was given before it had sizes, so the code alone can't
// tell S from M.
test("a scan gives back what it says: a tray's weight, and the size that the sale has", async () => {
  const comercio = await comercioConPantallas('supermercado');
  const { db, dueno } = comercio;
  const queso = producto(db, 'Queso', {
    unidad: 'kg',
    precioCentavos: 900_000,
    codigos: [{ codigo: '715' }],
  });
  const remera = producto(db, 'Remera', { precioCentavos: 100_000, codigos: [{ codigo: REMERA }] });
  const talles = modificarProducto(
    db,
    remera.id,
    { variantes: [{ talle: 'S' }, { talle: 'M' }] },
    AUTOR,
    TODAS,
  );
  // The first variant is skipped: S and M are the ones behind it, in the order in which they were
  // given.
  const [, s, m] = talles.variantes.map((v) => v.id);
  const vender = async (...items: [varianteId: number | undefined, cantidad: number][]) =>
    (
      await dueno.post('/ventas', {
        items: items.map(([varianteId, cantidad]) => ({ varianteId, cantidad })),
      })
    ).cuerpo.id;
  // The cheese is there twice with different weights, so that only the weight in the scanned code
  // can point to the right line. Of the shirt only M was sold, and its code needs no question
  // here.
  const deUnTalle = await vender([unica(queso), 0.8], [unica(queso), 1.455], [m, 1]);
  const deDos = await vender([s, 1], [m, 1]);

  const { pagina, pulsar, teclear, escanear } = await puestoDe(
    comercio,
    dueno,
    `/vender?cambio=${deUnTalle}`,
  );
  const vuelve = (nombre: string) => pagina.getByLabel(`Cuánto vuelve de ${nombre}`);
  await vuelve('Remera · M').waitFor();
  // 1,455 kg.
  await escanear('2000715014550', REMERA);
  await expect.poll(() => vuelve('Remera · M').inputValue()).toBe('1');
  const quesos = (await vuelve('Queso').all()).map((campo) => campo.inputValue());
  expect(await Promise.all(quesos)).toEqual(['', '1,455']);

  await pagina.goto(`${comercio.url}/vender?cambio=${deDos}`);
  await vuelve('Remera · M').waitFor();
  // Read before the scans, so that the Enter sent below bears a time older than the question it
  // arrives at.
  const antes = ahora();
  // Two shirts of one code while the sale has an S and an M: each scan needs its own answer, so
  // the same question comes twice.
  await escanear(REMERA, REMERA);
  const pregunta = pagina.getByRole('dialog', { name: 'Remera' });
  await pregunta.waitFor();
  // Pressed before anybody could read it.
  await teclear('\n', antes);
  // The question must still be open at the first turn, which shows that the early Enter chose
  // nothing. M is answered first and S second, and each field goes to 1 only after its own answer.
  for (const talle of ['m', 's']) {
    await dice(pregunta).toContain('Elegí el talle');
    await teclear(talle);
    await pulsar('Enter');
    await expect.poll(() => vuelve(`Remera · ${talle.toUpperCase()}`).inputValue()).toBe('1');
  }
});

test('a debt moves to whom it should have been by returning the goods first, as the till says', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { dueno } = comercio;
  const sierra = await cargar(dueno, 'Sierra', 1000, '7790001000033');
  const alta = async (nombre: string) => (await dueno.post('/clientes', { nombre })).cuerpo.id;
  const [ana, beto] = [await alta('Ana Ruiz'), await alta('Beto Paz')];
  // Gives both balances in cents, always Ana's first and Beto's second, whichever answer comes
  // back earlier.
  const deben = async () =>
    Promise.all(
      [ana, beto].map(async (id) => (await dueno.get(`/clientes/${id}`)).cuerpo.cliente.saldoCentavos),
    );
  await dueno.post('/ventas', {
    items: [{ varianteId: sierra.id, cantidad: 1 }],
    clienteId: ana,
    pagos: [{ medio: 'cuenta', importeCentavos: 100_000, refId: ana }],
  });
  const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, dueno, '/vender?cambio=1');
  const { dialogo, total, registrada } = mirarMostrador(pagina);
  const elegirABeto = async () => {
    await pulsar('F3');
    await dialogo('Cliente de la venta');
    await teclear('beto');
    await pagina.getByRole('option', { name: /BETO PAZ/ }).waitFor();
    await pulsar('Enter');
    await dice(pagina.locator('[aria-keyshortcuts=F3]')).toContain('BETO PAZ');
  };
  await dialogo(/¿Qué vuelve de la venta/);
  await pulsar('F2', 'Enter');
  // The saw that comes back and the same saw sold again cancel out, 1,000 less 1,000. The total of
  // 0 still can't be charged to Beto, because the return belongs to a debt of Ana's.
  await escanear(sierra.codigo);
  await total('$ 0,00');
  await elegirABeto();
  await pulsar('Enter');
  await dice(pagina.getByRole('alert')).toMatch(/todavía se debe: ANA RUIZ.*Terminá primero la devolución/s);

  // Taking the new saw out leaves the return alone. Its 1,000 go against Ana's debt, so there is
  // no money to hand over and both balances end at 0.
  await pulsar('Delete', 'Enter');
  await dialogo('No queda nada para devolver');
  await pulsar('Enter');
  await registrada(2);
  expect(await deben()).toEqual([0, 0]);
  await escanear(sierra.codigo);
  await total('$ 1.000,00');
  await elegirABeto();
  await pulsar('Enter');
  await dialogo('¿Cómo paga?');
  await pulsar('f', 'Enter');
  await registrada(3);
  // Beto now owes the 1,000 pesos, which are 100,000 cents. The saw went out, came back and went
  // out again, so the stock is just one below where it began.
  expect([await deben(), await sierra.stock()]).toEqual([[0, 100_000], 19]);
});

test('Enter goes from one amount that comes back to the next, and adds no other article', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { dueno } = comercio;
  const vendidos = [];
  for (const [i, nombre] of ['Sierra', 'Tornillo', 'Pinza', 'Clavo'].entries())
    vendidos.push(await cargar(dueno, nombre, 100, `779000100004${i}`));
  // Five each of the first three are sold. The fourth article stays in the catalogue only, where a
  // stray Enter or digit could wrongly pick it up.
  const items = vendidos.slice(0, 3).map(({ id }) => ({ varianteId: id, cantidad: 5 }));
  await dueno.post('/ventas', { items });
  const { pagina, teclear } = await puestoDe(comercio, dueno, '/vender?cambio=1');
  // Keys go to whatever has the focus, so typing may start only once the first amount has it.
  await pagina.getByLabel('Cuánto vuelve de Sierra').and(pagina.locator(':focus')).waitFor();
  // One saw, no screws and four pliers: the second Enter passes over the field left blank. Five
  // pieces at 100 pesos make the 500 expected below.
  await teclear('1\n\n4\n');
  await dice(pagina.locator('[aria-label=Cobro]').getByLabel('A favor del cliente')).toContain('$ 500,00');
});
