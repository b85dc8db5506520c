import { expect, test } from 'vitest';
import { problemaDocumento } from './arca.ts';

const DNI = 'El DNI tiene que tener entre 6 y 8 números.';
const CUIT_CORTO = 'El CUIT tiene que tener 11 números.';
const CUIT_MALO = 'Ese CUIT no es válido: revisá los números.';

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
