/*
 * Checks the price and stock that a store is shown, and the tax document under which its buyer is
 * invoiced.
 */
import { expect, test } from 'vitest';
import { precioEnTienda, receptorDeVentaOnline, stockEnTienda } from './tiendas.ts';

// 12,345 plus 25% is 15,431 centavos, and steps of 100 pesos lift that to 20,000. The percentage
// is held between 0 and 500.
test.each([
  [12_345, 25, 0, 15_431],
  [12_345, 25, 100, 20_000],
  [12_345, 0, 10, 13_000],
  [13_000, 0, 10, 13_000],
  [50, 15, 0, 58],
  [100, 0.5, 0, 101],
  [100, 900, 0, 600],
  [100, -5, 0, 100],
])('%i centavos with %d percent, in steps of %i pesos, are %i', (precio, recargo, redondeo, esperado) => {
  expect(precioEnTienda(precio, { recargo, redondeo })).toBe(esperado);
});

// The reserve counts in packs: 40 - 4 - 1 × 6 leaves 30, so 5 packs.
test.each([
  [10, 3, 1, 1, 6],
  [-2, 0, 1, 1, 0],
  [5, 0, -3, 1, 5],
  [4.1, 0.1, 1, 1, 3],
  [40, 4, 1, 6, 5],
  [16.4, 4.4, 1, 6, 1],
  [3.3, 0, 0, 1.1, 3],
])('of %d, with %d committed, a reserve of %i and %d to a pack, a store shows %i', (...caso) => {
  const [stock, comprometido, reserva, porPack, esperado] = caso;
  expect(stockEnTienda(stock, comprometido, reserva, porPack)).toBe(esperado);
});

// Nine digits fit neither document, so the number becomes '0'.
test.each([
  ['20-12345678-6', 80, '20123456786'],
  ['30.111.222', 96, '30111222'],
  ['123456789', 99, '0'],
  [null, 99, '0'],
])('a buyer with the document %s is invoiced as %i %s', (documento, docTipo, docNro) => {
  expect(receptorDeVentaOnline({ comprador: 'EVA', documento, direccion: null })).toMatchObject({
    docTipo,
    docNro,
  });
});
