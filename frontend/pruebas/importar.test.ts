/*
 * Takes spreadsheets and photos through the import screens as a user would, mostly by keyboard,
 * for articles, debts, suppliers, purchases and price lists. Each test sets up its own business,
 * uploads rows built in memory, answers what the screen asks about them and confirms, usually with
 * F9. Many then ask the service what was stored, since the screen alone wouldn't prove it. The
 * keys act on whatever is open or selected at that moment, so the waits between them are part of
 * the steps: without them a key could reach the screen before.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { articulo, comercioQueLee, conCodigo, proveedor } from '#pruebas/planillas.ts';
import { crearLibro, crearXlsx, type Fila } from '#servidor/lib/archivos/planilla/index.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { comercioConPantallas, dice, puestoDe } from './puesto.ts';

/**
 * The workbook is made in memory and handed to the file input, so no file is left on disk. An
 * .xlsx is a zip archive, hence the type.
 */
const subir = async (pagina: Page, filas: readonly Fila[]) =>
  pagina
    .locator('input[type=file]')
    .setInputFiles({ name: 'planilla.xlsx', mimeType: 'application/zip', buffer: await crearXlsx(filas) });

/**
 * The bytes are just the word "foto", so the rows that the tests expect can't come from a picture:
 * they depend on the reader that comercioQueLee sets up.
 */
const fotografiar = (pagina: Page, ...nombres: string[]) =>
  pagina
    .locator('input[type=file]')
    .setInputFiles(nombres.map((name) => ({ name, mimeType: 'image/jpeg', buffer: Buffer.from('foto') })));

/**
 * A row's accessible name joins the text of its cells, so one pattern can span several columns.
 * The patterns distinguish capitals, which tells the sheet's YERBA from an article called Yerba.
 */
const fila = (pagina: Page, name: RegExp) => pagina.getByRole('row', { name });
/**
 * Finds enabled buttons alone, so a click waits while the button is disabled. A plain string
 * matches part of a name and ignores capitals.
 */
const boton = (pagina: Page, name: string) => pagina.getByRole('button', { name, disabled: false });

test('a new owner moves in from the old spreadsheets and the notebook, and takes a mistake back', async () => {
  const comercio = await comercioQueLee(undefined, CARPETA_PANTALLA);
  const { dueno } = comercio;
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, '/productos');
  // The heading is row 1, so Yerba is row 2, the one that the message about the repeated code must
  // name.
  const productos: Fila[] = [
    ['Código', 'Detalle', 'Mostrador', 'Stock'],
    ['7790001', 'Yerba', 4300, 12],
    ['7790002', 'Ya no lo vendo', 100, 0],
    ['7790001', 'Repetido', 1, 1],
  ];

  await boton(pagina, 'Importar desde Excel').click();
  await subir(pagina, productos);
  await dice(fila(pagina, /Repetido/)).toContain('ya aparece en la fila 2');
  await pulsar('F9');
  await pagina.getByText('Listo, ya se importó').waitFor();
  // The first import is taken back so that the same sheet can come in again. Were anything left of
  // it, the list checked after the second import could differ.
  await pulsar('Control+z');

  await subir(pagina, productos);
  // "Mostrador" isn't taken for a price by itself; the row says so until the column is chosen by
  // hand.
  await dice(fila(pagina, /Yerba/)).toContain('sin precio');
  await pulsar('ArrowDown', 'Space');
  await pagina.getByLabel('Mostrador').selectOption('Precio de venta');
  await dice(fila(pagina, /Yerba/)).toContain('Precio $ 4.300,00 · stock 12');
  expect(await barreras()).toEqual([]);
  await pulsar('F9');
  await pagina.getByText('Listo, ya se importó').waitFor();
  // On arrays toMatchObject compares the length too, so exactly one article may be listed: neither
  // the one without stock nor the repeated row. The sheet's 4300 is stored as 430,000 cents.
  expect((await dueno.get('/productos')).cuerpo.productos).toMatchObject([
    { precioCentavos: 430_000, stock: 12 },
  ]);

  await pagina.goto(`${comercio.url}/fiado`);
  await boton(pagina, 'Importar desde Excel').click();
  await fotografiar(pagina, 'hoja 1.jpg', 'hoja 2.jpg');
  // Both pages name the same two people.
  await fila(pagina, /MARTA RÍOS.*Aparece de nuevo más abajo/).waitFor();
  // Two rows down, Enter opens the name for retyping. As Héctor Gil the row no longer repeats
  // another, and it must turn up in the list of debts with its own balance.
  await pulsar('ArrowDown', 'ArrowDown', 'Enter');
  await teclear('Héctor Gil');
  await pulsar('Enter');
  await fila(pagina, /HÉCTOR GIL/).waitFor();
  await pulsar('F9');
  await pagina.getByText('Listo, ya se importó').waitFor();
  await pulsar('Enter');
  await dice(fila(pagina, /HÉCTOR GIL/)).toContain('$ 4.500,00');

  await pagina.goto(`${comercio.url}/proveedores`);
  await boton(pagina, 'Importar desde Excel').click();
  await subir(pagina, [['Empresa'], ['Distribuidora Sur']]);
  // The heading isn't counted: two rows in the sheet make one to import.
  await boton(pagina, 'Importar 1 fila').click();
  await boton(pagina, 'Ver la lista').click();
  await fila(pagina, /Distribuidora Sur/).waitFor();
});

test("a clothes shop's workbook comes in by sizes, and each is found at the till", async () => {
  const comercio = await comercioConPantallas('ropa');
  const { pagina, pulsar, escanear, barreras } = await puestoDe(
    comercio,
    comercio.dueno,
    '/productos/importar',
  );
  // Each odd row tests one decision. Row 4 repeats the barcode of row 3, "consultar" is no price,
  // "Total Black" looks like a total but is an article, and ABRIGOS looks like an article but is a
  // heading. "9.500" is text, so it can be read as 9500 or as 9.50.
  const buffer = await crearLibro([
    {
      nombre: 'Verano',
      filas: [
        ['Código', 'EAN', 'Artículo', 'Talle', 'Precio', 'Unidad'],
        ['R1', '7790001000017', 'Remera', 'S', '9.500', 'UN'],
        ['R1', '7790001000024', 'Remera', 'M', '9.500', 'UN'],
        ['R1', '7790001000024', 'Remera', 'M', '9.500', 'UN'],
        [null, null, 'Pañuelo', null, 'consultar'],
        [null, null, 'Total Black', null, '9.000'],
        [null, null, 'ABRIGOS'],
      ],
    },
    {
      nombre: 'Invierno',
      filas: [
        ['Artículo', 'Precio'],
        ['Campera', 1],
      ],
    },
  ]);
  await pagina
    .locator('input[type=file]')
    .setInputFiles({ name: 'lista.xlsx', mimeType: 'application/zip', buffer });
  await pagina.getByText('"Unidad" no se importa').waitFor();
  expect(await barreras()).toEqual([]);
  // Goes to the other sheet and back, so that what follows also proves that the first one is read
  // again.
  await pagina.getByLabel(/Hoja del archivo/).selectOption('Invierno');
  await fila(pagina, /Campera/).waitFor();
  await pagina.getByLabel(/Hoja del archivo/).selectOption('Verano');
  await dice(fila(pagina, /Total Black/)).toContain('Afuera');
  // F3 brings back what was taken for a total, and ABRIGOS still counts as an article. F4 then
  // leaves out the headings, without which ABRIGOS would be created.
  await pulsar('F3');
  await dice(fila(pagina, /Total Black/)).toContain('Nuevo');
  await dice(fila(pagina, /ABRIGOS/)).toContain('Nuevo');
  await pulsar('F4');
  await dice(fila(pagina, /ABRIGOS/)).toContain('Afuera');
  await pagina.getByLabel('9,500, con decimales').check();
  // Several rows are called Remera, and Playwright refuses to read a locator that matches more
  // than one, hence first().
  await dice(fila(pagina, /Remera/).first()).toContain('$ 9,50');
  await pagina.getByLabel('9500').check();
  await dice(fila(pagina, /Remera/).first()).toContain('$ 9.500,00');
  await pulsar('F9');
  await pagina.getByText('Listo, ya se importó').waitFor();
  await fila(pagina, /El código 7790001000024 ya aparece en la fila 3/).waitFor();
  expect(await barreras()).toEqual([]);
  // After the import the same key has another meaning: it leads to what still has to be completed,
  // here the scarf that came without a price.
  await pulsar('F4');
  await fila(pagina, /Pañuelo.*Para completar/).waitFor();
  expect((await comercio.dueno.get('/productos?q=total')).cuerpo.productos).toHaveLength(1);

  await pagina.goto(`${comercio.url}/vender`);
  // Waits for the till to be drawn; a scan sent sooner could be lost.
  await pagina.getByText('Total', { exact: true }).waitFor();
  await escanear('7790001000024');
  await pagina.getByText('Remera · M').waitFor();
  // R1 is shared by sizes S and M, so it can't decide between them and the till has to ask. The
  // barcode scanned before belongs to M alone.
  await escanear('R1');
  await pagina.getByText('Elegí el talle').waitFor();
});

test("an old program's list comes in with its units, its stock and the VAT that its costs lack", async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { dueno } = comercio;
  await proveedor(dueno, 'Sur');
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, '/productos/importar');
  // Two columns could be the stock, and the costs come without VAT. The length of cable is a
  // fraction, to prove that 200.5 isn't rounded.
  await subir(pagina, [
    ['CODIGO', 'DESCRIPCION', 'U.Med', 'COSTO', 'P.VENTA', 'STOCK', 'Stock Rep.'],
    [1001, 'CABLE UNIPOLAR', 'MT', 613.33, 980, 200.5, 50],
    [1002, 'MARTILLO', 'UN', 8200, 13_500, 6, 2],
  ]);
  // To say what one column is says what the other is.
  await pagina.getByText('¿De qué columna sale "Stock"?').waitFor();
  await pagina.getByRole('combobox', { name: 'Stock Rep.' }).selectOption('Stock mínimo');
  await dice(fila(pagina, /CABLE/)).toContain('stock 200,5');
  await pagina.getByLabel('Sumar 21 % de IVA').check();
  // 613.33 plus 21 % is 742.1293, rounded to 742.13. The sale price stays at 980, as the box adds
  // VAT to the cost alone.
  await dice(fila(pagina, /CABLE/)).toContain('Precio $ 980,00 · costo $ 742,13');
  expect(await barreras()).toEqual([]);
  await pulsar('F9');
  await pagina.getByText('Listo, ya se importó').waitFor();

  // The same costs in the supplier's own list change no price.
  await pagina.goto(`${comercio.url}/listas`);
  await fila(pagina, /Todavía ninguna/).waitFor();
  await pulsar('Enter');
  await subir(pagina, [
    ['Artículo', 'Precio'],
    ['CABLE UNIPOLAR', 613.33],
    ['MARTILLO', 8200],
  ]);
  // Needed for the costs to agree: with VAT the list gives 742.13 again, the cost stored by the
  // import, while 613.33 would count as a change.
  await pagina.getByLabel('Sumar 21 % de IVA').check();
  await dice(fila(pagina, /CABLE/)).toContain('$ 742,13');
  await pulsar('F9');
  await pagina.getByText('Lista guardada').waitFor();
  await pulsar('F9');
  await pagina.getByText('Esta lista no cambia ningún costo').waitFor();

  await pagina.goto(`${comercio.url}/vender`);
  await pagina.getByText('Total', { exact: true }).waitFor();
  // An amount, an asterisk and a search, with the line break as Enter: 2.5 metres at 980 are
  // 2,450.
  await teclear('2,5*cable\n');
  await dice(pagina.getByRole('main')).toContain('$ 2.450,00');
});

test("a car wash's price list comes in as jobs, but for what is goods among them", async () => {
  const comercio = await comercioConPantallas('lavadero');
  const { dueno } = comercio;
  const { pagina, pulsar, barreras } = await puestoDe(comercio, dueno, '/productos/importar');
  await subir(pagina, [
    ['Servicio', 'Precio'],
    ['Lavado completo', 15_000],
    ['Aromatizante', 2800],
  ]);
  await fila(pagina, /Aromatizante/).waitFor();
  // F9 stops at an open question before it imports, and Space answers it. The answer covers all
  // the new rows, so the air freshener becomes a job too until its row is clicked.
  await pulsar('F9', 'Space');
  await dice(fila(pagina, /Aromatizante/)).toContain('no lleva stock');
  expect(await barreras()).toEqual([]);
  await fila(pagina, /Aromatizante/).click();
  await dice(fila(pagina, /Aromatizante/)).not.toContain('no lleva stock');
  await pulsar('F9');
  await pagina.getByText('Listo, ya se importó').waitFor();
  const ofrecidos = (await dueno.get('/lavadero/servicios')).cuerpo;
  // The goods must be missing here, which shows that the click on a single row was stored and not
  // just drawn.
  expect(ofrecidos.map((s: { nombre: string }) => s.nombre)).toEqual(['Lavado completo']);
});

test("a workshop's parts come in as goods by Enter, but for a job among them, once no column has their stock", async () => {
  const comercio = await comercioConPantallas('taller');
  const { pagina, pulsar } = await puestoDe(comercio, comercio.dueno, '/productos/importar');
  await subir(pagina, [
    ['Código', 'Detalle', 'Precio', 'Stock Act.', 'Stock Rep.'],
    ['F201', 'Filtro de aceite', 8000, 5, 2],
    ['A1', 'Alineación', 30_000, 0, 1],
  ]);
  await pagina.getByText('¿De qué columna sale "Stock"?').waitFor();
  // count() doesn't wait, so it looks at this very moment: while the question about the stock is
  // open, the one about what the new ones are must not be there.
  expect(await pagina.getByText('¿Qué son los nuevos?').count()).toBe(0);
  await pagina.getByLabel('De ninguna').check();
  await pagina.getByText('¿Qué son los nuevos?').waitFor();
  // Enter takes the answer on offer, goods, for both rows. The click that follows turns the
  // alignment into a job.
  await pulsar('F9', 'Enter');
  await fila(pagina, /Alineación/).click();
  await dice(fila(pagina, /Alineación/)).toContain('no lleva stock');
  await pulsar('F9');
  await pagina.getByText('Listo, ya se importó').waitFor();
  expect((await comercio.dueno.get('/productos')).cuerpo.productos).toMatchObject([
    { nombre: 'Alineación', controlaStock: false },
    { nombre: 'Filtro de aceite', controlaStock: true },
  ]);
});

test("a supplier's workbook becomes a purchase, and its next one is recognised by itself", async () => {
  const comercio = await comercioConPantallas();
  const { dueno } = comercio;
  await proveedor(dueno, 'Sur');
  const alfajor = await articulo(dueno, 'Alfajor triple');
  const blanco = await articulo(dueno, 'Alfajor triple blanco');
  await articulo(dueno, 'Turrón');
  const { pagina, pulsar, barreras } = await puestoDe(comercio, dueno, '/compras/archivo');
  // Used twice with the same rows: first everything has to be answered, then the answers must have
  // been remembered.
  async function cargar(): Promise<void> {
    await pagina.getByLabel('Proveedor', { exact: true }).selectOption('Sur');
    // The name of the firm stands above the headings, so these aren't in the first row. For A7, 5
    // were ordered and 2 delivered, and its amount of 12,000 fits the 2 alone.
    await subir(pagina, [
      ['Sur S.A.'],
      ['Cód', 'Artículo', 'Cant. pedida', 'Cant. entregada', 'Precio', 'Importe'],
      ['T1', 'TURRON', 3, 3, 400, 1200],
      ['A7', 'ALFAJOR TRIPLE X 12', 5, 2, 6000, 12_000],
      ['A8', 'ALF. TRIPLE BLANCO X 12', 1, 1, 7200, 7200],
    ]);
  }

  await cargar();
  await pagina.getByText('¿De qué columna sale "Cantidad"?').waitFor();
  expect(await barreras()).toEqual([]);
  // Space picks the column of what was ordered: 5 at 6,000 are 30,000, which the amount of 12,000
  // contradicts. F2 then changes the choice to what was delivered.
  await pulsar('F9', 'Space');
  await dice(fila(pagina, /A7/)).toContain('son $ 30.000,00, y el importe dice $ 12.000,00');
  await pulsar('F2');
  await dice(fila(pagina, /A7/)).not.toContain('el importe dice');
  await dice(fila(pagina, /A7/)).toMatch(/Sin unir\s+¿Será Alfajor triple\?/);
  // Enter alone ties them, each to the article that it names.
  for (const codigo of [/A7/, /A8/]) {
    // No arrow is pressed between the two rounds, so after the first tie the selection must move
    // on to the next loose row by itself.
    await pulsar('Enter');
    await pagina.getByText('¿Será alguno de estos?').waitFor();
    expect(await barreras()).toEqual([]);
    await pulsar('Enter');
    await dice(fila(pagina, codigo)).toContain('Unido a mano');
  }
  // Two packs of 12 are 24 units, and 6,000 a pack is 500 each. The same figures must reach the
  // article as stock 24 and a cost of 50,000 cents.
  await dice(fila(pagina, /A7/)).toMatch(/× 12\s+24\s+\$ 500,00/);
  await pulsar('F9');
  await pagina.getByRole('heading', { name: 'Cargar una compra' }).waitFor();
  await pulsar('F4');
  // The till is empty.
  await pagina.getByLabel('Nada: queda a pagar').check();
  await boton(pagina, 'Confirmar').click();
  await boton(pagina, 'Guardar la compra').click();
  await pagina.getByText('Compra N.º 1 guardada').waitFor();
  expect((await dueno.get(`/productos/${alfajor.id}`)).cuerpo).toMatchObject({
    stock: 24,
    costoCentavos: 50_000,
  });
  expect((await dueno.get(`/productos/${blanco.id}`)).cuerpo).toMatchObject({ stock: 12 });

  await pagina.goto(`${comercio.url}/compras/archivo`);
  await cargar();
  // Nothing is answered this time: the tie, the pack of 12 and the column of the quantity all come
  // from the first purchase.
  await dice(fila(pagina, /A7/)).toMatch(/Como la última vez\s+× 12\s+24/);
});

test('a delivery comes in by its sizes, and a row that states none is asked about each time', async () => {
  const comercio = await comercioConPantallas('ropa');
  const { dueno } = comercio;
  await proveedor(dueno, 'Sur');
  const talles = ['38', '39', '40'].map((talle) => ({ talle }));
  const { id } = await articulo(dueno, 'Zapatilla runner', { costoCentavos: 500_000, variantes: talles });
  const { pagina, pulsar } = await puestoDe(comercio, dueno, '/compras/archivo');
  async function cargar(): Promise<void> {
    await pagina.getByLabel('Proveedor', { exact: true }).selectOption('Sur');
    // The last row leaves its size blank. Its quantity of 5 differs from the others, so "5 × " can
    // find it.
    await subir(pagina, [
      ['Código', 'Artículo', 'Talle', 'Cantidad', 'Precio'],
      ['Z1', 'ZAPATILLA RUNNER', 38, 2, 5000],
      ['Z1', 'ZAPATILLA RUNNER', 39, 3, 5000],
      ['Z1', 'ZAPATILLA RUNNER', 40, 4, 5000],
      ['Z1', 'ZAPATILLA RUNNER', null, 5, 5000],
    ]);
    // Being part of cargar, this holds on the second load too: a size chosen by hand for the blank
    // row must not be remembered.
    await dice(fila(pagina, /5 × /)).toMatch(/Falta el talle o el color\s+Zapatilla runner/);
  }

  await cargar();
  await pulsar('Enter');
  await pagina.getByText('Elegí el talle').waitFor();
  // One step down from 38 is 39, the size that the row must show afterwards.
  await pulsar('ArrowDown', 'Enter');
  await dice(fila(pagina, /5 × /)).toMatch(/Zapatilla runner · 39\s+Unido a mano/);
  await pulsar('F9');
  await pagina.getByRole('heading', { name: 'Cargar una compra' }).waitFor();
  await pulsar('F4');
  await pagina.getByLabel('Nada: queda a pagar').check();
  await boton(pagina, 'Confirmar').click();
  await pagina.getByText('Compra N.º 1 guardada').waitFor();
  const { variantes } = (await dueno.get(`/productos/${id}`)).cuerpo;
  // In the order 38, 39, 40: the second has its own 3 plus the 5 of the row without a size, which
  // makes 8.
  expect(variantes.map((v: { stock: number }) => v.stock)).toEqual([2, 8, 4]);

  await pagina.goto(`${comercio.url}/compras/archivo`);
  await cargar();
  await dice(fila(pagina, /2 × /)).toMatch(/Zapatilla runner · 38\s+Como la última vez/);
});

test('what a supplier brings for the first time is loaded from its row, and comes in once', async () => {
  const comercio = await comercioConPantallas();
  await proveedor(comercio.dueno, 'Sur');
  const { pagina, pulsar, teclear } = await puestoDe(comercio, comercio.dueno, '/compras/archivo');
  await pagina.getByLabel('Proveedor', { exact: true }).selectOption('Sur');
  // The name carries the pack: 3 packs of 50 are 150 pieces, and 1,000 a pack is 20 each. The new
  // article's name is proposed without the "X 50".
  await subir(pagina, [
    ['Artículo', 'EAN', 'Cantidad', 'Precio'],
    ['TARUGO 8MM X 50', '7790001000017', 3, 1000],
  ]);
  await fila(pagina, /TARUGO/).waitFor();
  await pulsar('Enter');
  await teclear('tarugo');
  await pagina.getByText('Cargar «Tarugo 8mm»').waitFor();
  await pulsar('Enter');
  // Whoever has the delivery at hand would enter it as the stock.
  await pagina.getByText('No cuentes en el stock lo que estás comprando').waitFor();
  // The sale price, confirmed by the line break. Cost and barcode aren't typed, as they come from
  // the row.
  await teclear('45\n');
  await pagina.getByText('Te cuesta $ 20,00 por unidad').waitFor();
  await pulsar('Enter');
  await dice(fila(pagina, /TARUGO/)).toMatch(/Tarugo 8mm\s+Unido a mano\s+× 50\s+150/);
  expect((await comercio.dueno.get('/productos?q=tarugo')).cuerpo.productos).toMatchObject([
    {
      nombre: 'Tarugo 8mm',
      codigo: '7790001000017',
      proveedor: 'Sur',
      costoCentavos: 2000,
      precioCentavos: 4500,
    },
  ]);
});

test('an invoice that tells what a kilo costs leaves the cost of a piece to whoever buys it', async () => {
  const comercio = await comercioConPantallas('supermercado');
  const { dueno } = comercio;
  await proveedor(dueno, 'Sur');
  await articulo(dueno, 'Queso', { unidad: 'kg' });
  await articulo(dueno, 'Salamín');
  await articulo(dueno, 'Jamón', { unidad: 'kg' });
  const { pagina, pulsar } = await puestoDe(comercio, dueno, '/compras/archivo');
  await pagina.getByLabel('Proveedor', { exact: true }).selectOption('Sur');
  // The heading gives the price of 100 g, so 600 becomes 6,000 a kilo for the cheese. The salami
  // is sold by the piece, and a price per kilo can't say what one costs. For the ham, 2 kilos at
  // 9,000 would be 18,000, not the 12,600 stated.
  await subir(pagina, [
    ['Detalle', 'Cant', 'Precio x 100 g', 'Importe'],
    ['QUESO', 2.5, 600],
    ['SALAMIN', 5, 2000],
    ['JAMON', 2, 900, 12_600],
  ]);
  await dice(fila(pagina, /QUESO/)).toContain('$ 6.000,00');
  await dice(fila(pagina, /SALAMIN/)).toMatch(/Falta\s+El precio es del kilo/);
  // Two pieces of 700 g each, or two kilos for less: only who has them at hand knows.
  await dice(fila(pagina, /JAMON/)).toContain('El importe no es el de tantos kilos');
  await pulsar('F9');
  await boton(pagina, 'Seguir igual').click();
  await pagina.getByRole('heading', { name: 'Cargar una compra' }).waitFor();
  const costos = ['Queso', 'Salamín'].map((de) => pagina.getByLabel(`Costo de ${de}`).inputValue());
  // An unknown cost has to arrive as an empty field; a zero or the price of a kilo would look like
  // a real cost.
  expect(await Promise.all(costos)).toEqual(['6.000', '']);
});

test('on a small screen the keys answer every question of a sheet, and keep its rows in sight', async () => {
  const comercio = await comercioConPantallas('ferreteria');
  const { pagina, pulsar } = await puestoDe(comercio, comercio.dueno, '/productos/importar', {
    viewport: { width: 1024, height: 640 },
  });
  await subir(pagina, [
    ['Artículo', 'Precio Costo', 'Precio Contado', 'Precio Tarjeta', 'Stock Local', 'Stock Depósito'],
    ['BULONERÍA'],
    ['Tuerca', '1.300', '2.000', '2.200', 6, 4],
    ['Total bulonería', null, null, null, 6, 4],
    ...Array.from({ length: 9 }, (_, i) => [`Bulón ${i}`, '1.300', '2.000', '2.200', 6, 4]),
  ]);
  await dice(fila(pagina, /BULONERÍA/)).toContain('Nuevo');
  await pulsar('F6');
  await dice(fila(pagina, /BULONERÍA/)).toContain('Afuera');
  // End goes to the last row and Space leaves it out. The nut and nine bolts make ten, so nine
  // remain; the heading and the total were out already.
  await pulsar('End', 'Space');
  await boton(pagina, 'Importar 9 filas').waitFor();
  // Without a box, y falls back to 640, the height of the window, so a row that isn't drawn fails
  // the check below instead of passing it.
  const { y = 640, height = 0 } = (await fila(pagina, /Bulón 8/).boundingBox()) ?? {};
  expect(y + height).toBeLessThan(640);

  // Nothing comes in at a price that somebody guessed.
  await dice(fila(pagina, /Bulón 7/)).toContain('sin precio');
  // Cash and card prices both fit, so F9 goes to that question and the arrow picks the card's
  // 2,200. The next F9 does the same for the stock, where Space takes the shop's 6 and not the 4
  // of the store.
  await pulsar('F9', 'ArrowDown');
  await dice(fila(pagina, /Bulón 7/)).toContain('Precio $ 2.200,00');
  await pulsar('F9', 'Space');
  await dice(fila(pagina, /Bulón 7/)).toContain('stock 6');
  await pulsar('F9');
  await pagina.getByText('Listo, ya se importó').waitFor();
});

test('the photo of an invoice becomes a purchase with its voucher', async () => {
  const comercio = await comercioQueLee(undefined, CARPETA_PANTALLA);
  const { dueno } = comercio;
  await proveedor(dueno, 'Sur');
  const yerba = await articulo(dueno, 'Yerba', conCodigo('2000000000015'));
  const { pagina, pulsar } = await puestoDe(comercio, dueno, '/compras/archivo');

  await pagina.getByLabel('Proveedor', { exact: true }).selectOption('Sur');
  await fotografiar(pagina, 'factura.jpg');
  // The code ties the row to the article created above, so nothing is tied by hand. The 10 units
  // at 3,872.00 must end up as its stock and as a cost of 387,200 cents.
  await dice(fila(pagina, /SIM-1/)).toMatch(/Por su código\s+× 1\s+10\s+\$ 3\.872,00/);
  await pulsar('F9');
  await boton(pagina, 'Seguir igual').click();
  await pagina.getByRole('heading', { name: 'Cargar una compra' }).waitFor();
  await pulsar('F4');
  await pagina.getByLabel('Nada: queda a pagar').check();
  await boton(pagina, 'Confirmar').click();
  await boton(pagina, 'Guardar la compra').click();
  await pagina.getByText('Compra N.º 1 guardada').waitFor();
  expect((await dueno.get('/compras/1')).cuerpo).toMatchObject({
    remito: '0000-00000001',
    factura: { tipo: 'A' },
  });
  expect((await dueno.get(`/productos/${yerba.id}`)).cuerpo).toMatchObject({
    stock: 10,
    costoCentavos: 387_200,
  });
});

test('a price list is loaded, tied and applied, and its new articles are created', async () => {
  const comercio = await comercioConPantallas();
  const { dueno } = comercio;
  const sur = await proveedor(dueno, 'Sur');
  // Cost 1,000 and price 1,500, a margin of 50 %. The changes keep it: a cost of 1,100 gives a
  // price of 1,650.
  const de = { costoCentavos: 100_000, precioCentavos: 150_000 };
  await articulo(dueno, 'Café molido', de);
  await articulo(dueno, 'Fideos', { ...de, ...conCodigo('F') });
  const yerba = await articulo(dueno, 'Yerba', { ...de, ...conCodigo('Y') });
  // One short text for each article, with its cost and its price in pesos, read from the service
  // anew at each call so that it can be polled.
  const precios = async () =>
    (await dueno.get('/productos')).cuerpo.productos.map(
      (p: typeof de & { nombre: string }) => `${p.nombre} ${p.costoCentavos / 100} ${p.precioCentavos / 100}`,
    );
  const { pagina, pulsar, teclear, barreras } = await puestoDe(comercio, dueno, '/listas');

  await fila(pagina, /Todavía ninguna/).waitFor();
  await pulsar('Enter');
  // Each row takes another path: coffee is tied by hand, noodles cost twenty times as much as
  // before, yerba goes up by 10 %, and the last two don't exist yet.
  await subir(pagina, [
    ['Código', 'Descripción', 'Precio'],
    ['C', 'CAFE MOLIDO X 10', 12_000],
    ['F', 'FIDEOS BULTO', 20_000],
    ['Y', 'YERBA', 1100],
    ['T', 'TURRON X 50', 5000],
    ['S', 'YERBA SUAVE', 1200],
  ]);
  await fila(pagina, /TURRON/).waitFor();
  await pulsar('F9');
  await pagina.getByText('Lista guardada').waitFor();
  await dice(fila(pagina, /CAFE/)).toContain('Sin unir');
  await pulsar('Enter');
  await boton(pagina, 'Café molido').waitFor();
  await pulsar('Enter');
  await dice(fila(pagina, /CAFE/)).toMatch(/Unido a mano\s+× 10/);
  expect(await barreras()).toEqual([]);

  await pulsar('F6');
  // The margin for the new articles. With 50 %, 5,000 gives 7,500 while the nougat counts as one
  // piece; as a pack of 50 it costs 100 and sells at 150.
  await teclear('50');
  await dice(fila(pagina, /Turron x 50/)).toContain('$ 7.500,00');
  await pulsar('Enter', 'ArrowRight');
  await dice(fila(pagina, /Turron/)).toMatch(/Viene por 50\s[\s\S]*\$ 150,00/);
  expect(await barreras()).toEqual([]);
  await pulsar('Enter');
  await dice(pagina.getByRole('dialog')).toMatch(/Uno quedó sin crear[\s\S]*¿Será Yerba\?/);
  expect(await barreras()).toEqual([]);
  // Insists on creating the one held back for resembling Yerba. It must become an article of its
  // own, as the prices further down show.
  await pulsar('F6');
  await fila(pagina, /YERBA SUAVE.*Unido a mano/).waitFor();

  await pulsar('F9');
  await dice(fila(pagina, /Fideos/)).toContain('Cambia demasiado');
  await pulsar('Enter');
  await teclear('1999');
  await pulsar('Enter');
  expect(await barreras()).toEqual([]);
  await pulsar('F9');
  // Coffee and yerba. The noodles stay as they were because their change is too big to go in
  // unconfirmed, and the two new articles were created at the list's cost.
  await pagina.getByText('Actualizaste 2 costos y 2 precios').waitFor();
  expect(await precios()).toEqual([
    'Café molido 1200 1999',
    'Fideos 1000 1500',
    'Turron 100 150',
    'Yerba 1100 1650',
    'Yerba suave 1200 1800',
  ]);
  await pulsar('Control+z');
  // Polled, because the key returns before the service has taken the change back.
  await expect.poll(precios).toContain('Yerba 1000 1500');

  // Taking costs alone leaves a price that somebody set while the changes were on show.
  await dueno.patch(`/productos/${yerba.id}`, { precioCentavos: 110 });
  await pagina.goto(`${comercio.url}/listas/${sur}/cambios`);
  await dice(pagina.getByRole('main')).toContain('1 precio cambia mucho más que su costo, por el redondeo');
  await pagina.getByLabel('Qué hacer con los precios de venta').selectOption('No tocar los precios');
  await boton(pagina, 'Actualizar 2 productos').waitFor();
  // Set after the button has shown that the changes are drawn, so the screen still holds the old
  // price. The cost must become 1,100 and the 1,700 must survive.
  await dueno.patch(`/productos/${yerba.id}`, { precioCentavos: 170_000 });
  await pulsar('F9');
  await expect.poll(precios).toContain('Yerba 1100 1700');
});
