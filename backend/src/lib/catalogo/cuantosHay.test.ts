/*
 * Checks what the stock, the losses and the expiry days are after somebody says how many there are
 * of an article, and after that is undone in one order or another. The tests start from a fresh
 * shop made by tienda or bebidas, act through the same functions as the program and read the
 * outcome with hay, leerStock or obtenerProducto. The ways of saying a number stand in tables, so
 * that an adjustment, a stock count, a sheet and the product's record must agree. Many tests move
 * the clock on between steps, because what counts as before or after a count depends on when it
 * happened.
 */
import { expect, test, vi } from 'vitest';
import { AUTOR, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { tiendaQueCompra } from '#pruebas/compras.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { rechazo, vender } from '#pruebas/ventas.ts';
import { quizasYaEstaba } from '#shared/recuentos.ts';
import type { Base } from '../../db/conexion.ts';
import { anularCompra } from '../compras/anular.ts';
import { analizarFilas } from '../compras/importacion/analisis.ts';
import { aplicarImportacion } from '../compras/importacion/aplicar.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { SIEMPRE } from '../nucleo/respiro.ts';
import { deCorrido } from '../nucleo/trabajo.ts';
import { crearServicio } from '../oficios/servicios.ts';
import { perdidas } from '../reportes/indicadores/perdidas.ts';
import { anularVenta } from '../ventas/anular.ts';
import type { Venta } from '../ventas/ficha.ts';
import { cancelarSena, crearSena } from '../ventas/senas.ts';
import { crearPrueba, resolverItem } from './aPrueba.ts';
import { ajustarStock } from './cuantosHay.ts';
import { abrirBolsa } from './productos/bolsas.ts';
import type { DatosProducto } from './productos/datos.ts';
import { crearDesdeCaja } from './productos/desdeCaja.ts';
import { obtenerProducto } from './productos/ficha.ts';
import { modificarProducto } from './productos/guardar.ts';
import { aplicarRecuento } from './recuentos/aplicar.ts';
import { contar } from './recuentos/contar.ts';
import { diferenciasPorMes } from './recuentos/diferencias.ts';
import { crearRecuento, detalleRecuento } from './recuentos/ficha.ts';
import { leerStock } from './stock.ts';
import { valuarStock } from './valuacion.ts';
import { agregarLote } from './vencimientos.ts';

/** A shop where articles are loaded in a hurry and completed later. */
function tienda() {
  const { db, recibir } = tiendaQueCompra();
  guardarAjuste(db, 'rubro', 'ropa');
  return {
    db,
    cambiar: (id: number, datos: DatosProducto) => modificarProducto(db, id, datos, AUTOR, TODAS),
    // Units come in at a cost of 800, so a loss of 800 in the tests below is one unit.
    recibir: (varianteId: number, cantidad: number, vencimiento?: string) =>
      recibir([{ varianteId, cantidad, costoCentavos: 800, vencimiento }]),
    vender: (varianteId: number, cantidad = 1) =>
      vender(db, {
        items: [{ varianteId, cantidad }],
        pagos: [{ medio: 'efectivo', importeCentavos: cantidad * 1500 }],
      }),
    /** What there is of each size, and '' is what stands without one. */
    hay: (id: number) =>
      Object.fromEntries(
        obtenerProducto(db, id).variantes.map((v) => [[v.talle, v.color].filter(Boolean).join(' '), v.stock]),
      ),
    // The default is worked out at each call, so a bare deshacer() takes back whatever was changed
    // last.
    deshacer: (cambio = ultimoCambio(db)) => deshacer(db, cambio, AUTOR).descripcion,
    perdido: async () => (await perdidas(db, SIEMPRE))?.totalCentavos ?? 0,
  };
}

/**
 * An article made at the till has only a name and a price, and its stock isn't kept until somebody
 * says how many there are. Most cases about a first count start here, while producto stands for an
 * article whose stock is kept already.
 */
const alPaso = (db: Base, nombre = 'Chicle') =>
  crearDesdeCaja(db, { nombre, precioCentavos: 1500 }, AUTOR, TODAS);

/**
 * Opens a count, enters one figure and closes it at once. With conMovido, what moved between
 * counting and closing is added to the figure; here nothing does.
 */
const contarEn = (db: Base, varianteId: number, cantidad: number) => {
  const { id } = crearRecuento(db, {}, AUTOR);
  contar(db, id, { varianteId, cantidad });
  aplicarRecuento(db, id, { conMovido: true }, AUTOR);
};

/**
 * Rows are name, stock and, where given, size. The analysis is stored first and applied by its id,
 * as one change that a single undo takes back.
 */
const importar = (db: Base, ...filas: (string | number)[][]) => {
  const hoja = [['Nombre', 'Stock', 'Talles'], ...filas];
  const { id } = deCorrido(analizarFilas(db, hoja, 'stock'));
  aplicarImportacion(db, { id, actualizarStock: true }, AUTOR);
};

type Decir = (t: ReturnType<typeof tienda>, ficha: { id: number; varianteId: number }) => unknown;

/** That there are 6. */
const FORMAS_DE_DECIRLO: [string, Decir][] = [
  ['an adjustment', ({ db }, { varianteId }) => ajustarStock(db, varianteId, 6, 'Lo conté', AUTOR)],
  ['a stock count', ({ db }, { varianteId }) => contarEn(db, varianteId, 6)],
  ['a sheet', ({ db }) => importar(db, ['Chicle', 6])],
  ['its record', ({ cambiar }, { id }) => cambiar(id, { controlaStock: true, stockInicial: 6 })],
];

/** That there are so many of one size. */
const DE_UN_TALLE: [string, (db: Base, varianteId: number, cuantos: number) => unknown][] = [
  ['an adjustment', (db, varianteId, cuantos) => ajustarStock(db, varianteId, cuantos, 'Los conté', AUTOR)],
  ['a stock count', contarEn],
];

test.each(FORMAS_DE_DECIRLO)(
  'whoever says with %s how many there are keeps the stock, and what was sold before is no loss',
  async (_, decir) => {
    const t = tienda();
    const { db, hay, vender, recibir } = t;
    const { id, variantes } = alPaso(db);
    const [{ id: varianteId } = { id: 0 }] = variantes;
    recibir(varianteId, 24);
    vender(varianteId, 18);
    // Here the stock isn't kept yet: the 24 that came in are on record, while the 18 sold were not
    // taken off.
    const antes = obtenerProducto(db, id);
    decir(t, { id, varianteId });
    expect(obtenerProducto(db, id)).toMatchObject({ controlaStock: true, stock: 6 });
    // Going from 24 to 6 is no loss, since the difference is what was sold while nobody followed
    // the stock.
    expect([await t.perdido(), await diferenciasPorMes(db)]).toEqual([0, []]);
    // The 6 that were said are worth 6 × 800 = 4800.
    expect(valuarStock(db, 'marca', TODAS, '').total).toMatchObject({ articulos: 1, costoCentavos: 4800 });

    const dicho = ultimoCambio(db);
    vender(varianteId, 2);
    expect(hay(id)).toEqual({ '': 4 });
    // From now on the stock is followed, so 3 where 4 should be is one unit lost.
    ajustarStock(db, varianteId, 3, 'Rotura', AUTOR);
    expect(await t.perdido()).toBe(800);
    t.deshacer();
    // Without the first word, the stock is again the 24 received, less the 2 sold after it: 22.
    // The 18 from before stay out, as they were not followed.
    t.deshacer(dicho);
    expect(obtenerProducto(db, id)).toMatchObject({ controlaStock: antes.controlaStock, stock: 22 });
  },
);

test.each([
  ...FORMAS_DE_DECIRLO.map(([como, decir]) => [`${como}, at first`, decir, false] as const),
  ...FORMAS_DE_DECIRLO.slice(0, 3).map(([como, decir]) => [como, decir, true] as const),
])('a delivery that was entered twice leaves what was said since, with %s', async (_, decir, llevaba) => {
  // The clock is held and moved by hand, so that deliveries, count and undo lie a clear minute
  // apart.
  enElMomento();
  const pasaUnMinuto = () => vi.advanceTimersByTime(60_000);
  // Both orders of undoing must end with the same stock and the same losses.
  for (const enOrden of [true, false]) {
    const t = tienda();
    const { db, recibir, vender, hay, deshacer, perdido } = t;
    // An article that is followed already leaves the record out of the table, since that way is
    // the one that turns controlaStock on.
    const chicle = llevaba ? producto(db, 'Chicle', { precioCentavos: 1500 }) : alPaso(db);
    const varianteId = unica(chicle);
    recibir(varianteId, 10);
    pasaUnMinuto();
    recibir(varianteId, 10);
    const deMas = ultimoCambio(db);
    pasaUnMinuto();
    vender(varianteId, 3);
    decir(t, { id: chicle.id, varianteId });
    const dicho = ultimoCambio(db);
    pasaUnMinuto();
    if (enOrden) {
      deshacer(deMas);
      // The 6 on the shelf stay when the second delivery goes. A followed article should then have
      // 10 - 3 = 7, so one unit is lost; for one that begins here there is nothing to compare
      // with.
      expect([hay(chicle.id), await perdido()]).toEqual([{ '': 6 }, llevaba ? 800 : 0]);
      deshacer(dicho);
    } else {
      deshacer(dicho);
      deshacer(deMas);
    }
    // Nobody followed what was sold until then.
    expect([hay(chicle.id), await perdido()]).toEqual([{ '': llevaba ? 7 : 10 }, 0]);
  }
});

test('a delivery that never came leaves the sizes that were counted since, whatever is undone first', () => {
  enElMomento();
  for (const enOrden of [true, false]) {
    const { db, recibir, cambiar, hay, deshacer } = tienda();
    const { id, variantes } = producto(db, 'Remera', {
      costoCentavos: 800,
      proveedorNuevo: 'Distribuidora Sur',
    });
    // 12 come in and the sizes take 4 + 3 + 3 = 10 of them, which leaves 2 without a size.
    recibir(variantes[0]?.id ?? 0, 12);
    const nuncaVino = ultimoCambio(db);
    vi.advanceTimersByTime(60_000);
    cambiar(id, conTalles(TALLES));
    const talles = ultimoCambio(db);
    vi.advanceTimersByTime(60_000);
    expect(hay(id)).toEqual({ '': 2, ...TALLES });
    if (enOrden) {
      deshacer(nuncaVino);
      // Only the 2 without a size can go. The sizes were counted on the shelf, so the missing 10
      // must not be taken from them or leave the rest below zero.
      expect(hay(id)).toEqual({ '': 0, ...TALLES });
      deshacer(talles);
    } else {
      deshacer(talles);
      deshacer(nuncaVino);
    }
    expect(hay(id)).toEqual({ '': 0 });
  }
});

test('a bag that was opened twice leaves what was weighed since', () => {
  enElMomento();
  const { db, deshacer } = tienda();
  const bolsa = unica(producto(db, 'Bolsa', { stockInicial: 5 }));
  const suelto = producto(db, 'Suelto', { unidad: 'kg', sueltoDeVarianteId: bolsa, sueltoCantidad: 15 });
  // Two openings leave 3 bags and 30 kg on record.
  for (const _ of [1, 2]) {
    abrirBolsa(db, suelto.id, 1, AUTOR);
    vi.advanceTimersByTime(60_000);
  }
  const deMas = ultimoCambio(db);
  ajustarStock(db, unica(suelto), 12.5, 'Lo pesé', AUTOR);
  deshacer(deMas);
  // The bag goes back, from 3 to 4, but the 15 kg are not taken off: 12.5 was weighed after both
  // openings and holds whatever the record said before.
  expect([bolsa, unica(suelto)].map((v) => leerStock(db, v))).toEqual([4, 12.5]);
  // This takes back the weighing, which leaves the 15 kg of the one bag that is still open.
  deshacer(ultimoCambio(db) - 1);
  expect(leerStock(db, unica(suelto))).toBe(15);
});

test.each(FORMAS_DE_DECIRLO)(
  'what somebody counted again goes on keeping its stock, of which nothing was missing, when the first one is undone: %s',
  async (_, decir) => {
    enElMomento();
    // The second word comes from either way that names a single variant, whichever way the first
    // one came.
    for (const [, otraVez] of DE_UN_TALLE) {
      const t = tienda();
      const { id, variantes } = alPaso(t.db);
      t.cambiar(id, { costoCentavos: 800 });
      const varianteId = variantes[0]?.id ?? 0;
      decir(t, { id, varianteId });
      const primero = ultimoCambio(t.db);
      vi.advanceTimersByTime(60_000);
      otraVez(t.db, varianteId, 4);
      // From 6 to 4 are two units of 800.
      expect(await t.perdido()).toBe(1600);
      // With the first word gone, the second is where the stock begins. It has nothing before it
      // to differ from, so the loss disappears while the 4 and controlaStock stay.
      t.deshacer(primero);
      expect(obtenerProducto(t.db, id)).toMatchObject({ controlaStock: true, stock: 4 });
      expect([await t.perdido(), await diferenciasPorMes(t.db)]).toEqual([0, []]);
    }
  },
);

test('a first count that is undone, closed anew and undone again leaves what the stock began with', () => {
  enElMomento();
  const { db, cambiar, deshacer, hay } = tienda();
  const { id } = alPaso(db);
  cambiar(id, { variantes: [{ talle: 'S' }, { talle: 'M' }] });
  // The first variant is the one without a size, so it is skipped.
  const [, deS = 0, deM = 0] = obtenerProducto(db, id).variantes.map((v) => v.id);
  const recuento = crearRecuento(db, {}, AUTOR).id;
  contar(db, recuento, { varianteId: deS, cantidad: 9 });
  aplicarRecuento(db, recuento, { conMovido: true }, AUTOR);
  const cierre = ultimoCambio(db);
  vi.advanceTimersByTime(60_000);
  // This count of M comes after the closing and keeps the stock going once that closing is undone.
  ajustarStock(db, deM, 4, 'Lo conté', AUTOR);
  deshacer(cierre);
  // The same count is closed twice more, once with the old figure and once with another. Each undo
  // must come back to the 9 that S began with, and M keeps its 4.
  for (const cantidad of [9, 15]) {
    contar(db, recuento, { varianteId: deS, cantidad, modo: 'fijar', sigue: true });
    aplicarRecuento(db, recuento, { conMovido: true }, AUTOR);
    expect(hay(id)).toMatchObject({ S: cantidad, M: 4 });
    deshacer();
    expect(hay(id)).toMatchObject({ S: 9, M: 4 });
  }
});

test.each(FORMAS_DE_DECIRLO)(
  'a first stock, by %s, that is taken back leaves what people are counting',
  (_, decir) => {
    enElMomento('2026-03-10T15:00:00Z');
    const t = tienda();
    const { id, variantes } = alPaso(t.db);
    const [{ id: varianteId } = { id: 0 }] = variantes;
    decir(t, { id, varianteId });
    const dicho = ultimoCambio(t.db);
    vi.advanceTimersByTime(60_000);
    const recuento = crearRecuento(t.db, {}, AUTOR).id;
    // The 4 are counted while the 6 still stand. Taking the 6 back afterwards is no movement of
    // goods, so conMovido must not subtract it from the 4.
    contar(t.db, recuento, { varianteId, cantidad: 4 });
    vi.advanceTimersByTime(60_000);
    t.deshacer(dicho);
    aplicarRecuento(t.db, recuento, { conMovido: true }, AUTOR);
    expect(t.hay(id)).toEqual({ '': 4 });
  },
);

test('what was sold while nobody kept the stock comes back into it', () => {
  const { db, vender, hay, deshacer } = tienda();
  const { id, variantes } = alPaso(db);
  const varianteId = variantes[0]?.id ?? 0;
  const ventas = [vender(varianteId, 2), vender(varianteId, 2)] as const;
  ajustarStock(db, varianteId, 6, '', AUTOR);
  // One returned unit makes 6 + 1 = 7, and cancelling the second sale adds its 2: 9. Both sales
  // were made before the stock was kept, but the goods reach the shelf after the 6 were said.
  vuelve(db, ventas[0]);
  anularVenta(db, ventas[1].id, 'Volvió', AUTOR);
  expect(hay(id)).toEqual({ '': 9 });
  deshacer();
  expect(hay(id)).toEqual({ '': 7 });
});

test('an article that is counted for the first time with the shop open ends with what is on the shelf', async () => {
  enElMomento();
  const { db, vender, recibir, hay } = tienda();
  const { id: productoId, variantes } = alPaso(db);
  const varianteId = variantes[0]?.id ?? 0;
  const { id } = crearRecuento(db, {}, AUTOR);
  const despues = (hacer: () => unknown) => {
    vi.advanceTimersByTime(60_000);
    hacer();
  };
  despues(() => contar(db, id, { varianteId, cantidad: 20 }));
  despues(() => vender(varianteId, 3));
  despues(() => recibir(varianteId, 12));
  const { items, diferencias } = await detalleRecuento(db, id);
  // The 3 sold after counting are sure to have left. The 12 received may have stood on the shelf
  // already when somebody counted, so they are reported as dudoso. As the stock begins here, there
  // is no difference to show.
  expect([items[0], diferencias]).toMatchObject([{ contado: 20, movido: -3, dudoso: 12, empieza: true }, 0]);
  const dudas = [{ varianteId, dudoso: 12, yaEstaba: true }];
  expect(rechazo(() => aplicarRecuento(db, id, { conMovido: true }, AUTOR))).toMatch(/Decí si ya estaban/);
  // With the 12 among the 20 counted, the end is 20 - 3 = 17. The answer repeats the doubtful
  // quantity it was given for.
  aplicarRecuento(db, id, { conMovido: true, dudas }, AUTOR);
  expect(hay(productoId)).toEqual({ '': 17 });
});

test.each<
  [string, number, (t: ReturnType<typeof tienda>, id: number, varianteId: number) => unknown, object]
>([
  ['its record', 0, (t, id) => t.cambiar(id, { controlaStock: true, stockInicial: 8 }), { '': 8 }],
  ['an adjustment', 0, ({ db }, _, varianteId) => ajustarStock(db, varianteId, 8, '', AUTOR), { '': 8 }],
  ['its sizes', 0, (t, id) => t.cambiar(id, conTalles({ S: 3, M: 5 })), { '': 0, S: 3, M: 5 }],
  ['its sizes, of fewer', 6, (t, id) => t.cambiar(id, conTalles({ S: 3, M: 5 })), { '': 0, S: 3, M: 5 }],
  [
    'its record, by mistake',
    0,
    (t, id) => {
      // The wrong 80 come and go while the count is open, and neither step may change the 8 that
      // it holds.
      t.cambiar(id, { controlaStock: true, stockInicial: 80 });
      t.deshacer();
    },
    { '': 8 },
  ],
])(
  'what an open count has isn’t there twice once somebody else says it: with %s',
  (_, habia, decir, quedan) => {
    const t = tienda();
    const remera = habia ? producto(t.db, 'Remera', { stockInicial: habia }) : alPaso(t.db, 'Remera');
    const { id } = remera;
    const varianteId = unica(remera);
    const recuento = crearRecuento(t.db, {}, AUTOR).id;
    // The 8 are counted before anybody else speaks. What is said next describes the same goods, so
    // closing must not add it as a movement, which would make 16.
    contar(t.db, recuento, { varianteId, cantidad: 8 });
    decir(t, id, varianteId);
    aplicarRecuento(t.db, recuento, { conMovido: true }, AUTOR);
    expect(t.hay(id)).toEqual(quedan);
  },
);

test('services, packs and kits keep no stock of their own, whoever counts them', () => {
  const { db } = tienda();
  const lata = unica(producto(db, 'Lata', { stockInicial: 12 }));
  const casos = [
    [
      crearServicio(db, { nombre: 'Baño', precioCentavos: 100 }, AUTOR, TODAS).productoId,
      'Baño no lleva stock.',
    ],
    [producto(db, 'Pack', { packVarianteId: lata, packCantidad: 6 }).id, 'Pack no tiene stock propio.'],
    [producto(db, 'Kit', { kit: [{ varianteId: lata, cantidad: 2 }] }).id, 'Kit no tiene stock propio.'],
  ] as const;
  // A direct adjustment and a count are refused with the reason, but a sheet is applied without an
  // error and leaves the article as it was, so that one such row doesn't stop the others.
  for (const [id, mensaje] of casos) {
    const { nombre, variantes } = obtenerProducto(db, id);
    const varianteId = variantes[0]?.id ?? 0;
    expect(rechazo(() => ajustarStock(db, varianteId, 3, '', AUTOR))).toContain(mensaje);
    expect(rechazo(() => contarEn(db, varianteId, 3))).toContain(mensaje);
    importar(db, [nombre, 3]);
    expect([obtenerProducto(db, id).controlaStock, leerStock(db, varianteId)]).toEqual([false, 0]);
  }
});

/**
 * The table of the next test reads these while the module loads, so they must stand above it. The
 * tests further up use them only inside functions that run later.
 */
const TALLES = { S: 4, M: 3, L: 3 };
const conTalles = (talles: Record<string, number>) => ({
  variantes: Object.entries(talles).map(([talle, stock]) => ({ talle, stock })),
});

// The columns are what there was, what is said of each size and what must be left. The rest
// without a size is what there was less the sizes, and stops at zero: 10 - 4 leaves 6, but 10 - 15
// leaves 0.
test.each<[string, number, Record<string, number>, Record<string, number>]>([
  ['all of them', 10, TALLES, { '': 0, ...TALLES }],
  ['a part', 10, { S: 4 }, { '': 6, S: 4 }],
  ['more than there were', 10, { ...TALLES, XL: 5 }, { '': 0, ...TALLES, XL: 5 }],
  ['those sold before anybody counted', -2, { S: 3, M: 3, L: 3 }, { '': 0, S: 3, M: 3, L: 3 }],
  ['none yet', 10, { S: 0 }, { '': 10, S: 0 }],
])('what gets a size comes out of what stood without one: %s', async (_, habia, talles, quedan) => {
  // The record, a sheet and a count must move the same units out of the rest, so each runs against
  // a shop of its own.
  for (const dar of [
    ({ cambiar }: ReturnType<typeof tienda>, id: number) => cambiar(id, conTalles(talles)),
    ({ db }: ReturnType<typeof tienda>) =>
      importar(db, ...Object.entries(talles).map(([talle, stock]) => ['Remera', stock, talle])),
    // The sizes first, and how many there are of each when somebody counts them.
    ({ db, cambiar }: ReturnType<typeof tienda>, id: number) => {
      const { variantes } = cambiar(
        id,
        conTalles(Object.fromEntries(Object.keys(talles).map((t) => [t, 0]))),
      );
      const recuento = crearRecuento(db, {}, AUTOR).id;
      // The variant without a size is not counted, so that what it keeps comes from the sizes
      // alone.
      for (const { id: varianteId, talle } of variantes)
        if (talle) contar(db, recuento, { varianteId, cantidad: talles[talle] });
      aplicarRecuento(db, recuento, {}, AUTOR);
    },
  ]) {
    const t = tienda();
    const { id, variantes } = producto(t.db, 'Remera', {
      precioCentavos: 1500,
      stockInicial: Math.max(0, habia),
    });
    // Stock can't begin below zero here, so it gets to -2 by selling two that nobody had counted.
    if (habia < 0) t.vender(variantes[0]?.id ?? 0, -habia);
    dar(t, id);
    expect(t.hay(id)).toEqual(quedan);
    expect(await t.perdido()).toBe(0);
    t.deshacer();
    // Moving units into sizes is undone as a whole, so the total is what it was before, also when
    // it was negative.
    expect(obtenerProducto(t.db, id).stock).toBe(habia);
  }
});

test.each(DE_UN_TALLE)(
  'sizes are told apart from either end, and undone, and nothing is lost: %s',
  async (_, decir) => {
    enElMomento();
    // Starting with the unsized one, 10 become 1 and 9 seem to be missing until S and M turn up.
    // From the other end, the sizes take 5 and 4 out of the 10 first. Neither order may end with a
    // loss.
    for (const alReves of [false, true]) {
      const { db, cambiar, hay, deshacer, perdido } = tienda();
      const { id } = producto(db, 'Remera', { costoCentavos: 800, stockInicial: 10 });
      const { variantes } = cambiar(id, { variantes: [{ talle: 'S' }, { talle: 'M' }] });
      // One has no label.
      const hallados = variantes.map((v) => [v.id, { S: 5, M: 4 }[v.talle ?? ''] ?? 1] as const);
      const cambios: number[] = [];
      for (const [varianteId, cuantos] of alReves ? hallados.toReversed() : hallados) {
        vi.advanceTimersByTime(60_000);
        const antes = ultimoCambio(db);
        decir(db, varianteId, cuantos);
        // A figure that confirms what is on record may leave no change behind, as with the last 1
        // when going backwards. Noting only new changes keeps an earlier one from being undone
        // twice.
        if (ultimoCambio(db) > antes) cambios.push(ultimoCambio(db));
      }
      expect([hay(id), await perdido()]).toEqual([{ '': 1, S: 5, M: 4 }, 0]);
      // The newest goes first, until the 10 stand without a size again.
      for (const cambio of cambios.toReversed()) deshacer(cambio);
      expect([hay(id), await perdido()]).toEqual([{ '': 10, S: 0, M: 0 }, 0]);
    }
  },
);

test.each(DE_UN_TALLE)(
  'of sizes that were counted one by one, what is missing later is lost, also where some had no label: %s',
  async (_, decir) => {
    enElMomento();
    const { db, cambiar, hay, perdido } = tienda();
    const { id } = producto(db, 'Remera', { costoCentavos: 800 });
    const [sin = 0, s = 0] = cambiar(id, { variantes: [{ talle: 'S' }] }).variantes.map((v) => v.id);
    // S goes from 9 to 8 after the unsized ones were counted as 3. The missing one can't be
    // explained by those, so it is lost and the 3 stay.
    for (const [varianteId, cuantos] of [
      [s, 9],
      [sin, 3],
      [s, 8],
    ] as const) {
      vi.advanceTimersByTime(60_000);
      decir(db, varianteId, cuantos);
    }
    expect([hay(id), await perdido()]).toEqual([{ '': 3, S: 8 }, 800]);
  },
);

test.each(DE_UN_TALLE)(
  'a size that was counted again stays as it was found when the first time is undone: %s',
  (_, decir) => {
    enElMomento();
    const { db, cambiar, hay, deshacer } = tienda();
    const { id } = producto(db, 'Remera', { stockInicial: 10 });
    const s = cambiar(id, { variantes: [{ talle: 'S' }] }).variantes[1]?.id ?? 0;
    decir(db, s, 5);
    const primero = ultimoCambio(db);
    vi.advanceTimersByTime(60_000);
    decir(db, s, 7);
    // S keeps the 7 found last, and the rest is worked out anew from the 10: 10 - 7 = 3, not the 5
    // that the first count had left.
    deshacer(primero);
    expect(hay(id)).toEqual({ '': 3, S: 7 });
  },
);

test('what was sold of a colour before anybody counted it came out of those without one, also once there are sizes', () => {
  const { db, cambiar, vender, hay } = tienda();
  const { id } = producto(db, 'Remera', { precioCentavos: 1500, stockInicial: 2 });
  const azul = cambiar(id, { variantes: [{ color: 'Azul' }] }).variantes[1]?.id ?? 0;
  // Nobody has said how many blue ones there are, so this sale is owed by the 2 without a colour.
  vender(azul);
  const mAzul = cambiar(id, { variantes: [{ talle: 'M', color: 'Azul' }] }).variantes[2]?.id ?? 0;
  // Of those 2, one covers the blue one sold and the other is the M found now, so both less exact
  // variants end at 0.
  ajustarStock(db, mAzul, 1, 'La conté', AUTOR);
  expect(hay(id)).toEqual({ '': 0, Azul: 0, 'M Azul': 1 });
});

test('what a customer brings back after the last were sold still has its expiry day', () => {
  const { db, vender, recibir } = tienda();
  const yogur = producto(db, 'Yogur', { precioCentavos: 1500 });
  recibir(unica(yogur), 2, '2999-01-31');
  const venta = vender(unica(yogur), 2);
  recibir(unica(yogur), 3, '2999-02-28');
  // The unit goes back to the day it was sold from, though only the later delivery was left in
  // stock by then.
  vuelve(db, venta);
  expect(obtenerProducto(db, yogur.id).lotes.map((l) => l.queda)).toEqual([1, 3]);
});

test('expiry days and rolls go with what gets a colour', () => {
  const { db, cambiar, recibir } = tienda();
  const rollo = { largo: 10, retazoMinimo: 3 };
  const cinta = producto(db, 'Cinta', { unidad: 'm', costoCentavos: 100, rollo });
  recibir(unica(cinta), 8, '2999-01-31');
  recibir(unica(cinta), 7, '2999-02-28');
  // The earliest day moves first: red takes the 8 of the first delivery and 4 of the second, which
  // leaves 0 and 3 without a colour. Each day then has one lot per variant, and the total is still
  // 15.
  expect(cambiar(cinta.id, { variantes: [{ color: 'Rojo', stock: 12 }] })).toMatchObject({
    stock: 15,
    lotes: [{ queda: 0 }, { queda: 8 }, { queda: 3 }, { queda: 4 }],
  });
  // Blue takes the 3 that were left. The 12 of red fit one roll of 10 with 2 started, and 2 is
  // under the retazoMinimo of 3.
  expect(cambiar(cinta.id, { variantes: [{ color: 'Azul', stock: 3 }] })).toMatchObject({
    stock: 15,
    rollo: { rollosEnteros: 1, empezado: 2, esRetazo: true },
  });
});

test('sizes that are taken back leave what they have sold since taken off the rest', () => {
  const { db, cambiar, vender, hay, deshacer } = tienda();
  const { id } = producto(db, 'Remera', { precioCentavos: 1500, stockInicial: 10 });
  const { variantes } = cambiar(id, conTalles(TALLES));
  // Index 1 is S, since the variant without a size comes first.
  const venta = vender(variantes[1]?.id ?? 0, 2);
  deshacer();
  // The sizes go back as 10 less the 2 sold.
  expect(hay(id)).toEqual({ '': 8 });
  // The sale names a size that was taken back, so the returned unit must land on the variant
  // without one.
  vuelve(db, venta);
  expect(hay(id)).toEqual({ '': 9 });
});

test('sizes and the stock itself are taken back in turn, though some were sold meanwhile', () => {
  const { db, cambiar, vender, deshacer } = tienda();
  const { id } = alPaso(db, 'Remera');
  cambiar(id, { controlaStock: true, stockInicial: 10 });
  const empezo = ultimoCambio(db);
  const { variantes } = cambiar(id, conTalles(TALLES));
  vender(variantes[1]?.id ?? 0);
  // The sale in between must block neither undo, as long as they go from the newest to the oldest.
  deshacer();
  deshacer(empezo);
  expect(obtenerProducto(db, id).controlaStock).toBe(false);
});

test.each(DE_UN_TALLE)(
  'what came back or was charged without its size is found with it once: %s',
  async (_, decir) => {
    const { db, cambiar, vender, hay, deshacer, perdido } = tienda();
    const remera = producto(db, 'Remera', { precioCentavos: 1500, stockInicial: 11 });
    const { id } = remera;
    const sinTalle = unica(remera);
    // Sold without a size, this leaves 10, exactly what the sizes then take, so the rest begins at
    // 0.
    const venta = vender(sinTalle);
    const [, s = 0, m = 0] = cambiar(id, conTalles(TALLES)).variantes.map((v) => v.id);

    // A medium one, which the sale knows without its size.
    vuelve(db, venta);
    // The returned unit stands without a size, and finding 4 of M instead of 3 takes it from
    // there. Were it left, the same shirt would be in stock twice.
    decir(db, m, TALLES.M + 1);
    expect(hay(id)).toEqual({ '': 0, ...TALLES, M: TALLES.M + 1 });

    // On hold since before there were sizes: it was a small one.
    vender(sinTalle);
    // The charge put the rest at -1. Finding one S fewer settles it, which brings the rest to 0
    // instead of reporting a loss.
    decir(db, s, TALLES.S - 1);
    expect(hay(id)).toEqual({ '': 0, ...TALLES, S: TALLES.S - 1, M: TALLES.M + 1 });
    expect(await perdido()).toBe(0);
    // Only the last word goes: S has 4 again and the charge is once more owed by the rest.
    deshacer();
    expect(hay(id)).toEqual({ '': -1, ...TALLES, M: TALLES.M + 1 });
  },
);

test('what came back without its size is asked of whoever had counted that size already', async () => {
  enElMomento();
  const { db, cambiar, vender, hay } = tienda();
  const remera = producto(db, 'Remera', { precioCentavos: 1500, stockInicial: 11 });
  const venta = vender(unica(remera));
  const [, , varianteId = 0] = cambiar(remera.id, conTalles(TALLES)).variantes.map((v) => v.id);
  vuelve(db, venta);
  // Both counts are open before either is closed, and both already include the shirt that came
  // back.
  const [otro, id] = [1, 2].map(() => {
    const recuento = crearRecuento(db, {}, AUTOR).id;
    contar(db, recuento, { varianteId, cantidad: TALLES.M + 1 });
    vi.advanceTimersByTime(60_000);
    return recuento;
  });
  if (!otro || !id) throw new Error('Faltan');
  // Closing the first moves the returned unit from the rest to M. For the second count that looks
  // like one more M, so it has to ask.
  aplicarRecuento(db, otro, { conMovido: true }, AUTOR);
  const { items } = await detalleRecuento(db, id);
  expect(items.filter(quizasYaEstaba)).toMatchObject([{ varianteId, dudoso: 1 }]);
  const dudas = [{ varianteId, dudoso: 1, yaEstaba: true }];
  // The answer that it was there keeps M at 4; adding the doubtful one would give 5.
  aplicarRecuento(db, id, { conMovido: true, dudas }, AUTOR);
  expect(hay(remera.id)).toEqual({ '': 0, ...TALLES, M: TALLES.M + 1 });
});

test.each<[string, (db: Base, varianteId: number) => () => unknown]>([
  [
    'a trial',
    (db, varianteId) => {
      // Each case lets one unit leave and hands back the function that returns it, so that the
      // test can start keeping the stock in between.
      const { items } = crearPrueba(db, { cliente: 'Ana Paz', items: [{ varianteId }] }, AUTOR);
      return () => resolverItem(db, items[0]?.id ?? 0, 'devuelta', AUTOR);
    },
  ],
  [
    'a layaway',
    (db, varianteId) => {
      const datos = { cliente: 'Ana Paz', items: [{ varianteId }], medio: 'efectivo', senaCentavos: 100 };
      const { id } = crearSena(db, TODAS, datos, AUTOR).sena;
      return () => cancelarSena(db, TODAS, id, {}, AUTOR);
    },
  ],
])('what left before anybody kept its stock comes back into it: %s', (_, salir) => {
  const { db, cambiar, hay, deshacer } = tienda();
  const remera = alPaso(db, 'Remera');
  const { id } = remera;
  const volver = salir(db, unica(remera));
  cambiar(id, { controlaStock: true, stockInicial: 10 });
  volver();
  // The 10 were said while the unit was away, so its return adds to them.
  expect(hay(id)).toEqual({ '': 11 });
  deshacer();
  expect(hay(id)).toEqual({ '': 10 });
});

/** One of what was sold. */
function vuelve(db: Base, { renglones: [vendido] }: Venta): void {
  // Gives back one unit of the first line, whatever quantity was sold. The devuelveItemId ties it
  // to that line, which is how it can find the variant and the expiry day it left from.
  const items = [{ varianteId: vendido?.varianteId, cantidad: 1, devuelveItemId: vendido?.id }];
  vender(db, { items, reintegro: { medio: 'efectivo' } });
}

/** 24 cans, and 10 cases of 6 that are counted as such. */
function bebidas() {
  const t = tienda();
  const lata = producto(t.db, 'Lata cola', { costoCentavos: 100, precioCentavos: 1500, stockInicial: 24 });
  const cola = producto(t.db, 'Cola x6', { costoCentavos: 600, precioCentavos: 1500 });
  const [deLata, deCola] = [unica(lata), unica(cola)];
  // The cases come in with an expiry day while they are still an article of their own, so the
  // tests can follow that day into the cans.
  const { compra } = t.recibir(deCola, 10, '2999-01-31');
  const esPack = { packVarianteId: deLata, packCantidad: 6 };
  return {
    ...t,
    compra,
    lata: lata.id,
    deLata,
    deCola,
    esPack,
    hacer: (datos: DatosProducto) => t.cambiar(cola.id, datos),
    stocks: () => [deCola, deLata].map((v) => leerStock(t.db, v)),
    vencen: () => obtenerProducto(t.db, lata.id).lotes.map((l) => l.queda),
    valor: () => valuarStock(t.db, 'marca', TODAS, '').total.costoCentavos,
  };
}

test('what becomes a pack is there as what it brings, and comes back with the undo', () => {
  const t = bebidas();
  const { db, deLata, deCola, hacer, esPack, stocks, deshacer } = t;
  const compra = ultimoCambio(db);
  const venta = t.vender(deCola);
  hacer(esPack);
  // 9 cases are left after the sale, so 9 × 6 = 54 cans join the 24. Only those 54 carry an expiry
  // day.
  expect([stocks(), t.vencen()]).toEqual([[0, 78], [54]]);
  const cambio = ultimoCambio(db);
  t.vender(deCola);
  // The case was sold before it was a pack and comes back as 6 cans. With the pack just sold these
  // cancel out, and the 5 loose cans bring 78 to 73.
  vuelve(db, venta);
  t.vender(deLata, 5);
  expect(stocks()).toEqual([0, 73]);
  // The 9 cases return with their day, and the cans give up 54: 73 - 54 = 19. Whatever was sold or
  // returned meanwhile stays with the cans.
  deshacer(cambio);
  expect([stocks(), t.vencen(), obtenerProducto(db, 2).lotes.map((l) => l.queda)]).toEqual([
    [9, 19],
    [],
    [9],
  ]);

  hacer(esPack);
  // The delivery was 10 cases, so 60 cans go although only 54 were turned into cans: 19 + 54 - 60
  // = 13.
  deshacer(compra);
  expect([stocks(), t.vencen()]).toEqual([[0, 13], []]);
});

test('what never came leaves its expiry day on no article that has it by now', () => {
  const { db, compra, lata, deCola, hacer, esPack, cambiar, deshacer, vencen } = bebidas();
  // 5 more cases with another day make 30 cans, next to the 60 of the delivery.
  agregarLote(db, deCola, '2999-02-28', 5, AUTOR);
  const cargado = ultimoCambio(db);
  hacer(esPack);
  expect(vencen()).toEqual([60, 30]);
  deshacer(cargado);
  expect([leerStock(db, esPack.packVarianteId), vencen()]).toEqual([84, [60]]);
  // All 84 cans get a colour, so the day of the delivery has moved twice by now: from case to can,
  // and from there to the red ones.
  cambiar(lata, { variantes: [{ color: 'Roja', stock: 84 }] });
  expect(vencen()).toEqual([0, 60]);
  // The cancelled purchase must find its goods where they ended up: 84 - 60 = 24, with no expiry
  // day left over.
  anularCompra(db, compra.id, '', AUTOR);
  expect(obtenerProducto(db, lata)).toMatchObject({ stock: 24, lotes: [] });
});

// The expected pair is cases, then cans. A kit of 2 turns 10 into 20 cans: 24 + 20 = 44. A stock
// of -2 takes nothing from the cans. Where the contents keep no stock, the 10 stay where they are.
// Split off again, 8 cases take 48 of the 84 cans, while 20 would need 120, so the cans stop at 0.
test.each<[string, (t: ReturnType<typeof bebidas>) => unknown, number[]]>([
  ['a kit', ({ hacer, deLata }) => hacer({ kit: [{ varianteId: deLata, cantidad: 2 }] }), [0, 44]],
  [
    'a pack, of what stood below zero',
    ({ vender, hacer, deCola, esPack }) => [vender(deCola, 12), hacer(esPack)],
    [0, 24],
  ],
  [
    'a pack of what keeps no stock',
    ({ db, hacer }) => hacer({ packVarianteId: alPaso(db, 'Sifón').variantes[0]?.id, packCantidad: 6 }),
    [10, 24],
  ],
  [
    'a pack, and an article of its own again',
    ({ hacer, esPack }) => [hacer(esPack), hacer({ ...SUELTO, stockInicial: 8 })],
    [8, 36],
  ],
  [
    'the same with more than there are',
    ({ hacer, esPack }) => [hacer(esPack), hacer({ ...SUELTO, stockInicial: 20 })],
    [20, 0],
  ],
])('an article that becomes %s', (_, cambiar, quedan) => {
  const t = bebidas();
  cambiar(t);
  expect(t.stocks()).toEqual(quedan);
});

/**
 * Turns a pack into an article with stock of its own; each use adds how many there are.
 */
const SUELTO = { packVarianteId: null, controlaStock: true };

test('what somebody counted apart is no pack again before that count is undone', () => {
  enElMomento();
  const { db, deCola, hacer, esPack, stocks, deshacer } = bebidas();
  hacer(esPack);
  hacer({ ...SUELTO, stockInicial: 8 });
  const aparte = ultimoCambio(db);
  vi.advanceTimersByTime(60_000);
  ajustarStock(db, deCola, 7, 'Las conté', AUTOR);
  // The later count rests on the stock that this change began, so the pack can't be restored
  // beneath it. Once the count is undone, the same undo goes through and the 8 cases are 48 cans
  // again: 36 + 48 = 84.
  expect(rechazo(() => deshacer(aparte))).toMatch(/se cambió después/);
  deshacer();
  deshacer(aparte);
  expect(stocks()).toEqual([0, 84]);
});

test('what there is when its stock starts to be kept may say when it expires, and takes that back with it', () => {
  const { db, cambiar, deshacer } = tienda();
  const { id } = alPaso(db, 'Yogur');
  const lotes = [
    { vencimiento: '2999-01-05', cantidad: 12 },
    { vencimiento: '2999-01-09', cantidad: 8 },
  ];
  const quedan = () => {
    const ficha = obtenerProducto(db, id);
    return [ficha.controlaStock, ficha.stock, ficha.lotes.map((l) => l.queda)];
  };
  // No stockInicial is given: the stock begins with the sum of the lots, 12 + 8 = 20. The undo
  // must remove the lots too, or they would stay on an article whose stock isn't kept.
  cambiar(id, { controlaStock: true, controlaVencimiento: true, lotes });
  expect(quedan()).toEqual([true, 20, [12, 8]]);
  deshacer();
  expect(quedan()).toEqual([false, 0, []]);
});
