import { expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import type { Base } from '../../db/conexion.ts';
import { aplicarRecuento, contar, crearRecuento } from '../catalogo/recuentos.ts';
import { loCorregido } from '../catalogo/recuentosCerrados.ts';
import { leerStock } from '../catalogo/stock.ts';
import { lotesDelProducto } from '../catalogo/vencimientos.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { anularCompra } from './anular.ts';
import type { CambioDeCompra } from './ficha.ts';
import { recibirCompra } from './recibir.ts';
import { quizasYaContadas } from './yaContadas.ts';

test('a delivery that a count found on the shelf is not there twice once its purchase is entered', () => {
  const db = baseConDueno();
  const varianteId = unica(producto(db, 'Yerba', { stockInicial: 9 }));
  const caja = unica(producto(db, 'Caja x 12', { packVarianteId: varianteId, packCantidad: 12 }));
  const { id } = crearRecuento(db, {}, AUTOR);
  contar(db, id, { varianteId, cantidad: 33 });
  aplicarRecuento(db, id, { conMovido: true }, AUTOR);
  const recuento = ultimoCambio(db);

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
  expect(recibir([varianteId])).toBe(33);
  // Without the count, the purchase is what brought them.
  deshacer(db, recuento, AUTOR);
  expect(leerStock(db, varianteId)).toBe(33);
  expect(recibir([])).toBe(57);
});

const anular = (db: Base, { compra }: CambioDeCompra) => anularCompra(db, compra.id, 'Dos veces', AUTOR);
const volverAtras = (db: Base, { cambioId }: CambioDeCompra) => deshacer(db, cambioId, AUTOR);

test.each([
  ['before', 'annulled', anular],
  ['before', 'undone', volverAtras],
  ['during', 'annulled', anular],
])(
  'a purchase entered twice %s a count that missed it, and then %s, leaves the stock once',
  (seCarga, _, sacar) => {
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    const despues = (dias: number) => vi.setSystemTime(Date.now() + dias * 86_400_000);
    const db = baseConDueno();
    const yerba = producto(db, 'Yerba');
    const varianteId = unica(yerba);
    const renglones = [{ varianteId, cantidad: 24, costoCentavos: 100, vencimiento: '2999-01-01' }];
    const recibir = () => recibirCompra(db, { renglones, medio: 'transferencia' }, AUTOR);
    recibir();
    const antesDeContar = seCarga === 'before' && recibir();
    despues(1);
    const { id } = crearRecuento(db, {}, AUTOR);
    // One was stolen besides.
    contar(db, id, { varianteId, cantidad: 23 });
    despues(1);
    const repetida = antesDeContar || recibir();
    despues(1);
    const dudas = [{ varianteId, dudoso: 24, yaEstaba: true }];
    aplicarRecuento(db, id, { conMovido: true, dudas }, AUTOR);

    despues(10);
    sacar(db, repetida);
    expect([leerStock(db, varianteId), [...loCorregido(db, id)]]).toEqual([23, [[varianteId, -1]]]);
    expect(lotesDelProducto(db, yerba.id)).toMatchObject([{ queda: 23 }]);
    // The next delivery isn't taken for something that this count found.
    expect(quizasYaContadas(db, renglones)).toEqual([]);
  },
);
