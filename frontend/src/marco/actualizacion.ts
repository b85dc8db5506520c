import { useQuery } from '@tanstack/react-query';
import type { Actualizacion } from '#shared/escritorio.ts';
import { escritorio } from '@/escritorio.ts';

/** How the update of the installed program stands; nothing in a browser. */
export function useActualizacion(cadaMs = 60_000): Actualizacion | undefined {
  return useQuery({
    queryKey: ['actualizacion'],
    queryFn: () => escritorio?.actualizacion(),
    enabled: escritorio !== undefined,
    refetchInterval: cadaMs,
  }).data;
}
