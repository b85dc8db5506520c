import { useSyncExternalStore } from 'react';
import type { PrecioSinTicket } from '#servidor/lib/ventas/renglones.ts';
import { dentroDe, fechaLocalISO } from '#shared/formato.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { consultas, refrescar } from '@/nucleo/api/consultas.ts';
import { insistir } from '@/nucleo/api/insistir.ts';
import type { ConfigVentas } from '@/nucleo/comercio.ts';
import type { Renglon } from '../cuentas/borrador.ts';
import { leer } from './cola.ts';

/** What the service charges today. */

export async function leerSinTicket(
  varianteId: number,
): Promise<Pick<Renglon, 'listaCentavos' | 'porVolver'>> {
  const { precioCentavos, comoVuelve } = await leer<PrecioSinTicket>(`/ventas/sin-ticket/${varianteId}`);
  return { listaCentavos: precioCentavos, porVolver: comoVuelve };
}

const PRECIOS_POR_PETICION = 300;

/** From variant to centavos. */
export async function leerPrecios(renglones: readonly Renglon[], listaId: number | null) {
  const faltan = renglones.map((r) => r.varianteId);
  const precios: Record<number, number> = {};
  while (faltan.length > 0) {
    const variantes = faltan.splice(0, PRECIOS_POR_PETICION);
    Object.assign(precios, await insistir(() => api.post('/ventas/precios', { listaId, variantes })));
  }
  return precios;
}

const CONFIG = ['/ventas/config'];

/** What the screen shows its total from. */
export const configALaVista = () => consultas.getQueryData<ConfigVentas>(CONFIG);

/** For what lies over that screen, and must say the same. */
export const useConfigALaVista = () => useSyncExternalStore(alLeerAlgo, configALaVista);

const alLeerAlgo = (avisar: () => void) => consultas.getQueryCache().subscribe(avisar);

/** The same, unless it is from another day: promotions begin and end with it. */
export async function leerConfig({ deNuevo = false } = {}): Promise<ConfigVentas> {
  const consulta = { queryKey: CONFIG, queryFn: () => leer<ConfigVentas>('/ventas/config') };
  const leida = consultas.getQueryState(CONFIG)?.dataUpdatedAt ?? 0;
  const vieja = fechaLocalISO(new Date(leida)) !== dentroDe(0);
  const config = await (deNuevo || vieja
    ? consultas.fetchQuery({ ...consulta, staleTime: 0 })
    : consultas.ensureQueryData(consulta));
  // There, what was read again and is the same is still the same object.
  return configALaVista() ?? config;
}

const CADA_MS = 30_000;

/** Reads everything again once it is another day, until what it gives is called. */
export function seguirElDia(): () => void {
  let hoy = dentroDe(0);
  const reloj = setInterval(() => {
    if (hoy === dentroDe(0)) return;
    hoy = dentroDe(0);
    refrescar();
  }, CADA_MS);
  return () => clearInterval(reloj);
}
