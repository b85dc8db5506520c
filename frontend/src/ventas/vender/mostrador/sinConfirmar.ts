/*
 * A sale is sent under its own id and the list is polled from the base path of that same address,
 * so writer and reader must share `SIN_CONFIRMAR`.
 */
import type { CajaConectada, VentaSinConfirmar } from '#servidor/red/terminal/tipos.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { insistir } from '@/nucleo/api/insistir.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';
import { notarPuesto } from '@/nucleo/puesto/estado.ts';
import type { Borrador } from '../cuentas/borrador.ts';

/** Sales that may have reached the main PC, and that the copy can't make. The register's own service keeps them. */

export const SIN_CONFIRMAR = '/caja-conectada/sin-confirmar';

export const caminoSinConfirmar = (id: string) => `${SIN_CONFIRMAR}/${encodeURIComponent(id)}`;

export const useSinConfirmar = (hay: boolean) =>
  useConsulta<VentaSinConfirmar[]>(hay ? SIN_CONFIRMAR : null, undefined, { cada: 3000 });

/**
 * `envio` is taken out of the draft that is stored; only its `cuerpo` travels, beside the lines
 * already written out as text.
 */
export async function dejarSinConfirmar({ envio, ...borrador }: Borrador): Promise<void> {
  const articulos = borrador.renglones.map((r) => `${formatearCantidad(r.cantidad, r.unidad)} × ${r.nombre}`);
  const datos = { articulos, cuerpo: envio?.cuerpo, borrador };
  // The id in the path makes a repeated PUT name the same sale.
  notarPuesto(await insistir(() => api.put<CajaConectada>(caminoSinConfirmar(borrador.id), datos)));
}
