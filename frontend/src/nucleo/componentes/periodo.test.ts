/*
 * Checks the first and last day of named periods across a leap day and year ends, at 23:30 local
 * time, when UTC may already be on another date.
 */
import { expect, test } from 'vitest';
import { diasDe } from './periodo.ts';

test.each([
  ['ayer', '2028-03-01', '2028-02-29', '2028-02-29'],
  ['semana', '2027-01-03', '2026-12-28', '2027-01-03'],
  ['mes', '2026-03-31', '2026-03-01', '2026-03-31'],
  ['mesPasado', '2026-03-31', '2026-02-01', '2026-02-28'],
  ['mesPasado', '2027-01-15', '2026-12-01', '2026-12-31'],
] as const)('%s, late on %s, goes from %s to %s', (periodo, hoy, desde, hasta) => {
  expect(diasDe(periodo, new Date(`${hoy}T23:30`))).toEqual({ desde, hasta });
});
