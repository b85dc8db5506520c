/*
 * Puts a clearance sale into words: what it covers, when it ends and how it finished. Texts built
 * with productos still hold placeholders, so whoever shows them has to resolve those first.
 */
import type { FinLiquidacion, Liquidacion } from '@servicio/liquidacion.ts';
import { formatearDia, formatearNumero } from '@shared/formato.ts';
import { formatearFecha, formatearPorcentaje } from '@/formato.ts';

/** "1 artículo", with the placeholders of the business's vocabulary still in it. */
export const productos = (cantidad: number) =>
  `${formatearNumero(cantidad)} ${cantidad === 1 ? '{producto}' : '{productos}'}`;

/**
 * The tiers are joined in the order they come, without sorting.
 */
export function decirCuales({ tipo, tramos }: Liquidacion): string {
  if (tipo === 'elegidos') return 'Elegidos a mano';
  return tramos.map((t) => `${formatearPorcentaje(t.porcentaje)} desde ${t.dias} días`).join(' · ');
}

/**
 * A real end wins over a planned one, so a sale closed before its vence shows the day it finished.
 */
export function decirFin({ fin, vence }: Liquidacion): string {
  if (fin) return `Terminó el ${formatearFecha(fin)}`;
  return vence ? `Hasta el ${formatearDia(vence)}` : 'Sin fecha de fin';
}

/**
 * With 5 and 2 it ends in "5 {productos} volvieron a su precio y 2 quedaron con el precio puesto a
 * mano". With saltados at 0 the second half is dropped.
 */
export function decirTerminada({ restaurados, saltados }: FinLiquidacion): string {
  const volvieron = `${productos(restaurados)} ${restaurados === 1 ? 'volvió' : 'volvieron'} a su precio`;
  const quedaron = `${saltados} ${saltados === 1 ? 'quedó' : 'quedaron'} con el precio puesto a mano`;
  return `Terminó la liquidación: ${volvieron}${saltados > 0 ? ` y ${quedaron}` : ''}`;
}
