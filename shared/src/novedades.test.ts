/*
 * Checks how versions compare, which notes a business gets to read, and the order of the real
 * list.
 */
import { expect, test } from 'vitest';
import { compararVersiones, NOVEDADES, type NotasDeVersion, novedadesNuevas } from './novedades.ts';

test.each([
  ['1.10.0', '1.9.3', 1],
  ['1.2', '1.2.0', 0],
  ['1.2.3-beta', '1.2.3', 0],
  ['1.2.3', '1.2.3-rc.2', -1],
  ['1.2x.0', '1.2.0', 0],
])('%s against %s', (a, b, signo) => {
  // Only the sign counts: `1.2.3` against `1.2.3-rc.2` gives -2, since `rc` reads as 0 and the
  // parts that are absent count as 0 too.
  expect(Math.sign(compararVersiones(a, b))).toBe(signo);
});

const NOTAS: NotasDeVersion[] = [
  { version: '1.10.0', fecha: '2027-03-01', cosas: [{ texto: 'C', rubros: ['rodados'] }] },
  { version: '1.9.0', fecha: '2027-02-01', cosas: [{ texto: 'b', rubros: ['ropa', 'kiosco'] }, 'B'] },
  { version: '1.8.0', fecha: '2027-01-01', cosas: ['A'] },
];

// For `kiosco`, 1.10.0 vanishes whole because its one note is for `rodados`.
test.each([
  ['1.7.0', '1.10.0', 'kiosco', ['bB', 'A']],
  ['1.8.0', '1.10.0', 'rodados', ['C', 'B']],
  ['1.7.0', '1.9.0', null, ['bB', 'A']],
  ['1.10.0', '1.9.0', null, []],
  ['', '1.10.0', null, []],
] as const)('seen "%s", running %s, for %s', (vista, instalada, rubro, cosas) => {
  expect(novedadesNuevas(vista, instalada, rubro, NOTAS).map((n) => n.cosas.join(''))).toEqual(cosas);
});

test('the notes stand newest first', () => {
  expect(NOVEDADES).toEqual(NOVEDADES.toSorted((a, b) => compararVersiones(b.version, a.version)));
});
