/*
 * Exercises the import of purchases and price lists through the HTTP routes, from raw cells to
 * costs and stock. A sheet is posted for analysis, and the answer brings the field of each column,
 * the rows read, those omitted and an `id` with which later calls change the columns without
 * sending the file again. Remembered formats are either planted with `guardarFormato` or left
 * behind by a whole list-and-purchase round. Costs are in cents, so a price of 100 is 10_000, or
 * 12_100 once 21 % VAT is added. Where expiry matters, the clock is moved by hand.
 */
import { expect, test, vi } from 'vitest';
import { enElMomento } from '#pruebas/momento.ts';
import {
  articulo,
  CUPO,
  comercioQueLee,
  conCodigo,
  descargada,
  foto,
  leido,
  planilla,
  proveedor,
} from '#pruebas/planillas.ts';
import type { Contestacion } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { herramientas } from '../db/herramientas.ts';
import { m076 } from '../db/migraciones/m076-precios-de-antes.ts';
import { m077 } from '../db/migraciones/m077-descuentos-en-cadena.ts';
import type { Fila } from '../lib/archivos/planilla/index.ts';
import { type AnalisisCompra, guardarFormato } from '../lib/compras/importacionCompras/analisis.ts';

async function comercio() {
  const c = await comercioDePrueba();
  const proveedorId = await proveedor(c.dueno, 'Sur');
  // Gives back only the body, so a test that expects a refusal posts by itself to see the status.
  // `de` stands for another supplier when one shop deals with two.
  const analizar = async (filas: readonly Fila[], de = proveedorId): Promise<AnalisisCompra> =>
    (await c.dueno.post('/compras/importar/analizar', { ...(await planilla(filas)), proveedorId: de }))
      .cuerpo;
  return { ...c, proveedorId, analizar };
}

/**
 * The order is that of the columns, so spreading this array into an object gives `{ 0: field, 1:
 * field }`, the shape in which a `mapeo` is sent.
 */
const camposDe = ({ encabezados }: AnalisisCompra) => encabezados.map((e) => e.campo);
const costosDe = ({ renglones }: AnalisisCompra) => renglones.map((r) => r.costoCentavos);

function pasarMinutos() {
  enElMomento();
  // Jumps add up, because `Date.now()` already reads the moved clock: 29 and then 29 leaves it 58
  // minutes ahead.
  return (minutos: number) => vi.setSystemTime(Date.now() + minutos * 60_000);
}

test('titles are found under a letterhead, and tell each other what they mean', async () => {
  const { analizar } = await comercio();
  const membrete = (filas: number): Fila[] => Array.from({ length: filas }, () => ['Distribuidora Sur S.A.']);
  // Fourteen letterhead rows leave the titles on row 15, where they are still found; fifteen push
  // them to row 16, and only a column without a field comes back. `Art.` is the code beside a
  // `Descripción` and the description without one. Of two equal `Precio` the first is the cost.
  const casos: [Fila[], unknown[]][] = [
    [
      [...membrete(14), ['Artículo', 'Descripción', 'Precio']],
      ['codigoProveedor', 'descripcion', 'costo'],
    ],
    [[['Art.', 'Precio', 'Precio', 'Desc %']], ['descripcion', 'costo', null, 'descuento']],
    [
      [['Desc.', 'P.V.P.', 'Precio con IVA', null, 'Vto.']],
      ['descripcion', 'sugerido', 'costo', null, 'vencimiento'],
    ],
    [[...membrete(15), ['Descripción', 'Precio']], [null]],
  ];
  for (const [filas, campos] of casos) expect(camposDe(await analizar(filas))).toEqual(campos);
});

test('each row is read, omitted with its reason, or passed over; VAT comes after the discount', async () => {
  const { analizar, dueno } = await comercio();
  await articulo(dueno, 'Yerba 1 kg', conCodigo('7790070012345'));
  // The titles are row 1 of the sheet, so the first article is `fila` 2. Rows 5 and 12, a section
  // heading and a line of zeros, must appear neither among the rows read nor among those omitted.
  const analisis = await analizar([
    ['EAN', 'Código', 'Detalle', 'Cant.', 'Precio', 'Importe', 'Bonif.', 'PVP'],
    [7790070012345, null, 'YERBA 1KG X 10', 2, 1000, null, '10 %', 1e12],
    [null, 'A 1', null, 3, null, '$ 1.500,00', 100, '990,5'],
    [null, null, 'Regalo', 1, 0],
    [null, null, 'ALMACÉN'],
    [null, 'B2', 'Fideos', 0.0001, 10],
    [null, 'B3', 'Arroz', 1, 7790070012345],
    [null, 'B4', null, 1, 'consultar'],
    [null, null, 'Sal', 1, -5],
    [null, null, 'Aceite', '12+1', 100, 1200],
    [null, null, 'Vino', -2, 100, -200],
    [null, null, 'Harina', 0, 100, 0],
  ]);
  // Row 2 costs 1000 less 10 %, that is 900.00, and its `X 10` becomes the multiplier. Row 3 has
  // no price, so 1500 / 3 gives 500.00 and the 100 under `Bonif.` takes nothing off; its code
  // serves as description. A price of 0 is valid, as in a gift.
  expect(analisis.renglones).toMatchObject([
    { fila: 2, cantidad: 2, costoCentavos: 90_000, multiplicador: 10, articulo: { como: 'barras' } },
    { fila: 3, descripcion: 'A1', costoCentavos: 50_000, sugeridoCentavos: 99_050, articulo: null },
    { fila: 4, costoCentavos: 0 },
  ]);
  // The 1e12 under `PVP` is dropped, not kept as a price, and the row itself survives.
  expect(analisis.renglones[0]).not.toHaveProperty('sugeridoCentavos');
  // An empty or negligible quantity, such as 0.0001, is reported as missing, while one that can't
  // be understood is quoted back. A barcode typed in the price column counts as no price.
  expect(analisis.omitidas.map((o) => `${o.fila} ${o.motivo}`)).toEqual([
    '6 Fideos: no tiene cantidad.',
    '7 Arroz: no tiene precio.',
    '8 B4: no tiene precio.',
    '9 Sal: no tiene precio.',
    '10 Aceite: no entendemos la cantidad "12+1".',
    '11 Vino: no entendemos la cantidad "-2".',
  ]);

  const otraVez = (mapeo: unknown) =>
    dueno.post('/compras/importar/analizar', { id: analisis.id, mapeo, sumarIva: true });
  // Column 7 is a second cost and column 99 doesn't exist; neither disturbs the reading, since
  // `Precio` still gives the cost.
  const conIva = await otraVez({ ...camposDe(analisis), 7: 'costo', 99: 'talle' });
  // VAT goes on what is left after the discount: 900.00 × 1.21 = 1089.00, and 500.00 × 1.21 =
  // 605.00.
  expect(costosDe(conIva.cuerpo)).toEqual([108_900, 60_500, 0]);
  expect((await otraVez('nada')).cuerpo.error.mensaje).toBe('Faltan columnas para armar la compra.');
});

test("a saved format serves its own supplier's same titles, and is left aside when it can't read", async () => {
  const { analizar, db, dueno, proveedorId } = await comercio();
  const fila = ['Yerba', 2, 100, 80];
  const titulos = ['Descripción', 'Cant', 'Precio', 'Oferta'];
  // The cost is deliberately put on `Oferta`, which the analysis wouldn't choose by itself. So
  // 9680 (80 × 1.21) proves that the format was used, and a cost based on 100 that it wasn't.
  guardarFormato(db, proveedorId, titulos, { 0: 'descripcion', 1: 'cantidad', 3: 'costo' }, true);
  const como = (a: AnalisisCompra) => [a.formatoRecordado, ...costosDe(a)];

  expect(como(await analizar([['DESCRIPCION', 'cant.', 'Precio', 'Oferta'], fila]))).toEqual([true, 9680]);
  // Columns are matched by title and not by position: reversed, they still find `Oferta`.
  expect(como(await analizar([titulos.toReversed(), fila.toReversed()]))).toEqual([true, 9680]);
  // Whether VAT is missing goes with the supplier, and its title may say that it isn't.
  expect(como(await analizar([[...titulos, 'Otra'], fila]))).toEqual([false, 12_100]);
  // The title says that VAT is included, which outweighs the habit, and 100 stays 100.
  expect(como(await analizar([['Detalle', 'Cant', 'Precio c/IVA'], fila]))).toEqual([false, 10_000]);
  const suLista = { ...(await planilla([['Detalle', 'Stock', 'Precio'], fila])), proveedorId };
  // What was learned from invoices doesn't tick VAT for the same supplier's price list.
  expect((await dueno.post('/listas/analizar', suLista)).cuerpo.sumarIva).toBe(false);
  const norte = await proveedor(dueno, 'Norte');
  // Another supplier with identical titles inherits neither the columns nor the VAT.
  expect(como(await analizar([titulos, fila], norte))).toEqual([false, 10_000]);
  // Until an invoice of these titles says otherwise, it is as their list.
  guardarFormato(db, norte, titulos, { 0: 'descripcion', 1: 'cantidad', 3: 'costo' }, true, { lista: true });
  expect(como(await analizar([titulos, fila], norte))).toEqual([true, 9680]);

  // Their list beside their invoice: each keeps its own.
  const deLista = ['Artículo', 'Unidades', 'Costo'];
  guardarFormato(db, proveedorId, deLista, { 0: 'descripcion', 1: 'cantidad', 2: 'costo' }, false);
  expect(como(await analizar([deLista, fila]))).toEqual([true, 10_000]);
  expect(como(await analizar([titulos, fila]))).toEqual([true, 9680]);

  // What tells two of one name apart is only seen once there are two, unless somebody left it out.
  const conEnvase = ['Detalle', 'Envase', 'Cant', 'Precio'];
  const dosYerbas: Fila[] = [conEnvase, ['Yerba', '1 kg', 2, 100], ['Yerba', '500 g', 1, 60]];
  // A column that is absent from the mapping was never decided on, so it may still be used to tell
  // the names apart. An explicit `null` is somebody's choice to leave it out, and then both stay
  // `Yerba`.
  const nombres = async (envase: object) => {
    const mapeo = { 0: 'descripcion', 2: 'cantidad', 3: 'costo', ...envase };
    guardarFormato(db, proveedorId, conEnvase, mapeo, false);
    return (await analizar(dosYerbas)).renglones.map((r) => r.descripcion);
  };
  expect(await nombres({})).toEqual(['Yerba 1 kg', 'Yerba 500 g']);
  expect(await nombres({ 1: null })).toEqual(['Yerba', 'Yerba']);

  // What goes on with the names of their list does so in an invoice that has no two of one name, in any order.
  const conMarca = ['Producto', 'Marca', 'Contenido', 'Precio'];
  // Two columns share `medida`, and their order here decides the name. The invoice brings
  // `Contenido` before `Marca`, yet the result must follow the list: name, brand, content.
  const suLugar = { 0: 'descripcion', 1: 'medida', 2: 'medida', 3: 'costo' };
  guardarFormato(db, proveedorId, conMarca, suLugar, false, { lista: true });
  const [aceite] = (
    await analizar([
      ['Contenido', 'Marca', 'Detalle', 'Cant', 'P. Unit'],
      ['900 ml', 'Natura', 'Aceite', 2, 100],
    ])
  ).renglones;
  expect(aceite?.descripcion).toBe('Aceite Natura 900 ml');

  // The rows' own numbers were once remembered as codes.
  const conItem = ['Item', ...titulos];
  const conCodigos = { 0: 'codigoProveedor', 1: 'descripcion', 2: 'cantidad', 3: 'costo' };
  guardarFormato(db, proveedorId, conItem, conCodigos, true);
  // Values that merely count 1, 2 are no codes, so they come out as `null` while the rest of the
  // format goes on being used.
  const numerada = await analizar([conItem, [1, ...fila], [2, ...fila]]);
  expect([numerada.formatoRecordado, ...numerada.renglones.map((r) => r.codigoProveedor)]).toEqual([
    true,
    null,
    null,
  ]);
  // Without a quantity column this format can't make up a purchase. It is set aside and the sheet
  // is read by its titles, hence 100 × 1.21 and not 80 × 1.21.
  guardarFormato(db, proveedorId, titulos, { 0: 'descripcion', 3: 'costo' }, true);
  expect(como(await analizar([titulos, fila]))).toEqual([false, 12_100]);
});

/**
 * One barcode per article, picked by `cual`, so an article keeps its own even when its row
 * changes.
 */
const EANS = ['7790001000019', '7790001000026', '7790001000033', '7790001000040'];

/** Of each article, its row in the list and the one in the invoice. */
type EnSusHojas = (fila: number, cual: number, nombre: string, costo: number) => [Fila, Fila];

// Each supplier writes the same deal in its own way: three units that cost `costo` each. The box
// of three is one at 3 × `costo`, and the discount is twice the price less 50 %. That is why a
// single set of expected figures serves all the cases.
test.each<[string, lista: string, factura: string, EnSusHojas]>([
  [
    'that numbers its rows',
    'Item;Artículo;Precio',
    'Item;Detalle;Cant;P. Unit.;Importe',
    (fila, _, nombre, costo) => [
      [fila, nombre, costo],
      [fila, nombre, 3, costo, 3 * costo],
    ],
  ],
  [
    'that sells by the box',
    'Código;Descripción;Precio',
    'Código;Descripción;Bultos;Unid. x Bulto;Total Unid.;P. Unit.;Importe',
    (_, cual, nombre, costo) => [
      [EANS[cual] ?? null, nombre, costo],
      [EANS[cual] ?? null, nombre, 1, 3, 3, costo, 3 * costo],
    ],
  ],
  [
    'that lists the bottle and invoices the box',
    'Código;Descripción;Precio',
    'Código;Descripción;Cant;Precio;Importe',
    (_, cual, nombre, costo) => [
      [500 + cual, `${nombre} X 3`, costo],
      [500 + cual, `${nombre} X 3`, 1, 3 * costo, 3 * costo],
    ],
  ],
  [
    'that gives a discount',
    'Art.;Descripción;Lista;Dto',
    'Art.;Descripción;Cant.;Precio;% Bonif.;Neto',
    (_, cual, nombre, costo) => [
      [500 + cual, nombre, costo * 2, 50],
      [500 + cual, nombre, 3, costo * 2, 50, 3 * costo],
    ],
  ],
])(
  'two months of lists, and invoices without VAT, of a supplier %s',
  async (_, lista, factura, enSusHojas) => {
    const { dueno, proveedorId } = await comercio();
    const leer = async (camino: string, datos: object): Promise<AnalisisCompra> =>
      (await dueno.post(camino, { ...datos, proveedorId })).cuerpo;
    // The ` x 3` is taken off the names so that the supplier of boxes can be compared with the
    // others.
    const hay = async () =>
      (await dueno.get('/productos')).cuerpo.productos.map(
        (p: { nombre: string; costoCentavos: number; stock: number }) => [
          p.nombre.replace(' x 3', ''),
          p.costoCentavos / 100,
          p.stock,
        ],
      );

    // The second month begins with an article that the first one didn't have, and has its columns in another order.
    for (const [mes, desde] of [1, 0].entries()) {
      // The index is fixed before the `slice`, so `Bombilla` has 1 in both months, with the same
      // code, though it moves from the first row to the second. Its price goes from 2000 to 2100.
      const filas = ['Azúcar', 'Bombilla', 'Mate', 'Yerba']
        .map((nombre, i) => [nombre, i, 1000 * (i + 1) + 100 * mes] as const)
        .slice(desde)
        .map(([nombre, i, costo], fila) => enSusHojas(fila + 1, i, nombre, costo));
      const hojas = [lista, factura].map((titulos, i) =>
        planilla(
          [titulos.split(';'), ...filas.map((f) => f[i] ?? [])].map((f) => (mes ? f.toReversed() : f)),
        ),
      );

      const suLista = await leer('/listas/analizar', (await hojas[0]) ?? {});
      // The list's format is known from the second month on, but VAT is never presumed for a list.
      expect([suLista.formatoRecordado, suLista.sumarIva, suLista.disputas]).toEqual([mes > 0, false, []]);
      await dueno.post('/listas/guardar', { id: suLista.id, mapeo: { ...camposDe(suLista) } });
      // Known articles take their new cost through `aplicar`, and those still lacking are then
      // created. The order shows in the second month: three are updated and `Azúcar` is added.
      const elegidos = (await dueno.get(`/listas/${proveedorId}/cambios`)).cuerpo;
      await dueno.post(`/listas/${proveedorId}/aplicar`, {
        elegidos: elegidos.map(({ productoId }: { productoId: number }) => ({ productoId, costo: true })),
      });
      await dueno.post(`/listas/${proveedorId}/crear`, { todos: true });
      const deLaLista = (await hay()).map(([, costo]: [string, number]) => costo);
      expect(deLaLista).toEqual(mes ? [1100, 2100, 3100, 4100] : [2000, 3000, 4000]);

      const deAntes = await leer('/compras/importar/analizar', (await hojas[1]) ?? {});
      // By the second month the invoice is recognised and VAT comes already ticked, as a result of
      // the purchase saved in the first.
      expect([deAntes.formatoRecordado, deAntes.sumarIva, deAntes.disputas]).toEqual([mes > 0, mes > 0, []]);
      // Same analysis, now with VAT added, as a person would do on seeing that the prices lack it.
      const importacion = { id: deAntes.id, mapeo: { ...camposDe(deAntes) }, sumarIva: true };
      const { renglones } = await leer('/compras/importar/analizar', importacion);
      const equivalencias = renglones.map((r) => ({ ...r, varianteId: r.articulo?.varianteId }));
      // Boxes become units here: one box at 3 × `costo` with multiplier 3 is stored as three units
      // at `costo`, which leaves the total unchanged.
      await dueno.post('/compras', {
        proveedorId,
        importacion: { ...importacion, equivalencias },
        renglones: equivalencias.map(({ varianteId, multiplicador, cantidad, costoCentavos }) => ({
          varianteId,
          cantidad: cantidad * multiplicador,
          costoCentavos: costoCentavos / multiplicador,
        })),
      });
    }
    // The second month's prices with VAT: 1100 × 1.21 = 1331, 2100 × 1.21 = 2541. Three units come
    // in per purchase, so `Azúcar`, bought once, has 3 and the rest 6.
    expect(await hay()).toEqual([
      ['Azúcar', 1331, 3],
      ['Bombilla', 2541, 6],
      ['Mate', 3751, 6],
      ['Yerba', 4961, 6],
    ]);
  },
);

test("what was remembered of a list by its old prices is read by its new ones, and a person's choice stays", async () => {
  const { analizar, db, dueno, proveedorId } = await comercio();
  // Plants a format whose cost is in the given column, runs the migration over it and reads a row
  // with 80 in column 2 and 100 in column 3. The result tells which column is in use afterwards.
  const recordado = async (titulos: string[], costo: number, quien = proveedorId) => {
    guardarFormato(db, quien, titulos, { 0: 'descripcion', 1: 'cantidad', [costo]: 'costo' }, true);
    m076.aplicar(db, herramientas(db));
    return costosDe(await analizar([titulos, ['Yerba', 1, 80, 100]], quien));
  };
  const norte = await proveedor(dueno, 'Norte');
  // 12_100 means that the cost moved on to the 100 of the newer price. Between cash and list price
  // neither is older, so the choice stays on 80, which gives 9680.
  expect(await recordado(['Detalle', 'Cant', 'Precio actual', 'Nuevo precio'], 2)).toEqual([12_100]);
  expect(await recordado(['Detalle', 'Cant', 'Precio anterior', 'Precio'], 2, norte)).toEqual([12_100]);
  expect(await recordado(['Detalle', 'Cant', 'Precio contado', 'Precio lista'], 2)).toEqual([9680]);

  const titulos = ['Detalle', 'Cant', 'Precio', 'Bonif. 1', 'Bonif. 2'];
  // The second discount is stored as `null`, and the migration has to bring it into use. They
  // apply one after the other: 100 less 10 % is 90, less 5 % is 85.50.
  const deAntes = { 0: 'descripcion', 1: 'cantidad', 2: 'costo', 3: 'descuento', 4: null };
  guardarFormato(db, proveedorId, titulos, deAntes, false);
  m077.aplicar(db, herramientas(db));
  expect(costosDe(await analizar([titulos, ['Yerba', 1, 100, 10, 5]]))).toEqual([8550]);
});

test('the model sheet reads itself, and an analysis lives half an hour from its last use', async () => {
  const c = await comercio();
  const modelo = await descargada(c, '/compras/importar/plantilla');
  const analizar = (datos: object) => c.dueno.post('/compras/importar/analizar', datos);
  expect((await analizar(modelo)).cuerpo.error.mensaje).toBe('Elegí el proveedor.');
  expect((await analizar({ proveedorId: 1 })).cuerpo.error.mensaje).toBe('Elegí el archivo de Excel.');
  // Taken before the analysis is made, so that its age is counted on the same clock that the test
  // moves.
  const pasar = pasarMinutos();
  const { cuerpo } = await analizar({ ...modelo, proveedorId: c.proveedorId });
  expect([modelo.nombre, costosDe(cuerpo)]).toEqual(['Planilla modelo de compra.xlsx', [85_050, 199_500]]);

  const estados = [];
  // After the second wait 58 minutes have gone by since the upload and it still answers, because
  // each use starts the half hour again. Only 31 minutes without use end it.
  for (const minutos of [29, 29, 31]) {
    pasar(minutos);
    estados.push((await analizar({ id: cuerpo.id, mapeo: { ...camposDe(cuerpo) } })).estado);
  }
  expect(estados).toEqual([200, 200, 400]);
});

test('only the owner lets papers leave the shop', async () => {
  const { dueno, empleado } = await comercioDePrueba();
  // Full rights over suppliers aren't enough to switch the reading on, though they do allow its
  // state to be seen.
  const encargado = await empleado({ proveedores: 'editar' });
  expect((await encargado.put('/compras/lectura', { activa: true })).estado).toBe(403);
  expect((await dueno.put('/compras/lectura', { activa: true })).cuerpo.aceptada.usuario).toBe('ANA GÓMEZ');
  expect((await encargado.get('/compras/lectura?refrescar=no')).cuerpo.activa).toBe(true);
});

test('an invoice is read into rows and a voucher, and shown again without another reading', async () => {
  // Besides good rows it mixes in values of the wrong type or range: a VAT amount as text, a
  // far-off date, a short barcode, a 150 % discount, an object as description and a `null` row.
  // Each must be dropped on its own without losing the rest.
  const factura = {
    preciosSinIva: true,
    proveedor: { nombre: 'Norte SRL', cuit: '20123456786' },
    comprobante: { tipo: 'A', numero: '0001-00000123', fecha: '2999-01-01' },
    totales: { neto21: 100.5, iva21: '21', total: 121.61 },
    renglones: [
      {
        descripcion: 'Yerba',
        codigoBarras: '123',
        cantidad: 1,
        precioUnitario: 100,
        descuentoPorcentaje: 10,
      },
      { descripcion: 'Remera', talle: 'M', cantidad: 4, importe: 500, alicuotaIva: 10.5 },
      { descripcion: 'Neto', cantidad: 10, precioUnitario: 90, descuentoPorcentaje: 10, importe: 900 },
      { codigoProveedor: 'X1', cantidad: 0, precioUnitario: 5 },
      { descripcion: 'Mal leído', cantidad: 1, precioUnitario: 5, descuentoPorcentaje: 150 },
      { descripcion: { no: 1 }, cantidad: '3', precioUnitario: [] },
      null,
    ],
  };
  const { dueno, lecturas } = await comercioQueLee(() => leido({ factura }));
  const proveedorId = await proveedor(dueno, 'Sur', { cuit: '30712345671' });
  const pasar = pasarMinutos();
  const { cuerpo } = await dueno.post('/compras/importar/leer', { ...foto(), proveedorId });
  // Yerba is 100 less 10 %, plus 21 %: 108.90. Remera is 500 / 4 = 125 at its own 10.5 %, or
  // 138.125, rounded to 138.13. In `Neto` the amount of 900 for 10 shows that 90 is already
  // discounted, so the 10 % isn't taken again.
  expect(cuerpo).toMatchObject({
    origen: 'lectura',
    sumarIva: true,
    renglones: [
      { codigoBarras: null, costoCentavos: 10_890 },
      { descripcion: 'Remera · M', base: 'Remera', costoCentavos: 13_813 },
      { descripcion: 'Neto', costoCentavos: 10_890 },
    ],
    omitidas: [
      'X1: sin cantidad',
      'Mal leído: sin precio',
      'Renglón: sin cantidad',
      'Renglón: sin cantidad',
    ].map((motivo) => ({ motivo })),
    lectura: {
      comprobante: { factura: { tipo: 'A', neto21Centavos: 10_050, iva21Centavos: 0 }, fecha: null },
      totalCentavos: 12_161,
      avisoProveedor: 'El comprobante es de Norte SRL (CUIT 20-12345678-6), no de Sur. Revisá el proveedor.',
      cupo: CUPO,
    },
  });

  pasar(59);
  // Sending the `id` without `sumarIva` shows the same reading with no VAT: 90, 125 and 90.
  expect(costosDe((await dueno.post('/compras/importar/leer', { id: cuerpo.id })).cuerpo)).toEqual([
    9000, 12_500, 9000,
  ]);
  const lista = await dueno.post('/listas/guardar', { id: cuerpo.id, origen: 'lectura' });
  expect(lista.cuerpo).toMatchObject({ renglones: 3, archivo: 'foto.jpg' });
  // The purchase, its second showing and the price list all came out of a single call to the
  // reader.
  expect(lecturas).toHaveLength(1);
  pasar(61);
  expect((await dueno.post('/compras/importar/leer', { id: cuerpo.id })).estado).toBe(400);
});

// What matters is the shape of the answer: an invoice that is an object passes even if its
// contents are useless, while a text in its place or a cut connection gives 503.
test.each<[string, Contestacion, number]>([
  ['no invoice', leido({ factura: 'sí' }), 503],
  [
    'an invoice of nonsense',
    leido({ factura: { renglones: 7, totales: [], comprobante: 'A', proveedor: 1 } }),
    200,
  ],
  ['an allowance that is none', { cuerpo: { cupo: 'mucho', factura: {} } }, 400],
  ['a cut connection', 'corte', 503],
])('a reading that brings %s is no fault', async (_, contestacion, estado) => {
  const { dueno } = await comercioQueLee(() => contestacion);
  const proveedorId = await proveedor(dueno, 'Sur');
  expect((await dueno.post('/compras/importar/leer', { ...foto(), proveedorId })).estado).toBe(estado);
});
