import type { Liquidacion } from '#servidor/lib/catalogo/liquidacion.ts';
import { fechaLarga } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';

interface Liquidaciones {
  activas: Liquidacion[];
  terminadas: Liquidacion[];
  /** One of them waits for somebody to say that the PC's date is right. */
  fechaEnDuda: boolean;
  /** The next one that has a last day would. */
  fechaSinConfirmar: boolean;
}

export const useLiquidaciones = () => useConsulta<Liquidaciones>('/liquidacion');

export function preguntaPorHoy(): string {
  const hoy = new Date();
  return `¿Hoy es ${fechaLarga.format(hoy)} de ${hoy.getFullYear()}?`;
}
