import type { resumenDia } from '#servidor/lib/ventas/mostrador.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';

/** How many sales there were today and what they add up to. `cada` asks again that often, in milliseconds. */
export const useVentasDeHoy = (cada?: number) =>
  useConsulta<ReturnType<typeof resumenDia>>('/ventas/hoy', {}, { cada });
