/*
 * Checks how many modules `barrasDe` draws and how wide, or that it gives undefined for a code it
 * can't draw legibly.
 */
import { expect, test } from 'vitest';
import { barrasDe } from './barras.ts';

// Counts include ten blank modules at each end: an EAN-13 has 95 + 20 = 115, and 35 mm / 115 gives
// 0.304.
test.each([
  ['an EAN-13 with room', '7790895000997', 60, { modulos: 115, moduloMm: 0.375 }],
  ['an EAN-13 on a small label', '7790895000997', 35, { modulos: 115, moduloMm: 0.304 }],
  ['an EAN-8', '77912343', 35, { modulos: 87, moduloMm: 0.375 }],
  ['thirteen digits that are no EAN', '7790895000990', 60, { modulos: 143, moduloMm: 0.375 }],
  ['an internal code, squeezed', '9900000042', 33, { modulos: 110, moduloMm: 0.3 }],
  ['a code too long to be read there', 'TORNILLO-8X1-ZINCADO', 35, undefined],
  ['letters that no barcode has', 'CAÑO', 60, undefined],
])('bars of %s', (_, codigo, anchoMm, esperadas) => {
  const barras = barrasDe(codigo, anchoMm);
  expect(barras && { modulos: barras.modulos.length, moduloMm: barras.moduloMm }).toEqual(
    esperadas && { ...esperadas, moduloMm: expect.closeTo(esperadas.moduloMm) },
  );
});
