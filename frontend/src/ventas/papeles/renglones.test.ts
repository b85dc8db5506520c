/*
 * Pins how a line is priced from its catalogue, list and typed prices, and how lines are split
 * into single pieces.
 */
import { expect, test } from 'vitest';
import { deAUna, type Renglon, totalDe } from './renglones.ts';

/**
 * 2.5 × 333 is 832.5, so the rounding shows; list 2 alone has a price, 300.
 */
const cable: Renglon = {
  varianteId: 7,
  nombre: 'Cable',
  unidad: 'm',
  cantidad: 2.5,
  catalogoCentavos: 333,
  precios: { 2: 300 },
};

test.each<[string, Partial<Renglon>, number | null, number]>([
  ['the catalogue price, the half centavo up', {}, null, 833],
  ['the price of the list', {}, 2, 750],
  ['the catalogue price where the list has none', {}, 3, 833],
  ['a typed price over that of the list', { escritoCentavos: 200 }, 2, 500],
  ['a typed price of nothing', { escritoCentavos: 0 }, 2, 0],
  ['its discount off', { descuentoCentavos: 100 }, null, 733],
])('a line takes %s', (_, cambios, listaId, total) => {
  // A typed 0 still beats the list, because only undefined counts as not typed.
  expect(totalDe({ ...cable, ...cambios }, listaId)).toBe(total);
});

test.each<[string, Partial<Renglon>, number[]]>([
  ['a few pieces go one by one', { unidad: 'u', cantidad: 3 }, [1, 1, 1]],
  ['a lot stays together', { unidad: 'u', cantidad: 200 }, [200]],
  ['a length stays whole', { cantidad: 3 }, [3]],
  ['a line without a quantity is sent to be refused, not dropped', { unidad: 'u', cantidad: null }, [0]],
  ['so is one of none', { unidad: 'u', cantidad: 0 }, [0]],
])('%s', (_, cambios, cantidades) => {
  // Above ten pieces, or in another unit, the quantity stays on one line.
  expect(deAUna([{ ...cable, ...cambios }]).map((r) => r.cantidad)).toEqual(cantidades);
});
