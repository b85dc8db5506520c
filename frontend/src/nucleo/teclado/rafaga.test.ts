/*
 * Feeds simulated keystrokes to a fresh judge for each case and compares the codes it reports,
 * with instants computed rather than waited for.
 */
import { expect, test } from 'vitest';
import { crearRafaga } from './rafaga.ts';

/** Each stretch is typed with that many milliseconds before every key; ⏎ is Enter and ⇥ Tab. */
type Tramo = [teclas: string, pausa: number];

// In the rolled-over case only the last two zeros are within 35 ms, so Enter finds "00", short of
// the three characters needed.
test.each<[string, Tramo[], string[]]>([
  ['a reader', [['7791234567890⏎', 2]], ['7791234567890']],
  ['a slow wireless one that ends with Tab', [['A-1000⇥', 30]], ['A-1000']],
  ['two codes with no pause between them', [['1001⏎1002⏎', 1]], ['1001', '1002']],
  [
    'a quantity by hand and then a code',
    [
      ['3*', 150],
      ['7', 90],
      ['79123⏎', 2],
    ],
    ['779123'],
  ],
  ['a quick typist', [['1500⏎', 60]], []],
  [
    'two keys rolled over before Enter',
    [
      ['150', 120],
      ['0⏎', 20],
    ],
    [],
  ],
  [
    'a code that somebody sends a moment later',
    [
      ['7791234', 2],
      ['⏎', 400],
    ],
    [],
  ],
])('%s', (_caso, tramos, codigos) => {
  const juzgar = crearRafaga();
  let reloj = 0;
  // The clock runs on between stretches, so the 7 typed 90 ms after "3*" starts afresh and the
  // code is 779123.
  const leidos = tramos
    .flatMap(([teclas, pausa]) =>
      [...teclas].map((t) => juzgar({ '⏎': 'Enter', '⇥': 'Tab' }[t] ?? t, (reloj += pausa))),
    )
    .flatMap((veredicto) => (veredicto.tipo === 'codigo' ? [veredicto.codigo] : []));
  expect(leidos).toEqual(codigos);
});
