/*
 * Pins down the arithmetic of paper and PDF sizes and the cleaning of file names, with tables of
 * cases that sit on both sides of each limit.
 */
import { expect, test } from 'vitest';
import { archivoDePdf, paginaDePdf, trabajoDeImpresion } from './papel.ts';

const impresora = 'Tickets';

// Roll lengths are in micrometres: 1000 pixels give 264,580 plus 8000, while 100 pixels give
// 34,458 and are raised to the minimum of 50,000. With no printer named, a roll gets no paper
// size.
test.each([
  [{ impresora }, 100, { ancho: 80_000, alto: 50_000 }, false],
  [{ impresora }, 1000, { ancho: 80_000, alto: 272_580 }, false],
  [{ impresora, anchoMm: 199 }, 201, { ancho: 199_000, alto: 61_181 }, false],
  [{}, 1000, undefined, false],
  [{ anchoMm: 200 }, 1000, 'A4', true],
  [{ anchoMm: 210, sinMargenes: true }, 1000, 'A4', false],
  [{ altoMm: 6 }, 1000, { ancho: 80_000, alto: 6000 }, false],
  [{ anchoMm: 210, altoMm: 99.5 }, 1000, { ancho: 210_000, alto: 99_500 }, false],
  [{ altoMm: 5 }, 1000, undefined, false],
  [{ anchoMm: 210, altoMm: 400 }, 1000, 'A4', true],
])('printing with %j, %i pixels high, takes the paper %j', (opciones, alto, papel, margenes) => {
  expect(trabajoDeImpresion(opciones, alto)).toMatchObject({ papel, margenes });
});

test.each([
  [undefined, 5000, 8.27, 11.69],
  [50.8, 100, 2, 3],
  [254, 960, 10, 10.3],
])('a PDF %s mm wide and %i pixels high measures %d × %d inches', (anchoMm, pixeles, ancho, alto) => {
  expect(paginaDePdf(anchoMm, pixeles)).toEqual({ ancho, alto });
});

// A run of forbidden characters becomes one space, next to any space already there, hence the two
// in `Presupuesto  12`.
test.each([
  ['a/b:c', 'a b c.pdf'],
  [' Presupuesto <"12"> ', 'Presupuesto  12.pdf'],
  ['..\\..\\Inicio/x', '.. .. Inicio x.pdf'],
  ['///', 'Comprobante.pdf'],
  ['x'.repeat(200), `${'x'.repeat(120)}.pdf`],
])('a PDF named %j is saved as %j', (nombre, archivo) => {
  expect(archivoDePdf(nombre)).toBe(archivo);
});
