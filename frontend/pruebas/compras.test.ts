/*
 * Takes a shop's purchases from the suggested order to the payment, and checks that stock, prices,
 * debt and the till agree at the end. Nearly all tests start from `kiosco`, which joins the shop's
 * data, the page and a few shortcuts into one object. The screen is worked by keys and reader,
 * while `stock()`, `saldo()` and `enCaja()` tell what was stored. The till begins with 50_000
 * centavos and the articles cost $ 10,00, so most of the expected numbers can be worked out from
 * the quantities.
 */
import { expect, test } from 'vitest';
import { tiendaQueCompra } from '#pruebas/compras.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { demorar } from './mostrador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

const [YERBA, FIDEOS, ALFAJOR] = ['7790000000010', '7790000000027', '7790000000034'];

/** A kiosk that is short of two of its supplier's three articles, with $ 500 in the till. */
async function kiosco(camino: string) {
  const comercio = await comercioConPantallas('kiosco');
  const tienda = tiendaQueCompra(comercio.db);
  // With a minimum of 5 for each, the stocks of 2 and 0 are short and the 20 is not. The
  // suggestion fills up to 10: 8 of Yerba and 10 of Fideos, which makes $ 180,00.
  const cargar = (nombre: string, codigo: string, stockInicial: number) =>
    tienda.articulo(nombre, { proveedorId: tienda.sur, stockMinimo: 5, stockInicial, codigos: [{ codigo }] });
  const articulos = {
    yerba: cargar('Yerba', YERBA, 2),
    fideos: cargar('Fideos', FIDEOS, 0),
    alfajor: cargar('Alfajor', ALFAJOR, 20),
  };
  // Opened before the page is, so the screens find an open till from the start.
  await comercio.dueno.post('/caja/abrir', { inicialCentavos: 50_000 });
  const puesto = await puestoDe(comercio, comercio.dueno, camino);
  const { pagina } = puesto;
  return {
    ...tienda,
    ...puesto,
    ...articulos,
    dueno: comercio.dueno,
    // A name given as a string matches any part of the dialog's name, whatever its case. Tests
    // that need its beginning pass a pattern with `^`.
    dialogo: (name: string | RegExp) => pagina.getByRole('dialog', { name }),
    /** Waits for the field that the keys go to. */
    enCampo: (nombre: string | RegExp) => pagina.getByLabel(nombre).and(pagina.locator(':focus')).waitFor(),
  };
}

test('what is short is ordered, arrives in part at a new cost, and is paid, by keyboard and reader', async () => {
  const t = await kiosco('/compras/sugerido');
  const { pagina, pulsar, teclear, escanear, dialogo, enCampo, yerba, fideos, alfajor } = t;

  await dice(pagina.getByRole('main')).toContain('2 productos por $ 180,00');
  expect(await t.barreras()).toEqual([]);
  await pulsar('Enter');
  await enCampo('Cuánto pedís');
  // Fideos goes from the suggested 10 to 12, and the order from $ 180,00 to $ 200,00.
  await teclear('12');
  await pulsar('Enter', 'F4');
  await dice(dialogo('Pedido N.º 1 · Distribuidora Sur')).toContain('$ 200,00');
  const papel = await t.impreso(() => pulsar('Control+p'));
  expect(papel).toMatch(/Distribuidora Sur.*Fideos.*>12<.*Yerba.*>8</);

  await pulsar('F4');
  await pagina.getByRole('heading', { name: 'Recibir el pedido N.º 1' }).waitFor();
  // Each article gets its quantity and, where it has changed, its cost. Fideos was ordered and
  // didn't come; Alfajor came without being ordered. That makes 6 × 14 + 3 × 10 = $ 114,00.
  for (const [codigo, nombre, escrito] of [
    [FIDEOS, 'Fideos', ['0']],
    [YERBA, 'Yerba', ['6', '14']],
    [ALFAJOR, 'Alfajor', ['3']],
  ] as const) {
    await escanear(codigo);
    await enCampo(`Cantidad de ${nombre}`);
    for (const cifra of escrito) {
      await teclear(cifra);
      await pulsar('Enter');
    }
  }
  // What has been received so far must survive a reload, or the total below would be lost.
  await pagina.reload();
  await dice(pagina.getByRole('status', { name: 'Total' })).toBe('$ 114,00');
  expect(await t.barreras()).toEqual([]);

  await pulsar('Enter');
  await enCampo('Comprobante');
  // An Enter while the button is disabled would do nothing, so the test waits for it to be enabled
  // before going on with the keys.
  await pagina.getByRole('button', { name: 'Confirmar', disabled: false }).waitFor();
  await pulsar('Tab');
  await teclear('A-77');
  await pulsar('Tab', 'ArrowRight', 'Tab');
  // Of the 114 just 14 is paid now, which leaves the 100 that the supplier's account shows later.
  await teclear('14');
  expect(await t.barreras()).toEqual([]);
  await pulsar('Enter');
  await dice(dialogo(/revisá los precios/)).toContain('de $ 10,00 a $ 14,00');
  await pagina.getByRole('button', { name: 'Guardar la compra', disabled: false }).waitFor();
  // Holds the saving back, so that the second Enter falls while the first is still under way. A
  // single purchase may come of both.
  const soltar = await demorar(pagina, '/compras');
  await pulsar('Enter', 'Enter');
  soltar();

  const compra = dialogo('Compra N.º 1 · Distribuidora Sur');
  await dice(compra).toContain('No llegó · pediste 12');
  // Stock is 2 + 6, 0 and 20 + 3. Yerba's cost rose to 14 and its price follows, to 21.
  expect([yerba.stock(), fideos.stock(), alfajor.stock(), yerba.precios()]).toEqual([8, 0, 23, [1400, 2100]]);
  expect((await t.dueno.get('/compras')).cuerpo).toMatchObject([{ remito: 'A-77', pagadoCentavos: 1400 }]);

  await compra.getByRole('link', { name: 'Distribuidora Sur' }).focus();
  await pulsar('Enter');
  // Anchored, because the name of the purchase's dialog contains the supplier's too.
  const cuenta = dialogo(/^Distribuidora Sur/);
  await dice(cuenta).toContain('Le debés $ 100,00');
  await pulsar('F4');
  await enCampo('Cuánto le pagás');
  await pulsar('Enter');
  await dice(cuenta).toContain('No le debés nada');
  // Both payments came out of the till: 1.400 with the purchase and 10.000 from the account.
  expect([t.saldo(), t.enCaja()]).toEqual([0, 50_000 - 11_400]);
});

test('an article that the shop never had is loaded while it is bought, and its purchase asks who is owed', async () => {
  const { pagina, pulsar, teclear, dialogo, enCampo, dueno } = await kiosco('/compras/nueva');
  await enCampo('Productos');
  await teclear('garrapiñada');
  // The search takes a moment, and Enter picks the option: it has to be there first.
  await pagina.getByRole('option', { name: 'Cargar «garrapiñada»' }).waitFor();
  await pulsar('Enter');
  await enCampo('Precio de venta');
  await teclear('900');
  await pulsar('Enter');
  await enCampo('Cantidad de Garrapiñada');
  // One more came free: that is no 121.
  await teclear('12+1\n500+21%\n');
  await pulsar('Enter');
  // Both sums are refused, and the focus is back on the first wrong field, where the corrected
  // numbers are typed.
  await enCampo('Cantidad de Garrapiñada');
  await dice(pagina.getByRole('list', { name: 'Renglones' })).toMatch(
    /Escribí un número entero.*Revisá el número/s,
  );
  await teclear('3\n500\n');
  await pulsar('Enter');
  // What stays unpaid must be owed to somebody, so a supplier is required here. Once all of it is
  // paid, the same purchase goes through without one.
  await pagina.getByLabel('Nada: queda a pagar').check();
  await pagina.getByRole('button', { name: 'Confirmar' }).click();
  await dice(dialogo(/^Compra por/).getByRole('alert')).toContain('Falta completar: Proveedor.');
  await pagina.getByLabel('Todo', { exact: true }).check();
  await pulsar('Enter');
  await pagina.getByRole('button', { name: 'Guardar la compra' }).click();
  await dialogo(/^Compra N.º 1/).waitFor();
  const { productos } = (await dueno.get('/productos?q=garrapiñada')).cuerpo;
  expect(productos).toMatchObject([{ nombre: 'Garrapiñada', stock: 3, costoCentavos: 50_000 }]);
});

test('by Enter alone, two suppliers who deliver in turn raise a price once', async () => {
  const { pagina, pulsar, teclear, escanear, dialogo, enCampo, articulo } = await kiosco('/compras/nueva');
  const codigo = '7790000000041';
  const alimento = articulo('Alimento', { costoCentavos: 0, precioCentavos: 13_600, codigos: [{ codigo }] });
  // The first cost sets no new price. At 78 the price keeps its proportion to 70: 13.600 × 78 / 70
  // is 15.154, which goes up to 15.200. Going back to 70 leaves it there, and the next 78 must not
  // raise it again, or the price would climb with each turn.
  for (const [i, costo] of [70, 78, 70, 78, 70, 78].entries()) {
    if (i > 0) await pagina.goto(new URL('/compras/nueva', pagina.url()).href);
    await enCampo('Productos');
    await escanear(codigo);
    await enCampo('Cantidad de Alimento');
    await teclear(`1\n${costo}\n`);
    await pulsar('Enter');
    await pagina.getByRole('button', { name: 'Confirmar', disabled: false }).waitFor();
    await pulsar('Enter');
    await pagina.getByRole('button', { name: 'Guardar la compra', disabled: false }).waitFor();
    await pulsar('Enter');
    await dialogo(`Compra N.º ${i + 1}`).waitFor();
    expect(alimento.precios()).toEqual([costo * 100, i === 0 ? 13_600 : 15_200]);
  }
});

test('whoever types a purchase that stock counts may have found is asked of each, and two Enters answer nothing', async () => {
  const { pagina, pulsar, teclear, escanear, dialogo, enCampo, dueno, alfajor } =
    await kiosco('/compras/nueva');
  // The stock starts at 20. The first count finds 44 and the second 68, each 24 more than was
  // known, which is just what the purchase below brings. So either count may have found it
  // already.
  for (const [nombre, cantidad] of [
    ['Ayer', 44],
    ['Hoy', 68],
  ]) {
    const recuento = `/recuentos/${(await dueno.post('/recuentos', { nombre })).cuerpo.id}`;
    await dueno.post(`${recuento}/contar`, { varianteId: alfajor.varianteId, cantidad });
    await dueno.post(`${recuento}/aplicar`, { conMovido: true });
  }

  await enCampo('Productos');
  await escanear(ALFAJOR);
  await enCampo('Cantidad de Alfajor');
  await teclear('24');
  await pulsar('F4');
  await pagina.getByRole('button', { name: 'Confirmar', disabled: false }).waitFor();
  // Presses the keys with nothing awaited in between but the presses, as an impatient hand would.
  // The second Enter reaches the question as it opens, and must not answer it.
  const dosVeces = async () => {
    await pagina.keyboard.press('Enter');
    await pagina.keyboard.press('Enter');
  };
  await dosVeces();
  const pregunta = dialogo('¿Esta mercadería ya estaba cuando contaron?');
  await dice(pregunta).toMatch(/«Hoy».* encontró de más: Alfajor \(24\)/);
  await pulsar('F6');
  await dice(pregunta).toMatch(/«Ayer».* encontró de más: Alfajor \(24\)/);
  // Gives the question time to count as read. After that an Enter does answer it.
  await pagina.waitForTimeout(600);
  await dosVeces();
  await dialogo(/^Compra N.º 1/).waitFor();
  // It would be 92 had the 24 been added to what the counts had already found.
  expect(alfajor.stock()).toBe(68);
});

test('a long order is received past its deleted article, and asks for a cost that is far down', async () => {
  const t = await kiosco('/compras');
  const { pagina, pulsar, teclear, dialogo, enCampo, yerba, fideos, alfajor } = t;
  // 62 lines: the first will be deleted, and the last has no cost, so the one that needs attention
  // is at the far end of the list.
  const renglones = [fideos.renglon(1), ...Array(60).fill(yerba.renglon(1)), alfajor.renglon(2, 0)];
  await t.dueno.post('/compras/pedidos', { proveedorId: t.sur, renglones });
  // Written straight to the database, after the order was made, so the order keeps a line whose
  // article is no longer in the catalogue.
  t.db.exec(`UPDATE productos SET activo = 0 WHERE id = ${fideos.id}`);
  await pagina.goto(new URL('/compras/1', pagina.url()).href);
  await dice(dialogo(/^Pedido N.º 1/)).toContain('se borró del catálogo');

  await pulsar('F4');
  await pagina.getByRole('heading', { name: 'Recibir el pedido N.º 1' }).waitFor();
  // Instead of closing, this leads to the missing cost, although 60 lines come before it.
  await pulsar('F4');
  await enCampo('Costo de Alfajor');
  await teclear('10');
  await pulsar('F4');
  // The till hasn't that much, so nobody pays out of it by Enter alone.
  const confirmar = pagina.getByRole('button', { name: 'Confirmar', disabled: false });
  // 60 × 10 + 2 × 10 makes $ 620,00, and the till has $ 500,00.
  await confirmar.waitFor();
  await pulsar('Enter');
  await dice(dialogo(/^Compra por/)).toContain('Falta completar: Qué pagás ahora.');
  await pulsar('Space', 'Enter');
  await dice(dialogo(/^Compra N.º 1/)).toContain('No llegó · pediste 1');
  // The deleted article isn't received: its stock stays at 0 and the purchase says that it didn't
  // arrive. The rest comes in, 2 + 60 and 20 + 2, and the till is untouched.
  expect([yerba.stock(), fideos.stock(), alfajor.stock(), t.enCaja()]).toEqual([62, 0, 22, 50_000]);
});

test('what has come in sizes since it was ordered is received in the one that somebody says', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { db, dueno } = comercio;
  const { articulo, sur } = tiendaQueCompra(db);
  const remera = articulo('Remera');
  await dueno.post('/compras/pedidos', { proveedorId: sur, renglones: [remera.renglon(6)] });
  const variantes = ['S', 'M'].map((talle) => ({ talle }));
  // The sizes are added after the order, whose line therefore still points to the article without
  // a size.
  await dueno.patch(`/productos/${remera.id}`, { variantes });
  const { pagina, pulsar, barreras } = await puestoDe(comercio, dueno, '/compras/1');
  await pagina.getByRole('dialog', { name: /^Pedido N.º 1/ }).waitFor();
  await pulsar('F4');
  await dice(pagina.getByRole('main')).toContain('Falta el talle o el color');
  // Asking to finish again doesn't get past the missing size, and leads to the choice.
  await pulsar('F4');
  await pagina.getByText('Elegí el talle').waitFor();
  expect(await barreras()).toEqual([]);
  await pulsar('ArrowDown', 'Enter');
  await pagina.getByLabel('Nada: queda a pagar').check();
  await pulsar('Enter');
  await dice(pagina.getByRole('dialog', { name: /^Compra N.º 1/ })).toContain('Remera · M');
  // The first row is what the article had before its sizes, then S and M. All 6 went to the M that
  // was chosen.
  expect(columna(db, sql`SELECT stock FROM variantes ORDER BY id`)).toEqual([0, 0, 6]);
});

test('a purchase that is loaded anew after its till was counted is not paid out of the next one by Enter alone', async () => {
  const t = await kiosco('/compras/nueva');
  const { pagina, pulsar, teclear, dialogo, enCampo, yerba, dueno } = t;
  const { compra } = t.recibir([yerba.renglon(3)], { medio: 'efectivo' });
  // The order matters: the $ 30,00 left the till that is closed here, and the purchase is undone
  // while the next one is open. The money can't go back into a counted till, so it becomes credit
  // with the supplier.
  t.cerrarLaCaja();
  await dueno.post('/caja/abrir', { inicialCentavos: 50_000 });
  await dueno.post(`/compras/${compra.id}/anular`);

  await enCampo('Productos');
  await t.escanear(YERBA);
  await enCampo('Cantidad de Yerba');
  await teclear('2');
  await pulsar('F4');
  const cierre = dialogo(/^Compra por/);
  await cierre.getByLabel('Proveedor', { exact: true }).selectOption('Distribuidora Sur');
  await dice(cierre).toContain('Tenés $ 30,00 a favor: se usa para lo que quede a pagar.');
  // With that credit no way of paying is chosen beforehand, so confirming asks for one.
  await pagina.getByRole('button', { name: 'Confirmar' }).click();
  await dice(cierre).toContain('Falta completar: Qué pagás ahora.');
  await cierre.getByLabel('Nada: queda a pagar').check();
  await pulsar('Enter');
  await dialogo('Compra N.º 2 · Distribuidora Sur').waitFor();
  // The new purchase is 2 × 10 = $ 20,00 and uses part of the $ 30,00 in favour, which leaves
  // -1000. The second till keeps all it had.
  expect([t.saldo(), t.enCaja()]).toEqual([-1000, 50_000]);
});

test('what a purchase took out of the till comes back where it was entered twice, and goes out once where it is entered anew', async () => {
  const t = await kiosco('/compras');
  const { pagina, pulsar, dialogo, yerba } = t;
  // Each one brings 3 and takes $ 30,00 in cash. After two, the stock is 8 and the till has
  // 44_000.
  const recibir = () => t.recibir([yerba.renglon(3)], { medio: 'efectivo', proveedorId: null });
  recibir();
  recibir();
  const anular = async (id: number) => {
    await pagina.goto(new URL(`/compras/${id}`, pagina.url()).href);
    await dice(dialogo(`Compra N.º ${id}`)).toContain('Anular');
    await pulsar('Delete');
    // Hands back the expectation without a matcher, which the caller adds. Hence the two awaits:
    // one for the steps up to the question, the other for the check.
    return dice(dialogo(`¿Anular la compra N.º ${id}?`));
  };
  await (await anular(2)).toContain('Si se cargó dos veces, deshacé la carga');
  expect(await t.barreras()).toEqual([]);
  // Undoes the loading that was entered twice: 3 units leave the stock and $ 30,00 return to the
  // open till.
  await pulsar('F7');
  await expect.poll(() => [yerba.stock(), t.enCaja()]).toEqual([5, 47_000]);
  // From here on the till has been counted, so undoing the first purchase takes its 3 units off
  // the stock but gives no cash back.
  t.cerrarLaCaja();
  await (await anular(1)).toMatch(/no vuelven a la caja\. Si la cargás de nuevo, elegí "Otro medio"/);
  await pulsar('Enter');
  await expect.poll(() => yerba.stock()).toBe(2);
});

test('what somebody paid out of the till and noted there leaves it once, whatever form it is entered in later', async () => {
  const t = await kiosco('/caja');
  const { pagina, pulsar, teclear, dialogo, enCampo } = t;
  await pagina.getByRole('button', { name: 'Retiro o gasto' }).click();
  await enCampo('Importe');
  // Each line break is an Enter: the amount, then what it was for, then saved. This is the one
  // time that the $ 30,00 leave the till.
  await teclear('30\nLechero\n');
  await expect.poll(t.enCaja).toBe(47_000);

  const irA = (camino: string) => pagina.goto(new URL(camino, pagina.url()).href);
  await irA('/compras/nueva');
  await enCampo('Productos');
  await t.escanear(YERBA);
  await enCampo('Cantidad de Yerba');
  await teclear('3');
  await pulsar('F4');
  // The purchase comes to 3 × 10, the very amount that was noted, so the screen offers it as money
  // already taken out.
  await dice(dialogo('Compra por $ 30,00')).toContain('ANA GÓMEZ ya sacó $ 30,00 de la caja: "Lechero".');
  await pulsar('Enter');
  await dialogo(/^Compra N.º 1/).waitFor();

  // Bought without paying, so that there is a debt of $ 30,00 to settle from the supplier's
  // account.
  t.recibir([t.yerba.renglon(3)], { pagoCentavos: 0 });
  await irA('/proveedores');
  await pagina.getByText('A pagar', { exact: true }).click();
  await pagina.getByRole('grid', { name: 'A pagar' }).focus();
  await pulsar('Enter');
  await dialogo('Distribuidora Sur').waitFor();
  await pulsar('F4');
  await dice(dialogo(/^Pagarle/)).toContain('Si fue para esto, no salen otra vez.');
  await pulsar('Control+Enter');
  await expect.poll(t.saldo).toBe(0);

  await irA('/gastos');
  await dice(pagina.getByRole('main')).toContain('No hay gastos en esos días');
  await pulsar('F2');
  await enCampo(/^Importe/);
  await teclear('30');
  await dice(dialogo('Anotar un gasto')).toContain('no salen otra vez');
  // Choosing the till by hand overrides what was offered, and the notice has to say that the money
  // would then leave twice. The form isn't saved, so the till stays at 47_000.
  await dialogo('Anotar un gasto').getByLabel('Cómo se pagó').selectOption('Efectivo de la caja');
  await dice(dialogo('Anotar un gasto')).toContain('Así salen otra vez.');
  expect(t.enCaja()).toBe(47_000);
});

test('an expense of today leaves the till where that has it, and stays in a closed one', async () => {
  // The clock is set before the shop is made, so the till and the expenses all fall on the same
  // day.
  enElMomento('2026-03-31T12:00');
  const t = await kiosco('/gastos');
  const { pagina, pulsar, teclear, dialogo, enCampo } = t;
  await dice(pagina.getByRole('main')).toContain('No hay gastos en esos días');
  await pulsar('F2');
  await enCampo(/^Importe/);
  await teclear('120');
  // The options of a closed list aren't visible, so it waits for this one to be attached. Without
  // it the letter L below would have nothing to choose.
  await pagina.getByRole('option', { name: 'Luz' }).waitFor({ state: 'attached' });
  await pulsar('Tab', 'L');
  await dice(dialogo('Anotar un gasto')).toContain('La plata sale de la caja.');
  expect(await t.barreras()).toEqual([]);
  await pulsar('Enter');
  await dice(pagina.getByRole('region', { name: 'Por categoría' })).toMatch(/Luz\s+\$ 120,00/);
  expect(t.enCaja()).toBe(38_000);
  await pulsar('F2');
  await enCampo(/^Importe/);
  // After the first expense the till has $ 380,00. One centavo more than that no longer fits, so
  // the expense is noted without touching it.
  await teclear('380,01');
  await dice(dialogo('Anotar un gasto')).toContain('No toca la caja.');
  await pulsar('Tab', 'A', 'Enter');
  await pagina.getByText('Gasto de $ 380,01 anotado').waitFor();
  await dice(pagina.getByRole('grid')).toMatch(/380,01.*120,00/s);
  expect(t.enCaja()).toBe(38_000);
  // The newest expense is on top, so this goes down to the one of $ 120,00, which did come out of
  // the till.
  await pulsar('ArrowDown');

  t.cerrarLaCaja();
  await pulsar('Enter');
  await dialogo('Gasto de $ 120,00').waitFor();
  await pulsar('F8');
  await pagina.getByText('Su caja ya se cerró y queda como se contó.').waitFor();
});

test('whoever adds a supplier on the way goes on with the purchase by keyboard', async () => {
  const { pagina, pulsar, teclear, dialogo, enCampo } = await kiosco('/compras/nueva');
  const agregar = async (nombre: string) => {
    // While the purchase is being closed there may be two buttons with this name, one on the page
    // and one in the dialog. The last is the one in front.
    await pagina.getByRole('button', { name: 'Nuevo proveedor' }).last().click();
    await dialogo('Nuevo proveedor').waitFor();
    await teclear(nombre);
    await pulsar('Enter');
  };
  await agregar('Norte');
  // Where the focus goes afterwards depends on where the supplier was added: to the search from
  // the page, and to the supplier field from the closing dialog.
  await enCampo('Productos');
  await teclear('Yerba');
  await pagina.getByRole('option', { name: /^Yerba/ }).waitFor();
  await pulsar('Enter');
  await enCampo('Cantidad de Yerba');
  await pulsar('F4');
  await dialogo(/^Compra por/).waitFor();
  await agregar('Oeste');
  await enCampo('Proveedor');
  await pulsar('Enter');
  // The supplier added last is the one that counts, not the one chosen at the start.
  await dialogo('Compra N.º 1 · Oeste').waitFor();
});

test('a supplier that was deleted while it was owed is paid from "A pagar", in cash only where the till had all that was shown', async () => {
  const { pagina, pulsar, teclear, yerba, recibir, saldo, enCaja, dialogo, sur, dueno } =
    await kiosco('/proveedores');
  // 51 × 10 makes a debt of $ 510,00, just over the $ 500,00 in the till. That is why the form
  // doesn't offer cash at first.
  recibir([yerba.renglon(51)], { pagoCentavos: 0 });
  await dueno.post(`/proveedores/${sur}/borrar`);
  await pagina.getByText('A pagar', { exact: true }).click();
  await pagina.getByRole('grid', { name: 'A pagar' }).focus();
  await pulsar('Enter');
  await dice(dialogo('Distribuidora Sur')).toContain('Borrado');
  await pulsar('F4');
  await dialogo('Pagarle a Distribuidora Sur').waitFor();
  // The till would have that much, but it was told that it isn't touched.
  await teclear('100\n');
  // The $ 100,00 would fit in the till, but the form had been opened for 510 and said that it
  // wouldn't touch it. A smaller amount doesn't change that.
  await pagina.getByText(/Pago anotado\. Le quedás debiendo/).waitFor();
  expect(enCaja()).toBe(50_000);
  await dice(dialogo('Distribuidora Sur')).toContain('Le debés $ 410');
  await pulsar('F4');
  await dialogo('Pagarle a Distribuidora Sur').waitFor();
  // Now the 410 that is shown does fit, so it is paid in cash: 50_000 - 41_000 leaves 9000.
  await pulsar('Control+Enter');
  await pagina.getByText('Pago anotado. Quedás al día.').waitFor();
  expect([saldo(), enCaja()]).toEqual([0, 9000]);
});
