import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { aplicarRecuento, contar, crearRecuento } from '../catalogo/recuentos.ts';
import { leerStock } from '../catalogo/stock.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { recibirCompra } from './recibir.ts';
import { quizasYaContadas } from './yaContadas.ts';

test('a delivery that a count found on the shelf is not there twice once its purchase is entered', () => {
  const db = baseConDueno();
  const varianteId = unica(producto(db, 'Yerba', { stockInicial: 9 }));
  const caja = unica(producto(db, 'Caja x 12', { packVarianteId: varianteId, packCantidad: 12 }));
  const { id } = crearRecuento(db, {}, AUTOR);
  contar(db, id, { varianteId, cantidad: 33 });
  aplicarRecuento(db, id, { conMovido: true }, AUTOR);

  const renglones = [{ varianteId: caja, cantidad: 2, costoCentavos: 100 }];
  const recibir = (yaContadas: number[]) => {
    recibirCompra(db, { renglones, medio: 'transferencia', yaContadas }, AUTOR);
    return leerStock(db, varianteId);
  };
  const pregunta = [{ varianteId, nombre: 'Yerba', unidad: 'u', llegan: 24, sobraron: 24 }];
  expect(quizasYaContadas(db, renglones)).toEqual(pregunta);
  expect(recibir([varianteId])).toBe(33);
  expect(quizasYaContadas(db, renglones)).toEqual([]);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect([leerStock(db, varianteId), quizasYaContadas(db, renglones)]).toEqual([33, pregunta]);
  expect(recibir([])).toBe(57);
});
