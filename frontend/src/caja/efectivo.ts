import type { EstadoCaja, MovimientoCaja } from '#servidor/lib/caja/caja.ts';
import type { MedioCobro } from '#servidor/lib/caja/cobros.ts';
import { formatearDinero, type Moneda } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useMedios } from '@/nucleo/comercio.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { mediosOfrecidos } from './medios.ts';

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

/** For what the shop pays and somebody may have paid out of a till already, and noted there. */
export function useSalidaAnotada() {
  const salida = useSalida();
  const { data, isLoading } = useConsulta<MovimientoCaja[]>(
    useSesion().puede('caja') ? '/caja/sacados' : null,
  );
  return {
    ...salida,
    esperando: salida.esperando || isLoading,
    /** Exactly that much. */
    yaSalio: (centavos: number | null) => data?.find((m) => m.importeCentavos === centavos),
  };
}

/** Beside how something is paid: that money leaves the till once. */
export const decirQueYaSalio = ({ usuario, importeCentavos, motivo }: MovimientoCaja, otraVez: boolean) =>
  `${usuario} ya sacó ${formatearDinero(importeCentavos)} de la caja: "${motivo}". ${otraVez ? 'Así salen otra vez.' : 'Si fue para esto, no salen otra vez.'}`;

/** For what a customer gets back, which goes only by ways that the shop takes. Cash always is one. */
export function useVuelta(elegido: MedioCobro | null, ...plata: Parameters<Salida['medio']>) {
  const { esperando, medio } = useSalida();
  const medios = useMedios();
  const tomados: MedioCobro[] | undefined = medios && mediosOfrecidos(medios);
  const propuestos: (MedioCobro | null)[] = [elegido, medio(...plata)];
  return {
    esperando,
    medio: propuestos.find((uno) => uno && (tomados?.includes(uno) ?? true)) ?? 'efectivo',
  };
}

type Salida = ReturnType<typeof useSalida>;
