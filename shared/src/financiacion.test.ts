/*
 * Pins instalment schedules, their yearly rates, due days and late interest to exact figures.
 * Schedule rows override a shared base that is never modified; the other tests call the date and
 * interest functions directly.
 */
import { expect, test } from 'vitest';
import { calcularMora, calcularPlan, type DatosPlan, sumarPeriodos } from './financiacion.ts';
import { diasEntreFechas } from './formato.ts';

/**
 * 100 doesn't divide by 3, so the last instalment has to take the odd centavo.
 */
const BASE: DatosPlan = {
  capitalCentavos: 100,
  cuotas: 3,
  frecuencia: 'mensual',
  primerVencimiento: '2026-01-31',
  metodo: 'directo',
  tasa: 0,
};

// Flat interest is 5 on each instalment, over capital of 33, 33 and 34. Its yearly rate is 87.53,
// not 60, because interest runs on the whole capital while that is being repaid. In the last row 5
// % a period gives a level 118, and the final 120 clears what rounding left.
test.each<[string, Partial<DatosPlan>, number[], number, number]>([
  ['flat, 5 % a month', { tasa: 5 }, [38, 38, 39], 87.53, 132.76],
  [
    'flat, by the fortnight',
    { capitalCentavos: 1000, cuotas: 1, tasa: 10, frecuencia: 'quincenal' },
    [1050],
    120,
    222.51,
  ],
  ['flat, without interest', {}, [33, 33, 34], 0, 0],
  ['French, without interest', { metodo: 'frances' }, [33, 33, 34], 0, 0],
  ['French, at a rate that vanishes', { metodo: 'frances', tasa: 1e-18 }, [33, 33, 34], 0, 0],
  [
    'French',
    { metodo: 'frances', capitalCentavos: 600, cuotas: 6, tasa: 60 },
    [118, 118, 118, 118, 118, 120],
    60,
    79.59,
  ],
])('a schedule repays its capital: %s', (_, cambios, importes, tna, tea) => {
  const datos = { ...BASE, ...cambios };
  const plan = calcularPlan(datos);
  expect(plan.cuotas.map((c) => c.importeCentavos)).toEqual(importes);
  // Holds to the centavo: the last part is whatever capital remains, not a rounded share.
  expect(plan.cuotas.reduce((total, c) => total + c.capitalCentavos, 0)).toBe(datos.capitalCentavos);
  expect(plan).toMatchObject({
    tna,
    tea,
    cft: tea,
    totalCentavos: datos.capitalCentavos + plan.interesCentavos,
  });
});

// Each day is counted from the first one, not the previous, so the 31st returns after February. A
// fortnight is 15 days.
test.each([
  ['mensual', '2026-12-31', ['2026-12-31', '2027-01-31', '2027-02-28', '2027-03-31']],
  ['mensual', '2028-01-30', ['2028-01-30', '2028-02-29', '2028-03-30', '2028-04-30']],
  ['quincenal', '2026-02-20', ['2026-02-20', '2026-03-07', '2026-03-22', '2026-04-06']],
  ['semanal', '2026-02-20', ['2026-02-20', '2026-02-27', '2026-03-06', '2026-03-13']],
] as const)('due days, %s from %s', (frecuencia, primero, dias) => {
  expect([0, 1, 2, 3].map((n) => sumarPeriodos(primero, frecuencia, n))).toEqual(dias);
});

// 500 × 0.2 × 30 / 100 is 30; the late hour on the 31st adds no day.
test('late interest counts whole days, and none before the due day', () => {
  expect(calcularMora(500, 0.2, diasEntreFechas('2026-03-01', '2026-03-31T23:00:00.000Z'))).toBe(30);
  expect(calcularMora(500, 0.2, diasEntreFechas('2026-03-01', '2026-02-27'))).toBe(0);
});
