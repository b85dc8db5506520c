import { diasEntreFechas, formatearDia } from '#shared/formato.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';

/** As near as the list's filter counts. */
const PRONTO_DIAS = 7;
const CERCANOS: Readonly<Record<number, string>> = { [-1]: 'Venció ayer', 0: 'Vence hoy', 1: 'Vence mañana' };

/** How an expiry day is said today, with the colour of its urgency if it has any. */
export function decirVencimiento(dia: string, hoy: string): { texto: string; color?: 'red' | 'orange' } {
  const faltan = diasEntreFechas(hoy, dia);
  if (faltan > PRONTO_DIAS) return { texto: `Vence el ${formatearDia(dia)}` };
  const texto =
    CERCANOS[faltan] ??
    `${faltan < 0 ? 'Venció hace' : 'Vence en'} ${formatearCuantos(Math.abs(faltan), 'día')}`;
  return { texto, color: faltan < 0 ? 'red' : 'orange' };
}
