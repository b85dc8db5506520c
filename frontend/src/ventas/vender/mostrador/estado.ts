import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { celdaGuardada } from '@/nucleo/celda.ts';
import { type Borrador, borradorNuevo, esBorrador } from '../cuentas/borrador.ts';

/** What is on the counter. It lives outside the screen, which comes and goes, and outlives a reload of the page. */

export const borrador = celdaGuardada('venta', borradorNuevo(), esBorrador);

export interface Cobrada {
  venta: Venta;
  telefono?: string | null;
  /** Its change fills the screen until the next sale starts. */
  aLaVista: boolean;
}

export const cobrada = celdaGuardada<Cobrada | null>(
  'cobrada',
  null,
  (leido): leido is Cobrada => typeof leido === 'object' && leido !== null && 'venta' in leido,
);

/** For whoever has the turn in the queue; everybody else goes through `editar`. */
export function cambiar(cambio: (b: Borrador) => Borrador): void {
  borrador.poner(cambio(borrador.leer()));
  guardarCobrada();
}

export function guardarCobrada(): void {
  const anterior = cobrada.leer();
  if (anterior?.aLaVista) cobrada.poner({ ...anterior, aLaVista: false });
}
