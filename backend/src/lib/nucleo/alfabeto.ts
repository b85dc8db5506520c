import { randomInt } from 'node:crypto';
import { texto } from '#shared/formato.ts';

/**
 * The symbols of the codes that people copy by hand: rescue codes, unlock requests, installation numbers.
 * I, O, 0 and 1 are missing, since they pass for one another.
 */
export const ALFABETO = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

export function codigoAlAzar(largo: number): string {
  return Array.from({ length: largo }, () => ALFABETO[randomInt(ALFABETO.length)]).join('');
}

/** ABCD-EFGH-JKLM */
export function enGrupos(codigo: string, largo = 4): string {
  return codigo.replace(new RegExp(`.{${largo}}(?=.)`, 'g'), '$&-');
}

/** A code as somebody typed it, without dashes, blanks and lower case. Backup keys are derived from the result. */
export function normalizarCodigo(escrito: unknown): string {
  return texto(escrito)
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '');
}
