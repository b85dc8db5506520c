/*
 * Checks that one mobile written in several ways gives the same digits, that a foreign number
 * keeps its own prefix, and that one without an area code gives null.
 */
import { expect, test } from 'vitest';
import { numeroWhatsapp } from './telefono.ts';

test.each([
  ['11 5313-9143', '5491153139143'],
  ['011 15 5313-9143', '5491153139143'],
  ['(0351) 15-615-1515', '5493516151515'],
  ['02954 15 412345', '5492954412345'],
  ['+54 9 351 615 1515', '5493516151515'],
  ['+54 11 5313 9143', '5491153139143'],
  ['+598 99 123 456', '59899123456'],
  // Without its area code the message would reach a stranger.
  ['15 5313-9143', null],
  ['412345', null],
  ['', null],
])('%s is %s for WhatsApp', (telefono, numero) => {
  expect(numeroWhatsapp(telefono)).toBe(numero);
});
