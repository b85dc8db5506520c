/*
 * Turns the days until a cheque can be deposited into a short text and a colour for the list and
 * the sheet.
 */
import type { Cheque } from '#servidor/lib/distribucion/cheques.ts';
import { DIAS_VALIDEZ_CHEQUE, plazoDeCheque } from '#shared/distribuidora.ts';
import { cuantos } from '#shared/formato.ts';

/** How long a cheque in the portfolio has to wait, or has left. */
export function decirPlazo({ estado, dias }: Cheque): { texto: string; color?: string } | undefined {
  if (estado !== 'cartera') return undefined;
  const { vencido, porVencer } = plazoDeCheque(dias);
  // Here dias counts towards the payment date and turns negative after it, so at minus
  // DIAS_VALIDEZ_CHEQUE this is 0 and the text is "Vence hoy".
  const quedan = dias + DIAS_VALIDEZ_CHEQUE;
  if (vencido) return { texto: 'Vencido', color: 'red' };
  if (porVencer)
    return { texto: quedan === 0 ? 'Vence hoy' : `Vence en ${cuantos(quedan, 'día')}`, color: 'red' };
  return dias > 0 ? { texto: `En ${cuantos(dias, 'día')}` } : { texto: 'Ya se deposita', color: 'green' };
}
