/*
 * Checks how ticket settings are stored and read back: the first test covers which changes are
 * taken, cleaned or ignored, the second which belong to a PC and which to the shop. Each starts
 * from its own `baseDePrueba`, and `conPuesto` makes a call as register 2.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { TICKET_POR_DEFECTO } from '#shared/ticket.ts';
import { conPuesto } from '../nucleo/peticion.ts';
import { configTicket, guardarTicket } from './ticket.ts';

test('a ticket setting changes only to what makes sense', () => {
  const db = baseDePrueba();
  expect(configTicket(db)).toEqual(TICKET_POR_DEFECTO);
  const buenos = {
    imprimir: 'siempre',
    impresora: 'EPSON TM',
    ancho: 58,
    pie: 'Gracias\nVolvé pronto',
    logo: false,
    qr: 'https://ejemplo.com.ar',
    cajon: 'efectivo',
    carpetaPdf: 'C:\\Tickets',
    whatsappDueno: '+54 9 341 555-0101',
    color: '#12AB3C',
  };
  expect(guardarTicket(db, { ...buenos, color: '#12ab3c', qr: ` ${buenos.qr} ` })).toEqual(buenos);
  // A choice that isn't on its list keeps the current one without an error, and an unknown key is
  // dropped.
  expect(guardarTicket(db, { imprimir: 'nunca', ancho: 70, cajon: true, otra: 1 })).toEqual(buenos);
  expect(configTicket(db)).toEqual(buenos);
  // Free text is cleaned rather than refused: the phone loses its letters and colon but keeps the
  // space, and 201 characters become 200.
  expect(guardarTicket(db, { color: 'red', whatsappDueno: 'cel: 341', pie: 'a'.repeat(201) })).toEqual({
    ...buenos,
    color: '',
    whatsappDueno: ' 341',
    pie: 'a'.repeat(200),
  });
});

test('each PC has its own printer and paper; the rest is one for the shop', () => {
  const db = baseDePrueba();
  const enCaja2 = <T>(f: () => T) => conPuesto(2, f);
  const principal = guardarTicket(db, { impresora: 'EPSON TM', ancho: 58, carpetaPdf: 'C:\\Tickets' });
  expect(enCaja2(() => configTicket(db))).toEqual({ ...principal, impresora: '' });

  enCaja2(() => guardarTicket(db, { impresora: 'HP', ancho: 'a4', pie: 'Chau' }));
  expect(configTicket(db)).toEqual({ ...principal, pie: 'Chau' });
  // The 80 stays out of register 2, which has stored its own 'a4'.
  guardarTicket(db, { ancho: 80, pie: 'Hasta mañana' });
  expect(enCaja2(() => configTicket(db))).toEqual({
    ...principal,
    impresora: 'HP',
    ancho: 'a4',
    pie: 'Hasta mañana',
  });
});
