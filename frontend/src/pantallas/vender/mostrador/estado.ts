import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { type Celda, celda } from '@/celda.ts';
import { type Borrador, borradorNuevo, esBorrador } from '../cuentas/borrador.ts';

/** What is on the counter. It lives outside the screen, which comes and goes, and outlives a reload of the page. */

/** A value kept in this window's storage. `esValido` turns away what another version left there. */
export function celdaGuardada<T>(
  clave: string,
  inicial: T,
  esValido: (leido: unknown) => leido is T,
): Celda<T> {
  const leido: unknown = JSON.parse(sessionStorage.getItem(clave) ?? 'null');
  const guardada = celda(esValido(leido) ? leido : inicial);
  guardada.escuchar(() => sessionStorage.setItem(clave, JSON.stringify(guardada.leer())));
  return guardada;
}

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
