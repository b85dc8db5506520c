/*
 * Drives the import routes of products, customers and suppliers from the outside. A sheet or a
 * photo becomes a stored revision, analysing its id again changes options or corrections, applying
 * it writes to the shop and uses the id up, and the change that comes back can be undone.
 * `importador` ties those steps to one shop, one route prefix and one user, and `dicho` turns a
 * revision into a line per row, so that a whole outcome is compared at once. Where readings
 * overlap, `lectorDemorado` holds the answers back until the test releases them. Every test opens
 * its own shop, so expected ids and customer numbers start afresh.
 */
import { expect, test } from 'vitest';
import {
  articulo,
  comercioQueLee,
  conCodigo,
  descargada,
  foto,
  leido,
  planilla,
} from '#pruebas/planillas.ts';
import type { Contestacion } from '#pruebas/servicioEnLinea.ts';
import { type Comercio, comercioDePrueba } from '#pruebas/servidor.ts';
import { RUBROS_DISPONIBLES, type Rubro } from '#shared/rubros.ts';
import { filas as leer, sql } from '../db/sql.ts';
import type { Fila } from '../lib/archivos/planilla/index.ts';
import type { Revision } from '../lib/compras/planillas/revision.ts';

/**
 * `de` is what follows `/importaciones` in the path, empty for products. `quien` sends the import
 * requests, but the undo goes through the owner even when an employee imported.
 */
function importador({ dueno }: Comercio, de = '', quien = dueno) {
  const post = (paso: string, datos: object) => quien.post(`/importaciones${de}/${paso}`, datos);
  // The body is returned whatever the status was, so a refused sheet comes out as an object with
  // `error` in spite of the declared type.
  const analizar = async (filas: readonly Fila[]): Promise<Revision> =>
    (await post('analizar', await planilla(filas))).cuerpo;
  return {
    post,
    analizar,
    // `datos` reaches the apply step alone; the analysis before it runs without options such as
    // `actualizarStock` or `sumarIva`.
    importar: async (filas: readonly Fila[], datos = {}) =>
      post('aplicar', { id: (await analizar(filas)).id, ...datos }),
    // A refused undo resolves to its message instead of throwing, so where the result is ignored,
    // the state asserted afterwards has to show that it worked.
    deshacer: async (cambio: string | null) => {
      const { cuerpo } = await dueno.deshacer(cambio);
      return cuerpo.descripcion ?? cuerpo.error.mensaje;
    },
  };
}

/**
 * A message takes the place of the changes, and a notice follows after a bar. A row with neither
 * changes nor message keeps the space after the colon, which gives `7 igual: `, or two spaces
 * before the bar when there is a notice. Row numbers are those of the sheet, headings and blank
 * rows included.
 */
const dicho = ({ filas }: Revision) =>
  filas.map((f) =>
    [`${f.fila} ${f.estado}: ${f.mensaje ?? f.cambios.join('; ')}`, f.aviso].filter(Boolean).join(' | '),
  );

/** A reading service that answers each page when the test says so. */
function lectorDemorado() {
  const esperando: ((contestacion: Contestacion) => void)[] = [];
  return {
    leer: () => new Promise<Contestacion>((contestar) => esperando.push(contestar)),
    // Counts the readings waiting now, not those received so far, since `contestar` takes one off
    // the front. It is needed before a step that must happen while pages are in flight: a `post`
    // without `await` has not reached the reader yet when it returns.
    hasta: (cuantas: number) => expect.poll(() => esperando.length).toBe(cuantas),
    async contestar(contenido: object) {
      await expect.poll(() => esperando.length).toBeGreaterThan(0);
      esperando.shift()?.(leido(contenido));
    },
  };
}

test.each(RUBROS_DISPONIBLES)('the model sheets of %s import without an error', async (rubro) => {
  const c = await comercioDePrueba(rubro);
  for (const de of ['', '/clientes', '/proveedores']) {
    const { post } = importador(c, de);
    const revision: Revision = (await post('analizar', await descargada(c, `/importaciones${de}/plantilla`)))
      .cuerpo;
    expect(revision.encabezados.filter((e) => !e.campo)).toEqual([]);
    const { cuerpo } = await post('aplicar', { id: revision.id, actualizarStock: true });
    // Created and updated are added up because either may happen to a sample row. `!de` is true
    // just for products, whose prefix is empty: there `general` has one sample row instead of two.
    expect([cuerpo.creados + cuerpo.actualizados, cuerpo.omitidos]).toEqual([
      rubro === 'general' && !de ? 1 : 2,
      0,
    ]);
  }
});

// --- Products ------------------------------------------------------------------------------------

test('a pack whose cost a sheet tells keeps it, however much its units went up', async () => {
  const c = await comercioDePrueba('kiosco');
  const { importar } = importador(c);
  const de = { precioCentavos: 900_000 };
  const { varianteId } = await articulo(c.dueno, 'Lata', { ...de, costoCentavos: 100_000 });
  // The can goes from 1000 to 1200 pesos, and the same 20 % on the pack would make 660,000
  // centavos. The sheet's 5500 pesos equal the 550,000 that the pack already has, so its row shows
  // no difference in cost and must still count as a cost that was told.
  const pack = { packVarianteId: varianteId, packCantidad: 6, costoCentavos: 550_000 };
  const { id } = await articulo(c.dueno, 'Seis latas', { ...de, ...pack });
  await importar([
    ['Nombre', 'Costo'],
    ['Lata', 1200],
    ['Seis latas', 5500],
  ]);
  expect((await c.dueno.get(`/productos/${id}`)).cuerpo.costoCentavos).toBe(550_000);
});

test('each row of a sheet of products says what it will do, or what is wrong with it', async () => {
  const c = await comercioDePrueba('ferreteria');
  const { analizar, post } = importador(c);
  const clavo = await articulo(c.dueno, 'Clavo', {
    precioCentavos: 100,
    stockInicial: 5,
    ...conCodigo('779007001'),
  });
  await articulo(c.dueno, 'Soga');
  await articulo(c.dueno, 'Pinza', { stockInicial: 1 });
  await articulo(c.dueno, 'Kit', { kit: [{ varianteId: clavo.varianteId, cantidad: 2 }] });
  // A title and a blank row come first, so the headings are row 3 and the first article is row 4.
  // That row finds Clavo by its code in spite of the spaces and of the other name, which is not
  // taken over. The code of row 6 is unknown, so Soga is found by name, whatever the case or
  // accents.
  const revision = await analizar([
    ['Ferretería La Esquina'],
    [],
    ['Cód. barras', 'Artículo', 'Precio de venta con IVA', 'Cant', 'UM', 'Costo'],
    ['779 007 001', 'Otro nombre', '2,5', 8, 'kg'],
    [779007001, 'Repetido'],
    ['N1', 'SÓGA', null, 2.5, 'Mts.'],
    [null, 'Pinza', null, 1.5],
    [null, 'Kit', null, 7, null, 99],
    [null, 'Lija', '1.500', 0.5],
    [null, 'LÍJA'],
    ['N2', 'Lija'],
    ['N3'],
    ['N#4', 'Raro'],
    [null, 'Caro', 'abc'],
  ]);
  const SIN_DECIMALES = 'El stock va sin decimales porque se vende por unidad.';
  // A comma is decimal and a dot groups thousands: `2,5` is 250 centavos and `1.500` is 1500
  // pesos. Rows 9 to 11 share a name, but row 11 has a code of its own and counts as another
  // article, while row 10 has none and is a repeat. An odd code or an unreadable price leaves a
  // notice, and the row still goes in.
  expect(dicho(revision)).toEqual([
    '4 actualiza: precio $ 1,00 → $ 2,50',
    '5 error: El código 779007001 ya aparece en la fila 4.',
    '6 actualiza: se vende por m; código N1',
    '7 igual: ',
    '8 igual: ',
    `9 nuevo: precio $ 1.500,00 | ${SIN_DECIMALES}`,
    '10 error: "LÍJA" ya aparece en la fila 9.',
    '11 nuevo: sin precio: completalo después',
    '12 error: Falta el nombre (no hay ningún artículo con ese código).',
    '13 nuevo: sin precio: completalo después | El código "N#4" tiene caracteres raros.',
    '14 nuevo: sin precio: completalo después | Precio de venta: "abc" no es un número.',
  ]);

  const { id } = revision;
  // The stock of known articles shows up once `actualizarStock` is sent, and the 1 counts as true.
  // Row 7 asks for 1,5 of something sold by the unit, so its stock stays; the kit of row 8 ignores
  // both its stock and its cost.
  expect(dicho((await post('analizar', { id, actualizarStock: 1 })).cuerpo).slice(0, 5)).toEqual([
    '4 actualiza: precio $ 1,00 → $ 2,50; stock 5 → 8',
    expect.any(String),
    '6 actualiza: se vende por m; código N1; stock 0 → 2,5',
    `7 igual:  | ${SIN_DECIMALES}`,
    '8 igual: ',
  ]);

  // Two analyses have run and the price is still the old one: they write nothing to the catalogue.
  expect((await c.dueno.get(`/productos/${clavo.id}`)).cuerpo.precioCentavos).toBe(100);
  // Two applies of one id race and the loser gets 410, so nothing is imported twice. In `excluir`
  // the text '9' leaves out row 9, while 4.5 and 'x' match no row and are ignored.
  const dosVeces = await Promise.all([1, 2].map(() => post('aplicar', { id, excluir: ['9', 4.5, 'x'] })));
  expect(dosVeces.map((r) => r.estado).sort()).toEqual([200, 410]);
  // The eleven rows are 3 created, 2 updated and 6 left out, and those 6 are the 4 of `afuera`
  // plus the 2 equal ones. Row 10 stays out as a repeat of row 9 even though row 9 was itself
  // excluded.
  expect(dosVeces.map((r) => r.cuerpo)).toContainEqual({
    creados: 3,
    actualizados: 2,
    omitidos: 6,
    iguales: 2,
    afuera: [
      expect.objectContaining({ fila: 5 }),
      { fila: 9, nombre: 'Lija', motivo: 'La dejaste afuera.' },
      { fila: 10, nombre: 'LÍJA', motivo: '"LÍJA" ya aparece en la fila 9.' },
      expect.objectContaining({ fila: 12, nombre: 'N3' }),
    ],
    aCompletar: 3,
  });
  expect(
    await analizar([
      ['Nombre', 'Mostrador'],
      ['Lija', 1],
    ]),
  ).toMatchObject({ error: { mensaje: 'No encontramos los títulos de las columnas.' } });
});

test('an import is taken back whole but for what was changed since, and the corrected file loads again', async () => {
  const c = await comercioDePrueba('ferreteria');
  const { importar, deshacer } = importador(c);
  const de = { costoCentavos: 100, precioCentavos: 200, stockInicial: 5 };
  const clavo = await articulo(c.dueno, 'Clavo', { ...de, ...conCodigo('C') });
  const pinza = await articulo(c.dueno, 'Pinza', de);
  const kit = await articulo(c.dueno, 'Kit', {
    precioCentavos: 900,
    kit: [{ varianteId: clavo.varianteId, cantidad: 2 }],
  });
  const como = () =>
    Promise.all(
      [clavo, pinza, kit].map(async ({ id }) => {
        const p = (await c.dueno.get(`/productos/${id}`)).cuerpo;
        return [p.costoCentavos, p.precioCentavos, p.stock];
      }),
    );
  const hallados = async (q: string) => (await c.dueno.get(`/productos?q=${q}`)).cuerpo.productos.length;
  const hoja: Fila[] = [
    ['Código', 'Nombre', 'Costo', 'Precio', 'Stock', 'Rubro'],
    [null, 'Kit', null, 10],
    ['C', null, 3, 6, 9, 'Tornillería'],
    [null, 'Clavo', 4, null, 7],
    [null, 'Pinza', 3, 6, 2],
    ['L', 'Lija', 1, 2, 30],
  ];
  const primera = await importar(hoja, { actualizarStock: true });
  // Clavo is in the sheet twice, by code and by name, and the first row wins, so cost 4 and stock
  // 7 are not applied. Kit gets no cost from the sheet: it follows its two nails, 2 × 300 = 600,
  // and goes back to 200 with them.
  expect([await como(), await hallados('tornilleria')]).toEqual([
    [
      [300, 600, 9],
      [300, 600, 2],
      [600, 1000, 0],
    ],
    1,
  ]);

  const segunda = await importar([
    ['Código', 'Precio'],
    ['C', 7],
  ]);
  const tercera = await importar([
    ['Código', 'Precio'],
    ['C', 8],
  ]);
  await c.dueno.patch(`/productos/${pinza.id}`, { notas: 'revisada' });
  // The third import changed the same price again, so the second cannot be undone while the third
  // stands. Undoing goes from the newest backwards.
  expect((await c.dueno.deshacer(segunda.cambio)).cuerpo.error.mensaje).toBe(
    'Lo que trajo ese archivo se cambió después de esto.',
  );
  await deshacer(tercera.cambio);
  await deshacer(segunda.cambio);
  // Pinza had its notes edited after the import, so it is the 1 in the message and keeps its cost
  // of 300 and price of 600. Its stock goes back from 2 to 5 all the same.
  expect(await deshacer(primera.cambio)).toBe(
    'Deshizo: Importó planilla.xlsx: 1 nuevos y 3 actualizados (1 no se tocaron porque se usaron o cambiaron después)',
  );
  expect(await como()).toEqual([
    [100, 200, 5],
    [300, 600, 5],
    [200, 900, 0],
  ]);
  expect([await hallados('tornilleria'), await hallados('lija')]).toEqual([0, 0]);
  expect((await importar(hoja)).cuerpo.creados).toBe(1);
});

test('an import of the wrong stock is taken back without what was counted since', async () => {
  const { dueno, ...c } = await comercioDePrueba('ferreteria');
  const { importar, deshacer } = importador({ dueno, ...c });
  const { id, varianteId } = await articulo(dueno, 'Clavo', { stockInicial: 10 });
  const stock = async () => (await dueno.get(`/productos/${id}`)).cuerpo.stock;
  const importado = await importar(
    [
      ['Nombre', 'Stock'],
      ['Clavo', 40],
    ],
    { actualizarStock: true },
  );
  const recuento = `/recuentos/${(await dueno.post('/recuentos')).cuerpo.id}`;
  await dueno.post(`${recuento}/contar`, { varianteId, cantidad: 12 });
  const aplicado = await dueno.post(`${recuento}/aplicar`, { conMovido: true });
  // The import raised 10 to 40 and the count then set 12. Taking off the import's 30 would leave
  // -18, so the counted figure holds instead. Undoing the count afterwards returns to 10, not to
  // the 40 of an import that is gone.
  await deshacer(importado.cambio);
  expect(await stock()).toBe(12);
  await deshacer(aplicado.cambio);
  expect(await stock()).toBe(10);
});

test('sizes and colours multiply, and only a single one takes the stock; the code of several makes the till ask', async () => {
  const c = await comercioDePrueba('ropa');
  const { importar, analizar, post } = importador(c);
  // `s, m y S` gives two sizes, as the repeat is dropped whatever its case, and with two colours
  // that makes 2 × 2 = 4 variants. A stock of 9 cannot be split among them, so they start at 0,
  // while the single size of Buzo takes its 4.
  await importar([
    ['Código', 'Nombre', 'Stock', 'Talle', 'Color'],
    ['R', 'Remera', 9, 's, m y S', 'azul marino / rojo'],
    ['B', 'Buzo', 4, 'xl'],
  ]);
  // The left join keeps variants without a code. The four of Remera have none, and R sits on a
  // fifth one without size, colour or stock, so the code names the product but no size.
  const variantes = leer<object>(
    c.db,
    sql`SELECT talle, color, stock, codigo FROM variantes v LEFT JOIN codigos ON variante_id = v.id ORDER BY v.id`,
  );
  expect(variantes.map((v) => Object.values(v).join())).toEqual([
    'S,Azul marino,0,',
    'S,Rojo,0,',
    'M,Azul marino,0,',
    'M,Rojo,0,',
    ',,0,R',
    'XL,,4,B',
  ]);
  const { id } = await analizar([
    ['Nombre', 'Stock'],
    ['Remera', 3],
  ]);
  expect(dicho((await post('analizar', { id, actualizarStock: true })).cuerpo)).toEqual([
    '2 igual:  | Tiene talles y colores: el stock se corrige desde la ficha.',
  ]);
});

// A case gives its name, the business, the sheet and whether `quizasServicios` must be set. It is
// set where the business has jobs and nothing in the sheet points to goods: a stock column with
// just a zero does not count against it, but a 9 in one row or one barcode does.
test.each<[string, Rubro, Fila[], boolean]>([
  [
    'a car wash',
    'lavadero',
    [
      ['Servicio', 'Precio'],
      ['Lavado', 9],
    ],
    true,
  ],
  [
    'a workshop that never kept stock',
    'taller',
    [
      ['Código', 'Detalle', 'Stock'],
      ['T1', 'Frenos', 0],
    ],
    true,
  ],
  [
    'a shop without jobs',
    'kiosco',
    [
      ['Nombre', 'Precio'],
      ['Yerba', 9],
    ],
    false,
  ],
  [
    'a sheet with stock',
    'lavadero',
    [
      ['Nombre', 'Stock'],
      ['Lavado', 0],
      ['Perfume', 9],
    ],
    false,
  ],
  [
    'a sheet with barcodes',
    'petshop',
    [
      ['Código', 'Nombre'],
      ['7790001000017', 'Collar'],
      [null, 'Baño'],
    ],
    false,
  ],
  [
    'what the shop has',
    'petshop',
    [
      ['Nombre', 'Precio'],
      ['Corte', 9],
    ],
    false,
  ],
])('whether new ones are jobs or goods is asked of %s: %s', async (_, rubro, hoja, pregunta) => {
  const c = await comercioDePrueba(rubro);
  // Corte exists beforehand in every case, which leaves the last sheet without a new row, and so
  // without a question.
  await articulo(c.dueno, 'Corte');
  expect((await importador(c).analizar(hoja)).quizasServicios).toBe(pregunta);
});

test("costs that lacked VAT in an old program's sheet lack it in the next one of its columns", async () => {
  const c = await comercioDePrueba('ferreteria');
  const { analizar, importar } = importador(c);
  const hoja: Fila[] = [
    ['Código', 'Detalle', 'Costo'],
    ['T1', 'Tuerca', 100],
  ];
  // With 21 % added, a cost of 100 is stored as 121. The next analysis of the same columns turns
  // `sumarIva` on by itself, and so the 100 compares as equal; with the flag off the row would
  // show a change.
  await importar(hoja, { sumarIva: true });
  const otraVez = await analizar(hoja);
  expect([otraVez.sumarIva, ...dicho(otraVez)]).toEqual([true, '2 igual: ']);
  const ajena = [['Código', 'Nombre', 'Precio de compra'], ...hoja.slice(1)];
  expect((await analizar(ajena)).sumarIva).toBe(false);
  // Applying without the flag is a choice too, and replaces the remembered one.
  await importar(hoja);
  expect((await analizar(hoja)).sumarIva).toBe(false);
});

test("the shop's own workbook has its costs with VAT, though the model that it came in with had none", async () => {
  const c = await comercioDePrueba('ferreteria');
  const { post } = importador(c);
  const { id }: Revision = (await post('analizar', await descargada(c, '/importaciones/plantilla'))).cuerpo;
  await post('aplicar', { id, sumarIva: true });
  // The export carries costs that already include VAT. A `true` remembered from the model would
  // add it a second time and show both rows as changed.
  const propia: Revision = (await post('analizar', await descargada(c, '/productos/exportar'))).cuerpo;
  expect([propia.sumarIva, ...dicho(propia)]).toEqual([false, '2 igual: ', '3 igual: ']);
});

test("the shop's own workbook, imported again, changes nothing; a row for all sizes changes none, and one for each its own", async () => {
  const c = await comercioDePrueba('ropa');
  const { post } = importador(c);
  const talles = (...cuales: [string, number][]) => cuales.map(([talle, stock]) => ({ talle, stock }));
  const [s, ...otros] = talles(['S', 4], ['M', 3], ['L', 3]);
  await articulo(c.dueno, 'Remera', { variantes: [{ ...s, ...conCodigo('7790001000017') }, ...otros] });
  const gorra = await articulo(c.dueno, 'Gorra', { stockInicial: 6, ...conCodigo('G') });
  const media = await articulo(c.dueno, 'Media', { stockInicial: 24, ...conCodigo('M') });
  const suelta = await articulo(c.dueno, 'Media suelta', { stockInicial: 3 });
  // Later they come in sizes, become a pack, and stop being counted.
  await c.dueno.patch(`/productos/${gorra.id}`, { variantes: talles(['Chica', 1], ['Grande', 5]) });
  await c.dueno.patch(`/productos/${suelta.id}`, { packVarianteId: media.varianteId, packCantidad: 3 });
  await articulo(c.dueno, 'Arreglo', { controlaStock: false });

  const { id }: Revision = (await post('analizar', await descargada(c, '/productos/exportar'))).cuerpo;
  const actualizarStock = true;
  // Five articles give five equal rows. Stock is switched on because a difference in it would not
  // show otherwise.
  expect((await post('analizar', { id, actualizarStock })).cuerpo.resumen).toMatchObject({ iguales: 5 });
  await articulo(c.dueno, 'Camisa', {
    variantes: talles(['S', 4], ['M', 4]).map((v) => ({ ...v, ...conCodigo(`C${v.talle}`) })),
  });
  // The code of Remera's S, the one size there that has a code, and the older code of Gorra both
  // speak for a product in several sizes, so the 9 has nowhere to go. CS and CM name one size each
  // and change just that one.
  const deTodos = await importador(c).analizar([
    ['Código', 'Stock'],
    [7790001000017, 9],
    ['G', 9],
    ['CS', 9],
    ['CM', 2],
  ]);
  const igual = 'igual:  | Tiene talles y colores: el stock se corrige desde la ficha.';
  expect(dicho((await post('analizar', { id: deTodos.id, actualizarStock })).cuerpo)).toEqual([
    `2 ${igual}`,
    `3 ${igual}`,
    '4 actualiza: stock 4 → 9',
    '5 actualiza: stock 4 → 2',
  ]);
});

test('nor does it change what was weighed, and is sold by the metre by now', async () => {
  const c = await comercioDePrueba('ferreteria');
  const { post } = importador(c);
  // The weight has three decimals. After the switch to metres the exported figure must still
  // compare as equal to the stored one, or loading the shop's own file would propose a change of
  // stock.
  const cadena = await articulo(c.dueno, 'Cadena', { unidad: 'kg', stockInicial: 3.875 });
  await c.dueno.patch(`/productos/${cadena.id}`, { unidad: 'm' });
  const { id }: Revision = (await post('analizar', await descargada(c, '/productos/exportar'))).cuerpo;
  expect(dicho((await post('analizar', { id, actualizarStock: true })).cuerpo)).toEqual(['2 igual: ']);
});

test('pages of products read at once are all kept with their corrections, and never come back once applied', async () => {
  const lector = lectorDemorado();
  const c = await comercioQueLee(lector.leer);
  const { post } = importador(c);
  const primera = post('leer', foto());
  // Unusable entries do not fail the page: the number as a name and the null give no row, and the
  // object as a unit is ignored. Rows start at 2, as if under a heading.
  await lector.contestar({
    articulos: [{ nombre: 'Yerva', precio: '12', costo: 5, unidad: {} }, { nombre: 7 }, null],
  });
  const { id } = (await primera).cuerpo;

  const otras = [
    post('leer', { id, ...foto() }),
    post('leer', { id, ...foto() }),
    post('leer', { id, ...foto() }),
  ];
  await lector.hasta(3);
  // The keys are row numbers: 1 is no article and is ignored, while 2 renames Yerva, sets 2000
  // centavos and clears the cost with the empty text. The pages that arrive later must add rows
  // without losing this.
  await post('analizar', {
    id,
    mapeo: {},
    correcciones: { 1: { nombre: 'x' }, 2: { nombre: 'Yerba', precio: 20, costo: '' } },
  });
  await lector.contestar({ articulos: [{ nombre: 'Café', precio: 30 }] });
  // An invoice line comes without a name, so its code and size make up `X1 M`, and its unit price
  // is taken as the cost.
  await lector.contestar({
    factura: { renglones: [{ codigoProveedor: 'X1', talle: 'M', precioUnitario: 4 }] },
  });
  const revisar = async (): Promise<Revision> => (await post('analizar', { id })).cuerpo;
  await expect.poll(async () => (await revisar()).archivo).toBe('3 archivos');
  expect((await revisar()).filas.map((f) => [f.nombre, f.precioCentavos, f.costoCentavos]).sort()).toEqual([
    ['Café', 3000, null],
    ['X1 M', null, 400],
    ['Yerba', 2000, null],
  ]);
  // What is corrected is what was read, also while its VAT is added.
  const conIva: Revision = (await post('analizar', { id, sumarIva: true })).cuerpo;
  // The row keeps the 400 that was read, and the VAT shows just in the change: 4 × 1,21 = 4,84.
  const facturado = conIva.filas.find((f) => f.nombre === 'X1 M');
  expect([facturado?.costoCentavos, facturado?.cambios[0]]).toEqual([400, 'costo $ 4,84']);

  expect((await post('aplicar', { id })).cuerpo.creados).toBe(3);
  // The last page arrives after the apply has used up the id, so its request gets 410. The states
  // are sorted because it is not fixed which request gets which answer.
  await lector.contestar({ articulos: [{ nombre: 'Tarde' }] });
  expect((await Promise.all(otras)).map((r) => r.estado).sort()).toEqual([200, 200, 410]);
});

test('a spreadsheet that the assistant cannot read is analysed as one; ten pages fill a reading, also while moving in', async () => {
  const c = await comercioQueLee(({ cuerpo }) =>
    cuerpo.forma === 'texto' ? { estado: 400, cuerpo: { motivo: 'no-se-pudo' } } : undefined,
  );
  const { post } = importador(c);
  const hoja = await planilla([
    ['Nombre', 'Precio'],
    ['Lija', 1],
  ]);
  // When the reading fails, `leer` falls back to the analysis of a sheet, so the revision has no
  // `lectura` and takes no photos afterwards.
  const dePlanilla: Revision = (await post('leer', hoja)).cuerpo;
  expect([dePlanilla.lectura, dePlanilla.resumen.nuevos]).toEqual([undefined, 1]);
  expect((await post('leer', { ...foto(), id: dePlanilla.id })).cuerpo.error.mensaje).toBe(
    'Esa revisión es de una planilla.',
  );

  await c.dueno.put('/comercio/funciones', { funcion: 'lectura_facturas', usar: false });
  expect((await post('leer', foto())).estado).toBe(403);
  const mudanza = { ...foto(), mudanza: true };
  const { id } = (await post('leer', mudanza)).cuerpo;
  expect((await post('leer', { ...mudanza, ...hoja, id })).cuerpo.error.mensaje).toBe(
    'Por ahora el Asistente lee fotos y PDF.',
  );
  // The first page opened the reading and the loop adds pages 2 to 10 under the same id, so the
  // next one is the eleventh. The sheet refused above took up no place.
  for (let i = 2; i <= 10; i++) expect((await post('leer', { ...mudanza, id })).cuerpo.id).toBe(id);
  expect((await post('leer', { ...mudanza, id })).cuerpo.error.mensaje).toBe(
    'Se leen hasta 10 archivos juntos.',
  );
});

// --- People --------------------------------------------------------------------------------------

const CLIENTES = ['Cliente', 'DNI', 'Debe', 'Cel', 'Nro cliente'];

/**
 * `TOTAL` gives 0.0 where `SUM` would give null, so somebody without movements ends in 0, and
 * being a float it keeps the cents in the division by 100. Null columns join as empty text.
 */
const clientes = ({ db }: Comercio) =>
  leer<object>(
    db,
    sql`SELECT codigo, nombre, documento, telefono,
               (SELECT TOTAL(importe_centavos) / 100 FROM cuenta_movimientos WHERE cliente_id = c.id AND activo = 1)
        FROM clientes c WHERE activo = 1 ORDER BY id`,
  ).map((cliente) => Object.values(cliente).join());

test("people are told apart by their document, and a namesake takes nobody's record or debt", async () => {
  const c = await comercioDePrueba();
  const { importar, analizar, post } = importador(c, '/clientes');
  await importar([
    CLIENTES,
    ['Juan Paz', 11_111_111, 500],
    ['Eva Luna', '12.345.678', 500],
    ['Beto Gil', '20-07123456-3'],
    ['Caro Sosa', null, 100, 1155551234],
  ]);
  // Row 3 carries a CUIT whose middle digits are the DNI stored for the second customer, so the
  // document grows to the CUIT and the name stays. Row 5 is the reverse, a DNI without the leading
  // zero that it has inside the stored CUIT. Row 2 has a known name but another document, and
  // becomes somebody new.
  const revision = await analizar([
    CLIENTES,
    ['Juan Paz', 22_222_222, -200],
    ['Evita', '27-12345678-0', 800],
    ['Eva Luna', 12_345_678],
    ['Beto Gil', 7_123_456, 0],
    ['Caro Sosa', 33_333_333, 0],
    ['Caro Sosa', 44_444_444, null, null, 1000],
    ['Dani Ruiz', '-', null, null, 1004],
    ['Fede', null, 2e9],
    [null, 55_555_555],
  ]);
  expect(dicho(revision)).toEqual([
    '2 nuevo: a favor $ 200,00',
    '3 actualiza: documento 27123456780; debe $ 500,00 → $ 800,00',
    '4 error: Ya aparece en la fila 3.',
    '5 igual: ',
    '6 actualiza: documento 33333333; debe $ 100,00 → $ 0,00',
    '7 nuevo:  | El número 1000 ya es de JUAN PAZ: lleva uno nuevo.',
    '8 nuevo: ',
    '9 nuevo:  | Lo que debe es demasiado grande. Revisá que no esté en centavos.',
    '10 error: Falta el nombre.',
  ]);
  // A refused apply, for want of a name column or through the suppliers' route, leaves the
  // revision in place, so the third attempt still finds it.
  const { id } = revision;
  expect((await post('aplicar', { id, mapeo: { 1: 'documento' } })).cuerpo.error.mensaje).toBe(
    'Elegí qué columna tiene el nombre.',
  );
  expect((await importador(c, '/proveedores').post('aplicar', { id })).estado).toBe(410);
  expect((await post('aplicar', { id })).cuerpo).toMatchObject({ creados: 4, actualizados: 2, omitidos: 3 });
  // Number 1004 is kept for the row that asks for it, though two new customers without a usable
  // number come before: they get 1005 and 1006. The debt that was too large became none.
  expect(clientes(c)).toEqual([
    '1000,JUAN PAZ,11111111,,500',
    '1001,EVA LUNA,27123456780,,800',
    '1002,BETO GIL,20071234563,,0',
    '1003,CARO SOSA,33333333,1155551234,0',
    '1005,JUAN PAZ,22222222,,-200',
    '1006,CARO SOSA,44444444,,0',
    '1004,DANI RUIZ,,,0',
    '1007,FEDE,,,0',
  ]);
});

test('only whoever may adjust an account imports debts', async () => {
  const c = await comercioDePrueba();
  const hoja = [CLIENTES, ['Juan Paz', null, 500]];
  const { id } = await importador(c, '/clientes').analizar(hoja);
  const sinFiado = importador(c, '/clientes', await c.empleado({ clientes: 'editar', fiado: 'ver' }));
  expect((await sinFiado.analizar(hoja)).campos.map((campo) => campo.id)).not.toContain('saldo');
  // The owner's revision holds the debt, and the next import maps column 2 to `saldo` by hand. The
  // permission of whoever applies decides in both, so the customer owes 0.
  await sinFiado.post('aplicar', { id });
  await sinFiado.importar(hoja, { mapeo: { 0: 'nombre', 2: 'saldo' } });
  expect(clientes(c)).toEqual(['1000,JUAN PAZ,,,0']);

  await importador(c, '/clientes', await c.empleado({ fiado: 'editar' }, 'Caro Sosa')).importar(hoja);
  expect(clientes(c)).toEqual(['1000,JUAN PAZ,,,500']);
  const mirona = await c.empleado({ clientes: 'ver', productos: 'ver' }, 'Eva Luna');
  const caminos = ['/plantilla', '/lectura', '/clientes/plantilla', '/proveedores/plantilla'];
  const estados = await Promise.all(
    caminos.map(async (camino) => (await mirona.get(`/importaciones${camino}`)).estado),
  );
  expect(estados).toEqual([200, 403, 403, 403]);
});

test('an undo keeps the customers that were used, and never leaves a switched-off one owing', async () => {
  const c = await comercioDePrueba();
  const { importar, deshacer } = importador(c, '/clientes');
  const primera = await importar([
    CLIENTES,
    ['Juan Paz', null, 500],
    ['Eva Luna', null, 300],
    ['Beto Gil', null, 1],
  ]);
  await c.dueno.post('/clientes/2/ajuste', { importeCentavos: 100, detalle: 'pan' });
  const segunda = await importar([CLIENTES, ['Juan Paz', null, 0, '4444'], ['Caro Sosa']]);
  const baja = await c.dueno.delete('/clientes/1');
  const antes = clientes(c);
  // The second import brought a debt of 500 down to 0, so undoing it would give the 500 back to
  // somebody switched off since. It is refused as a whole, and the list equals the one taken
  // before.
  expect([await deshacer(segunda.cambio), clientes(c)]).toEqual([
    'No se puede deshacer: JUAN PAZ está dado de baja.',
    antes,
  ]);

  await deshacer(baja.cambio);
  await deshacer(segunda.cambio);
  expect(clientes(c)[0]).toBe('1000,JUAN PAZ,,,500');
  // The three balances are taken back, but the customer with a later movement stays as the 1 left
  // untouched, owing just the 100 centavos of that movement.
  expect(await deshacer(primera.cambio)).toBe(
    'Deshizo: Importó clientes de planilla.xlsx: 3 nuevos y 0 actualizados, con 3 saldos (1 no se tocaron porque se usaron o cambiaron después)',
  );
  expect(clientes(c)).toEqual(['1001,EVA LUNA,,,1']);
});

test('suppliers keep one name each, and those with products survive an undo', async () => {
  const c = await comercioDePrueba();
  const { analizar, post, deshacer } = importador(c, '/proveedores');
  // Row 1 holds headings too, but none for the name, so the titles are those of row 2 and the
  // suppliers start at row 3. Row 4 repeats a name in capitals and stays out despite its other
  // CUIT; row 6 has a wrong check digit and still goes in, with a notice.
  const revision = await analizar([
    ['Teléfono', 'CUIT', 'Contacto'],
    ['Empresa', 'CUIT'],
    ['Sur', 30712345671],
    ['SUR', '20-12345678-6'],
    ['Norte'],
    ['Mal', '30-71234567-8'],
  ]);
  expect(dicho(revision).at(-1)).toBe(
    '6 nuevo:  | El CUIT "30-71234567-8" no es válido. Son 11 números, por ejemplo 30-71234567-1.',
  );
  const { cuerpo, cambio } = await post('aplicar', { id: revision.id });
  expect(cuerpo).toMatchObject({
    creados: 3,
    afuera: [{ fila: 4, nombre: 'SUR', motivo: 'Ya hay un proveedor llamado Sur.' }],
  });
  await articulo(c.dueno, 'Yerba', { proveedorNuevo: 'sur' });
  await deshacer(cambio);
  expect((await c.dueno.get('/proveedores')).cuerpo).toMatchObject([
    { nombre: 'Sur', cuit: '30-71234567-1' },
  ]);
});

test('the last mention in a notebook wins, over pages read at once and corrected meanwhile', async () => {
  const lector = lectorDemorado();
  const c = await comercioQueLee(lector.leer);
  const { post } = importador(c, '/clientes');
  const primera = post('leer', foto());
  await lector.contestar({
    personas: [
      { nombre: 'Tito', apodo: true, saldo: 50 },
      { nombre: 'Eva', saldo: 10, telefono: {} },
      { saldo: 3 },
    ],
  });
  const { id, filas }: Revision = (await primera).cuerpo;
  expect(filas[0]?.aviso).toMatch(/^Así figura en el cuaderno/);

  const segunda = post('leer', { id, ...foto() });
  // The second reading must be waiting before the third is sent: answers go out in order of
  // arrival, and rows 4 and 5 depend on which page is added first.
  await lector.hasta(1);
  const tercera = post('leer', { id, ...foto() });
  await lector.hasta(2);
  await post('analizar', { id, correcciones: { 2: { nombre: 'Héctor Gil', saldo: 55 } } });
  await lector.contestar({ personas: [{ nombre: 'EVA', saldo: 20 }] });
  await segunda;
  await lector.contestar({ personas: [{ nombre: 'Beto', saldo: 'mucho' }] });
  const revision: Revision = (await tercera).cuerpo;
  // Row 4 names the customer of row 3 again in capitals, and its debt of 20 replaces the 10. The
  // message counts entries, not rows, so N° 3 is row 4. The entry without a name made no row, and
  // `mucho` is no number and leaves no debt.
  expect([revision.archivo, revision.filas[0]?.aviso, ...dicho(revision)]).toEqual([
    '3 hojas del cuaderno',
    undefined,
    '2 nuevo: debe $ 55,00',
    '3 error: Aparece de nuevo más abajo (N° 3): queda esa, que es la más nueva.',
    '4 nuevo: debe $ 20,00',
    '5 nuevo: ',
  ]);

  const tarde = post('leer', { id: revision.id, ...foto() });
  await lector.hasta(1);
  // Corrections may come with the apply itself, without another analysis: row 5 ends up owing 7.
  await post('aplicar', { id: revision.id, correcciones: { 5: { saldo: 7 } } });
  await lector.contestar({ personas: [{ nombre: 'Tarde' }] });
  expect([(await tarde).estado, (await post('analizar', { id })).estado]).toEqual([410, 410]);
  expect(clientes(c)).toEqual(['1000,HÉCTOR GIL,,,55', '1001,EVA,,,20', '1002,BETO,,,7']);
});
