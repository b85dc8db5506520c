/*
 * Checks conLoDeOtros with short phrases, each word standing for one line of a list. Every case
 * gives the list at the start, mine, the stored one and the merge expected.
 */
import { expect, test } from 'vitest';
import { conLoDeOtros } from './unir.ts';

let clave = 0;
/** Those that are read again have other keys. */
const lista = (dicen: string) => dicen.split(' ').map((dice) => ({ clave: ++clave, dice }));

// With two "Hora" at the start and one stored, a single "Hora" goes and my "Filtro" stays.
test.each([
  ['nothing', 'Aceite Filtro', 'Filtro Bujía', 'Aceite Filtro', 'Filtro Bujía'],
  ['an addition', 'Aceite', 'Aceite Bujía', 'Aceite Filtro', 'Aceite Bujía Filtro'],
  ['one of two alike taken away', 'Hora Hora', 'Hora Hora Filtro', 'Hora', 'Hora Filtro'],
  ['the same one taken away', 'Aceite Filtro', 'Filtro', 'Filtro', 'Filtro'],
  ['another one changed', 'Aceite Filtro', 'Grasa Filtro', 'Aceite Bujía', 'Grasa Bujía'],
  ['the same one changed', 'Aceite', 'Grasa', 'Bujía', undefined],
])('what others did to a list meanwhile stays: %s', (_, antes, mios, guardados, queda) => {
  const unidos = conLoDeOtros(lista(antes), lista(mios), lista(guardados));
  expect(unidos?.map(({ dice }) => dice).join(' ')).toBe(queda);
});
