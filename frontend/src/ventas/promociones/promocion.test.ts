/*
 * Checks two calculations on promotions: the example sale with its saving, and which other
 * promotions take the units first. Each case starts from one complete 3x2 and states only the
 * fields it changes, so a row in a table reads as the difference that matters.
 */
import { expect, test } from 'vitest';
import type { Promocion } from '#shared/promociones.ts';
import { decirProducto, ejemploDe, lasQueVanAntes } from './promocion.ts';

/**
 * Handed in as today, so the comparison of dates does not depend on the clock.
 */
const HOY = '2026-03-10';
const producto = (productoId: number, nombre: string, precioCentavos: number) => ({
  productoId,
  nombre,
  precioCentavos,
  costoCentavos: 0,
  cantidad: 1,
});
const [AGUA, VINO] = [producto(1, 'Agua', 1000), producto(2, 'Vino', 5000)];

/**
 * Id 5 leaves room for an older promotion, 4, and a newer one, 6.
 */
const promo = (cambios: Partial<Promocion>): Promocion => ({
  id: 5,
  nombre: '',
  tipo: 'nxm',
  lleva: 3,
  paga: 2,
  porcentaje: null,
  precioCentavos: null,
  desde: null,
  hasta: null,
  activa: true,
  productos: [AGUA, VINO],
  bajoCosto: [],
  ...cambios,
});

// The amounts are in cents. The 3x2 takes two wines and one water and gives away the water, 1000.
// By quantity, three wines drop from 5000 to 4000 each, 3000 in all. The combo's parts add up to
// 6000, below its price of 7000, so the saving is 0 and not negative.
test.each<[string, Partial<Promocion>, string, number]>([
  ['a 3x2 gives the cheapest away', {}, '2 × Vino, Agua', 1000],
  ['a second unit takes two alike', { tipo: 'segunda', porcentaje: 50 }, '2 × Vino', 2500],
  ['a price by quantity shows where it saves', { tipo: 'cantidad', precioCentavos: 4000 }, '3 × Vino', 3000],
  ['a combo dearer than its parts saves nothing', { tipo: 'combo', precioCentavos: 7000 }, 'Agua, Vino', 0],
  ['one paused and past is still explained', { activa: false, hasta: '2020-01-01' }, '2 × Vino, Agua', 1000],
  ['one half typed has no example', { lleva: null, productos: [AGUA] }, '', 0],
  ['one half typed has no example of a mix either', { lleva: null }, '', 0],
])('%s', (_, cambios, lleva, descuento) => {
  const ejemplo = ejemploDe(promo(cambios));
  expect([ejemplo.lleva.map(decirProducto).join(', '), ejemplo.descuento]).toEqual([lleva, descuento]);
});

// The first set of changes is for the other promotion, the second for the one being examined. In
// the fifth case they share a single day, 2026-04-01, which shows that both ends of a range count.
test.each<[string, Partial<Promocion>, Partial<Promocion>, boolean]>([
  ['older, with a product in common', { id: 4, productos: [VINO] }, {}, true],
  ['newer', { id: 6 }, {}, false],
  ['of other products', { id: 4, productos: [producto(3, 'Pan', 100)] }, {}, false],
  ['paused', { id: 4, activa: false }, {}, false],
  ['starting later, within its days', { id: 4, desde: '2026-04-01' }, { hasta: '2026-04-01' }, true],
  ['over before it starts', { id: 4, hasta: '2026-03-31' }, { desde: '2026-04-01' }, false],
])('another promotion that is %s', (_, otra, propia, vaAntes) => {
  expect(lasQueVanAntes(promo(propia), [promo(otra)], HOY).length > 0).toBe(vaAntes);
});
