/*
 * Checks that keys and scans made while an answer of the service is outstanding are kept, in their
 * order, and applied once it comes. `demorar` holds back the answers to one path and gives back
 * the function that lets them go, so what stands between it and `contestar()` is typed ahead;
 * `demorarTodo` makes the answers late instead. The result is read from the screen and from the
 * sales that the service registered. Their numbers run on within a test, so the later steps of a
 * long test depend on the earlier ones.
 */
import { expect, test } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { cargar, demorar, mirarMostrador, vendido } from './mostrador.ts';
import { ahora, demorarTodo } from './navegador.ts';
import { comercioConPantallas, puestoDe } from './puesto.ts';

test('what is typed ahead of a slow service does what it would have done with a fast one', async () => {
  const comercio = await comercioConPantallas('general');
  const { dueno } = comercio;
  const { codigo: pan } = await cargar(dueno, 'Pan', 100, '7790000000017');
  const { codigo: dulce } = await cargar(dueno, 'Dulce', 1000, '7790000000024');
  const { pagina, escanear, teclear, pulsar, impreso } = await puestoDe(comercio, dueno, '/vender');
  const { listo, dialogo, registrada, total, sinDialogo } = mirarMostrador(pagina);
  await listo();

  // Two of them, by transfer, no, by debit card. In the search box, "d" would sell the jam.
  let contestar = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(pan);
  // `+` makes it two, Enter asks how to pay and `t` picks transfer, which the later `d` has to
  // override: sale 1 is looked up at the end for that.
  await pulsar('+', 'Enter', 't');
  await pagina.waitForTimeout(600);
  await pulsar('d', 'Enter');
  contestar();
  await registrada(1);

  // Five of them and one more, and not two of what comes next; the till is open, so F2 is the line's.
  contestar = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(pan);
  // F2 sets the line to 5 and `+` makes it 6. The jam is scanned after that, so the sale reads '6
  // Pan, 1 Dulce'.
  await pulsar('F2', '5', 'Enter', '+');
  await escanear(dulce);
  await pulsar('F9');
  contestar();
  await registrada(2);

  // Nobody had the answer to the question of an unknown code in mind.
  contestar = await demorar(pagina, '/productos/leer-codigo*');
  await escanear('7790000000031');
  await pulsar('Enter', 'd', 'Enter');
  contestar();
  await dialogo(/7790000000031/);
  await pulsar('Escape');

  // The next customer's sale is charged while the one before is being registered.
  await escanear(dulce);
  await total('$ 1.000,00');
  contestar = await demorar(pagina, '/ventas');
  await pulsar('F9');
  await escanear(pan);
  // The F9 charges sale 4 although sale 3 has no answer yet. F10 and `t` then concern the last
  // sale, so the dialog has to say 4 and not 3.
  await pulsar('F9', 'F10', 't');
  contestar();
  await dialogo('Venta N.º 4');

  await pulsar('Escape');
  await escanear(pan);
  await total('$ 100,00');
  contestar = await demorar(pagina, '/ventas');
  // The answer is let go inside the callback, so that Control+p comes while the F9 is still
  // registering the sale whose ticket it has to print.
  const ticket = await impreso(async () => {
    await pulsar('F9', 'Control+p');
    contestar();
  });
  expect(ticket).toContain('Pan');

  // The till hasn't read its settings yet.
  contestar = await demorar(pagina, '/ventas/config');
  await pagina.reload();
  await pagina.getByRole('main').getByRole('status', { name: 'Cargando' }).waitFor();
  await escanear(pan);
  await teclear('dulce\n');
  await pulsar('F9');
  contestar();
  await registrada(6);

  // The next customer's article comes before the first one's is read, and each pays what is theirs.
  contestar = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(pan);
  // The first Enter asks how to pay and the second accepts what is offered. That ends sale 7 with
  // the bread alone, and the jam starts sale 8.
  await pulsar('Enter', 'Enter');
  await escanear(dulce);
  await pulsar('Enter', 'd', 'Enter');
  contestar();
  await registrada(8);

  // What comes before the question is answered goes to the sale, which nobody has charged.
  contestar = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(pan);
  await pulsar('Enter', 'd');
  await escanear(dulce);
  contestar();
  // The scan closes the question and adds to the same sale, 100 and 1000 pesos. It is not charged,
  // so it is missing from the eight below.
  await total('$ 1.100,00');
  await sinDialogo();

  expect(await vendido(dueno)).toEqual([
    '2 Pan',
    '6 Pan, 1 Dulce',
    '1 Dulce',
    '1 Pan',
    '1 Pan',
    '1 Pan, 1 Dulce',
    '1 Pan',
    '1 Dulce',
  ]);
  expect((await dueno.get('/ventas/1')).cuerpo.pagos).toMatchObject([{ medio: 'debito' }]);
});

test.each([0, 250])(
  'a weight or a price belongs to the name before it, with answers %i ms late',
  async (ms) => {
    const comercio = await comercioConPantallas('kiosco');
    const { dueno, db } = comercio;
    producto(db, 'Jamón cocido', { precioCentavos: 1_690_000, unidad: 'kg' });
    const { codigo: pan } = await cargar(dueno, 'Pan', 100, '7790000000017');
    const { pagina, escanear, teclear, pulsar } = await puestoDe(comercio, dueno, '/');
    await demorarTodo(pagina, ms);
    await pagina.getByRole('link', { name: 'Vender' }).waitFor();
    // The till itself opens for the first time.
    await pulsar('F1');
    // `1,5` is a weight because the ham is sold by the kilo, and `1500` a price because no alfajor
    // was loaded. The ham comes to 1.5 times 16900, which is 25350; with 1500 and three breads at
    // 100 the total is 27150.
    await teclear('jamon cocido\n1,5\nalfajor\n1500\n');
    await escanear(pan, pan);
    await teclear('pan\n');
    const { total, registrada, dialogo } = mirarMostrador(pagina);
    await total('$ 27.150,00');
    // Something was forgotten, and how many of it goes back to the sale, too.
    await pulsar('Enter');
    await dialogo('¿Cómo paga?');
    await teclear('12*pan\n');
    await pulsar('F9');
    await registrada(1);
    // Also from a question that asks for no amount.
    await escanear(pan);
    await pulsar('F4');
    await teclear('100\n');
    await total('$ 0,00');
    await pulsar('Enter');
    await dialogo('No queda nada por cobrar');
    await teclear('2*pan\n');
    await pulsar('F9', 'Enter');
    await registrada(2);
    expect(await vendido(dueno)).toEqual(['1.5 Jamón cocido, 1 Alfajor, 15 Pan', '3 Pan']);
  },
);

test('the size that is typed behind the name of an article is its own, also on a slow line', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  const variantes = ['S', 'M'].map((talle) => ({ talle, color: 'Blanco' }));
  await dueno.post('/productos', { nombre: 'Remera', precioCentavos: 100_000, variantes });
  const { pagina, teclear, pulsar } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total, registrada } = mirarMostrador(pagina);
  await listo();
  await demorarTodo(pagina, 250);
  // `m blanco` picks the variant of the shirt and isn't searched as an article of its own, so the
  // total is that of one shirt.
  await teclear('remera\nm blanco\n');
  await total('$ 1.000,00');
  await pulsar('F9');
  await registrada(1);
  expect(await vendido(dueno)).toEqual(['1 Remera · M · Blanco']);
});

test('a key that waited counts, also where a scan comes right behind it, and none waits for an answer that never comes', async () => {
  const comercio = await comercioConPantallas('general');
  const { codigo: pan } = await cargar(comercio.dueno, 'Pan', 100, '7790000000017');
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/vender');
  const { listo, total, dialogo } = mirarMostrador(pagina);
  await listo();
  await pagina.exposeFunction('escanear', () => escanear(pan));
  // A key that the page replays by script has `isTrusted` false, unlike the real press. So the
  // scan starts at the very moment when the waiting `+` is replayed: one bread, one more by the
  // key and one by this scan make 300.
  await pagina.evaluate("addEventListener('keydown', (e) => e.key === '+' && !e.isTrusted && escanear())");
  const contestar = await demorar(pagina, '/productos/leer-codigo*');
  await escanear(pan);
  await pulsar('+');
  contestar();
  await total('$ 300,00');

  await pagina.clock.install();
  // Nothing keeps the function that would let this answer go, so it never comes. After 11 seconds
  // the page gives up what was typed, and F10 has to work again.
  await demorar(pagina, '/productos/leer-codigo*');
  await escanear(pan);
  await teclear('pan');
  await pagina.getByText('Un momento…').waitFor();
  await pagina.clock.fastForward(11_000);
  await pagina.getByText('No se tomó lo que escribiste mientras tanto.').waitFor();
  await pulsar('F10');
  await dialogo('Más opciones');
});

test('an Enter for a list that is still being read waits for its rows', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { id } = await cargar(comercio.dueno, 'Pan', 100, '7790000000017');
  await comercio.dueno.post('/ventas', { items: [{ varianteId: id, cantidad: 1 }] });
  const { pagina, pulsar } = await puestoDe(comercio, comercio.dueno, '/vender');
  const { listo, dialogo } = mirarMostrador(pagina);
  await listo();
  const contestar = await demorar(pagina, '/ventas/1');
  await pulsar('F6', '1', 'Enter');
  contestar();
  await dialogo('¿Qué vuelve de la venta N.º 1?');
});

test('an Enter finds the article that was added since the same words found nothing', async () => {
  const comercio = await comercioConPantallas('general');
  const { pagina, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/vender');
  const { listo, total } = mirarMostrador(pagina);
  await listo();
  await teclear('alfajor');
  await pagina.getByRole('option', { name: 'Vender «alfajor»' }).waitFor();
  await pulsar('Escape');
  await cargar(comercio.dueno, 'Alfajor', 100, '7790000000017');
  // The page has seen an empty result for these same words. Were the Enter to go by that, it would
  // lead to selling a new article rather than the one just added.
  const contestar = await demorar(pagina, '/productos?*');
  await teclear('alfajor');
  await pulsar('Enter');
  contestar();
  await total('$ 100,00');
});

test('an Enter that a busy page hears only after the articles came sells the first, as one before them does', async () => {
  const comercio = await comercioConPantallas('general');
  for (const [i, nombre] of ['Pan', 'Pan dulce'].entries())
    await cargar(comercio.dueno, nombre, 100, `779000000001${i}`);
  const { pagina, teclear } = await puestoDe(comercio, comercio.dueno, '/vender');
  const { listo, total } = mirarMostrador(pagina);
  await listo();
  const contestar = await demorar(pagina, '/productos?*');
  await teclear('pan');
  const antes = ahora();
  await pagina.waitForTimeout(200);
  contestar();
  await pagina.getByRole('option', { name: 'Pan dulce' }).waitFor();
  // Sent when the list is already on the screen, but with the time from before the answer, as a
  // page too busy to hear the key at once would get it.
  await teclear('\n', antes);
  await total('$ 100,00');
});

test('names that are typed on a slow line wait for no answer but their own, and are sold in their turn', async () => {
  const comercio = await comercioConPantallas('general');
  for (const [i, nombre] of ['Pan', 'Dulce'].entries())
    await cargar(comercio.dueno, nombre, 100, `779000000001${i}`);
  const { pagina, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/vender');
  const { listo, total } = mirarMostrador(pagina);
  await listo();
  const fichas: string[] = [];
  pagina.on('request', (r) => /productos\/\d+$/.test(r.url()) && fichas.push(r.url()));
  // Held for good, as its release isn't kept: the sale has to come about without this list.
  await demorar(pagina, '/productos?*limite=20');
  const contestar = await demorar(pagina, '/productos/leer-codigo*');
  for (const nombre of ['pan', 'dulce']) {
    await teclear(nombre);
    await pulsar('Enter');
  }
  await expect.poll(() => fichas.length).toBe(1);
  await pagina.getByText('Un momento…').waitFor();
  contestar();
  await total('$ 200,00');
});

test('a sale is charged by the key that came while its customer, or a new article, was still on its way', async () => {
  const comercio = await comercioConPantallas();
  const { dueno } = comercio;
  const { codigo: pan } = await cargar(dueno, 'Pan', 100, '7790000000017');
  const { id: eva } = (await dueno.post('/clientes', { nombre: 'Eva Paz' })).cuerpo;
  const { pagina, escanear, pulsar, teclear } = await puestoDe(comercio, dueno, '/vender');
  const { listo, total, dialogo, registrada } = mirarMostrador(pagina);
  await listo();

  await escanear(pan);
  await total('$ 100,00');
  await pulsar('Enter', 'f');
  await pagina.getByLabel('A quién').waitFor();
  let contestar = await demorar(pagina, '/clientes?*');
  await teclear('eva');
  // The first Enter picks Eva from a list that hasn't come, the second charges. Her balance of 100
  // pesos shows that the sale went to her account.
  await pulsar('Enter', 'Enter');
  contestar();
  await registrada(1);
  expect((await dueno.get(`/clientes/${eva}`)).cuerpo.cliente.saldoCentavos).toBe(100_00);

  await escanear(pan);
  await total('$ 100,00');
  await pulsar('Enter', 'f');
  await teclear('zoe');
  await pagina.getByRole('option', { name: 'Agregar a ZOE' }).waitFor();
  contestar = await demorar(pagina, '/clientes');
  // Here it is the adding of the customer that is slow: one Enter adds her and the next one
  // charges, before the service has answered.
  await pulsar('ArrowDown', 'Enter', 'Enter');
  contestar();
  await registrada(2);

  await teclear('alfajor\n');
  await dialogo('Vender un producto nuevo');
  contestar = await demorar(pagina, '/productos/desde-caja');
  await teclear('500');
  // Enter creates the article at 500 and F9 charges a sale that doesn't hold it yet.
  await pulsar('Enter', 'F9');
  contestar();
  await registrada(3);
  expect(await vendido(dueno)).toEqual(['1 Pan', '1 Pan', '1 Alfajor']);
});
