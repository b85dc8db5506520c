/*
 * Checks the labels from request to paper: which ids are read, what each label shows, which prices
 * still wait for one, which code it carries and which print options are kept. Tests that touch
 * data build their own database and mostly go through the product functions, with direct SQL where
 * a state or a volume is quicker to write by hand. Those about waiting prices also steer the
 * clock, because a label is due when the price's stamp is later than the stamp of the last
 * printing.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, dato, ejecutar, sql } from '../../db/sql.ts';
import {
  asignarCodigosInternos,
  datosEtiquetas,
  guardarOpcionesEtiquetas,
  leerIds,
  leerOpcionesEtiquetas,
  variantesConPrecioNuevo,
} from './etiquetas.ts';
import { cambiarActivo, marcarEtiquetasImpresas, modificarProducto } from './productos/guardar.ts';

// Runs after a failed test too, so a frozen date can't leak into the next one.
afterEach(() => {
  vi.useRealTimers();
});

// Repeated ids stay, since each one asks for a label of its own. In the last case 0 is no id, so 1
// to 2499 remain and the cut at 2,000 ends on 2000; cutting before filtering would end on 1999.
test('ids come as a list or as text; what is none is left out, and at most 2,000 count', () => {
  expect(leerIds('5, 5,7')).toEqual([5, 5, 7]);
  expect(leerIds([7, '5', 0, -3, 2.5, 'x', null, {}])).toEqual([7, 5]);
  expect(leerIds(undefined)).toEqual([]);
  expect(leerIds(Array.from({ length: 2500 }, (_, i) => i)).at(-1)).toBe(2000);
});

// The supplier's and the internal code are listed first on purpose: barcodes win by type, and
// between the two barcodes the lower row id does, which gives 7790001.
test('there is a label for each one asked for, in that order, with the code that a reader knows', () => {
  const db = baseConDueno();
  const borrado = producto(db, 'Borrado');
  cambiarActivo(db, borrado.id, false, AUTOR);
  const codigos = [
    { codigo: 'PROV-1', tipo: 'proveedor' },
    { codigo: '9900000002', tipo: 'interno' },
    { codigo: '7790001', tipo: 'barras' },
    { codigo: '7790002', tipo: 'barras' },
  ];
  const queso = producto(db, 'Queso', {
    marca: 'Tandil',
    unidad: 'kg',
    precioCentavos: 900,
    stockInicial: 1.5,
    codigos,
  });
  const remera = producto(db, 'Remera', { variantes: [{ talle: 'M', color: 'Negro' }] });

  // The deleted product and the unknown 999 drop out without an error, and the cheese asked for
  // twice comes twice.
  const ids = [unica(remera), unica(queso), unica(borrado), 999, unica(queso)];
  const etiquetas = datosEtiquetas(db, ids);
  expect(etiquetas.map((e) => e.varianteId)).toEqual([unica(remera), unica(queso), unica(queso)]);
  expect(etiquetas[0]).toMatchObject({ talle: 'M', color: 'Negro', codigo: null });
  expect(etiquetas[1]).toEqual({
    varianteId: unica(queso),
    productoId: queso.id,
    nombre: 'Queso',
    marca: 'Tandil',
    talle: null,
    color: null,
    precioCentavos: 900,
    precioAnteriorCentavos: null,
    codigo: '7790001',
    stock: 1.5,
    unidad: 'kg',
  });
});

test('a label strikes the old price through only while the till charges the price of the clearance', () => {
  const db = baseConDueno();
  const remera = producto(db, 'Remera', { precioCentavos: 800 });
  // Written straight into the tables, so the product already costs the 800 that the clearance row
  // holds, against 1000 before. The row's values go by position and depend on the column order of
  // the table.
  ejecutar(db, sql`INSERT INTO liquidaciones (id, nombre, tramos, inicio) VALUES (1, 'Verano', '[]', '')`);
  ejecutar(db, sql`INSERT INTO liquidacion_precios VALUES (1, ${remera.id}, 1000, 800, 20, NULL)`);
  const precios = () => {
    const [etiqueta] = datosEtiquetas(db, [unica(remera)]);
    return [etiqueta?.precioCentavos, etiqueta?.precioAnteriorCentavos];
  };
  expect(precios()).toEqual([800, 1000]);

  // A size with a price of its own isn't sold at the clearance's price. The product still costs
  // 800 here, so without that condition 1000 would be struck through beside 950.
  ejecutar(db, sql`UPDATE variantes SET precio_centavos = 950`);
  expect(precios()).toEqual([950, null]);
  ejecutar(db, sql`UPDATE variantes SET precio_centavos = NULL`);

  // 700 no longer equals the 800 of the clearance row, so the lower price isn't its offer. Going
  // back to 800 afterwards lets the next checks depend on the withdrawal and the end alone.
  modificarProducto(db, remera.id, { precioCentavos: 700 }, AUTOR, TODAS);
  expect(precios()).toEqual([700, null]);
  modificarProducto(db, remera.id, { precioCentavos: 800 }, AUTOR, TODAS);

  // Withdrawn product first, then ended clearance: each is tried alone, with the other column back
  // at NULL.
  ejecutar(db, sql`UPDATE liquidacion_precios SET quitado = '2026-01-01'`);
  expect(precios()).toEqual([800, null]);
  ejecutar(db, sql`UPDATE liquidacion_precios SET quitado = NULL`);
  ejecutar(db, sql`UPDATE liquidaciones SET fin = '2026-01-01'`);
  expect(precios()).toEqual([800, null]);
});

// A product just loaded has no printing stamp, which counts as an empty text, so it waits from the
// start. Printing counts products, not sizes: two sizes marked give 1.
test('a new price waits for its labels until the product is marked as printed', () => {
  vi.useFakeTimers({ now: new Date('2026-03-01T12:00:00Z'), toFake: ['Date'] });
  const db = baseConDueno();
  const remera = producto(db, 'remera', { variantes: [{ talle: 'M' }, { talle: 'L' }] });
  const buzo = producto(db, 'Buzo');
  const talles = remera.variantes.map((v) => v.id);
  expect(variantesConPrecioNuevo(db)).toEqual([unica(buzo), ...talles]);

  vi.setSystemTime(new Date('2026-03-02T12:00:00Z'));
  expect(marcarEtiquetasImpresas(db, [remera.id])).toBe(1);
  expect(variantesConPrecioNuevo(db)).toEqual([unica(buzo)]);

  // The deleted Buzo leaves the list although its label was never printed.
  vi.setSystemTime(new Date('2026-03-03T12:00:00Z'));
  modificarProducto(db, remera.id, { precioCentavos: 500 }, AUTOR, TODAS);
  cambiarActivo(db, buzo.id, false, AUTOR);
  expect(variantesConPrecioNuevo(db)).toEqual(talles);
});

// The list needs the price's stamp to be strictly later than the printing's. The days go back to
// 2020, ahead to 2035, back again and then repeat, so a stamp taken plainly from the clock would
// lose the new price in some of the rounds.
test('a new price asks for its label whatever the clock says, and a label shows the price that it was printed with', () => {
  vi.useFakeTimers({ now: new Date('2026-03-01T12:00:00Z'), toFake: ['Date'] });
  const db = baseConDueno();
  const remera = producto(db, 'Remera', { precioCentavos: 100 });
  const { id } = remera;
  const impresa = (precioCentavos: number) =>
    marcarEtiquetasImpresas(db, [id], [{ varianteId: unica(remera), precioCentavos }]);
  impresa(100);
  for (const [i, dia] of ['2020-01-01', '2035-01-01', '2026-03-02', '2026-03-02'].entries()) {
    vi.setSystemTime(new Date(dia));
    modificarProducto(db, id, { precioCentavos: 200 + i }, AUTOR, TODAS);
    // A sheet printed with the old price of 100 marks nothing, and the product goes on waiting;
    // the sheet with the current price settles it.
    expect([impresa(100), variantesConPrecioNuevo(db)]).toEqual([0, [unica(remera)]]);
    expect([impresa(200 + i), variantesConPrecioNuevo(db)]).toEqual([1, []]);
  }
});

test('a long list of new prices ends with a whole product, since printing marks all its sizes', () => {
  const db = baseConDueno();
  // 1999 products of one size each, whose price stamp '2026' is later than no printing at all.
  // They sort before Remera, which leaves its two sizes at places 2000 and 2001.
  ejecutar(
    db,
    sql`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1999)
        INSERT INTO productos (id, nombre, precio_actualizado, creado, actualizado)
        SELECT i, 'Producto', '2026', '', '' FROM n`,
  );
  ejecutar(
    db,
    sql`INSERT INTO variantes (producto_id, creado, actualizado) SELECT id, '', '' FROM productos`,
  );
  const remera = producto(db, 'Remera', { variantes: [{ talle: 'S' }, { talle: 'M' }] });
  // The query fetches one row more than the maximum. Row 2001 belongs to Remera, so both its sizes
  // are held back and 1999 remain.
  expect(variantesConPrecioNuevo(db)).toHaveLength(1999);

  // One product less makes exactly 2000 rows. There is no extra row now, so nothing is cut and
  // Remera comes whole.
  marcarEtiquetasImpresas(db, [1]);
  const pendientes = variantesConPrecioNuevo(db);
  expect(pendientes).toHaveLength(2000);
  expect(pendientes.slice(-2)).toEqual(remera.variantes.map((v) => v.id));
});

/**
 * Shows whether a batch left a trace in the activity log, and how many times.
 */
const cambiosAnotados = (db: Base) =>
  columna<string>(db, sql`SELECT descripcion FROM auditoria WHERE entidad = 'codigos_internos'`);

test('whatever has no code gets one of the shop, once', () => {
  const db = baseConDueno();
  const conCodigo = unica(producto(db, 'Cola', { codigos: [{ codigo: '7790001' }] }));
  const sinCodigo = unica(producto(db, 'Tornillo'));
  const otro = unica(producto(db, 'Tuerca'));

  // The repeated id counts once, the one with a barcode is skipped and 999 matches no variant,
  // which leaves 1. The second call finds nothing to do and logs nothing.
  expect(asignarCodigosInternos(db, [sinCodigo, conCodigo, sinCodigo, 999], AUTOR)).toBe(1);
  expect(asignarCodigosInternos(db, [sinCodigo], AUTOR)).toBe(0);
  // The code is 99 and the variant's id padded to eight digits, so id 2 gives 9900000002. The text
  // here fits ids of one digit, which a new database gives.
  expect(datosEtiquetas(db, [sinCodigo])[0]?.codigo).toBe(`990000000${sinCodigo}`);
  expect(cambiosAnotados(db)).toEqual(['Le dio código interno a 1 producto para imprimir etiquetas']);

  const tercero = unica(producto(db, 'Arandela'));
  // Takes beforehand the code that the third product would get. The clash is looked for before
  // anything is inserted, so the whole batch is refused and the other product gets no code either.
  producto(db, 'Intruso', { codigos: [{ codigo: `990000000${tercero}` }] });
  expect(() => asignarCodigosInternos(db, [otro, tercero], AUTOR)).toThrow(
    `El código 990000000${tercero} ya lo usa otro {producto}.`,
  );
  expect(dato(db, sql`SELECT COUNT(*) FROM codigos WHERE variante_id = ${otro}`)).toBe(0);
  expect(cambiosAnotados(db)).toHaveLength(1);
});

test('of the options of the screens, only plain ones are kept', () => {
  const db = baseConDueno();
  expect(leerOpcionesEtiquetas(db)).toMatchObject({ formato: 'a4-3x8', conPrecio: true });
  const buenas = { formato: 'rollo', ancho: 40.5, conCodigo: false, impresora: null };
  // One fault each: a digit in the name, 31 letters where 30 fit, an object as value, a text of
  // 201 characters where 200 fit.
  const malas = { hoja2: 1, ['a'.repeat(31)]: 1, margenes: { arriba: 2 }, texto: 'a'.repeat(201) };
  expect(guardarOpcionesEtiquetas(db, { ...malas, ...buenas })).toEqual(buenas);
  // Saving replaces the whole set: the conPrecio of the defaults is gone, not merged in.
  expect(leerOpcionesEtiquetas(db)).toEqual(buenas);
});
