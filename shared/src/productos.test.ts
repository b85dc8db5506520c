/*
 * Runs tables of literal inputs through the pure functions for codes, prices, rolls, sizes and
 * quantities, comparing each result exactly. The rows share no state, so order is free. Refusals
 * sit beside accepted values, as undefined, false or 0.
 */
import { expect, test } from 'vitest';
import {
  BALANZA_POR_DEFECTO,
  cuantoPide,
  eanValido,
  leerCodigoBalanza,
  ordenarTalles,
  partirRollos,
  type Unidad,
} from './productos.ts';
import { type Redondeo, redondearPrecio } from './redondeos.ts';

// For 96385074 the weighted digits before the last sum to 86, so the check digit must be 4.
test.each([
  ['7790895000997', true],
  ['7790895000998', false],
  ['96385074', true],
  ['036000291452', true],
  ['10012345678902', true],
  ['123', false],
  ['77908950O0997', false],
])('EAN %s: %s', (codigo, valido) => {
  expect(eanValido(codigo)).toBe(valido);
});

// The digits after article 01234 are 01500: 1.5 by weight, 1500 pesos or 1500 centavos. With a
// four-digit article the value becomes 401500, hence 401.5. The 19 label has a good check digit,
// so its prefix alone refuses it.
test.each([
  ['2001234015004', {}, { codigoArticulo: '01234', cantidad: 1.5 }],
  ['2001234015004', { modo: 'importe' }, { codigoArticulo: '01234', importeCentavos: 150_000 }],
  [
    '2001234015004',
    { modo: 'importe', decimalesImporte: 2 },
    { codigoArticulo: '01234', importeCentavos: 1500 },
  ],
  ['2001234015004', { digitosCodigo: 4 }, { codigoArticulo: '0123', cantidad: 401.5 }],
  ['2001234015005', {}, undefined],
  ['1901234015008', {}, undefined],
  ['96385074', {}, undefined],
])('a scale label %s read with %o gives %o', (codigo, cambios, lectura) => {
  expect(leerCodigoBalanza(codigo, { ...BALANZA_POR_DEFECTO, ...cambios })).toEqual(lectura);
});

test.each<[number, Redondeo, number]>([
  [12_301, 'nada', 12_301],
  [12_301, 'peso', 12_400],
  [12_301, 'diez', 13_000],
  [12_301, 'cincuenta', 15_000],
  [12_301, 'cien', 20_000],
  [12_000, 'diez', 12_000],
  [0, 'cien', 0],
])('%d centavos rounded to %s are %d', (centavos, redondeo, redondeado) => {
  expect(redondearPrecio(centavos, redondeo)).toBe(redondeado);
});

// In floating point 0.3 / 0.1 falls just under 3; the small margin added before flooring keeps the
// third roll whole.
test.each([
  [250, 100, { rollosEnteros: 2, empezado: 50 }],
  [300, 100, { rollosEnteros: 3, empezado: 0 }],
  [299.9999999999, 100, { rollosEnteros: 3, empezado: 0 }],
  [0.3, 0.1, { rollosEnteros: 3, empezado: 0 }],
  [-5, 100, { rollosEnteros: 0, empezado: 0 }],
])('%d m in rolls of %d are %o', (stock, largo, partes) => {
  expect(partirRollos(stock, largo)).toEqual(partes);
});

test('sizes stand as on a rail: letters, numbers, words', () => {
  const talles = ['Único', '42', 'XL', '8', '38,5', 's', 'XXS', 'Chico', '38'];
  expect(ordenarTalles(talles)).toEqual(['XXS', 's', 'XL', '8', '38', '38,5', '42', 'Chico', 'Único']);
});

// A point marks thousands for pieces but decimals for kilos, so "1.500" reads both ways.
test.each<[string, Unidad, number]>([
  ['20m', 'm', 20],
  ['2,5 Mts.', 'm', 2.5],
  ['1.500', 'kg', 1.5],
  ['1.500', 'u', 1500],
  ['x3', 'u', 3],
  ['2 cajas', 'u', 0],
  ['20m', 'u', 0],
  ['media docena', 'u', 0],
])('"%s" of what is sold by %s is %d', (pedido, unidad, cuanto) => {
  expect(cuantoPide(pedido, unidad)).toBe(cuanto);
});
