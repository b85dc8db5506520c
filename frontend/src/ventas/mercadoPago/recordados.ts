import { celdaGuardada } from '@/nucleo/celda.ts';
import { celdaDeEstaPc } from '@/nucleo/preferencias.ts';

/** What this till knows of its charges and nobody else does. Unlike the sale on the counter, it outlives the program. */

const idsGuardados = (nombre: string) =>
  celdaDeEstaPc(nombre, (ids) => Array.from(ids.match(/\d+/g) ?? [], Number));

/** Started, and not seen to end: the customer may still pay them. */
export const sinTerminar = idsGuardados('mp-sin-terminar');

/** Their payment is in a sale already, on the cashier's word: they must not pay for another. */
export const marcadosAMano = idsGuardados('mp-a-mano');

/** Paid without a sale, and somebody was told. */
export const avisados = idsGuardados('mp-avisados');

/** They left this till in a sale on hold: whoever takes that back, at another one too, has them. */
export const dejados = celdaGuardada<readonly number[]>('mp-dejados', [], Array.isArray);
