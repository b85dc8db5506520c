import type { PrecioSinTicket } from '#servidor/lib/ventas/renglones.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { consultas } from '@/nucleo/api/consultas.ts';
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

/** The same answer that the screen shows its total from. */
export function leerConfig({ deNuevo = false } = {}): Promise<ConfigVentas> {
  const consulta = { queryKey: ['/ventas/config'], queryFn: () => leer<ConfigVentas>('/ventas/config') };
  return deNuevo ? consultas.fetchQuery({ ...consulta, staleTime: 0 }) : consultas.ensureQueryData(consulta);
}
