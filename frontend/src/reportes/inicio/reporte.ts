import type { Reporte } from '#servidor/lib/reportes/reporteVentas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { puede } from '@/nucleo/sesion/sesion.ts';
import { AL_DIA, useContadores } from './pendientes.ts';

/** The sales report between two instants, for whoever may see it. It is asked for after the rest has come. */
export function useReporte(desde: string, hasta: string) {
  const leToca = !useContadores().isPending && puede('reportes');
  return useConsulta<Reporte>(
    leToca ? '/reportes' : null,
    { desde, hasta },
    { conservar: true, cada: 5 * AL_DIA.cada },
  );
}
