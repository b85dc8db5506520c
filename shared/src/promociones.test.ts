/*
 * Checks what promotions take off a sale, what one unit comes to under them, and how they are
 * described. Small builders fill in the fields that a case doesn't care about, and the shared
 * promotions are varied by spreading them into new objects. Each sale passes through `aplicadas`,
 * where the order of the promotions matters, because units taken by one are gone for the next.
 */
import { expect, test } from 'vitest';
import { formatearDinero } from './formato.ts';
import {
  aplicarPromociones,
  bajoCostoEnPromo,
  describirPromo,
  type Promocion,
  type RenglonPromo,
} from './promociones.ts';

/**
 * Days are compared as text, which works because year, month and day stand in that order with
 * leading zeros.
 */
const HOY = '2026-03-31';
const [A, B, C] = [1, 2, 3];

const en = (productoId: number, precioCentavos = 0, costoCentavos = 0, cantidad = 1) => ({
  productoId,
  nombre: `Artículo ${productoId}`,
  cantidad,
  precioCentavos,
  costoCentavos,
});

/**
 * `datos` is spread last, so it overrides the defaults; a rule field left out stays null, which
 * makes its kind apply to nothing.
 */
const promo = (datos: Partial<Promocion>): Promocion => ({
  id: 1,
  nombre: '',
  tipo: 'nxm',
  lleva: null,
  paga: null,
  porcentaje: null,
  precioCentavos: null,
  desde: null,
  hasta: null,
  activa: true,
  productos: [en(A)],
  bajoCosto: [],
  ...datos,
});

const DOS_POR_UNO = promo({ lleva: 2, paga: 1 });
const TRES_POR_DOS = promo({ lleva: 3, paga: 2, productos: [en(A), en(B)] });
const SEGUNDA = promo({ id: 2, tipo: 'segunda', porcentaje: 50 });
const DESDE_TRES = promo({ id: 3, tipo: 'cantidad', lleva: 3, precioCentavos: 900 });
/**
 * One combo needs one A and two B, so five B are enough for two combos.
 */
const COMBO = promo({
  id: 4,
  tipo: 'combo',
  precioCentavos: 2500,
  productos: [en(A), en(B, 0, 0, 2)],
});

const renglon = (productoId: number, cantidad: number, precioUnitario: number, sinPromo = false) => ({
  productoId,
  cantidad,
  precioUnitario,
  sinPromo,
});

/** [promotion, times, discount] of each one applied. */
const aplicadas = (renglones: RenglonPromo[], ...promociones: Promocion[]) =>
  aplicarPromociones(renglones, promociones, HOY).map((p) => [p.promocionId, p.veces, p.descuentoCentavos]);

// In the first case the units line up as 100, 100, 90, then 80, 80, 70, with 50 left over: 90 + 70
// = 160 is free. By quantity, five units at 1000 save 100 each; the line of two is too short and
// the one at 900 gains nothing, so both stay free for the two-for-one, which gives 1000 + 900 +
// 900. The two combos take A at 1500 and 1000 and B at 900, 900, 800 and 800: 5900 less 5000 is
// 900.
test.each<[string, RenglonPromo[], Promocion[], number[][]]>([
  [
    'the cheapest of each group is free, whatever lines its units are in',
    [renglon(A, 1, 50), renglon(B, 2, 80), renglon(A, 2, 100), renglon(B, 1, 90), renglon(A, 1, 70)],
    [TRES_POR_DOS],
    [[1, 2, 160]],
  ],
  [
    'what is left over of a group is free for the next promotion',
    [renglon(A, 3, 100), renglon(B, 2, 40)],
    [DOS_POR_UNO, { ...COMBO, precioCentavos: 150 }],
    [
      [1, 1, 100],
      [4, 1, 30],
    ],
  ],
  ['the first promotion takes its units first', [renglon(A, 2, 100)], [SEGUNDA, DOS_POR_UNO], [[2, 1, 50]]],
  ['the second unit is of the same line', [renglon(A, 3, 999), renglon(A, 1, 999)], [SEGUNDA], [[2, 1, 500]]],
  [
    'by quantity, a line takes the price whole or not at all',
    [renglon(A, 5, 1000), renglon(A, 2, 1000), renglon(A, 4, 900)],
    [DESDE_TRES, DOS_POR_UNO],
    [
      [3, 1, 500],
      [1, 3, 2800],
    ],
  ],
  [
    'a combo takes the dearest lines first',
    [renglon(A, 2, 1000), renglon(A, 1, 1500), renglon(B, 3, 800), renglon(B, 2, 900)],
    [COMBO],
    [[4, 2, 900]],
  ],
  [
    'a combo that saves nothing is not told, and keeps its units',
    [renglon(A, 1, 100), renglon(B, 2, 100)],
    [COMBO, TRES_POR_DOS],
    [],
  ],
  ['a combo needs all of its products', [renglon(A, 5, 9000), renglon(B, 1, 9000)], [COMBO], []],
  [
    'by weight, at another price or coming back, nothing is earned',
    [renglon(A, 2.5, 100), renglon(A, 2, 100, true), renglon(A, -2, 100), renglon(C, 2, 100)],
    [DOS_POR_UNO],
    [],
  ],
  [
    'only promotions in force count',
    [renglon(A, 20, 100)],
    [
      { ...DOS_POR_UNO, hasta: '2026-03-30' },
      { ...DOS_POR_UNO, desde: '2026-04-01' },
      { ...DOS_POR_UNO, activa: false },
      { ...DOS_POR_UNO, id: 9, desde: HOY, hasta: HOY },
    ],
    [[9, 10, 1000]],
  ],
  [
    'one that lacks what its kind needs applies to nothing',
    [renglon(A, 20, 100)],
    [promo({ lleva: 2, paga: 2 }), promo({ tipo: 'segunda' }), promo({ tipo: 'cantidad', lleva: 2 })],
    [],
  ],
])('%s', (_, renglones, promociones, esperado) => {
  expect(aplicadas(renglones, ...promociones)).toEqual(esperado);
});

// Free units are counted by division for a whole line at once; a loop over three billion units
// would stall here.
test('a pallet costs no more to work out than a pack', () => {
  expect(aplicadas([renglon(A, 3_000_000_001, 10), renglon(B, 1, 5)], TRES_POR_DOS)).toEqual([
    [1, 1_000_000_000, 10_000_000_000],
  ]);
});

test('one unit of each product under a promotion, where it costs more than that', () => {
  // The cost of 1,000,000 centavos is far above these prices, so the below-cost filter drops no
  // product and its computed price can be read. Quantities run 1, 2 and so on by position.
  const precios = (datos: Partial<Promocion>, ...precioDeLista: number[]) =>
    bajoCostoEnPromo(
      promo(datos),
      precioDeLista.map((precio, i) => en(i + 1, precio, 1_000_000, i + 1)),
    ).map((p) => p.precioPromoCentavos);
  expect(precios(DOS_POR_UNO, 999)).toEqual([500]);
  // Half of the 30 % falls on each unit of the pair: 999 × 0.85 = 849.15, rounded to 849.
  expect(precios({ tipo: 'segunda', porcentaje: 30 }, 999)).toEqual([849]);
  expect(precios(DESDE_TRES, 1000)).toEqual([900]);
  // Its price is shared out by what each product costs on the list: 1000 and twice 2000.
  expect(precios(COMBO, 1000, 2000)).toEqual([500, 1000]);
  // A combo whose list value is zero gives 0 instead of dividing by it.
  expect(precios(COMBO, 0, 0)).toEqual([0, 0]);

  // Each comes to 500: a cost equal to that is not below cost, and a cost of 0 is left out.
  expect(bajoCostoEnPromo(DOS_POR_UNO, [en(A, 1000, 500), en(B, 1000, 501), en(C, 1000, 0)])).toEqual([
    { productoId: B, nombre: 'Artículo 2', costoCentavos: 501, precioPromoCentavos: 500 },
  ]);
});

test('a promotion in one line', () => {
  expect(
    [TRES_POR_DOS, { ...SEGUNDA, porcentaje: 33.3 }, DESDE_TRES, COMBO].map((p) =>
      describirPromo(p, formatearDinero),
    ),
  ).toEqual([
    'Llevás 3, pagás 2',
    'Segunda unidad al 33.3 % menos',
    'Desde 3 unidades, $ 9,00 cada una',
    'Combo a $ 25,00',
  ]);
});
