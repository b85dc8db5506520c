import type { Lote } from '#servidor/lib/catalogo/stock.ts';
import { diasEntreFechas } from '#shared/financiacion.ts';
import { formatearDia, redondear } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { formatearCuantos } from '@/formato.ts';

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

/**
 * How much of a lot may still be on the shelf. No sale says which lot it took from: if what expires first leaves
 * first, the stock is made of the lots that expire last. `lotes` are those of one article, the earliest first.
 */
export function quedaDelLote(lote: Lote, lotes: readonly Lote[], stock: number): number {
  const posteriores = sumarPor(lotes.slice(lotes.indexOf(lote) + 1), (l) => l.cantidad);
  return redondear(Math.max(0, Math.min(lote.cantidad, stock - posteriores)));
}
