/*
 * Pins how the shared helpers read typed amounts, print money and numbers, round halves, check a
 * CUIT, tidy names and write dates. Most tests are rows of input and expected output, run straight
 * through one function. The only thing changed outside a test is the TZ variable, which the dates
 * block puts back after each of its tests.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import {
  aCentavos,
  cuitValido,
  fechaCorta,
  fechaLarga,
  fechaLocalISO,
  formatearCuit,
  formatearDinero,
  formatearNumero,
  hora,
  leerNumero,
  nombrePersona,
  normalizarBusqueda,
  redondear,
} from './formato.ts';

test.each([
  ['', Number.NaN],
  ['   ', Number.NaN],
  ['$ 1.234,50', 1234.5],
  ['1.234', 1234],
  ['12.345.678', 12345678],
  ['-1.000', -1000],
  ['0.500', 500],
  ['1.5', 1.5],
  ['1.2345', 1.2345],
  ['1,5', 1.5],
  ['1,234.56', 1234.56],
  ['-1,234,567.8', -1234567.8],
  ['1,23.4', Number.NaN],
  ['1,2,3', Number.NaN],
  ['- 5', -5],
  ['$-5', -5],
  ['12\u00a0345', 12345],
  ['+5', Number.NaN],
  ['5.', Number.NaN],
  ['.5', Number.NaN],
  [',5', Number.NaN],
  ['1e3', Number.NaN],
  ['abc', Number.NaN],
  [1.234, 1.234],
  [{ toString: 1 }, Number.NaN],
])('leerNumero(%j) is %d', (escrito, numero) => {
  // toBe compares with Object.is, so an expected NaN matches a NaN result, which === would never
  // do.
  expect(leerNumero(escrito)).toBe(numero);
});

test('money and numbers read as in Argentina, with plain blanks', () => {
  expect([0, -0, 123456, -5, 100_000_000_000].map((c) => formatearDinero(c))).toEqual([
    '$ 0,00',
    '$ 0,00',
    '$ 1.234,56',
    '-$ 0,05',
    '$ 1.000.000.000,00',
  ]);
  // 123450 centavos are 1234.50 pesos, and with no decimals shown the half goes up to 1.235.
  expect(formatearDinero(123450, { sinDecimales: true })).toBe('$ 1.235');
  expect([1234.5678, 2, 0.75, -1.0005].map((n) => formatearNumero(n))).toEqual([
    '1.234,568',
    '2',
    '0,75',
    '-1,001',
  ]);
  // Formatters are cached by their number of decimals, so asking for 0 here doesn't disturb the
  // 3-decimal one used above.
  expect(formatearNumero(1234.5, 0)).toBe('1.235');
});

test('halves are rounded up, and never to -0', () => {
  // -0.005 * 100 is -0.5, which Math.round turns into -0 and the added 0 into 0. aCentavos adds no
  // epsilon, so 1.005 * 100 falls just below 100.5 and gives 100.
  expect([-0.005, 1.005, 0.125, -10.5].map(aCentavos)).toEqual([0, 100, 13, -1050]);
  // Math.round takes halves towards the larger number, hence -2 and not -3. The epsilon lifts
  // 1.005 to 1.01, but beside 4.0005 it is too small to change the stored value, so that one stays
  // at 4.
  expect([redondear(2.5, 0), redondear(-2.5, 0), redondear(1.005, 2), redondear(4.0005)]).toEqual([
    3, -2, 1.01, 4,
  ]);
  expect(redondear(-0.0001)).toBe(0);
});

test.each([
  ['20-12345678-6', true],
  ['20.12345678 6', true],
  ['20-12345678-5', false],
  ['20-00000001-9', true],
  ['20-00000006-0', true],
  ['2012345678', false],
  ['201234567866', false],
])('cuitValido(%j) is %s', (cuit, valido) => {
  // For 20-12345678 the weighted sum is 148, which leaves 5 over 11, so the last digit is 11 - 5 =
  // 6. The row ending in 1-9 covers a result of 10, and the one ending in 6-0 a result of 11.
  expect(cuitValido(cuit)).toBe(valido);
});

test('a CUIT is shown with hyphens once it has all its digits', () => {
  expect(['20123456786', '20-1234'].map(formatearCuit)).toEqual(['20-12345678-6', '20-1234']);
});

test('names are stored tidy, and searches forget accents', () => {
  expect(nombrePersona(' pan \t\u00a0lactal ñandú\n')).toBe('PAN LACTAL ÑANDÚ');
  expect(nombrePersona({ nombre: 'x' })).toBe('');
  // Both blanks survive, since this function strips accents and capitals but doesn't collapse
  // spaces as nombrePersona does.
  expect(normalizarBusqueda('Ñandú  CAFÉ')).toBe('nandu  cafe');
});

describe('dates', () => {
  // Without this the stubbed time zone would leak into the tests that follow.
  afterEach(() => vi.unstubAllEnvs());

  test('are those of the PC, not of Greenwich', () => {
    vi.stubEnv('TZ', 'America/Argentina/Buenos_Aires');
    // 02:30 in UTC is 23:30 of the day before in Buenos Aires, so taking the day from the UTC text
    // would give the 31st.
    expect(fechaLocalISO(new Date('2026-03-31T02:30:00Z'))).toBe('2026-03-30');
  });

  test('are written in Spanish, on a 24-hour clock', () => {
    // Months count from 0, so 2 is March. Five past midnight is the hour at which a clock running
    // from 1 to 24 would show 24:05.
    const fecha = new Date(2026, 2, 31, 0, 5);
    expect([fechaCorta, hora, fechaLarga].map((f) => f.format(fecha))).toEqual([
      '31/03/2026',
      '00:05',
      'martes, 31 de marzo',
    ]);
  });
});
