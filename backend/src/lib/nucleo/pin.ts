import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';

import { texto } from '#shared/formato.ts';
import { queLeFaltaAlPin } from '#shared/limites.ts';
import { ErrorUsuario } from './errores.ts';

/** Its cost is what a guess takes whoever has the file. It travels with each hash, so it may change. */
export const HUELLAS = { costo: 16384 };

const LARGO_SAL = 16;
const LARGO_CLAVE = 32;

/** "scrypt", cost, salt and key joined by "$". */
export function hashPin(pin: string): string {
  const sal = randomBytes(LARGO_SAL);
  const { costo } = HUELLAS;
  const clave = derivar(pin, sal, costo, LARGO_CLAVE);
  return ['scrypt', costo, sal.toString('base64'), clave.toString('base64')].join('$');
}

export function pinCorrecto(pin: string, guardado: string): boolean {
  const [tipo, costo, sal, clave] = guardado.split('$');
  if (tipo !== 'scrypt' || !costo || !sal || !clave) return false;
  const esperada = Buffer.from(clave, 'base64');
  return timingSafeEqual(derivar(pin, Buffer.from(sal, 'base64'), Number(costo), esperada.length), esperada);
}

export function validarPin(valor: unknown): string {
  const pin = texto(valor);
  const falta = queLeFaltaAlPin(pin);
  if (falta) throw new ErrorUsuario(...falta);
  return pin;
}

function derivar(pin: string, sal: Buffer, costo: number, largo: number): Buffer {
  return scryptSync(pin, sal, largo, { N: costo, r: 8, p: 1, maxmem: 256 * costo * 8 });
}
