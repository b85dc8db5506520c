/*
 * Checks the plate, currency, instalment and calendar helpers against worked values, nearly all of
 * them literal results. The last test instead compares two ways of counting business days with
 * each other. It shares the FERIADOS set with the test before it, built once from the national
 * holidays.
 */
import { expect, test } from 'vitest';
import { esHabil, FERIADOS_NACIONALES, habilesEntre, sumarHabiles } from './agencia.ts';
import { sumarDias } from './formato.ts';
import {
  convertir,
  dominioValido,
  formatearDominio,
  formatearMoneda,
  normalizarDominio,
  sumarDiasHabiles,
  textoCuotas,
} from './rodados.ts';

test.each([
  ['ab-123-cd', true, 'AB 123 CD'],
  ['abc 123', true, 'ABC 123'],
  ['a 123 bcd', true, 'A 123 BCD'],
  ['123 abc', true, '123 ABC'],
  ['AB12CD', false, 'AB12CD'],
])('the plate %s', (escrito, valido, mostrado) => {
  const dominio = normalizarDominio(escrito);
  expect([dominioValido(dominio), formatearDominio(dominio)]).toEqual([valido, mostrado]);
});

test('a dollar is never taken for a peso', () => {
  // 1 × 950.5 is a half, which Math.round takes up to 951; the way back is 951 / 950.5, about
  // 1.0005, and rounds to 1.
  expect(convertir(1, 'USD', 'ARS', 950.5)).toBe(951);
  expect(convertir(951, 'ARS', 'USD', 950.5)).toBe(1);
  expect(convertir(7, 'ARS', 'ARS')).toBe(7);
  expect(() => convertir(1, 'USD', 'ARS')).toThrow('Falta la cotización');
  expect([formatearMoneda(950, 'ARS'), formatearMoneda(-950, 'USD')]).toEqual(['$ 9,50', '-US$ 9,50']);
});

// [3, 3] collapses in a Set, and two numbers take "y" even when consecutive: "a" needs at least
// three in a row.
test.each([
  [[], 'mora'],
  [[3, 3], 'cuota 3 de 12'],
  [[4, 3], 'cuotas 3 y 4 de 12'],
  [[3, 4, 5], 'cuotas 3 a 5 de 12'],
  [[2, 5, 7], 'cuotas 2, 5 y 7 de 12'],
])('the instalments %j', (numeros, texto) => {
  expect(textoCuotas(numeros, 12)).toBe(texto);
});

const FERIADOS = new Set(FERIADOS_NACIONALES);

test('weekdays skip weekends, and business days holidays too', () => {
  expect(sumarDiasHabiles('2026-03-06', 5)).toBe('2026-03-13');
  expect(sumarDiasHabiles('2026-03-02', 150)).toBe('2026-09-28');
  expect(sumarDiasHabiles('2026-03-20', 30)).toBe('2026-05-01');
  // Five holidays fall on weekdays in this span, so the end moves one week past the May 1 of the
  // line above.
  expect(sumarHabiles('2026-03-20', 30, FERIADOS)).toBe('2026-05-08');
  expect(sumarHabiles('2026-03-21', 1, FERIADOS)).toBe('2026-03-25');
  expect(sumarHabiles('2026-03-21', 0, FERIADOS)).toBe('2026-03-21');
});

test('counting business days gives what walking them would, from any day of the week', () => {
  for (let desde = '2026-03-16'; desde <= '2026-03-24'; desde = sumarDias(desde, 1)) {
    let andados = 0;
    for (let dias = 1; dias <= 100; dias++) {
      if (esHabil(sumarDias(desde, dias), FERIADOS)) andados++;
      // The starting day itself isn't counted, the last one is.
      expect(habilesEntre(desde, sumarDias(desde, dias), FERIADOS)).toBe(andados);
    }
    expect(habilesEntre(desde, sumarDias(desde, -3), FERIADOS)).toBe(0);
  }
});
