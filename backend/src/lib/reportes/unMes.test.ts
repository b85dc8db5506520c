/*
 * Books one month of a shop whose every amount is known, and asks each report about it: sales,
 * indicators, sellers, the accountant's workbook, the history and the till. Because they all read
 * the same fixture, their totals can be checked against each other as well as against sums made by
 * hand. The clock and the time zone are faked, and some events sit on the last minute or the first
 * instant of a month. Later tests add a return, a till closing or sales made while a report is
 * being read.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { comercioQueFactura } from '#pruebas/arca/comercio.ts';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { tiendaQueCompra } from '#pruebas/compras.ts';
import { enCadaRespiro } from '#pruebas/respiro.ts';
import { vender } from '#pruebas/ventas.ts';
import { sumarPor } from '#shared/tablas.ts';
import { NOMBRE_MEDIO } from '#shared/ventas.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import type { HojaXlsx } from '../archivos/planilla/index.ts';
import { abrirCaja, cerrarCaja, movimientoCaja } from '../caja/caja.ts';
import { guardarMediosPago } from '../caja/medios.ts';
import { resumenCaja } from '../caja/resumenCaja.ts';
import { obtenerOCrearCategoria } from '../catalogo/catalogos.ts';
import { registrarPagoCliente } from '../clientes/cuenta.ts';
import { crearGasto } from '../compras/gastos/guardar.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { crearUsuario } from '../nucleo/usuarios.ts';
import { anularVenta } from '../ventas/anular.ts';
import { buscarVentas, exportarVentas } from '../ventas/historialVentas.ts';
import { archivoContador, guardarAjusteContador } from './contador/index.ts';
import { exportarReporte } from './exportarReporte.ts';
import { indicadores } from './indicadores/index.ts';
import { reporte } from './reporteVentas.ts';
import { guardarMeta, miMes, vendedoresDelPeriodo } from './vendedores.ts';

// Both the clock and the time zone are changed by marzo, and would otherwise carry over into the
// next test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/**
 * Midnight in Argentina, three hours behind UTC. The second instant is already April and does not
 * belong to the period.
 */
const MARZO = ['2026-03-01T03:00:00.000Z', '2026-04-01T03:00:00.000Z'] as const;

/**
 * Coffee sells at $ 1.000 and costs $ 600; cheese, at $ 2.000 the kilo, costs $ 800,01. In March 2026:
 *
 *   2  Mon  2, 10:15  ANA   3 coffees less $ 100, on credit card with 10 %   $ 2.900 + 290   invoiced
 *   3  Mon  2, 10:40  BETO  half a kilo of cheese, in cash                   $ 1.000
 *   4  Tue 10, 18:00  ANA   1,5 kg for a coffee that BETO sold in February   $ 2.000         on MARTA's account
 *   5  Tue 10, 18:30  ANA   a coffee, annulled                               $ 1.000
 *   6  Tue 31, 23:30  BETO  a coffee, in cash                                $ 1.000         its invoice waits
 *
 * Sold: $ 6.900 and $ 290 of surcharges. Cost: 3 coffees and 2 kg, $ 3.400,02.
 */
async function marzo() {
  vi.stubEnv('TZ', 'America/Argentina/Buenos_Aires');
  const el = (instante: string) => vi.setSystemTime(`2026-${instante}-03:00`);
  // Set before anything is created, so the shop, its articles and its people date from February
  // and not from the month under test.
  el('02-01T09:00');
  const { db, pasar } = comercioQueFactura();
  const compras = tiendaQueCompra(db);
  const beto = crearUsuario(db, { nombre: 'Beto Ruiz', pin: '5678', permisos: {} }, AUTOR).id;
  // A commission of 2.5 % and a monthly goal of $ 8.000, used by the sellers' figures further on.
  guardarMeta(db, beto, { comisionPorcentaje: 2.5, objetivoCentavos: 800_000 });
  guardarMediosPago(db, [{ id: 'credito', recargo: 10 }], TODAS);
  const categoriaId = obtenerOCrearCategoria(db, 'Almacén', AUTOR);
  const cafe = unica(producto(db, 'Café', { precioCentavos: 100_000, costoCentavos: 60_000, categoriaId }));
  const queso = unica(
    producto(db, 'Queso', { precioCentavos: 200_000, costoCentavos: 80_001, unidad: 'kg' }),
  );
  // Bought in March but not sold, so it is the article that must appear as not selling.
  const vela = compras.articulo('Vela');
  const clienteId = cliente(db, 'MARTA');
  const cobrar = (varianteId: number, cantidad: number, datos: Campos = {}) =>
    vender(db, { items: [{ varianteId, cantidad }], ...datos });
  // Does the thing twice and undoes the last one. Exactly one must remain in the sums, so a report
  // that still counted undone entries would show double.
  const yDeshacer = (hacer: () => unknown) => {
    hacer();
    hacer();
    compras.deshacer(compras.ultimoCambio());
  };

  el('02-28T23:59');
  // The last minute of February. The sale itself is outside the month, but one of its coffees
  // comes back in March and is then taken off BETO's figures, not those of whoever received it.
  const deFebrero = cobrar(cafe, 2, { vendedorId: beto });
  el('03-02T10:15');
  // The payment is stated before the surcharge: 3 × 100,000 - 10,000 is 290,000, and the card adds
  // 29,000 to make 319,000.
  const pagos = [{ medio: 'credito', importeCentavos: 290_000 }];
  cobrar(cafe, 3, { descuentoCentavos: 10_000, pagos, facturar: true });
  // Lets this sale's invoice go through now. The one asked for on the 31st gets no such turn,
  // which is why it is still waiting.
  await pasar();
  el('03-02T10:40');
  cobrar(queso, 0.5, { vendedorId: beto });
  // Has stock and no sales, yet it arrived during the month and so must not be listed among what
  // does not sell.
  compras.articulo('Llegó en marzo', { stockInicial: 9 });
  el('03-10T18:00');
  // The coffee takes 100,000 off the 300,000 of cheese, and the 200,000 left go on the customer's
  // account.
  vender(db, {
    items: [
      { varianteId: cafe, cantidad: 1, devuelveItemId: deFebrero.renglones[0]?.id },
      { varianteId: queso, cantidad: 1.5 },
    ],
    clienteId,
    pagos: [{ medio: 'cuenta', refId: clienteId, importeCentavos: 200_000 }],
  });
  el('03-10T18:30');
  anularVenta(db, cobrar(cafe, 1).id, '', AUTOR);
  el('03-15T12:00');
  yDeshacer(() =>
    registrarPagoCliente(db, TODAS, clienteId, { medio: 'qr', importeCentavos: 50_000 }, AUTOR),
  );
  // The reason looks like a spreadsheet formula on purpose; the accountant's workbook must carry
  // it as the same text.
  yDeshacer(() => movimientoCaja(db, { tipo: 'retiro', importeCentavos: 20_000, motivo: '=1+1' }, AUTOR));
  yDeshacer(() =>
    crearGasto(db, { fecha: '2026-03-15', detalle: 'Luz', medio: 'tarjeta', importeCentavos: 30_000 }, AUTOR),
  );
  // The invoice adds up to 10,000 + 2100 + 300 = 12,400, while the goods come to 10 × 1000 =
  // 10,000. The workbook shows the first on the VAT sheet and the second among the purchases.
  const factura = { tipo: 'A', neto21Centavos: 10_000, iva21Centavos: 2100, otrosCentavos: 300 };
  // Of the 10,000, 4000 are paid on receipt and 6000 go to the supplier's account. The next
  // delivery has no invoice data and is paid in cash, so it also appears as an expense of the
  // till.
  compras.recibir([vela.renglon(10, 1000)], { factura, remito: '1-77', pagoCentavos: 4000, medio: 'otro' });
  compras.recibir([vela.renglon(5, 1000)], { pagoCentavos: 5000, medio: 'efectivo' });
  el('03-31T23:30');
  cobrar(cafe, 1, { vendedorId: beto, facturar: true });
  el('04-01T00:00');
  // The first instant of April, which no March figure may include.
  cobrar(cafe, 1);
  // The clock is left at 1 April. A test that needs more March events has to move it back with el
  // first.
  return { db, beto, cafe, venderCafe: () => cobrar(cafe, 1, { facturar: true }), el };
}

/**
 * Turns sheets into rows of text by sheet name. An empty cell and a null one both become nothing
 * between two bars, and a number looks like its text, so cell types need a check of their own.
 */
const leer = (hojas: readonly HojaXlsx[]) =>
  Object.fromEntries(hojas.map(({ nombre, filas }) => [nombre, filas.map((fila) => fila.join('|'))]));

test('the report', async () => {
  const { db } = await marzo();
  // Profit is 690,000 sold without surcharges, less a cost of 340,002. The list of best sellers
  // shows 4 coffees, 3 + 1, because the returned one is not taken off there, though it is in the
  // totals.
  expect(await reporte(db, ...MARZO, false)).toEqual({
    unidades: null,
    cobradoUsdCentavos: null,
    peluqueriaCentavos: null,
    desde: MARZO[0],
    hasta: MARZO[1],
    ventas: 4,
    totalCentavos: 719_000,
    gananciaCentavos: 349_998,
    sinCostoCentavos: 0,
    ticketPromedioCentavos: 179_750,
    anuladas: 1,
    cobrosCentavos: 50_000,
    porDia: [
      { dia: '2026-03-02', ventas: 2, totalCentavos: 419_000 },
      { dia: '2026-03-10', ventas: 1, totalCentavos: 200_000 },
      { dia: '2026-03-31', ventas: 1, totalCentavos: 100_000 },
    ],
    porHora: [
      { hora: 10, ventas: 2, totalCentavos: 419_000 },
      { hora: 18, ventas: 1, totalCentavos: 200_000 },
      { hora: 23, ventas: 1, totalCentavos: 100_000 },
    ],
    porMedio: [
      { medio: 'credito', totalCentavos: 319_000 },
      { medio: 'cuenta', totalCentavos: 200_000 },
      { medio: 'efectivo', totalCentavos: 200_000 },
    ],
    porVendedor: [
      { usuario: 'ANA', ventas: 2, totalCentavos: 519_000 },
      { usuario: 'BETO RUIZ', ventas: 2, totalCentavos: 200_000 },
    ],
    masVendidos: [
      { nombre: 'Café', unidad: 'u', cantidad: 4, totalCentavos: 400_000 },
      { nombre: 'Queso', unidad: 'kg', cantidad: 2, totalCentavos: 400_000 },
    ],
    porTalle: null,
    porColor: null,
    porCategoria: [
      { nombre: 'Almacén', totalCentavos: 400_000 },
      { nombre: 'Sin categoría', totalCentavos: 400_000 },
    ],
    noSeVende: { total: 1, articulos: [{ nombre: 'Vela', unidad: 'u', stock: 15, costoCentavos: 15_000 }] },
  });
});

test('what was sold without a cost stands beside the profit', async () => {
  const { db } = await marzo();
  // Both cheese lines lose their cost, 100,000 + 300,000, so the whole 400,000 must be reported as
  // sold without one.
  ejecutar(db, sql`UPDATE venta_items SET costo_unitario_centavos = 0 WHERE nombre LIKE 'Queso%'`);
  expect((await reporte(db, ...MARZO, false)).sinCostoCentavos).toBe(400_000);
});

test.each([1, 0])(
  'what was sold before its cost was known is no profit, with its stock kept: %i',
  async (stock) => {
    const { db } = await marzo();
    guardarAjuste(db, 'rubro', 'lavadero');
    ejecutar(db, sql`UPDATE productos SET controla_stock = ${stock} WHERE nombre = 'Queso'`);
    // Only the half kilo loses its cost. The cheese then counts for the other 1.5 kg alone:
    // 300,000 - 120,001.5, rounded to 179,999. Had the half kilo been included, its 100,000 would
    // have looked like pure profit.
    ejecutar(
      db,
      sql`UPDATE venta_items SET costo_unitario_centavos = 0 WHERE nombre LIKE 'Queso%' AND cantidad = 0.5`,
    );
    const { generales } = await indicadores(db, ...MARZO, TODAS);
    expect(generales.masGanancia).toEqual([
      { nombre: 'Queso', vendidoCentavos: 300_000, gananciaCentavos: 179_999, margen: 60 },
      { nombre: 'Café', vendidoCentavos: 400_000, gananciaCentavos: 160_000, margen: 40 },
    ]);
  },
);

test('what customers were let off for the way they paid is no profit, until the goods come back', async () => {
  vi.setSystemTime('2026-03-02T15:00Z');
  const db = baseConDueno();
  // A negative surcharge is a discount: cash pays 10 % less and credit 10 % more.
  guardarMediosPago(
    db,
    [
      { id: 'efectivo', recargo: -10 },
      { id: 'credito', recargo: 10 },
    ],
    TODAS,
  );
  const cafe = unica(producto(db, 'Café', { precioCentavos: 100_000, costoCentavos: 60_000 }));
  const pagos = [
    { medio: 'efectivo', importeCentavos: 50_000 },
    { medio: 'credito', importeCentavos: 50_000 },
  ];
  const { renglones } = vender(db, { items: [{ varianteId: cafe, cantidad: 1 }], pagos });
  const ganancia = async () => (await reporte(db, ...MARZO, false)).gananciaCentavos;
  // The cash half is let off 5000, which comes off the profit, while the 5000 added to the credit
  // half is not profit: 100,000 - 5000 - 60,000 = 35,000.
  expect(await ganancia()).toBe(35_000);

  vender(db, {
    items: [{ varianteId: cafe, cantidad: 1, devuelveItemId: renglones[0]?.id }],
    reintegro: { medio: 'efectivo' },
  });
  // The return has to give back the discount too. Undoing just price and cost would leave a loss
  // of 5000 standing.
  expect(await ganancia()).toBe(0);
});

test('its workbook', async () => {
  const { db } = await marzo();
  const hojas = await exportarReporte(db, ...MARZO, true, NOMBRE_MEDIO);
  // A `numero` column would show 2,5 % as 3.
  const formatoDe = (titulo: string) =>
    hojas.flatMap(({ filas: [titulos = []], formatos }) => formatos?.[titulos.indexOf(titulo)] ?? []);
  const conDecimales = ['Comisión (%)', 'Avance del objetivo (%)', 'Cantidad', 'Unidades'];
  // Looks the four titles up in every sheet; wherever one has a format, it has to be text.
  expect(new Set(conDecimales.flatMap(formatoDe))).toEqual(new Set(['texto']));
  // Compared as entries because toEqual ignores the order of an object's keys, and the order of
  // the sheets matters here. BETO sold 2000 and had 1000 returned: 2.5 % of the remaining 1000 is
  // 25, and 1000 of his goal of 8000 is 12.5 %.
  expect(Object.entries(leer(hojas))).toEqual(
    Object.entries({
      Resumen: [
        'Desde|Hasta|Ventas|Vendido|Ganancia estimada|Ticket promedio|Ventas anuladas|Otros cobros (fiado, señas, regalos y recargas)',
        '2026-03-01|2026-03-31|4|7190|3499.98|1797.5|1|500',
      ],
      'Por día': ['Día|Ventas|Vendido', '2026-03-02|2|4190', '2026-03-10|1|2000', '2026-03-31|1|1000'],
      'Por hora': [
        'Hora|Ventas|Vendido',
        'De 10 a 11 h|2|4190',
        'De 18 a 19 h|1|2000',
        'De 23 a 24 h|1|1000',
      ],
      'Por medio de pago': [
        'Medio de pago|Cobrado',
        'Crédito|3190',
        `${NOMBRE_MEDIO.cuenta}|2000`,
        'Efectivo|2000',
      ],
      'Vendedores y comisiones': [
        'Vendedor|Ventas|Unidades|Vendido|Devoluciones|Neto|Ticket promedio|Comisión (%)|Comisión|Objetivo del mes|Avance del objetivo (%)',
        'ANA|2|4.5|5900|0|5900|2950||||',
        'BETO RUIZ|2|1.5|2000|1000|1000|1000|2.5|25|8000|12.5',
        'Total|4||7900|1000|6900|||25||',
      ],
      'Productos vendidos': [
        'Producto|Cantidad|Unidad|Vendido|Costo|Ganancia',
        'Café|4|unidad|4000|2400|1600',
        'Queso|2|kg|4000|1600.02|2399.98',
      ],
    }),
  );
});

test('the indicators', async () => {
  const { db } = await marzo();
  const { generales, cuentas, distribuidora, ...resto } = await indicadores(db, ...MARZO, TODAS);
  const queso = { vendidoCentavos: 400_000, gananciaCentavos: 239_998, margen: 60 };
  const cafe = { vendidoCentavos: 400_000, gananciaCentavos: 160_000, margen: 40 };
  // Weekdays count from Sunday as 0, so 1 is Monday the 2nd and 2 gathers the Tuesdays, the 10th
  // and the 31st: 200,000 + 100,000. Two articles are too few for a concentration figure.
  expect(generales).toEqual({
    ventas: 4,
    articulosPorVenta: 1,
    renglonesPorVenta: 1,
    descuentosCentavos: 10_000,
    anuladas: { cantidad: 1, totalCentavos: 100_000 },
    porDiaSemana: [
      { dia: 1, ventas: 2, totalCentavos: 419_000 },
      { dia: 2, ventas: 2, totalCentavos: 300_000 },
    ],
    masGanancia: [
      { nombre: 'Queso', ...queso },
      { nombre: 'Café', ...cafe },
    ],
    categorias: [
      { nombre: 'Sin categoría', ...queso },
      { nombre: 'Almacén', ...cafe },
    ],
    concentracion: null,
    perdidas: null,
  });
  // The account took 200,000 and got 50,000 back. The 68 days agree with 150,000 × 90 / 200,000 =
  // 67.5, rounded.
  expect(cuentas).toMatchObject({ deudaCentavos: 150_000, diasCobro: 68, dejaronDeComprar: [] });
  expect(distribuidora?.porZona).toEqual([{ zona: 'Sin recorrido', totalCentavos: 200_000, clientes: 1 }]);
  // Blocks with nothing to tell in this shop are null, so that an empty table is not shown for
  // them.
  expect(resto).toEqual({ cajas: null, promociones: null, taller: null, ropa: null, presupuestos: null });
});

test('a month of one’s own ends at midnight in Argentina, and whoever left stays in the months in which they sold', async () => {
  const { db, beto } = await marzo();
  const suyo = { objetivoCentavos: 800_000, comisionPorcentaje: 2.5 };
  // 02:59 UTC is still 23:59 on 31 March in Argentina. The second call takes the clock, which
  // stands at the first instant of April, and starts from zero. ANA has neither goal nor
  // commission, hence null.
  expect([
    await miMes(db, beto, new Date('2026-04-01T02:59Z')),
    await miMes(db, beto),
    await miMes(db, AUTOR),
  ]).toEqual([
    { ...suyo, netoCentavos: 100_000, comisionCentavos: 2500 },
    { ...suyo, netoCentavos: 0, comisionCentavos: 0 },
    null,
  ]);

  const quienes = async (desde: string, hasta: string) =>
    (await vendedoresDelPeriodo(db, desde, hasta)).map((v) => [
      v.nombre,
      v.activo,
      v.netoCentavos,
      v.comisionCentavos,
    ]);
  // A seller with a goal is listed even in a month without sales, as long as they are active; ANA,
  // without one, is not.
  expect(await quienes('2026-05-01', '2026-06-01')).toEqual([['BETO RUIZ', true, 0, 0]]);
  ejecutar(db, sql`UPDATE usuarios SET activo = 0 WHERE id = ${beto}`);
  expect(await quienes('2026-05-01', '2026-06-01')).toEqual([]);
  // On the 10th ANA sold 300,000 of cheese, and the returned coffee counts against BETO although
  // he had already left. His net is negative, but his commission stops at 0.
  expect(await quienes('2026-03-10', '2026-03-11')).toEqual([
    ['ANA', true, 300_000, 0],
    ['BETO RUIZ', false, -100_000, 0],
  ]);
});

test('the accountant’s workbook', async () => {
  const { db } = await marzo();
  // Adds what was sold without an invoice to the workbook: a sheet by day and a line in the
  // summary.
  guardarAjusteContador(db, { sinFactura: true });
  // A withdrawal in dollars, to show that it is listed in its own currency and stays out of the
  // summary's $ 200 of withdrawals.
  ejecutar(
    db,
    sql`INSERT INTO caja_movimientos (caja_id, fecha, tipo, importe_centavos, moneda)
        VALUES (1, '2026-03-20T15:00:00.000Z', 'retiro', 10000, 'USD')`,
  );
  const { nombre, hojas } = await archivoContador(db, '2026-03');
  expect(nombre).toBe('Para el contador - marzo 2026');
  // Checked before the rows are joined, because joining would hide whether the cell holds the text
  // 4 or the number.
  expect(hojas[0]?.filas[6]).toEqual(['Cantidad de ventas', '4']);
  // The 7190 sold split into 3190 invoiced, 1000 waiting and 3000 without invoice. Collected is a
  // different sum: the $ 2.000 on account are left out and the customer's later $ 500 come in,
  // making 5690. VAT is taken out of the invoice total: 3190 / 1.21 leaves 2636.36.
  expect(Object.entries(leer(hojas))).toEqual(
    Object.entries({
      Resumen: [
        ...['Concepto|Valor', 'Comercio|Almacén Sur', expect.stringMatching(/^CUIT\|\d/)],
        ...['Frente al IVA|Responsable inscripto', 'Mes|Marzo 2026'],
        ...['VENTAS|', 'Cantidad de ventas|4', 'Vendido en total|7190'],
        ...['Facturado (facturas menos notas de crédito)|3190', 'IVA de las ventas|553.64'],
        ...['Vendido sin factura|3000', 'Con la factura esperando a ARCA|1000'],
        ...['COBROS|', 'Cobrado en efectivo|2000', 'Cobrado en crédito|3190', 'Cobrado en QR|500'],
        ...['Cobrado en total|5690', 'COMPRAS|', 'Compras del mes|150', 'IVA de las compras (facturas A)|21'],
        ...['Percepciones e impuestos en compras|3', 'Compras sin datos de factura|1', 'CAJA|'],
        'Gastos de la caja (incluye pagos en efectivo a proveedores)|50',
        ...['Retiros de la caja|200', 'Ingresos a la caja|0', 'GASTOS DEL NEGOCIO|', 'Sin categoría|300'],
        'Gastos del negocio en total (los pagados en efectivo también están en "Gastos de la caja")|300',
      ],
      'IVA ventas': [
        expect.stringMatching(/^Fecha/),
        expect.stringMatching(/^2026-03-02\|Factura B.*\|3190\|/),
      ],
      'IVA ventas por comprobante': [
        'Comprobante|Cantidad|Neto|IVA|Total',
        'Factura B|1|2636.36|553.64|3190',
        'Total del período|1|2636.36|553.64|3190',
      ],
      'Ventas con y sin factura': [
        'Día|Vendido|Con factura|Factura esperando a ARCA|Sin factura',
        '2026-03-02|4190|3190|0|1000',
        '2026-03-10|2000|0|0|2000',
        '2026-03-31|1000|0|1000|0',
        'Total del mes|7190|3190|1000|3000',
      ],
      'Cobros por día': [
        'Día|Efectivo|Crédito|QR|Total',
        '2026-03-02|1000|3190|0|4190',
        '2026-03-15|0|0|500|500',
        '2026-03-31|1000|0|0|1000',
        'Total del mes|2000|3190|500|5690',
      ],
      'IVA compras': [
        'Fecha|Proveedor|CUIT|Comprobante|Número|Neto 21 %|IVA 21 %|Neto 10,5 %|IVA 10,5 %|Percepciones e impuestos|Exento o no gravado|Total|Compra N.º',
        '2026-03-15T15:00:00.000Z|Distribuidora Sur||Factura A|1-77|100|21|0|0|3|0|124|1',
        'Total del mes|||||100|21|0|0|3|0|124|',
      ],
      Compras: [
        'Fecha|Compra N.º|Proveedor|CUIT|Comprobante|Número|Total|Pagado al recibir|Fue a la cuenta|Datos de la factura',
        '2026-03-15T15:00:00.000Z|1|Distribuidora Sur||Factura A|1-77|100|40|60|Completos',
        '2026-03-15T15:00:00.000Z|2|Distribuidora Sur||||50|50|0|Sin datos',
        'Total del mes||||||150|90|60|',
      ],
      'Gastos del negocio': [
        'Fecha|Categoría|A quién|CUIT|Detalle|Comprobante|Cómo se pagó|Importe',
        '2026-03-15|Sin categoría|||Luz||Tarjeta|300',
        'Total del mes|||||||300',
      ],
      'Gastos y retiros': [
        'Fecha|Tipo|Motivo|Moneda|Importe|Cargó',
        '2026-03-15T15:00:00.000Z|Retiro|=1+1|Pesos|200|ANA',
        '2026-03-15T15:00:00.000Z|Gasto|Pago a Distribuidora Sur (compra N.º 2)|Pesos|50|ANA',
        '2026-03-20T15:00:00.000Z|Retiro||Dólares|100|',
      ],
    }),
  );
});

test('what came back for a voucher is in every sum, and what a closing took out is no withdrawal', async () => {
  const { db, cafe, el } = await marzo();
  const items = [{ varianteId: cafe, cantidad: 1 }];
  el('03-19T10:00');
  // The line's id is kept, since the return on the next day has to name the line it gives back.
  const [renglon] = vender(db, { items }).renglones;
  el('03-20T10:00');
  // A return with nothing bought in exchange makes a sale of -100,000, settled with a voucher.
  vender(db, { items: [{ varianteId: cafe, cantidad: -1, devuelveItemId: renglon?.id }] });
  // Of the 500,000 counted, 30,000 stay in the drawer; the 470,000 taken out become the closing
  // row checked below.
  cerrarCaja(db, { contadoCentavos: 500_000, dejadoCentavos: 30_000 }, AUTOR);

  const { totalCentavos, porMedio } = await reporte(db, ...MARZO, false);
  expect(porMedio.at(-1)).toEqual({ medio: 'vale', totalCentavos: -100_000 });
  // The voucher has to appear as a negative means of payment, or the means would add up to 100,000
  // more than was sold.
  expect(sumarPor(porMedio, (m) => m.totalCentavos)).toBe(totalCentavos);
  const caja = resumenCaja(db, 1);
  // The till's own summary has to balance in the same way, here with collections on account
  // counted beside the sales.
  expect(sumarPor(Object.values(caja.porMedio), (centavos) => centavos)).toBe(
    caja.totalVendidoCentavos + caja.cobrosCentavos,
  );

  guardarAjusteContador(db, { sinFactura: true });
  const libro = leer((await archivoContador(db, '2026-03')).hojas);
  // The sale and its return fall on different days, so each day shows its own sign while the
  // month's total is the same as without them.
  expect(libro['Ventas con y sin factura']?.slice(-4)).toEqual([
    '2026-03-19|1000|0|0|1000',
    '2026-03-20|-1000|0|0|-1000',
    '2026-03-31|1000|0|1000|0',
    'Total del mes|7190|3190|1000|3000',
  ]);
  expect(libro['Gastos y retiros']?.at(-1)).toBe(
    '2026-03-20T13:00:00.000Z|Cierre|Lo que no quedó en el cajón|4700|ANA',
  );
  // The closing has a row on the sheet of withdrawals, but the summary still shows just the one
  // real withdrawal.
  expect(libro.Resumen).toContain('Retiros de la caja|200');
});

test('what nobody said that was left at a closing is what the next shift began with', async () => {
  const { db, el } = await marzo();
  const retiros = async () =>
    leer((await archivoContador(db, '2026-03')).hojas)['Gastos y retiros']?.filter((f) =>
      f.includes('Cierre'),
    );
  el('03-20T10:00');
  cerrarCaja(db, { contadoCentavos: 500_000 }, AUTOR);
  // With no word of what was left in the drawer, the amount taken out cannot be known yet, so no
  // row is written.
  expect(await retiros()).toEqual([]);
  el('03-21T10:00');
  abrirCaja(db, { inicialCentavos: 20_000 }, AUTOR);
  // The next shift opened with 20,000, so 480,000 of the 500,000 had gone. The row carries the
  // date of the closing, not of the opening that settled it.
  expect(await retiros()).toEqual(['2026-03-20T13:00:00.000Z|Cierre|Lo que no quedó en el cajón|4800|ANA']);
});

test('a month without anything says so on each of the accountant’s sheets', async () => {
  const { db } = await marzo();
  // A month before anything was booked. The summary comes first and is skipped, as it has figures
  // even then.
  const [, ...hojas] = (await archivoContador(db, '2024-02')).hojas;
  // Joining the rows after the titles also proves that the notice is the one thing on each sheet.
  // The two about invoices come first.
  expect(hojas.map(({ filas }) => filas.slice(1).join())).toEqual([
    ...Array(2).fill('No hay facturas autorizadas por ARCA en el mes.'),
    ...Array(5).fill('No hay movimientos en el mes.'),
  ]);
  // The currency column appears when there is something in another currency, which this month has
  // not.
  expect(hojas.at(-1)?.filas[0]).not.toContain('Moneda');
});

test('the history has the same total, and each sale’s invoice as the agency left it', async () => {
  const { db } = await marzo();
  const dias = { desde: '2026-03-01', hasta: '2026-03-31' };
  // The search takes whole days, the last one included. It finds the annulled sale as well, so
  // there are 5 results, but the money is that of the other 4.
  expect(await buscarVentas(db, dias)).toMatchObject({ total: 5, anuladas: 1, totalCentavos: 719_000 });
  const [conFactura] = await exportarVentas(db, { ...dias, factura: 'con' }, true);
  // Columns 0 and 6 are the sale's number and its invoice. The waiting invoice counts as having
  // one and is marked as not authorised; the newest sale goes first.
  expect(Array.from(conFactura?.filas ?? [], (fila) => [fila[0], fila[6]]).slice(1)).toEqual([
    [6, 'Factura B (sin autorizar)'],
    [2, 'Factura B 0003-00000001'],
  ]);
  expect((await buscarVentas(db, { ...dias, factura: 'sin' })).ventas.map((v) => v.numero)).toEqual([
    5, 4, 3,
  ]);
});

test('each report lets the till sell, and is of the moment at which it was asked for', async () => {
  const { db, venderCafe, el } = await marzo();
  // Back into March, because a coffee sold on 1 April would be outside these periods and would
  // prove nothing.
  el('03-20T12:00');
  const lecturas: (() => Promise<unknown>)[] = [
    () => reporte(db, ...MARZO, true, true, true),
    () => exportarReporte(db, ...MARZO, true, {}),
    () => indicadores(db, ...MARZO, TODAS),
    () => vendedoresDelPeriodo(db, ...MARZO),
    () => archivoContador(db, '2026-03'),
  ];
  // Each pass reads once undisturbed, once with coffees sold during the reading, and once more.
  // The second must equal the first, and the third must differ, or the test would also pass if no
  // sale had got in. The first reading is taken anew each time because the sales pile up.
  for (const lectura of lecturas) {
    const sinNadie = await lectura();
    expect(await enCadaRespiro(lectura, venderCafe)).toEqual(sinNadie);
    expect(await lectura()).not.toEqual(sinNadie);
  }
});
