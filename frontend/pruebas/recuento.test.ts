/*
 * Takes stock counts from the keys and scanner passes of a person at the screen down to the stock
 * in the database. Each test sets up its own business, opens a count, feeds it, and reads the
 * outcome from the page, the service or `leerStock`. Counting leaves the stock alone until the
 * count is applied. The page answers in its own time, so a `dice` or a `waitFor` often stands
 * between one key and the next.
 */
import { expect, test } from 'vitest';
import { causa, producto, unica } from '#pruebas/catalogo.ts';
import { type Llamada, servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { leerStock, moverStock } from '#servidor/lib/catalogo/stock.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { interceptar } from './navegador.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/**
 * Both fideos codes go to one product in the first test. Later tests scan some of these codes in a
 * business that hasn't loaded them, to get the alert for unknown ones.
 */
const [YERBA, FIDEOS, CAJA_DE_FIDEOS] = ['7790387010016', '7790070318398', '17790070318395'];
const [REMERA, JEAN] = ['7790000000010', '7790000000027'];

test('a stock count with the reader loses and doubles no pass, corrects the stock and is undone', async () => {
  const comercio = await comercioConPantallas();
  const { db, dueno } = comercio;
  const variantes = [
    producto(db, 'Yerba', { stockInicial: 10, costoCentavos: 200_000, codigos: [{ codigo: YERBA }] }),
    producto(db, 'Fideos', { stockInicial: 2, codigos: [{ codigo: FIDEOS }, { codigo: CAJA_DE_FIDEOS }] }),
    producto(db, 'Caramelos', { stockInicial: 50 }),
    producto(db, 'Pilas', { stockInicial: 4 }),
    producto(db, 'Velas', { stockInicial: 6 }),
  ].map(unica);
  // Reads the database anew on every call, in the order above: Yerba, Fideos, Caramelos, Pilas,
  // Velas. The lists of five figures below follow it.
  const stocks = () => variantes.map((id) => leerStock(db, id));
  const { pagina, pulsar, teclear, escanear, barreras } = await puestoDe(comercio, dueno, '/recuento');
  const ultimo = pagina.getByRole('status', { name: 'Último contado' });

  await pagina.getByText('Contá lo que hay de verdad').waitFor();
  await pulsar('F2', 'Enter');
  await ultimo.waitFor();

  // The service holds the first pass, counts the third without answering, and never gets the fifth.
  let soltar = () => {};
  const retenida = new Promise<void>((listo) => {
    soltar = listo;
  });
  // Counts requests, not passes: a pass that is sent again gets a new number, so the fault that
  // hit it doesn't hit its repeat.
  let peticiones = 0;
  await interceptar(pagina, '**/contar', async (ruta) => {
    const cual = ++peticiones;
    if (cual === 1) await retenida;
    // `fetch` lets the service do its work, and the abort below keeps the answer from the page.
    // The page can't tell this from a request that never arrived, so its repeat must not count
    // twice.
    if (cual === 3) await ruta.fetch();
    await (cual === 3 || cual === 5 ? ruta.abort() : ruta.continue());
  });
  await escanear(YERBA, FIDEOS, CAJA_DE_FIDEOS, YERBA, '0000000000000', FIDEOS, YERBA);
  // With the first request held, all seven passes are still waiting to be saved, the unknown code
  // among them.
  await dice(ultimo).toContain('Guardando 7');
  soltar();
  // Yerba was passed three times. A lost pass would give 2 here, and one counted again on its
  // repeat 4.
  await dice(ultimo).toMatch(/^3\s+Yerba\s+Lo último/);
  // Two passes of the unit's code and one of the box's make 3, against a stock of 2.
  await dice(pagina.getByRole('row', { name: /Fideos/ })).toMatch(/2\s+3\s+Sobra 1/);
  await dice(pagina.getByRole('alert')).toContain('No encontramos el código 0000000000000.');
  expect(await barreras()).toEqual([]);

  // What is typed between the two F4 is added to the passes: 3 + 5 = 8. The amount given for
  // Caramelos further down is the whole count, 70.
  await pulsar('F4');
  await teclear('5');
  await pulsar('F4');
  await dice(ultimo).toMatch(/^8\s+Yerba/);
  await teclear('caram');
  await pulsar('Enter');
  await pagina.getByLabel('Cuánto hay').waitFor();
  await teclear('70');
  await pulsar('Enter');
  await dice(ultimo).toMatch(/^70\s+Caramelos/);
  await pulsar('F4');
  await pagina.getByRole('button', { name: 'Quitar' }).click();
  // With Caramelos taken out, the last one counted is Yerba again, its 8 untouched. Ctrl+Z then
  // brings back the 70.
  await dice(ultimo).toMatch(/^8\s+Yerba/);
  await pulsar('Control+z');
  await dice(ultimo).toMatch(/^70\s+Caramelos/);
  expect(stocks()).toEqual([10, 2, 50, 4, 6]);

  // Delivered while this screen stood open: its figures know nothing of it.
  const [, , caramelos = 0] = variantes;
  // The stock of Caramelos goes from 50 to 70, which is also what was counted. Whether those 20
  // were on the shelf at the time only the person knows, hence the question.
  moverStock(db, caramelos, 20, causa('compra'));
  const deposito = (await dueno.post('/recuentos', { nombre: 'Depósito' })).cuerpo;
  await dueno.post(`/recuentos/${deposito.id}/contar`, { varianteId: variantes[4], cantidad: 6 });
  await pulsar('F9');
  const duda = pagina.getByRole('radiogroup', { name: /se anotó «De prueba»: Caramelos \(20\)/ });
  await duda.waitFor();
  expect(await duda.getByLabel('Llegaron después').isChecked()).toBe(true);
  await dice(pagina.getByRole('dialog')).toMatch(
    /Depósito, abierto el \d+ de \p{L}+, tiene 1 producto contado\./u,
  );
  await duda.getByLabel('Ya estaban cuando conté').focus();
  // The first Space picks the focused answer, Tab and Space go on to the next control and mark it,
  // and Enter applies the count.
  await pulsar('Space', 'Tab', 'Space', 'Enter');
  await pagina.getByText('Se corrigió el stock de 3 productos').waitFor();
  // Three products change: Yerba 10 to 8, Fideos 2 to 3, and Pilas, which nobody counted, 4 to 0.
  // Caramelos already stood at 70, and Velas, counted only in Depósito, keeps its 6.
  expect(stocks()).toEqual([8, 3, 70, 0, 6]);
  // Missing are 2 of Yerba and 4 of Pilas, 6 in all. The cost is Yerba's alone, 2 × 200,000
  // centavos, as Pilas was loaded without one.
  expect((await dueno.get('/recuentos/diferencias')).cuerpo).toMatchObject([
    { faltantes: 6, sobrantes: 1, costoFaltantesCentavos: 400_000 },
  ]);

  await pulsar('Control+z');
  // Undoing takes back the corrections and not the delivery, so Caramelos stays at 70 and doesn't
  // return to 50.
  await expect.poll(stocks).toEqual([10, 2, 70, 4, 6]);
});

test('what two people counted in two places at once is added up when they say so', async () => {
  const comercio = await comercioConPantallas();
  const { db, dueno } = comercio;
  const varianteId = unica(producto(db, 'Yerba', { stockInicial: 30 }));
  // `Promise.all` keeps the order of the names, whichever request ends first, so `deposito` is the
  // one with 30 and `salon` the one with 5.
  const [deposito, salon] = await Promise.all(
    ['Depósito', 'Salón'].map(async (nombre) => {
      const recuento = `/recuentos/${(await dueno.post('/recuentos', { nombre })).cuerpo.id}`;
      await dueno.post(`${recuento}/contar`, { varianteId, cantidad: nombre === 'Salón' ? 5 : 30 });
      return recuento;
    }),
  );
  await dueno.post(`${salon}/aplicar`, { conMovido: true });
  // The service says `/recuentos/7` where the screen says `/recuento/7`.
  const { pagina, pulsar } = await puestoDe(comercio, dueno, `${deposito?.replace('recuentos', 'recuento')}`);
  await pagina.getByRole('status', { name: 'Último contado' }).waitFor();
  await pulsar('F9');
  const pregunta = pagina.getByRole('radiogroup', { name: /«Salón».* también contó Yerba/ });
  // The arrow key only changes the answer if the cursor is already on the first one, so the focus
  // is waited for too.
  await pregunta.getByLabel('Es lo mismo').and(pagina.locator(':focus')).waitFor();
  await pulsar('ArrowRight', 'Enter');
  await pagina.getByText('Se corrigió el stock de 1 producto').waitFor();
  // Added up, 30 in one place and 5 in the other.
  expect(leerStock(db, varianteId)).toBe(35);
});

test('what was scanned before anybody had loaded it is counted once it is', async () => {
  const comercio = await comercioConPantallas();
  const { dueno } = comercio;
  const { id } = (await dueno.post('/recuentos')).cuerpo;
  const { pagina, pulsar, teclear, escanear } = await puestoDe(comercio, dueno, `/recuento/${id}`);
  await pagina.getByRole('status', { name: 'Último contado' }).waitFor();
  // The last is the scale's label of 1,25 kg.
  await escanear(YERBA, FIDEOS, YERBA, '2000715012501');
  // The `s` flag lets the dots cross line breaks. The latest code comes first, and the two passes
  // of Yerba share one entry.
  await dice(pagina.getByRole('alert')).toMatch(/2000715012501.*7790387010016.*2 veces/s);
  // The shop may have it without that code.
  await dice(pagina.getByRole('alert')).toContain('Buscalo por el nombre o cargalo');
  // Same order as the alert, since F2 takes the first code that waits. Each product must start
  // with what was scanned before it existed.
  for (const [nombre, contado] of [
    ['Queso', '1,25 kg'],
    ['Yerba', 2],
    ['Fideos', 1],
  ]) {
    await pulsar('F2');
    await pagina.getByLabel('Nombre', { exact: true }).and(pagina.locator(':focus')).waitFor();
    await teclear(`${nombre}\n900\n`);
    await dice(pagina.getByRole('status', { name: 'Último contado' })).toMatch(
      new RegExp(`^${contado}\\s+${nombre}`),
    );
  }
  // The alert goes away once no code is left waiting.
  expect(await pagina.getByRole('alert').count()).toBe(0);
});

test('a code of several sizes asks which one is counted, and keeps nothing waiting', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { db, dueno } = comercio;
  // Sold before anybody counted it, and it came in sizes later.
  const remera = producto(db, 'Remera', { codigos: [{ codigo: REMERA }] });
  moverStock(db, unica(remera), -2, causa('venta'));
  const datos = { variantes: ['S', 'M', 'L'].map((talle) => ({ talle, stock: 4 })) };
  await dueno.patch(`/productos/${remera.id}`, datos);
  producto(db, 'Jean', { codigos: [{ codigo: JEAN }] });
  const { id } = (await dueno.post('/recuentos')).cuerpo;
  const { pagina, pulsar, teclear, escanear, barreras } = await puestoDe(comercio, dueno, `/recuento/${id}`);
  const ultimo = pagina.getByRole('status', { name: 'Último contado' });
  await ultimo.waitFor();

  await escanear(REMERA, JEAN, REMERA);
  const pregunta = pagina.getByRole('dialog', { name: 'Remera' });
  await dice(pregunta).toContain('Elegí el talle');
  // Jean is counted while the question about Remera is still open: a pass that needs an answer
  // doesn't hold up those behind it.
  await dice(ultimo).toMatch(/^1\s+Jean/);
  expect(await pregunta.getByRole('row').count()).toBe(4);
  expect(await barreras()).toEqual([]);
  // Remera was scanned twice, so the size is asked twice, and each answer counts 1 for its own
  // size. The `i` flag is there because the size is typed in lower case.
  for (const talle of ['m', 'l']) {
    await teclear(talle);
    await pulsar('Enter');
    await dice(ultimo).toMatch(new RegExp(`^1\\s+Remera · ${talle}`, 'i'));
  }
  await expect.poll(() => pagina.getByRole('dialog').count()).toBe(0);

  // What was loaded for a code is counted, though none of its sizes was given that code.
  await escanear(YERBA);
  await dice(pagina.getByRole('alert')).toContain('Cargarlo');
  await pulsar('F2');
  // Text typed before the form has the cursor would land elsewhere.
  await pagina.getByLabel('Nombre', { exact: true }).and(pagina.locator(':focus')).waitFor();
  await teclear('Medias\n900');
  await pagina.getByRole('button', { name: 'S a XXL' }).click();
  await pulsar('Control+Enter');
  await dice(pagina.getByRole('dialog', { name: 'Medias' })).toContain('Elegí el talle');
  await teclear('xl');
  await pulsar('Enter');
  await dice(ultimo).toMatch(/^1\s+Medias · XL/);
  expect(await pagina.getByRole('alert').count()).toBe(0);
});

test('a count on paper is typed back and read from its photo', async () => {
  const torvelo = await servicioEnLineaIntervenido({ simular: true });
  const esLectura = ({ camino }: Llamada) => camino === '/api/v1/lectura';
  // Used up by the first reading. From then on `shift` gives undefined and the refusal is 'extra',
  // until a request carries `confirmaExtra` and is let through.
  const negativas = [{ motivo: 'no-se-pudo', error: 'La foto salió movida.' }];
  torvelo.intervenir = (llamada) =>
    esLectura(llamada) && !llamada.cuerpo.confirmaExtra
      ? { estado: 402, cuerpo: negativas.shift() ?? { motivo: 'extra' } }
      : undefined;
  // Built directly, because `comercioConPantallas` has no way to pass the service's URL.
  const comercio = await comercioDePrueba('kiosco', {
    urlServicio: torvelo.url,
    carpetaPantalla: CARPETA_PANTALLA,
  });
  const { db, dueno } = comercio;
  const variantes = [
    producto(db, 'Abrelatas', { stockInicial: 50 }),
    producto(db, 'Abrochadora', { stockInicial: 2 }),
    producto(db, 'Aceite 1,5 l', { stockInicial: 4 }),
    producto(db, 'Azúcar 1 kg (simulación)', { stockInicial: 1 }),
    producto(db, 'Yerba suave (simulación)', { stockInicial: 7 }),
  ].map(unica);
  const { id } = (await dueno.post('/recuentos')).cuerpo;
  const { pagina, pulsar, teclear, impreso, barreras } = await puestoDe(
    comercio,
    dueno,
    `/recuento/${id}/hoja`,
  );

  await pagina.getByLabel('Cantidad de Abrelatas').waitFor();
  expect(await impreso(() => pulsar('Control+p'))).toMatch(/>5<.*Yerba suave/);
  // While the browser prints, it takes no keys.
  await pagina.locator('button[data-loading]').waitFor({ state: 'detached' });
  await teclear('48');
  await pulsar('Enter');
  // No Enter follows, so this 0 is still being typed when Escape comes. It has to be kept as a
  // count of zero and not as an empty line, which makes two counted.
  await teclear('0');
  expect(await barreras()).toEqual([]);
  // Leaving in the middle of a line keeps it too.
  await pulsar('Escape');

  await pagina.getByRole('button', { name: 'Contados · 2' }).waitFor();
  await pagina.getByRole('button', { name: 'En papel' }).click();
  await pagina.getByRole('menuitem', { name: 'Leer una foto' }).click();
  const subir = () =>
    pagina
      .locator('input[type=file]')
      .setInputFiles({ name: 'hoja.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('foto') });
  await subir();
  await dice(pagina.getByRole('dialog')).toContain('sale de tu comercio');
  // Choosing the photo sends nothing yet; the reading is only asked for after the Enter that
  // accepts the notice.
  expect(torvelo.llamadas.filter(esLectura)).toEqual([]);
  await pulsar('Enter');
  await dice(pagina.getByRole('alert')).toContain('La foto salió movida.');
  await subir();
  await pagina.getByRole('button', { name: 'Leer igual' }).click();
  await pagina.getByRole('button', { name: 'Yerba suave' }).click();
  expect(await barreras()).toEqual([]);
  await pulsar('F9');

  // The two typed by hand and three from the photo.
  await pagina.getByRole('button', { name: 'Contados · 5' }).waitFor();
  await pulsar('F9', 'Enter');
  await pagina.getByText('Se corrigió el stock de 5 productos').waitFor();
  // 48 and 0 were typed; 12, 20 and 10 come from the simulated reading. All five differ from the
  // initial stock, so five are corrected.
  expect(variantes.map((variante) => leerStock(db, variante))).toEqual([48, 0, 12, 20, 10]);
});
