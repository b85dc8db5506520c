/*
 * Runs the search and the export of sales against a real database made afresh by each test.
 * `almacen` builds a small shop whose three sales differ in customer, payment, seller, state and
 * invoice, so a query can be checked by the list of numbers it gives. The later tests use
 * thousands of sales, enough for the search to be read in several stretches, and change them while
 * it pauses. Expected numbers run from the newest sale to the oldest unless a case asks otherwise.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, unica } from '#pruebas/catalogo.ts';
import { enCadaRespiro } from '#pruebas/respiro.ts';
import { vender, ventasEn } from '#pruebas/ventas.ts';
import { columna, ejecutar, sql } from '../../db/sql.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { anularVenta } from './anular.ts';
import { quienesVendieron } from './configVentas.ts';
import { PROVISORIA } from './ficha.ts';
import { buscarVentas, exportarVentas, filtroDesdeQuery } from './historialVentas.ts';

/**
 * The id under which `almacen` inserts this user. The owner's is `AUTOR`, which the cases below
 * write as 1.
 */
const BETO = 2;

/**
 * 1: JOSÉ, late on 31 March, $ 350 in cash and by debit card; its invoice is authorised.
 * 2: cheese for $ 2.500, sold by BETO on 1 April; its invoice was rejected.
 * 3: $ 100, annulled, with an invoice that a credit note cancelled.
 */
function almacen() {
  // Sales are numbered from 1 in the order in which they are charged below, and the cases count on
  // it: adding one in between shifts every expected list.
  const db = baseConDueno();
  ejecutar(
    db,
    sql`INSERT INTO usuarios (id, nombre, pin_hash, es_dueno, permisos, creado, actualizado)
        VALUES (${BETO}, 'BETO', '', 0, '{}', '', '')`,
  );
  // Sold in sales 1 and 3, and twice within sale 1, so that one article spans several lines and
  // several sales.
  const yerba = unica(producto(db, 'Yerba', { precioCentavos: 10_000, costoCentavos: 6000 }));
  const azucar = unica(producto(db, 'Azúcar', { precioCentavos: 5000 }));
  // The odd cost is on purpose: 2.5 kg at 40_001 come to 100_002.5 centavos, a half that has to be
  // rounded. The workbook test expects 1000.03 of cost and 1499.97 of profit.
  const queso = unica(
    producto(db, 'Queso', { precioCentavos: 100_000, costoCentavos: 40_001, unidad: 'kg' }),
  );
  const jose = ejecutar(
    db,
    sql`INSERT INTO clientes (nombre, creado, actualizado) VALUES ('JOSÉ PÉREZ', '', '')`,
  ).id;
  // `cobrar` moves the clock to date its sales. Left there, it would also date whatever a later
  // test sells.
  onTestFinished(() => void vi.useRealTimers());
  // Charges one sale at a given instant and returns its id. The payments have to add up to the
  // items: in sale 1, 2 x 10_000 + 5000 + 10_000 is 35_000, paid as 5000 and 30_000.
  const cobrar = (
    instante: string,
    items: [number, number][],
    pagos: Record<string, number>,
    mas: Campos = {},
  ) => {
    vi.setSystemTime(instante);
    return vender(db, {
      items: items.map(([varianteId, cantidad]) => ({ varianteId, cantidad })),
      pagos: Object.entries(pagos).map(([medio, importeCentavos]) => ({ medio, importeCentavos })),
      ...mas,
    }).id;
  };
  // This instant is still 31 March at 23:30 in the shop, three hours behind UTC. The next sale
  // falls exactly on the midnight that begins 1 April, so the pair shows on which side of a day
  // each one lands.
  cobrar(
    '2026-04-01T02:30:00Z',
    [
      [yerba, 2],
      [azucar, 1],
      [yerba, 1],
    ],
    { efectivo: 5000, debito: 30_000 },
    { clienteId: jose },
  );
  cobrar('2026-04-01T03:00:00Z', [[queso, 2.5]], { efectivo: 250_000 }, { vendedorId: BETO });
  // Annulled as soon as it is charged: it stays in the history and is counted, but its 10_000
  // centavos must be in no total.
  anularVenta(db, cobrar('2026-04-02T15:00:00Z', [[yerba, 1]], { qr: 10_000 }), 'Se arrepintió', AUTOR);
  // Besides the three invoices there are credit notes that must not confuse the search. The one
  // for invoice 3 cancels it even while pending. Of the two that point at invoice 1, one carries a
  // detail and the other was discarded, and that invoice must go on being the current one of its
  // sale.
  ejecutar(
    db,
    sql`INSERT INTO comprobantes (venta_id, clase, tipo, numero, estado, asociado_id, detalle,
                                  punto_venta, neto_centavos, total_centavos, ambiente, creado)
        SELECT *, 3, 0, 0, 'prueba', '' FROM (VALUES
          (1, 'factura', 6, 1234, 'autorizado', NULL, NULL),
          (2, 'factura', 11, NULL, 'rechazado', NULL, NULL),
          (3, 'factura', 6, 1235, 'autorizado', NULL, NULL),
          (3, 'nota_credito', 8, NULL, 'pendiente', 3, NULL),
          (2, 'nota_credito', 8, NULL, 'pendiente', 1, '[]'),
          (1, 'nota_credito', 8, NULL, 'descartado', 1, NULL))`,
  );
  return { db, cobrar, yerba };
}

test('a sale is found by whatever is known of it, and what makes no sense widens the search', async () => {
  const { db, cobrar, yerba } = almacen();
  // Each key is a query string and each value the sale numbers it must find, in order. Ten digits
  // are too many for a number, so 0000000002 is looked for as a word and finds nothing. 34999.6
  // rounds to 35000 and lets sale 1 in. In the last case not one value is valid, so each is
  // dropped and every sale comes back.
  const casos: Record<string, number[]> = {
    '': [3, 2, 1],
    'q=2': [2],
    'q= N.º 2': [2],
    'q=n 2': [2],
    'q=0000000002': [],
    'q=josé': [1],
    'q=JOSE': [1],
    'q=azucar': [1],
    'q=YÉRBA': [3, 1],
    'q=ye%25r_ba': [3, 1],
    'q=azúcar  jose YERBA': [1],
    'q=yerba queso': [],
    'q=y_rba': [],
    'desde=2026-03-31&hasta=2026-03-31': [1],
    'desde=2026-04-01': [3, 2],
    'desde=2026-04-01&q=yerba': [3],
    'hasta=2026-04-01': [2, 1],
    'medio=efectivo': [2, 1],
    'usuarioId=1': [3, 1],
    'usuarioId=2': [2],
    'clienteId=1': [1],
    'estado=anuladas': [3],
    'estado=cerradas&q=yerba': [1],
    'factura=con': [2, 1],
    'factura=sin': [3],
    'minimoCentavos=35000': [2, 1],
    'minimoCentavos=10001&maximoCentavos=34999.6': [1],
    'orden=total': [2, 1, 3],
    'orden=cliente': [1, 3, 2],
    'orden=cliente&dir=asc': [2, 3, 1],
    'orden=numero&dir=asc': [1, 2, 3],
    [`pagina=${'9'.repeat(30)}`]: [],
    'estado=cerrada&desde=2026-02-30&usuarioId=x&maximoCentavos=0&orden=id&dir=;&pagina=-1': [3, 2, 1],
  };
  for (const [query, numeros] of Object.entries(casos)) {
    // Goes through `filtroDesdeQuery`, as a request would, so that parsing and searching are
    // tested together.
    const filtro = filtroDesdeQuery(Object.fromEntries(new URLSearchParams(query)));
    expect(
      (await buscarVentas(db, filtro)).ventas.map((v) => v.numero),
      query,
    ).toEqual(numeros);
  }
  // What an article is called now says nothing of what was sold before.
  ejecutar(db, sql`UPDATE productos SET nombre = 'Mate cocido' WHERE nombre = 'Yerba'`);
  // The same article has now been sold under two names. Looking for its id alone would give sale 4
  // for "yerba" as well, so the name kept on each line has to decide.
  cobrar('2026-04-03T15:00:00Z', [[yerba, 1]], { efectivo: 10_000 });
  for (const [q, numeros] of Object.entries({ yerba: [3, 1], mate: [4] })) {
    expect((await buscarVentas(db, { q })).ventas.map((v) => v.numero)).toEqual(numeros);
  }
  // BETO sold the cheese, which ANA charged.
  expect(quienesVendieron(db).map((persona) => persona.id)).toEqual([AUTOR, BETO]);
});

test('each sale says what it held, who sold it and how it was paid and invoiced', async () => {
  const { db } = almacen();
  const [anulada, queso, primera] = (await buscarVentas(db)).ventas;
  expect(primera).toEqual({
    id: 1,
    numero: 1,
    sinConexion: false,
    provisoria: false,
    fecha: '2026-04-01T02:30:00.000Z',
    usuario: 'ANA',
    cliente: 'JOSÉ PÉREZ',
    estado: 'cerrada',
    totalCentavos: 35_000,
    medios: ['efectivo', 'debito'],
    articulos: 'Yerba x 3, Azúcar',
    cantidadArticulos: 2,
    facturar: false,
    comprobante: { id: 1, nombre: 'Factura B 0003-00001234', estado: 'autorizado' },
    faltaFactura: false,
  });
  expect(queso).toMatchObject({ usuario: 'BETO', articulos: 'Queso', comprobante: { nombre: 'Factura C' } });
  expect(anulada).toMatchObject({ estado: 'anulada', comprobante: null });
});

test('pages and batches lose no sale, and the totals are of all that was found', async () => {
  const { db, cobrar, yerba } = almacen();
  // All at the same instant, so the date alone can't order them: a page that didn't break ties by
  // id could repeat a sale or skip one.
  for (let i = 0; i < 202; i++) cobrar('2026-05-01T12:00:00Z', [[yerba, 1]], { efectivo: 10_000 });
  const paginas = await Promise.all([1, 2, 3, 4, 5, 6].map((pagina) => buscarVentas(db, { pagina })));
  const numeros = Array.from({ length: 205 }, (_, i) => 205 - i);
  expect(paginas.flatMap((p) => p.ventas.map((v) => v.numero))).toEqual(numeros);
  // Page 5 holds the last five, so page 6 is empty and still carries the totals. They come to
  // 35_000 + 250_000 + 202 x 10_000 = 2_305_000, without the annulled sale.
  expect(paginas.at(-1)).toEqual({
    ventas: [],
    total: 205,
    anuladas: 1,
    totalCentavos: 2_305_000,
    porPagina: 50,
  });
  // The page in the filter must not matter here: a workbook takes all that was found.
  const [ventas] = await exportarVentas(db, { pagina: 2 }, true);
  expect(Array.from(ventas?.filas ?? [], ([numero]) => numero)).toEqual(['N.º', ...numeros]);

  expect(await buscarVentas(db, { q: 'nada' })).toMatchObject({ total: 0, anuladas: 0, totalCentavos: 0 });
  // With nothing found, each of the two sheets still has its row of titles.
  expect((await exportarVentas(db, { q: 'nada' }, true)).map((h) => h.filas.length)).toEqual([1, 1]);
});

/** More than two stretches, written in another order than that of their instants. */
const MUCHAS = Array.from({ length: 2300 }, (_, i) =>
  new Date(Date.UTC(2026, 0, 1, 0, (i * 7) % 1150)).toISOString(),
);

test('a long history comes in one order, whatever stretch each sale was read in', async () => {
  const db = baseConDueno();
  ventasEn(db, MUCHAS);
  for (const [filtro, orden] of [
    [{}, sql`fecha DESC, id DESC`],
    [{ orden: 'numero', dir: 'asc' }, sql`numero`],
    [{ orden: 'total' }, sql`total_centavos DESC, id DESC`],
    [{ orden: 'cliente', dir: 'asc' }, sql`cliente, id`],
  ] as const) {
    // SQLite sorts the whole table at once, which gives the order that the merged stretches have
    // to match.
    const numeros = columna(db, sql`SELECT numero FROM ventas ORDER BY ${orden}`);
    // The first page, one that begins after a thousand sales, and the last: 46 x 50 is 2300.
    for (const pagina of [1, 21, 46]) {
      const { ventas, total } = await buscarVentas(db, { ...filtro, pagina });
      expect([total, ventas.map((v) => v.numero)]).toEqual([
        2300,
        numeros.slice(pagina * 50 - 50, pagina * 50),
      ]);
    }
    const [hoja] = await exportarVentas(db, filtro, false);
    expect(Array.from(hoja?.filas ?? [], ([numero]) => numero)).toEqual(['N.º', ...numeros]);
  }
});

test('what the till sells or annuls during a search is on its page as it is in its totals', async () => {
  const db = baseConDueno();
  ventasEn(db, MUCHAS);
  // Just these two reach the minimum asked for below. One is read before the change and the other
  // after it.
  ejecutar(db, sql`UPDATE ventas SET total_centavos = 1000 WHERE id = 1`);
  ejecutar(db, sql`UPDATE ventas SET total_centavos = 2000 WHERE id = 2300`);
  const yerba = unica(producto(db, 'Yerba', { precioCentavos: 4000 }));
  const { ventas, ...totales } = await enCadaRespiro(
    () => buscarVentas(db, { minimoCentavos: 1000, dir: 'asc' }),
    (vez) => {
      // Without this, each later pause would sell one more yerba and the total would depend on how
      // many pauses there were.
      if (vez > 1) return;
      ejecutar(db, sql`UPDATE ventas SET estado = 'anulada' WHERE total_centavos >= 1000`);
      vender(db, { items: [{ varianteId: yerba, cantidad: 1 }] });
    },
  );
  // The first had been counted when both were annulled.
  expect(ventas.map((v) => [v.totalCentavos, v.estado])).toEqual([
    [1000, 'cerrada'],
    [2000, 'anulada'],
    [4000, 'cerrada'],
  ]);
  // Three were found and one of them counted as annulled, so the amount is 1000 + 4000.
  expect(totales).toMatchObject({ total: 3, anuladas: 1, totalCentavos: 5000 });
});

test('a workbook of the sales that stand has none that is annulled while it is made', async () => {
  const db = baseConDueno();
  ventasEn(db, MUCHAS);
  // Annuls everything at every pause. The filter asks for `cerradas`, so a workbook that read the
  // live tables would lose rows halfway or show them as annulled.
  const [hoja] = await enCadaRespiro(
    () => exportarVentas(db, { estado: 'cerradas' }, false),
    () => ejecutar(db, sql`UPDATE ventas SET estado = 'anulada'`),
  );
  // The sixth column of the sales sheet is its state, so adding a column before it would move this
  // index.
  const estados = Array.from(hoja?.filas ?? [], (fila) => fila[5]);
  expect(estados).toEqual(['Estado', ...MUCHAS.map(() => 'Cobrada')]);
});

test('the workbook has the sales and their lines, with what each line left only when asked', async () => {
  const { db } = almacen();
  // Turns each row into one line of text, without its date. An empty cell leaves nothing between
  // two bars.
  const hojas = async (conGanancia: boolean) =>
    (await exportarVentas(db, { dir: 'asc' }, conGanancia)).map((hoja) =>
      Array.from(hoja.filas, ([numero, _fecha, ...resto]) => [numero, ...resto].join('|')),
    );
  expect(await hojas(true)).toEqual([
    [
      'N.º|Cliente|Vendió|Medio de pago|Estado|Factura|Subtotal|Descuentos|Recargo|Total',
      '1|JOSÉ PÉREZ|ANA|Efectivo + Débito|Cobrada|Factura B 0003-00001234|350|0|0|350',
      '2||BETO|Efectivo|Cobrada|Factura C (sin autorizar)|2500|0|0|2500',
      '3||ANA|QR|Anulada: Se arrepintió||100|0|0|100',
    ],
    [
      'N.º de venta|Producto|Cantidad|Unidad|Precio|Descuento|Total|Costo|Ganancia|Estado',
      '1|Yerba|2|unidad|100|0|200|120|80|Cobrada',
      '1|Azúcar|1|unidad|50|0|50|0|50|Cobrada',
      '1|Yerba|1|unidad|100|0|100|60|40|Cobrada',
      '2|Queso|2.5|kg|1000|0|2500|1000.03|1499.97|Cobrada',
      '3|Yerba|1|unidad|100|0|100|60|40|Anulada',
    ],
  ]);
  expect((await hojas(false))[1]?.[1]).toBe('1|Yerba|2|unidad|100|0|200|Cobrada');

  // As if a sheet held four rows, and the workbook two sales.
  const partido = await exportarVentas(db, { dir: 'asc' }, false, { ventas: 2, filas: 4 });
  // Four rows are the titles, the notice and two sales. The three lines of sale 1 fill the first
  // sheet of articles along with its titles, so the line of sale 2 goes on to a second one.
  expect(partido.map((hoja) => [hoja.nombre, ...Array.from(hoja.filas, ([primera]) => primera)])).toEqual([
    ['Ventas', 'N.º', expect.stringMatching(/^Faltan 1 venta: acá entran 2\./), 1, 2],
    ['Productos vendidos', 'N.º de venta', 1, 1, 1],
    ['Productos vendidos 2', 'N.º de venta', 2],
  ]);

  // A provisional sale has an empty number cell in both sheets, which is why its rows are found by
  // the bar they begin with.
  ejecutar(db, sql`UPDATE ventas SET sin_conexion = ${PROVISORIA} WHERE numero = 2`);
  expect((await hojas(false)).map((filas) => filas.find((fila) => fila.startsWith('|')))).toEqual([
    '||BETO|Efectivo|Cobrada|Factura C (sin autorizar)|2500|0|0|2500',
    '|Queso|2.5|kg|1000|0|2500|Cobrada',
  ]);
});
