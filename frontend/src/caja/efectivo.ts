import type { EstadoCaja } from '#servidor/lib/caja/caja.ts';
import type { Moneda } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** For money that leaves the shop: cash that this till hasn't got is proposed to nobody. */
export function useSalida() {
  const { data, isLoading } = useConsulta<EstadoCaja>(useSesion().puede('caja') ? '/caja' : null);
  const caja = data?.actual;
  const hay = {
    ARS: (caja ? caja.efectivoEsperadoCentavos : data?.dejado) ?? 0,
    USD: caja?.dolares?.esperadoCentavos ?? 0,
  };
  /** Undefined for whoever isn't told what is in the drawer. */
  const alcanza = (centavos: number | null, moneda: Moneda = 'ARS') =>
    data === undefined || caja?.esperadoOculto ? undefined : hay[moneda] >= (centavos ?? 0);
  return {
    /** Nothing is sent as it was proposed before that. */
    esperando: isLoading,
    alcanza,
    /** Until somebody chooses. Whoever counts the drawer blind pays out of it; without a right to it, nobody does. */
    medio: (...plata: Parameters<typeof alcanza>) =>
      (alcanza(...plata) ?? data !== undefined) ? 'efectivo' : 'transferencia',
  } as const;
}
