import { useQuery } from '@tanstack/react-query';
import type { Actualizacion } from '#shared/escritorio.ts';
import type { Novedad } from '#shared/novedades.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { escritorio } from '@/nucleo/escritorio.ts';

/** How the update of the installed program stands; nothing in a browser. */
export function useActualizacion(cadaMs = 60_000): Actualizacion | undefined {
  return useQuery({
    queryKey: ['actualizacion'],
    queryFn: () => escritorio?.actualizacion(),
    enabled: escritorio !== undefined,
    refetchInterval: cadaMs,
  }).data;
}

/** What the last update brought, until somebody has read it. */
export const useNovedades = () => useConsulta<Novedad[]>('/nube/novedades').data ?? [];
