/*
 * Checks that `serieDeVentas` picks its step by the length of the range and fills the gaps with
 * zeros.
 */
import { expect, test } from 'vitest';
import { serieDeVentas } from './serie.ts';

const POR_DIA = [
  { dia: '2026-02-27', ventas: 2, totalCentavos: 500 },
  { dia: '2026-03-01', ventas: 1, totalCentavos: -200 },
  { dia: '2026-03-02', ventas: 1, totalCentavos: 50 },
];

// 4 days go by day, 94 by week and 365 by month. The first week begins on 27/02, where the range
// does, not on its Monday.
test.each([
  ['2026-03-02', 4, ['Viernes 27 de febrero 500', 'Sábado 28 de febrero 0', 'Domingo 1 de marzo -200']],
  ['2026-05-31', 14, ['Del 27/02 al 01/03 300', 'Del 02/03 al 08/03 50', 'Del 09/03 al 15/03 0']],
  ['2027-02-26', 13, ['Febrero 2026 500', 'Marzo 2026 -150', 'Abril 2026 0']],
])('the days up to %s are drawn in %i columns, and none is skipped', (ultimo, cuantos, primeros) => {
  const serie = serieDeVentas(POR_DIA, '2026-02-27', ultimo);
  expect(serie.slice(0, 3).map((p) => `${p.titulo} ${p.centavos}`)).toEqual(primeros);
  expect(new Set(serie.map((p) => p.etiqueta)).size).toBe(cuantos);
});
