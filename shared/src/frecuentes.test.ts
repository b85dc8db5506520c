/*
 * Checks two pure calculations of frecuentes.ts, the distance to a birthday and the amount a
 * benefit takes off, at the limits where each one changes its answer.
 */
import { expect, test } from 'vitest';
import { type Beneficios, cercaDelCumpleanos, importeBeneficio } from './frecuentes.ts';

test('how near a birthday is', () => {
  // From 28 December to 2 January there are 5 days, so 7 reaches and 4 doesn't. Such rows need the
  // birthday of the year before or after as well as this year's.
  const casos: [string | null, string, number, boolean][] = [
    ['1990-12-28', '2026-01-02', 7, true],
    ['1990-12-28', '2026-01-02', 4, false],
    ['01-02', '2025-12-28', 5, true],
    ['03-25', '2026-03-25', 0, true],
    ['03-25', '2026-03-24', 0, false],
    // Nobody forgets whoever was born on a 29 February.
    ['02-29', '2026-03-01', 0, true],
    ['02-29', '2028-02-29', 0, true],
    [null, '2026-03-25', 31, false],
    ['25/03', '2026-03-25', 31, false],
  ];
  for (const [nacimiento, hoy, dias, cerca] of casos) {
    // Late in the evening it is still today.
    const ahora = new Date(`${hoy}T23:30`);
    // The inputs are compared along with the answer, so that a failure shows which row it came
    // from.
    expect([nacimiento, hoy, dias, cercaDelCumpleanos(nacimiento, ahora, dias)]).toEqual([
      nacimiento,
      hoy,
      dias,
      cerca,
    ]);
  }
});

test('what a benefit takes off', () => {
  const beneficios: Beneficios = {
    puntos: 250,
    canjesPosibles: 2,
    valorCanjeCentavos: 500_000,
    puntosParaCanje: 100,
    cumpleanos: { porcentaje: 10 },
    descuentoFijo: null,
  };
  expect(importeBeneficio('puntos', beneficios, 2_000_000, 1)).toBe(500_000);
  // Three redemptions are asked for but only 2 are possible: 2 * 500_000.
  expect(importeBeneficio('puntos', beneficios, 2_000_000, 3)).toBe(1_000_000);
  // Two redemptions are worth 1_000_000, but points stop at the 700_000 there is to pay.
  expect(importeBeneficio('puntos', beneficios, 700_000, 2)).toBe(700_000);
  // 10% of 12_345 is 1234.5, which becomes 1235 whole centavos.
  expect(importeBeneficio('cumpleanos', beneficios, 12_345, 0)).toBe(1235);
  // A base of zero or less ends the calculation early, so a refund is never made larger by a
  // discount.
  expect(importeBeneficio('cumpleanos', beneficios, -12_345, 0)).toBe(0);
  // With descuentoFijo null the percentage counts as 0.
  expect(importeBeneficio('fijo', beneficios, 12_345, 0)).toBe(0);
});
