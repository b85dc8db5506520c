import type { EstadoCaja } from '#servidor/lib/caja/caja.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** What this till has in cash: what it hasn't is proposed to nobody. Undefined while it is read. */
export function useEfectivoEnCaja(): number | undefined {
  const { data, isLoading } = useConsulta<EstadoCaja>(useSesion().puede('caja') ? '/caja' : null);
  return isLoading ? undefined : (data?.actual?.efectivoEsperadoCentavos ?? 0);
}
