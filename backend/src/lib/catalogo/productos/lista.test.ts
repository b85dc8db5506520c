/*
 * Checks the product list against databases built afresh in each test: filters, orders, search
 * ranking, guessed matches, paging, expiry and products without recent sales. Two tests share the
 * shop made by comercio, whose products sit on or just beside the limits of the filters, so
 * changing one number there can alter several expected lists. Most expectations are names joined
 * into one string, which checks membership and order at once. Dates are counted from the current
 * clock, except in the expiry cases, which set the moment first.
 */
import { expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno, causa, producto, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { venta } from '#pruebas/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, sql } from '../../../db/sql.ts';
import { guardarMargenMinimo } from '../margenMinimo.ts';
import { moverStock } from '../stock.ts';
import { agregarLote } from '../vencimientos.ts';
import { obtenerProducto } from './ficha.ts';
import { cambiarActivo } from './guardar.ts';
import {
  contarMargenBajo,
  contarParaCompletar,
  contarSinVentas,
  type FiltroProductos,
  listarProductos,
} from './lista.ts';

/**
 * Gives a UTC date as YYYY-MM-DD; negative days lie in the past.
 */
const dia = (dias: number) => new Date(Date.now() + dias * 86_400_000).toISOString().slice(0, 10);

const nombres = async (db: Base, filtro: FiltroProductos) =>
  (await listarProductos(db, filtro)).productos.map((p) => p.nombre).join(', ');

/** A small shop with something for each filter. */
function comercio(): Base {
  const db = baseConDueno();
  // Stock equal to the minimum already counts as low. The margin is (100 - 85) / 100 = 15%.
  producto(db, 'azúcar', {
    costoCentavos: 85,
    precioCentavos: 100,
    stockInicial: 3,
    stockMinimo: 3,
    categoriaNueva: 'Almacén',
  });
  // The stock is spread over two variants, and 0.1 + 0.2 is 0.30000000000000004 in floating point.
  // It is low against 0.3 only if the sum is rounded.
  producto(db, 'Bondiola', {
    costoCentavos: 500,
    precioCentavos: 1_000,
    unidad: 'kg',
    stockMinimo: 0.3,
    variantes: [
      { talle: 'Feteada', stock: 0.1 },
      { talle: 'Entera', stock: 0.2 },
    ],
    categoriaNueva: 'fiambres',
  });
  // 103 on rolls of 100 leaves 3, less than the retazoMinimo of 5. With a cost of 0 it has no
  // margin to compare.
  producto(db, 'Cable', {
    costoCentavos: 0,
    precioCentavos: 900,
    unidad: 'm',
    stockInicial: 103,
    rollo: { largo: 100, retazoMinimo: 5 },
  });
  // Has a minimum but no stock control, so it must stay out of pocoStock. Its expired lot has to
  // show under vencenPronto.
  producto(db, 'Dulce', {
    costoCentavos: 300,
    precioCentavos: 0,
    stockMinimo: 1,
    controlaStock: false,
    lotes: [
      { vencimiento: dia(-10), cantidad: 1 },
      { vencimiento: dia(90), cantidad: 8 },
    ],
    categoriaNueva: 'Almacén',
  });
  // Its lot expires in 20 days, beyond the seven that vencenPronto looks ahead.
  producto(db, 'Enduido', {
    costoCentavos: 100,
    precioCentavos: 400,
    stockInicial: 50,
    lotes: [{ vencimiento: dia(20), cantidad: 50 }],
  });
  const { id } = producto(db, 'Fernet', {
    costoCentavos: 99,
    precioCentavos: 100,
    categoriaNueva: 'Almacén',
  });
  // Fernet would match the category, low margin and para_completar filters, so it turns up
  // wherever the condition on activo gets lost.
  cambiarActivo(db, id, false, AUTOR);
  ejecutar(db, sql`UPDATE productos SET para_completar = 1 WHERE nombre IN ('Cable', 'Fernet')`);
  // With ids from 1, Cable (3) gets a label of the 1st, older than its price of the 2nd. Dulce (4)
  // gets the same day, which isn't stale, and Bondiola (2) the 3rd.
  ejecutar(
    db,
    sql`UPDATE productos SET precio_actualizado = '2026-02-02', etiqueta_impresa = '2026-02-0' || (id % 3 + 1)`,
  );
  // A label never printed is NULL, and comparing with NULL matches nothing.
  ejecutar(db, sql`UPDATE productos SET etiqueta_impresa = NULL WHERE nombre = 'azúcar'`);
  return db;
}

test('each filter shows what it says, and together they narrow it down', async () => {
  const db = comercio();
  const muestra: [FiltroProductos, string][] = [
    [{}, 'azúcar, Bondiola, Cable, Dulce, Enduido'],
    [{ categoriaId: 1 }, 'azúcar, Dulce'],
    [{ pocoStock: true }, 'azúcar, Bondiola'],
    [{ vencenPronto: true }, 'Dulce'],
    [{ etiquetasViejas: true }, 'Cable'],
    [{ margenBajo: true }, 'azúcar'],
    [{ sinPrecio: true }, 'Dulce'],
    [{ paraCompletar: true }, 'Cable'],
    [{ fraccionados: true }, 'Bondiola, Cable'],
    [{ retazos: true }, 'Cable'],
    [{ fraccionados: true, pocoStock: true }, 'Bondiola'],
    [{ retazos: true, pocoStock: true }, ''],
    [{ q: 'almacen' }, 'azúcar, Dulce'],
    [{ q: 'almacen', sinPrecio: true }, 'Dulce'],
    [{ q: 'fernet' }, ''],
  ];
  for (const [filtro, esperados] of muestra) {
    expect(await nombres(db, filtro), JSON.stringify(filtro)).toBe(esperados);
    // A page of one is full whenever something matches, so the total can't be taken from its
    // length. The filter turns the [''] that splitting an empty string gives into 0.
    expect((await listarProductos(db, { ...filtro, limite: 1 })).total).toBe(
      esperados.split(', ').filter(Boolean).length,
    );
  }
  expect([contarMargenBajo(db), contarParaCompletar(db)]).toEqual([1, 1]);
  // At 60 the 50% of Bondiola falls short too, while the 75% of Enduido still passes.
  guardarMargenMinimo(db, 60);
  expect([await nombres(db, { margenBajo: true }), contarMargenBajo(db)]).toEqual(['azúcar, Bondiola', 2]);
});

// A pair is a lot: in how many days it expires, and how much came. A number moves the stock without any.
test.each<[string, ([number, number] | number)[], quedan: number[], vence: number | null]>([
  ['some of it is left', [[-3, 5], -4], [1], -3],
  ['it sold out', [[3, 5], -5], [0], null],
  ['it sold out, and more came without a date', [[3, 5], -5, 20], [0], null],
  ['more was sold than there was', [[3, 5], -7], [0], null],
  ['there is more than the later lot holds', [[3, 5], [90, 10], -4], [1, 10], 3],
  ['only the later lot is left', [[3, 5], [90, 10], -6], [0, 9], 90],
  ['it came after a later lot sold out', [[90, 10], -10, [3, 5]], [5, 0], 3],
  ['it came after an earlier lot sold out', [[-30, 5], -5, [8, 5]], [0, 5], 8],
])('an expiry is told of what may be left: %s', async (_, pasos, quedan, vence) => {
  enElMomento('2026-03-18T12:00');
  const db = baseConDueno();
  const ficha = producto(db, 'Yogur');
  const yogur = unica(ficha);
  for (const paso of pasos) {
    // Gives each step a later time than the one before, so that lots and movements have a clear
    // order.
    vi.advanceTimersByTime(1000);
    if (Array.isArray(paso)) agregarLote(db, yogur, dia(paso[0]), paso[1], AUTOR);
    else moverStock(db, yogur, paso, causa(paso < 0 ? 'venta' : 'compra'));
  }
  const { lotes, proximoVencimiento } = obtenerProducto(db, ficha.id);
  // What is sold leaves the earliest expiry first: 6 out of lots of 5 and 10 leave 0 and 9. Lots
  // are listed by expiry, not by arrival.
  expect(lotes.map((lote) => lote.queda)).toEqual(quedan);
  expect(proximoVencimiento).toBe(vence === null ? null : dia(vence));
  // Seven days is the limit, so the lot that expires in 8 stays out and the one 3 days past
  // counts.
  expect(await nombres(db, { vencenPronto: true })).toBe(vence !== null && vence <= 7 ? 'Yogur' : '');
});

test('the orders put what cannot be compared last', async () => {
  const db = comercio();
  // Cable and Enduido have no category and stay last both ways, as does Dulce by stock. By
  // ganancia, Dulce lacks a price and Cable a cost. 'constructor' exists on every object by
  // inheritance, so it must fall back to the name order.
  const ordena: [string, string, string][] = [
    ['nombre', 'desc', 'Enduido, Dulce, Cable, Bondiola, azúcar'],
    ['categoria', 'asc', 'azúcar, Dulce, Bondiola, Cable, Enduido'],
    ['categoria', 'desc', 'Bondiola, azúcar, Dulce, Cable, Enduido'],
    ['stock', 'asc', 'Bondiola, azúcar, Enduido, Cable, Dulce'],
    ['stock', 'desc', 'Cable, Enduido, azúcar, Bondiola, Dulce'],
    ['precio', 'desc', 'Bondiola, Cable, Enduido, azúcar, Dulce'],
    ['ganancia', 'asc', 'azúcar, Bondiola, Enduido, Dulce, Cable'],
    ['ganancia', 'desc', 'Enduido, Bondiola, azúcar, Cable, Dulce'],
    ['constructor', 'asc', 'azúcar, Bondiola, Cable, Dulce, Enduido'],
  ];
  for (const [orden, dir, esperados] of ordena) {
    expect(await nombres(db, { orden, dir }), `${orden} ${dir}`).toBe(esperados);
  }
});

test('a search gives the best matches first, unless an order is asked for', async () => {
  const db = baseConDueno();
  producto(db, 'Cola de pegar para madera y cartón', { precioCentavos: 100 });
  producto(db, 'Cola', { precioCentavos: 300 });
  producto(db, 'Gaseosa cola', { precioCentavos: 200 });
  producto(db, 'Pan');
  expect(await nombres(db, { q: 'cola' })).toBe('Cola, Gaseosa cola, Cola de pegar para madera y cartón');
  expect(await nombres(db, { q: 'cola', orden: 'precio' })).toBe(
    'Cola de pegar para madera y cartón, Gaseosa cola, Cola',
  );
  expect(await nombres(db, { q: 'cola', limite: 1, desde: 1 })).toBe('Gaseosa cola');
  expect(await listarProductos(db, { q: 'zapato' })).toEqual({ productos: [], total: 0 });
  // A blank search is treated as none, so the counts of the whole catalogue come back; Pan is the
  // one without a price.
  expect(await listarProductos(db, { q: '  ' })).toMatchObject({ total: 4, sinPrecio: 1, paraCompletar: 0 });
});

test('a search says which products it only guessed from a typing error', async () => {
  const db = baseConDueno();
  const pasta = producto(db, 'Pasta dental', { precioCentavos: 100, codigos: [{ codigo: '45010' }] }).id;
  const pasas = producto(db, 'Pasas de uva', { precioCentavos: 200 }).id;
  // The third item is left out where nothing was guessed. With a limit of 1 the guess falls on the
  // next page, so this page must not mention it.
  const casos: [FiltroProductos, hallados: number[], parecidos?: number[]][] = [
    [{ q: 'pasas' }, [pasas]],
    [{ q: 'pasa' }, [pasas, pasta], [pasta]],
    [{ q: 'pasa', orden: 'precio' }, [pasta, pasas], [pasta]],
    [{ q: 'pasa', limite: 1 }, [pasas]],
    [{ q: 'pasta dentla' }, [pasta], [pasta]],
    [{ q: '45010' }, [pasta]],
    [{ q: '45011' }, [pasta], [pasta]],
  ];
  for (const [filtro, hallados, parecidos] of casos) {
    const lista = await listarProductos(db, filtro);
    expect([lista.productos.map((p) => p.id), lista.parecidos], filtro.q).toEqual([hallados, parecidos]);
  }
});

test('pages hold what was asked for, each product on one of them', async () => {
  const db = baseConDueno();
  // Equal names and only two prices leave the id as the one thing that tells them apart.
  for (let i = 0; i < 7; i++) producto(db, 'Clavo', { precioCentavos: i % 2 });
  const pagina = async (filtro: FiltroProductos) =>
    (await listarProductos(db, filtro)).productos.map((p) => p.id);
  for (const orden of ['nombre', 'precio', 'ganancia']) {
    const paginas = await Promise.all(
      [0, 3, 6].map((desde) => pagina({ orden, dir: 'desc', limite: 3, desde })),
    );
    // Pages of 3, 3 and 1 make seven different ids only if none is repeated or skipped.
    expect(new Set(paginas.flat()).size, orden).toBe(7);
  }
  // Values out of range move to the nearest limit, here 1 and 0, while NaN takes the defaults.
  expect(await pagina({ limite: 0, desde: -5 })).toEqual([1]);
  expect(await pagina({ limite: Number.NaN, desde: Number.NaN })).toHaveLength(7);
});

test('what has not been sold for a while', async () => {
  const db = baseConDueno();
  const creado = new Date(Date.now() - 100 * 86_400_000).toISOString();
  const articulo = (nombre: string, datos = {}) => unica(producto(db, nombre, { stockInicial: 5, ...datos }));
  articulo('Nunca');
  articulo('Sin stock', { stockInicial: 0 });
  articulo('Servicio', { controlaStock: false });
  venta(db, articulo('Hace 40'), 40);
  venta(db, articulo('Anulada'), 3, 1, 'anulada');
  venta(db, articulo('Devuelto'), 3, -1);
  venta(db, articulo('Hace 3'), 3);
  // Has to run before the last product is added, which keeps its creation date of today and so
  // never counts as unsold.
  ejecutar(db, sql`UPDATE productos SET creado = ${creado}`);
  articulo('Recién llegado');

  const sinVentas = (sinVentasDias?: number) => nombres(db, { sinVentas: true, sinVentasDias });
  // Over the default 30 days a cancelled sale doesn't count as one, but a return does, so Devuelto
  // is missing.
  expect(await sinVentas()).toBe('Anulada, Hace 40, Nunca');
  expect(await contarSinVentas(db)).toBe(3);
  expect(await sinVentas(60)).toBe('Anulada, Nunca');
  // 0 is raised to one day, so sales of 3 days ago no longer keep a product out.
  expect(await sinVentas(0)).toBe('Anulada, Devuelto, Hace 3, Hace 40, Nunca');
  // 200 days ago none of them was in the catalogue yet.
  expect(await sinVentas(200)).toBe('');
});
