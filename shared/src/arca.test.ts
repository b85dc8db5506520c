/*
 * Tables of cases for the buyer's document and for the invoice letter with its objection. Messages
 * are compared whole, so rewording one in the code means changing it here.
 */
import { expect, test } from 'vitest';
import {
  type Letra,
  letraPara,
  problemaDocumento,
  problemaReceptor,
  RECEPTOR_CONSUMIDOR_FINAL,
  type Receptor,
} from './arca.ts';

const DNI = 'El DNI tiene que tener entre 6 y 8 números.';
const CUIT_CORTO = 'El CUIT tiene que tener 11 números.';
const CUIT_MALO = 'Ese CUIT no es válido: revisá los números.';

// Dots and dashes don't count as digits. The CUIT's weighted sum is 148, which leaves 5 over 11,
// so its last digit must be 11 - 5 = 6 and the one ending in 5 fails.
test.each([
  [96, '12.345.678', undefined],
  [96, '12345', DNI],
  [96, '123456789', DNI],
  [80, '20-12345678-6', undefined],
  [80, '20-12345678-5', CUIT_MALO],
  [86, '2012345678', CUIT_CORTO],
  [99, 'lo que sea', undefined],
  [0, '12345678', 'Elegí el tipo de documento.'],
])('document %i %s: %s', (tipo, numero, problema) => {
  expect(problemaDocumento(tipo, numero)).toBe(problema);
});

const INSCRIPTO = 'Responsable inscripto';
const CUIT = { docTipo: 80, docNro: '20123456786' };
const CON_DNI = { docTipo: 96, docNro: '28111222' };

// Totals are in centavos: ten million pesos is the first amount that needs a document, and one
// centavo less passes. Condition 999 is in no list and falls back to B.
test.each<[string | null, Partial<Receptor>, number, Letra, string | undefined]>([
  [INSCRIPTO, {}, 999_999_999, 'B', undefined],
  [INSCRIPTO, {}, 1_000_000_000, 'B', 'Por el importe, ARCA pide el DNI o el CUIT del cliente.'],
  [INSCRIPTO, { ...CON_DNI, condicionIva: 6 }, 1, 'A', 'Para la factura A hace falta el CUIT del cliente.'],
  [INSCRIPTO, { ...CON_DNI, condicionIva: 4 }, 1, 'B', undefined],
  [INSCRIPTO, { ...CUIT, condicionIva: 16 }, 1, 'A', 'Escribí la razón social del cliente.'],
  [INSCRIPTO, { ...CUIT, condicionIva: 999 }, 1, 'B', undefined],
  ['Monotributo', { ...CON_DNI, condicionIva: 1 }, 1, 'C', undefined],
  [null, { condicionIva: 1 }, 1, 'C', 'Para esa condición frente al IVA hace falta el CUIT del cliente.'],
])('%s sells to %o for %i: invoice %s, %s', (emisor, datos, total, letra, problema) => {
  // The name stays null in every row, which is why an A invoice with a good CUIT still asks for
  // one.
  const receptor = { ...RECEPTOR_CONSUMIDOR_FINAL, ...datos };
  expect(letraPara(emisor, receptor.condicionIva)).toBe(letra);
  expect(problemaReceptor(receptor, total, emisor)).toBe(problema);
});
