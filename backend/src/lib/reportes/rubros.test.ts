/*
 * Checks the sales report, the indicators, the weekly summary and the exported workbook against
 * small shops of different trades, each test on a database of its own. A test books sales, quotes,
 * delivery orders or workshop jobs through the business functions, and uses raw SQL where a date,
 * a zone or a state has to be forced. It then reads the figures back and compares them with sums
 * that can be worked out by hand from what was booked. Amounts are in centavos.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { cliente, movimiento } from '#pruebas/clientes.ts';
import { JEFA, mayorista } from '#pruebas/distribucion.ts';
import { bien, tallerDePrueba } from '#pruebas/talleres.ts';
import { vender, ventasEn } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { obtenerOCrearCategoria } from '../catalogo/catalogos.ts';
import { asignarEnvase, guardarEnvase } from '../distribucion/envases.ts';
import { cerrarCarga, guardarHoja } from '../distribucion/reparto/hojas.ts';
import { rendirParada } from '../distribucion/reparto/rendicion.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import { conPuesto } from '../nucleo/peticion.ts';
import { crearPresupuesto } from '../ventas/presupuestos.ts';
import { guardarPromocion } from '../ventas/promociones.ts';
import { exportarReporte } from './exportarReporte.ts';
import { indicadores } from './indicadores/index.ts';
import { reporte } from './reporteVentas.ts';
import { resumenSemanal } from './semanal.ts';

/**
 * Spread into a call as its two ends, wide enough that the day on which the test runs is of no
 * account.
 */
const SIEMPRE = ['2000-01-01T00:00:00.000Z', '2999-01-01T00:00:00.000Z'] as const;
const todos = (db: Base) => indicadores(db, ...SIEMPRE, TODAS);
/**
 * The id may be undefined because callers look variants up with find, whose result is possibly
 * missing.
 */
const llevar = (varianteId: number | undefined, cantidad = 1) => ({ items: [{ varianteId, cantidad }] });

test('a long history adds up the same in every breakdown, and what nobody sold is automatic', async () => {
  const db = baseConDueno();
  // One sale every 7 minutes from the first midnight of 2026 in UTC: 2525 × 7 is 17,675 minutes, a
  // little over 12 days, so every hour of the day gets sales and porHora must come back with 24
  // rows.
  ventasEn(
    db,
    Array.from({ length: 2525 }, (_, i) => new Date(Date.UTC(2026, 0, 1, 0, i * 7)).toISOString()),
  );
  const { ventas, totalCentavos, porDia, porHora, porVendedor } = await reporte(db, ...SIEMPRE, false);
  expect([ventas, totalCentavos, porHora.length]).toEqual([2525, 25 * 5050, 24]);
  expect(porVendedor).toEqual([{ usuario: 'AUTOMÁTICO', ventas, totalCentavos }]);
  expect(porDia.reduce((suma, d) => suma + d.totalCentavos, 0)).toBe(totalCentavos);
  // A day returned in two pieces would still add up to the total above; comparing the number of
  // distinct days with the number of rows is what catches it.
  expect(new Set(porDia.map((d) => d.dia)).size).toBe(porDia.length);
  // The indicators count 2500 of these same sales, 25 fewer than the report does.
  expect((await todos(db)).generales.ventas).toBe(2500);
});

test('a debt is made of the newest charges, and is aged from today’s midnight', async () => {
  // It is 15:00 on 31 July, since months count from 0, while hace goes back from that day's
  // midnight. Ages taken from the current hour would push Beto's charge of 1 centavo, at 31 days
  // less a millisecond, out of the first bracket.
  vi.setSystemTime(new Date(2026, 6, 31, 15));
  onTestFinished(() => void vi.useRealTimers());
  const hace = (dias: number, ms = 0) => new Date(new Date(2026, 6, 31).getTime() - dias * 86_400_000 + ms);
  const db = baseConDueno();
  const [ana, beto, caro] = [cliente(db, 'ANA'), cliente(db, 'BETO'), cliente(db, 'CARO')];
  // Ana owes 600 + 700 - 300 = 1000. Her payment settles the oldest charge first, so the 600 stays
  // whole at 10 days and 400 remains of the 700 at 40 days. Caro's balance is in her favour and
  // must not lower what the others owe.
  const cuenta: [number, Date, number][] = [
    [ana, hace(10), 600],
    [ana, hace(40), 700],
    [ana, hace(5), -300],
    [beto, hace(31, 1), 1],
    [beto, hace(31), 20],
    [beto, hace(91), 5000],
    [caro, hace(3), -900],
  ];
  for (const fila of cuenta) movimiento(db, ...fila);
  const pan = unica(producto(db, 'Pan', { precioCentavos: 100 }));
  // Ana bought twice and then not for 31 days, so she is reported as gone. Beto's purchase 30 days
  // ago keeps him out of the list, and so does Caro having one of her two purchases as far back as
  // 121 days.
  for (const [clienteId, dias] of [
    [ana, 100],
    [ana, 31],
    [beto, 60],
    [beto, 50],
    [beto, 30],
    [caro, 121],
    [caro, 40],
  ] as const) {
    const { id } = vender(db, { ...llevar(pan), clienteId });
    // The sale is booked at the frozen clock, so its date has to be moved back afterwards.
    ejecutar(db, sql`UPDATE ventas SET fecha = ${hace(dias).toISOString()} WHERE id = ${id}`);
  }
  // The period is empty, which shows that the accounts do not depend on the dates asked for. The
  // first bracket is 600 + 1 and the second 400 + 20. The 410 days agree with 6021 × 90 / 1321,
  // where 1321 is the sum of the charges less than 91 days old.
  expect((await indicadores(db, SIEMPRE[0], SIEMPRE[0], TODAS)).cuentas).toEqual({
    deudaCentavos: 6021,
    tramos: [
      { tramo: 'Hasta 30 días', totalCentavos: 601, clientes: 2 },
      { tramo: 'De 31 a 60 días', totalCentavos: 420, clientes: 2 },
      { tramo: 'De 61 a 90 días', totalCentavos: 0, clientes: 0 },
      { tramo: 'Más de 90 días', totalCentavos: 5000, clientes: 1 },
    ],
    diasCobro: 410,
    dejaronDeComprar: [{ nombre: 'ANA', ultima: hace(31).toISOString(), antesCentavos: 200 }],
  });
  // Without permissions the block is null, not a set of zeros.
  expect((await indicadores(db, ...SIEMPRE, new Set())).cuentas).toBeNull();
});

test('concentration needs ten articles, and one without a cost is not among the most profitable', async () => {
  const db = baseConDueno();
  // Each call makes a new article without a cost and sells one unit at 1000 centavos.
  const venderOtro = (i: number) =>
    vender(db, llevar(unica(producto(db, `Artículo ${i}`, { precioCentavos: 1000 }))));
  for (let i = 0; i < 9; i++) venderOtro(i);
  expect((await todos(db)).generales.concentracion).toBeNull();
  venderOtro(9);
  // Eight equal articles out of ten make up 80 % of the sales. With no cost known the list by
  // profit stays empty, although the category still shows the whole 10,000 as profit.
  expect((await todos(db)).generales).toMatchObject({
    concentracion: { articulos: 8, vendidos: 10 },
    masGanancia: [],
    categorias: [{ gananciaCentavos: 10_000, margen: 100 }],
  });
});

test('a clothes shop: sizes, colours, promotions, quotes and its two registers', async () => {
  const db = baseConDueno();
  const remera = producto(db, 'Remera', {
    precioCentavos: 1000,
    variantes: [
      { talle: 'M', color: 'Negro', stock: 2 },
      { talle: 'L', color: 'Negro', stock: 9 },
    ],
  });
  // Picks the ids by size, so the order in which the variants come back does not matter.
  const [m, l] = ['M', 'L'].map((talle) => remera.variantes.find((v) => v.talle === talle)?.id);
  const promo = { nombre: '2x1', tipo: 'nxm', lleva: 2, paga: 1, productos: [{ productoId: remera.id }] };
  guardarPromocion(db, null, promo, AUTOR);
  // Register 7 has to exist before conPuesto sells on its behalf below.
  ejecutar(db, sql`INSERT INTO puestos (id, nombre, clave, creado) VALUES (7, 'Caja 2', '', '')`);
  const presupuestar = () =>
    crearPresupuesto(
      db,
      { cliente: 'Marta', items: [{ varianteId: l, cantidad: 1, precioUnitarioCentavos: 1000 }] },
      AUTOR,
      true,
    ).presupuesto.id;
  // This quote stays unsold; the one made on the next line becomes a sale. Hence 2 made and 1
  // sold.
  presupuestar();
  vender(db, { ...llevar(l), presupuestoId: presupuestar() });
  vender(db, llevar(m, 2));
  // Five shirts take the promotion twice: 3 are paid and 2 are free. With the free one of the pair
  // in M that makes 3 uses in 2 sales and 3000 off.
  conPuesto(7, () => vender(db, llevar(l, 5)));

  // Articles per sale are (1 + 2 + 5) / 3, shown as 2.7. Size M sold its whole stock of 2, while L
  // keeps 3 of its 9 and is not reported as sold out.
  expect(await todos(db)).toMatchObject({
    generales: { descuentosCentavos: 3000, articulosPorVenta: 2.7 },
    cajas: [
      { nombre: 'Caja 2', ventas: 1, totalCentavos: 3000 },
      { nombre: 'Caja principal', ventas: 2, totalCentavos: 2000 },
    ],
    promociones: [{ nombre: '2x1', veces: 3, ventas: 2, descuentoCentavos: 3000 }],
    ropa: { tallesAgotados: [{ nombre: 'Remera', talle: 'M', vendidas: 2 }] },
    presupuestos: { hechos: 2, vendidos: 1, vendidoCentavos: 1000 },
  });
  const hojas = await exportarReporte(db, ...SIEMPRE, true, {});
  // The sheets by size and colour come last, hence the slice. String joins each row with commas. L
  // is 1 from the quote plus 5 at the second register.
  expect(hojas.slice(-2).map(({ nombre, filas }) => [nombre, ...filas.map(String)])).toEqual([
    ['Por talle', 'Talle,Unidades', 'L,6', 'M,2'],
    ['Por color', 'Color,Unidades', 'Negro,8'],
  ]);
});

test('a wholesaler: zones, presellers, stops, what came back and the crates', async () => {
  const { db, almacen, preparado } = mayorista();
  asignarEnvase(db, 1, { envaseId: guardarEnvase(db, null, { nombre: 'Botella' }, AUTOR).id }, AUTOR);
  ejecutar(db, sql`UPDATE clientes SET zona = 'Norte' WHERE id = ${almacen}`);
  const pedidos = [preparado(), preparado(), preparado({ clienteId: cliente(db, 'BAR') })];
  // Only the orders of almacen get a preseller; BAR's keeps NULL and must come out under its own
  // heading.
  ejecutar(db, sql`UPDATE pedidos SET preventista_id = IIF(cliente_id = ${almacen}, ${AUTOR}, NULL)`);
  // The load has to be closed before a stop can be settled, because the stop and item ids used
  // below are taken from the sheet that cerrarCarga returns.
  const hoja = cerrarCarga(db, guardarHoja(db, null, { pedidos }, AUTOR).id, JEFA, TODAS);
  const [primera] = hoja.lista;
  // Three broken units come back from the first stop, worth 3000. They lower the zone's 20,000 to
  // 17,000 and the crates from 30 to 27, while the preseller's 20,000 stays as ordered.
  const vuelven = [{ itemId: primera?.items[0]?.id, cantidad: 3, motivo: 'roto' }];
  rendirParada(db, hoja.id, primera?.id ?? 0, { resultado: 'parcial', vuelven }, JEFA, TODAS);

  expect((await todos(db)).distribuidora).toEqual({
    porZona: [
      { zona: 'Norte', totalCentavos: 17_000, clientes: 1 },
      { zona: 'Sin recorrido', totalCentavos: 10_000, clientes: 1 },
    ],
    porPreventista: [
      { nombre: 'ANA', pedidos: 2, clientes: 1, totalCentavos: 20_000, promedioCentavos: 10_000 },
      { nombre: 'Sin preventista', pedidos: 1, clientes: 1, totalCentavos: 10_000, promedioCentavos: 10_000 },
    ],
    pedidoPromedioCentavos: 10_000,
    paradas: { rendidas: 1, noEntregadas: 0, parciales: 1 },
    devoluciones: { totalCentavos: 3000, porMotivo: [{ motivo: 'Roto', totalCentavos: 3000 }] },
    envases: [{ nombre: 'Botella', cantidad: 27, clientes: 2 }],
  });
});

test('a workshop: its services whatever their case, what labour earns, and the vehicles that came back', async () => {
  const { db, abrir, pasar, cobrar, articulo, haceDias } = await tallerDePrueba('lubricentro');
  const filtro = { tipo: 'articulo', ...articulo('Filtro', 3000), cantidad: 1, precioCentavos: 3000 };
  const trabajo = (descripcion: string) => ({
    tipo: 'trabajo',
    descripcion,
    cantidad: 1,
    precioCentavos: 1000,
  });
  // Takes an order through its whole life, since the figures checked below are of work that was
  // finished and paid.
  async function atender(...renglones: object[]) {
    const { id } = await bien(abrir({ renglones }));
    await bien(pasar(id, 'terminada'));
    await bien(cobrar(id));
  }
  // Outside the year asked for, so this job is in none of the sums; it is what makes the vehicle
  // one that came back.
  await haceDias(400, () => atender(trabajo('Frenos')));
  // The second filter belongs to the customer and adds nothing: the order comes to 1000 + 3000.
  // With the next one's 2000, two orders average 3000.
  await atender(trabajo('ALINEACIÓN'), filtro, { ...filtro, delCliente: true });
  await atender(trabajo('alineación'), trabajo('Frenos'));

  const { taller, generales } = await indicadores(db, '2026-01-01', '2027-01-01', TODAS);
  // Nobody knows what the filter cost; a job costs nothing.
  const manoDeObra = { nombre: 'Mano de obra', gananciaCentavos: 3000 };
  expect(generales.masGanancia).toMatchObject([manoDeObra]);
  const ve = { reportes: true, clientes: false, productos: false };
  // Seen from Tuesday 7 April, last week ran from 30 March to 5 April. The summary must give
  // labour the same 3000 as the indicators do.
  expect((await resumenSemanal(db, ve, new Date(2026, 3, 7))).masGanancia).toEqual([manoDeObra]);
  // The two spellings of the alignment count as one service, and the pattern accepts either of
  // them as its name.
  expect(taller).toEqual({
    ordenes: 2,
    ticketCentavos: 3000,
    manoDeObraCentavos: 3000,
    repuestosCentavos: 3000,
    servicios: [
      { nombre: expect.stringMatching(/^alineación$/i), veces: 2 },
      { nombre: 'Frenos', veces: 1 },
    ],
    volvieron: 1,
    vehiculos: 1,
  });
});

test.each([
  ['bicicleteria', ['Armado · Rodado 29', 'Armado · Rodado 26']],
  ['kiosco', []],
])('what keeps no stock and has no cost is all profit only where jobs are sold: %s', async (rubro, dejan) => {
  const db = baseConDueno();
  const variantes = [{ talle: 'Rodado 26' }, { talle: 'Rodado 29' }];
  const armado = producto(db, 'Armado', { precioCentavos: 700, controlaStock: false, variantes });
  // Sells one of the first variant and two of the second, 700 against 1400, so Rodado 29 must lead
  // the list.
  for (const [i, { id }] of armado.variantes.entries()) vender(db, llevar(id, 1 + i));
  // The trade is set after the sales, so what decides is the setting in force when the indicators
  // are read, not when the goods were sold.
  guardarAjuste(db, 'rubro', rubro);
  expect((await todos(db)).generales.masGanancia.map((g) => g.nombre)).toEqual(dejan);
});

test('a dealership’s dollars are never added to its pesos, and grooming is told by its category', async () => {
  const db = baseConDueno();
  // The odd mix of capitals is deliberate: the category has to be recognised whatever its case.
  const categoriaId = obtenerOCrearCategoria(db, 'PELUQUERía', AUTOR);
  vender(db, llevar(unica(producto(db, 'Baño', { precioCentavos: 700, categoriaId }))));
  vender(db, llevar(unica(producto(db, 'Hueso', { precioCentavos: 50 }))));
  // Foreign keys go off because the rows point at a unit and a customer that this test does not
  // create. All operations carry a date in February and differ in boleto_fecha: the 1st, 15th and
  // 31st of March count, while the one of 1 April, the annulled one and the one without a date do
  // not.
  db.exec(`
    PRAGMA foreign_keys = OFF;
    INSERT INTO operaciones (moneda, precio_centavos, estado, boleto_fecha, fecha, numero, unidad_id, cliente_id, creado, actualizado)
    SELECT *, '2026-02-20T12:00:00.000Z', 1, 1, 1, '', '' FROM (VALUES
      ('USD', 10, 'boleto', '2026-03-01'), ('USD', 20, 'entregada', '2026-03-31'), ('ARS', 500, 'boleto', '2026-03-15'),
      ('ARS', 1, 'boleto', '2026-04-01'), ('ARS', 1, 'anulada', '2026-03-15'), ('ARS', 1, 'boleto', NULL));
    INSERT INTO cobros (moneda, importe_centavos, importe_moneda_centavos, activo, fecha, caja_id, tipo, concepto, medio)
    SELECT *, '2026-03-05T12:00:00.000Z', 1, 'unidad', '', 'efectivo'
    FROM (VALUES ('USD', 7000, 7, 1), ('USD', 9000, 9, 0), ('ARS', 100, 100, 1))`);
  // The dollars are 10 + 20, apart from the 500 pesos. Of the collections, the inactive 9000 is
  // left out: 7000 + 100 is the value in pesos, and the 7 dollars stand by themselves.
  expect(
    await reporte(db, '2026-03-01T03:00:00.000Z', '2026-04-01T03:00:00.000Z', false, true),
  ).toMatchObject({
    unidades: {
      operaciones: 3,
      porMoneda: [
        { moneda: 'ARS', totalCentavos: 500 },
        { moneda: 'USD', totalCentavos: 30 },
      ],
    },
    cobradoUsdCentavos: 7,
    cobrosCentavos: 7100,
  });
  // The last flag asks for the grooming total, which takes the bath at 700 and leaves out the bone
  // at 50.
  expect((await reporte(db, ...SIEMPRE, false, false, true)).peluqueriaCentavos).toBe(700);
});
