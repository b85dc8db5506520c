/*
 * Pins the purchase arithmetic and the reading of suppliers' descriptions with tables of literal
 * inputs and results. Each row calls one pure function, so rows share no state and can run in any
 * order.
 */
import { expect, test } from 'vitest';
import {
  cantidadSugerida,
  FACTURA_COMPRA_VACIA,
  medidaQueTrae,
  nombreSugerido,
  precioSugeridoPorCosto,
  totalFacturaCompra,
  unidadSugerida,
} from './compras.ts';

// A and M add up their own amounts, 1000 + 210; the others return the 999 passed in, even with
// amounts filled in.
test.each([
  ['A', 1210],
  ['M', 1210],
  ['B', 999],
  [null, 999],
] as const)('a voucher of kind %s totals %i', (tipo, total) => {
  const factura = { ...FACTURA_COMPRA_VACIA, tipo, neto21Centavos: 1000, iva21Centavos: 210 };
  expect(totalFacturaCompra(factura, 999)).toBe(total);
});

// 199,900 × 110,000 / 100,000 is 219,890 before rounding; undefined takes the default, 'peso'.
// With a zero cost or price, the current price comes back unrounded.
test.each([
  [100_000, 199_900, 110_000, 'nada', 219_890],
  [100_000, 199_900, 110_000, undefined, 219_900],
  [100_000, 199_900, 110_000, 'diez', 220_000],
  [0, 199_950, 110_000, 'diez', 199_950],
  [100_000, 0, 110_000, 'diez', 0],
] as const)('cost %i and price %i, at cost %i rounded to %s: %i', (costo, precio, nuevo, redondeo, sale) => {
  expect(precioSugeridoPorCosto(costo, precio, nuevo, redondeo)).toBe(sale);
});

// Negative stock counts as zero, so -3 orders 10 + 4. The last row gives 3, not 4, because a tiny
// amount is taken off before rounding up.
test.each([
  [2, 5, 0, 8],
  [-3, 4, 10, 14],
  [20, 5, 3, 1],
  [0.5, 2, 1.25, 3],
  [0.3, 1.1, 2.2, 3],
])('stock %d, minimum %d, sold %d: order %d', (stock, minimo, vendido, pedir) => {
  expect(cantidadSugerida(stock, minimo, vendido)).toBe(pedir);
});

// 1 is the fallback: for 0,5 (not above 1), 6000 (above 5000), MM (a letter follows the M),
// 12x100m (a digit precedes the x) and 'u', which has no pattern.
test.each([
  ['CABLE UNIPOLAR X 100 MTS', 'm', 100],
  ['MANGUERA ROLLO DE 25 MTS', 'm', 25],
  ['aceite x1,5lt', 'l', 1.5],
  ['YERBA X 0,5 KG', 'kg', 1],
  ['CINTA X 100 MM', 'm', 1],
  ['HILO x 6000 m', 'm', 1],
  ['SOGA 12x100m', 'm', 1],
  ['CABLE X 100 MTS', 'u', 1],
] as const)('"%s" sold by %s brings %d', (descripcion, unidad, trae) => {
  expect(medidaQueTrae(descripcion, unidad)).toBe(trae);
});

// To a regex, \b falls between M and an accented Ó, so MÓDULO gives 'u' only if the accent goes
// before matching. CABLE alone means metres only from 50 up.
test.each([
  ['MANGUERA ROLLO DE 25 MTS', 1, 'm'],
  ['SOGA X METRO', 1, 'm'],
  ['SOGA X METROS', 1, 'u'],
  ['ESTANTE X MÓDULO', 1, 'u'],
  ['CABLE 2,5', 100, 'm'],
  ['CABLE USB', 12, 'u'],
  ['CLAVOS X KG', 1, 'kg'],
  ['ALPISTE A GRANEL', 1, 'kg'],
  ['YERBA X 1 KG', 1, 'u'],
])('"%s" that brings %d is sold by %s', (descripcion, multiplicador, unidad) => {
  expect(unidadSugerida(descripcion, multiplicador)).toBe(unidad);
});

// A pack size goes only when its number equals the second column. Taking it from ROLLO X 100 M
// leaves just "M", under three characters, so the whole description stays.
test.each([
  ['CAJA X 12 ALFAJOR TRIPLE', 12, 'Alfajor triple'],
  ['CAJA X 12 ALFAJOR TRIPLE', 1, 'Caja x 12 alfajor triple'],
  ['YERBA 1KG X 10', 10, 'Yerba 1kg'],
  ['TORNILLO 4 X 40', 1, 'Tornillo 4 x 40'],
  ['CAJA X 100 TORNILLO 4 X 40', 100, 'Tornillo 4 x 40'],
  ['Alimento bolsa de 7,5 kg. adulto', 1, 'Alimento bolsa de 7,5 kg. adulto'],
  ['ROLLO X 100 M', 100, 'Rollo x 100 m'],
  ['PACK DE 6', 6, 'Pack de 6'],
])('the shop would call one of "%s", which brings %d, "%s"', (descripcion, trae, nombre) => {
  expect(nombreSugerido(descripcion, trae)).toBe(nombre);
});
