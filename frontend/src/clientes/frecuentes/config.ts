import type { ConfigFrecuentes } from '#shared/frecuentes.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** Which benefits the shop gives. Nothing while it loads, nor for whoever may not sell. */
export function useConfigFrecuentes(): ConfigFrecuentes | undefined {
  const { puede } = useSesion();
  return useConsulta<ConfigFrecuentes>(puede('ventas') ? '/clientes/frecuentes/config' : null).data;
}
