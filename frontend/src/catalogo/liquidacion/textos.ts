/*
 * Turns a clearance into the Spanish phrases that screens show: which goods it covers, when it
 * ends, and what its end did to the prices. The functions depend on their argument alone and keep
 * no state.
 */
import type { FinLiquidacion, Liquidacion } from '#servidor/lib/catalogo/liquidacion.ts';
import { formatearDia } from '#shared/formato.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { formatearFecha, formatearPorcentaje } from '@/nucleo/formato.ts';

export function decirCuales({ tipo, tramos }: Liquidacion): string {
  if (tipo === 'elegidos') return 'Elegidos a mano';
  return tramos.map((t) => `${formatearPorcentaje(t.porcentaje)} desde ${t.dias} días`).join(' · ');
}

export function decirFin({ fin, vence }: Liquidacion): string {
  // An end that already happened wins over the planned last day, so vence counts only while fin is
  // empty.
  if (fin) return `Terminó el ${formatearFecha(fin)}`;
  return vence ? `Hasta el ${formatearDia(vence)}` : 'Sin fecha de fin';
}

export function decirTerminada({ restaurados, saltados }: FinLiquidacion): string {
  const volvieron = `${cuantosProductos(restaurados)} ${restaurados === 1 ? 'volvió' : 'volvieron'} a su precio`;
  // Built in any case, but joined to the sentence only when saltados is above 0.
  const quedaron = `${saltados} ${saltados === 1 ? 'quedó' : 'quedaron'} con el precio puesto a mano`;
  return `Terminó la liquidación: ${volvieron}${saltados > 0 ? ` y ${quedaron}` : ''}`;
}
