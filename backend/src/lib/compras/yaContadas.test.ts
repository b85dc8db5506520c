import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import type { Campos } from '#shared/tablas.ts';
import { aplicarRecuento, contar, crearRecuento } from '../catalogo/recuentos.ts';
import { loCorregido } from '../catalogo/recuentosCerrados.ts';
import { ajustarStock, leerStock } from '../catalogo/stock.ts';
import { lotesDelProducto } from '../catalogo/vencimientos.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { anularCompra } from './anular.ts';
import { recibirCompra } from './recibir.ts';
import { quizasYaContadas } from './yaContadas.ts';

/** Yerba comes in boxes of 12. */
function local(stockInicial: number) {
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
      const { id } = crearRecuento(db, {}, AUTOR);
      contar(db, id, { varianteId, cantidad });
      aplicarRecuento(db, id, { conMovido: true }, AUTOR);
      return { corrigio: () => loCorregido(db, id).get(varianteId), cambioId: ultimoCambio(db) };
    },
    pregunta: (cajas: number) => quizasYaContadas(db, renglones(cajas)).map((y) => [y.nombre, y.sobraron]),
    recibe: (cajas: number, datos: Campos = {}) =>
      recibirCompra(db, { renglones: renglones(cajas), medio: 'transferencia', ...datos }, AUTOR),
    yaEstaban: { yaContadas: [varianteId] },
  };
}

test('goods that a count found on the shelf are there once, and are asked about until they are entered', () => {
  const { db, stock, lotes, cuenta, pregunta, recibe, yaEstaban } = local(9);
  const { corrigio, cambioId } = cuenta(32);
  expect([pregunta(2), pregunta(1), pregunta(5)]).toEqual([[['Yerba', 23]], [], []]);

  const { cambioId: compra } = recibe(2, yaEstaban);
  expect([stock(), lotes(), corrigio(), pregunta(2)]).toEqual([32, [24], -1, []]);
  deshacer(db, compra, AUTOR);
  expect([stock(), corrigio(), pregunta(2)]).toEqual([32, 23, [['Yerba', 23]]]);
  const otraVez = recibe(2, yaEstaban).compra;
  anularCompra(db, otraVez.id, 'Costo', AUTOR);
  expect(pregunta(2)).toEqual([]);
  recibe(2);
  expect(stock()).toBe(32);
  // Without the count, nobody missed one.
  deshacer(db, cambioId, AUTOR);
  expect(stock()).toBe(33);
});

test('what arrives after a count comes on top, and what was missing stays missing when it is entered anew', () => {
  const primero = local(0);
  primero.cuenta(30);
  expect(primero.pregunta(1)).toEqual([]);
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

test('whoever says that a delivery had been counted means all of it, also what was sold or missing since', () => {
  const db = baseConDueno();
  const variantes = ['Arroz', 'Fideos', 'Lentejas', 'Sal'].map((n) =>
    unica(producto(db, n, { stockInicial: 5 })),
  );
  const [arroz, fideos, lentejas] = variantes;
  const { id } = crearRecuento(db, {}, AUTOR);
  for (const [varianteId, cantidad] of [
    [arroz, 17],
    [fideos, 9],
    [lentejas, 17],
  ]) {
    contar(db, id, { varianteId, cantidad });
  }
  aplicarRecuento(db, id, { conMovido: true }, AUTOR);
  ajustarStock(db, lentejas ?? 0, 0, 'Rotura', AUTOR);

  const renglones = variantes.map((varianteId) => ({ varianteId, cantidad: 12, costoCentavos: 100 }));
  const yaContadas = quizasYaContadas(db, renglones).map((y) => y.varianteId);
  recibirCompra(db, { renglones, yaContadas, medio: 'transferencia' }, AUTOR);
  // Nobody had counted the salt.
  expect(variantes.map((v) => leerStock(db, v))).toEqual([17, 9, 0, 17]);
});
