import { expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno, causa, producto, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { vender } from '#pruebas/ventas.ts';
import type { Campos } from '#shared/tablas.ts';
import { ajustarStock } from '../catalogo/cuantosHay.ts';
import { aplicarRecuento } from '../catalogo/recuentos/aplicar.ts';
import { contar } from '../catalogo/recuentos/contar.ts';
import { diferenciasPorMes, loCorregido } from '../catalogo/recuentos/diferencias.ts';
import { crearRecuento } from '../catalogo/recuentos/ficha.ts';
import { leerStock, moverStock } from '../catalogo/stock.ts';
import { lotesDelProducto } from '../catalogo/vencimientos.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { anularCompra } from './anular.ts';
import { recibirCompra } from './recibir.ts';
import { quizasYaContadas } from './yaContadas.ts';

const unMinutoDespues = () => vi.setSystemTime(Date.now() + 60_000);

/** Yerba comes in boxes of 12. */
function local(stockInicial: number) {
  enElMomento('2026-03-10T15:00:00Z');
  const db = baseConDueno();
  const yerba = producto(db, 'Yerba', { stockInicial });
  const varianteId = unica(yerba);
  const caja = unica(producto(db, 'Caja x 12', { packVarianteId: varianteId, packCantidad: 12 }));
  const renglones = (cajas: number) => [
    { varianteId: caja, cantidad: cajas, costoCentavos: 100, vencimiento: '2999-01-01' },
  ];
  return {
    db,
    stock: () => leerStock(db, varianteId),
    lotes: () => lotesDelProducto(db, yerba.id).map((l) => l.queda),
    cuenta(cantidad: number) {
      unMinutoDespues();
      const { id } = crearRecuento(db, {}, AUTOR);
      const yaContadas = new Date().toISOString();
      contar(db, id, { varianteId, cantidad });
      aplicarRecuento(db, id, { conMovido: true }, AUTOR);
      return {
        corrigio: async () => (await loCorregido(db, id)).get(varianteId),
        cambioId: ultimoCambio(db),
        yaEstaban: { yaContadas },
      };
    },
    pregunta: (cajas: number) =>
      quizasYaContadas(db, renglones(cajas)).flatMap((y) => y.sobraron.map((s) => [s.nombre, s.cantidad])),
    recibe(cajas: number, datos: Campos = {}) {
      unMinutoDespues();
      return recibirCompra(db, { renglones: renglones(cajas), medio: 'transferencia', ...datos }, AUTOR);
    },
    vende: (cantidad: number) => moverStock(db, varianteId, -cantidad, causa('venta')),
  };
}

test('goods that a count found on the shelf are there once, and are asked about until they are entered', async () => {
  const { db, stock, lotes, cuenta, pregunta, recibe, vende } = local(9);
  const { corrigio, cambioId, yaEstaban } = cuenta(32);
  expect([pregunta(2), pregunta(1), pregunta(5)]).toEqual([[['Yerba', 23]], [['Yerba', 23]], []]);

  const { cambioId: compra } = recibe(2, yaEstaban);
  expect([stock(), lotes(), await corrigio(), pregunta(2)]).toEqual([32, [24], -1, []]);
  deshacer(db, compra, AUTOR);
  expect([stock(), await corrigio(), pregunta(2)]).toEqual([32, 23, [['Yerba', 23]]]);
  const otraVez = recibe(2, yaEstaban).compra;
  anularCompra(db, otraVez.id, 'Costo', AUTOR);
  expect(pregunta(2)).toEqual([]);
  recibe(2);
  expect(stock()).toBe(32);
  // Without the count, nobody missed one.
  deshacer(db, cambioId, AUTOR);
  expect(stock()).toBe(33);

  const { yaEstaban: estabanLasDos } = cuenta(33 + 48);
  vende(60);
  for (const sobran of [48, 24]) {
    expect(pregunta(2)).toEqual([['Yerba', sobran]]);
    recibe(2, estabanLasDos);
  }
  expect([stock(), pregunta(2)]).toEqual([21, []]);
});

test('goods that somebody counted by hand are there once too', () => {
  const { db, stock, pregunta, recibe } = local(9);
  unMinutoDespues();
  const yaContadas = new Date().toISOString();
  for (const contadas of [32, 33]) ajustarStock(db, 1, contadas, 'Lo conté', AUTOR);
  expect(pregunta(2)).toEqual([['Yerba', 24]]);
  recibe(2, { yaContadas });
  expect([stock(), pregunta(2)]).toEqual([33, []]);
});

test('what arrives after a count comes on top, and what was missing stays missing when it is entered anew', () => {
  const primero = local(0);
  primero.cuenta(30);
  primero.recibe(1);
  expect(primero.stock()).toBe(42);
  // Each count by itself.
  primero.cuenta(162);
  expect(primero.pregunta(10)).toEqual([['Yerba', 120]]);

  const { db, cuenta, recibe, pregunta, stock } = local(0);
  const { compra } = recibe(2);
  cuenta(21);
  anularCompra(db, compra.id, 'Costo', AUTOR);
  expect(pregunta(2)).toEqual([]);
  recibe(2);
  expect(stock()).toBe(21);
});

/** Three articles with 5 of each in stock, at a minute of its own for each thing that happens. */
function deTodo() {
  enElMomento('2026-03-10T15:00:00Z');
  const db = baseConDueno();
  const variantes = ['Arroz', 'Fideos', 'Lentejas', 'Sal'].map((n) =>
    unica(producto(db, n, { stockInicial: 5 })),
  );
  const renglones = variantes.map((varianteId) => ({ varianteId, cantidad: 12, costoCentavos: 100 }));
  return {
    /** In their order; null isn't counted. */
    cuenta(nombre: string, ...cantidades: readonly (number | null)[]) {
      const { id } = crearRecuento(db, { nombre }, AUTOR);
      for (const [i, cantidad] of cantidades.entries()) {
        unMinutoDespues();
        if (cantidad !== null) contar(db, id, { varianteId: variantes[i], cantidad });
      }
      aplicarRecuento(db, id, { conMovido: true }, AUTOR);
    },
    ajusta: (cual: number, hay: number) => ajustarStock(db, variantes[cual] ?? 0, hay, 'Lo conté', AUTOR),
    preguntas: () => quizasYaContadas(db, renglones),
    recibe: (yaContadas?: string) =>
      recibirCompra(db, { renglones, yaContadas, medio: 'transferencia' }, AUTOR),
    stocks: () => variantes.map((v) => leerStock(db, v)),
  };
}

test('whoever says that a delivery had been counted means all of it, also what was sold or missing since', () => {
  const { cuenta, ajusta, preguntas, recibe, stocks } = deTodo();
  cuenta('Todo', 17, 5, 17);
  ajusta(2, 0);
  recibe(preguntas()[0]?.contado);
  // Nobody had counted the salt.
  expect(stocks()).toEqual([17, 5, 0, 17]);
});

test('where several counts may have found a delivery, each is asked about by itself, the latest first', () => {
  const { cuenta, preguntas, recibe, stocks } = deTodo();
  const quePregunta = () =>
    preguntas().map((p) => [p.recuento, ...p.sobraron.map((s) => `${s.cantidad} ${s.nombre}`)]);
  cuenta('Ayer', 17, 5);
  cuenta('Hoy', 29, null, 17, 17);
  expect(quePregunta()).toEqual([
    ['Hoy', '12 Arroz', '12 Lentejas', '12 Sal'],
    ['Ayer', '12 Arroz'],
  ]);
  // It came in between, when the pasta had been counted.
  recibe(preguntas()[0]?.contado);
  expect(stocks()).toEqual([29, 17, 17, 17]);
  expect(quePregunta()).toEqual([['Ayer', '12 Arroz']]);
  recibe(preguntas()[0]?.contado);
  expect(stocks()).toEqual([29, 17, 17, 17]);
});

test('what somebody counted by hand on one day and on another is asked about by itself', () => {
  const { ajusta, preguntas, recibe, stocks } = deTodo();
  ajusta(0, 17);
  vi.setSystemTime(Date.now() + 2 * 86_400_000);
  ajusta(1, 17);
  expect(preguntas().map((p) => p.sobraron.map((s) => s.nombre))).toEqual([['Fideos'], ['Arroz']]);
  recibe(preguntas()[0]?.contado);
  expect(stocks()).toEqual([29, 17, 17, 17]);
});

/** Typed at the till, it keeps no stock: some are bought, and some of those are sold, by themselves and in sixes. */
function sinLlevarStock(comprados: number, vendidos: number) {
  const db = baseConDueno();
  const varianteId = unica(producto(db, 'Alfajor', { controlaStock: false, alPaso: true }));
  const seis = unica(producto(db, 'Seis alfajores', { packVarianteId: varianteId, packCantidad: 6 }));
  const renglones = (cantidad: number) => [{ varianteId, cantidad, costoCentavos: 500 }];
  if (comprados > 0) recibirCompra(db, { renglones: renglones(comprados), medio: 'transferencia' }, AUTOR);
  if (vendidos > 0) {
    const items = [
      { varianteId, cantidad: vendidos - 6 },
      { varianteId: seis, cantidad: 1 },
    ];
    vender(db, { items, pagos: [] });
  }
  return {
    db,
    renglones,
    stock: () => leerStock(db, varianteId),
    cuenta(cantidad: number) {
      const { id } = crearRecuento(db, {}, AUTOR);
      contar(db, id, { varianteId, cantidad });
      aplicarRecuento(db, id, { conMovido: true }, AUTOR);
    },
  };
}

test.each([
  [0, 0, 54, 54],
  [48, 48, 54, 54],
  [48, 42, 30, 24],
])(
  'of an article that had %i bought and %i sold, the first count finds %i: %i may have come with a delivery, which is neither there twice nor lost',
  async (comprados, vendidos, contados, sobran) => {
    const { db, renglones, stock, cuenta } = sinLlevarStock(comprados, vendidos);
    cuenta(contados);
    const llegan = renglones(24);
    const [pregunta] = quizasYaContadas(db, llegan);
    expect(pregunta).toMatchObject({ sobraron: [{ cantidad: sobran }] });
    const yaContadas = pregunta?.contado;
    const { cambioId } = recibirCompra(db, { renglones: llegan, medio: 'transferencia', yaContadas }, AUTOR);
    expect([stock(), await diferenciasPorMes(db)]).toEqual([contados, []]);
    deshacer(db, cambioId, AUTOR);
    expect([stock(), await diferenciasPorMes(db)]).toEqual([contados, []]);
    // Much more than there was came afterwards.
    expect(quizasYaContadas(db, renglones(120))).toEqual([]);
  },
);

test('a first count that finds what was bought and not sold asks about no delivery', () => {
  const { db, renglones, cuenta } = sinLlevarStock(48, 18);
  cuenta(30);
  expect(quizasYaContadas(db, renglones(24))).toEqual([]);
});

test('a purchase that was entered wrong, or twice, leaves what was counted since once it is undone, and nothing lost', async () => {
  const { db, stock, cuenta, recibe, pregunta } = local(5);
  const { cambioId: tresPorUna } = recibe(3);
  const { yaEstaban } = cuenta(17);
  deshacer(db, tresPorUna, AUTOR);
  expect([stock(), pregunta(1)]).toEqual([17, [['Yerba', 12]]]);
  recibe(1, yaEstaban);
  const { cambioId: deNuevo } = recibe(1);
  cuenta(17);
  deshacer(db, deNuevo, AUTOR);
  expect([stock(), await diferenciasPorMes(db)]).toEqual([17, []]);
});
