/*
 * Checks the centavo arithmetic of a sale: its lines, totals, payments and commission, and the
 * price at which a unit comes back. The cases sit where halves round, deductions meet their cap or
 * amounts are negative.
 */
import { expect, test } from 'vitest';
import { calcularPagos, comisionDe, precioQueVuelve, totalBase, totalRenglon } from './ventas.ts';

// The discount is rounded before it comes off: 299.5 counts as 300, so 3000 leaves 2700, not 2701.
test.each([
  ['a weight rounds to whole centavos', [999, 0.333], 333],
  ['a discount comes off', [1000, 3, 299.5], 2700],
  ['a discount above the price leaves nothing to pay', [999, 0.333, 400], 0],
  ['a negative discount adds nothing', [1000, 1, -50], 1000],
] as const)('a line: %s', (_, [precio, cantidad, descuento], total) => {
  expect(totalRenglon(precio, cantidad, descuento)).toBe(total);
});

// Each row gives the promotion before the discount, while totalBase takes them the other way
// round. With 1000 sold and 5000 returned, the deductions stop at 1000: 700 and then 300.
test.each([
  ['the promotion goes before the discount', [6000, 4000], 1000, 1500.5, [10_000, 1000, 1501, 7499]],
  ['both together never exceed the goods', [1000], 700, 900, [1000, 700, 300, 0]],
  ['nor do they touch what comes back', [1000, -5000], 700, 900, [-4000, 700, 300, -5000]],
  ['goods that only come back earn nothing', [-1000], 700, 900, [-1000, 0, 0, -1000]],
  ['negative ones add nothing', [1000], -700, -900, [1000, 0, 0, 1000]],
] as const)('a sale: %s', (_, renglones, enPromo, enDescuento, [subtotal, promo, descuento, total]) => {
  const lista = renglones.map((totalCentavos) => ({ totalCentavos }));
  expect(totalBase(lista, enDescuento, enPromo)).toEqual({ subtotal, promo, descuento, total });
});

// The line's own discount leaves 2700 for 3 units, 900 each. The sale took 2000 off 10,000, a
// fifth, hence 720.
test('a unit comes back for what was really paid for it', () => {
  const renglon = { precioUnitarioCentavos: 1000, cantidad: 3, descuentoCentavos: 300 };
  const venta = { positivosCentavos: 10_000, promoCentavos: 1000, descuentoCentavos: 1000 };
  expect(precioQueVuelve(renglon, venta)).toBe(720);
  expect(precioQueVuelve(renglon, { ...venta, positivosCentavos: 0 })).toBe(900);
  expect(precioQueVuelve({ ...renglon, cantidad: 0 }, venta)).toBe(0);
});

const MEDIOS = [
  { id: 'efectivo', recargo: -10 },
  { id: 'credito', recargo: 20 },
];
/**
 * A matching plan's surcharge replaces the 20 of 'credito'; 4 instalments match none, so the 20
 * stays and cuotas is null.
 */
const PLANES = [
  { cuotas: 3, recargo: 0 },
  { cuotas: 6, recargo: 15 },
];

// Expected, in order: surcharge, charged, received, change, instalments.
test.each([
  // A half rounds up, also below zero.
  [{ medio: 'efectivo', importeCentavos: 1005 }, [-100, 905, 905, 0, null]],
  [{ medio: 'efectivo', importeCentavos: 1005, recibidoCentavos: 1000 }, [-100, 905, 1000, 95, null]],
  [{ medio: 'efectivo', importeCentavos: 1005, recibidoCentavos: 500 }, [-100, 905, 905, 0, null]],
  [{ medio: 'debito', importeCentavos: 1005, recibidoCentavos: 5000 }, [0, 1005, 1005, 0, null]],
  [{ medio: 'credito', importeCentavos: 333, cuotas: 6 }, [50, 383, 383, 0, 6]],
  [{ medio: 'credito', importeCentavos: 1000, cuotas: 3 }, [0, 1000, 1000, 0, 3]],
  [{ medio: 'credito', importeCentavos: 1000, cuotas: 4 }, [200, 1200, 1200, 0, null]],
  [{ medio: 'debito', importeCentavos: 1000, cuotas: 6 }, [0, 1000, 1000, 0, null]],
  [{ medio: 'vale', importeCentavos: -5 }, [0, 0, 0, 0, null]],
] as const)('%j', (pago, esperado) => {
  const [calculado] = calcularPagos(1005, [pago], MEDIOS, PLANES).pagos;
  expect([
    calculado?.recargoCentavos,
    calculado?.cobradoCentavos,
    calculado?.recibidoCentavos,
    calculado?.vueltoCentavos,
    calculado?.cuotas,
  ]).toEqual(esperado);
});

// Cash charges 900 of the 1000 handed over, so 100 is change; credit adds 400, making the
// surcharges 300 net.
test('surcharges ride on top and cover nothing', () => {
  const pagos = [
    { medio: 'efectivo', importeCentavos: 1000, recibidoCentavos: 1000 },
    { medio: 'credito', importeCentavos: 2000 },
  ];
  expect(calcularPagos(3000, pagos, MEDIOS)).toMatchObject({
    cubierto: 3000,
    falta: 0,
    recargos: 300,
    totalFinal: 3300,
    vuelto: 100,
  });
  expect(calcularPagos(3500, pagos, MEDIOS).falta).toBe(500);
});

test('nobody owes a commission', () => {
  expect([comisionDe(1050, 5), comisionDe(-1050, 5)]).toEqual([53, 0]);
});
