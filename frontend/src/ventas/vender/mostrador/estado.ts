import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import type { Veces } from '@/catalogo/veces.tsx';
import { celda, celdaGuardada } from '@/nucleo/celda.ts';
import { type Borrador, borradorNuevo, esBorrador } from '../cuentas/borrador.ts';
import { soltar } from '../cuentas/lazos.ts';

/** What is on the counter. It lives outside the screen, which comes and goes, and outlives a reload of the page. */

export const borrador = celdaGuardada('venta', borradorNuevo(), esBorrador);

export interface Cobrada {
  venta: Venta;
  telefono?: string | null;
  /** Its change fills the screen until the next sale starts. */
  aLaVista: boolean;
}

/** After "3*": how many the next article of this sale is. It leaves with the sale. */
export const multiplo = celda<Veces>(undefined);

export const cobrada = celdaGuardada<Cobrada | null>(
  'cobrada',
  null,
  (leido): leido is Cobrada => typeof leido === 'object' && leido !== null && 'venta' in leido,
);

/** The last change that took something off the sale, until somebody has said so. */
export const quitado = celda<Quitado | null>(null);

export interface Quitado {
  /** What was done, if that is to be said too. */
  hecho?: string;
  /** What had to leave with it. */
  sueltos: readonly string[];
  antes: Borrador;
  despues: Borrador;
}

/**
 * For whoever has the turn in the queue; everybody else goes through `editar`. What loses what it belongs to leaves the
 * sale by itself, and the cashier is told. `hecho` is for a change that they may want to take back.
 */
export function cambiar(cambio: (b: Borrador) => Borrador, hecho?: string): void {
  const antes = borrador.leer();
  const { venta: despues, sueltos } = soltar(antes, cambio(antes));
  borrador.poner(despues);
  guardarCobrada();
  if (hecho || sueltos.length > 0) quitado.poner({ hecho, sueltos, antes, despues });
}

/**
 * What is asked of the service is for the sale that is on the counter now. Whoever asks outside the queue changes it with
 * what this gives, which leaves any later sale alone.
 */
export function paraEstaVenta(): typeof cambiar {
  const { id } = borrador.leer();
  return (cambio) => {
    if (borrador.leer().id === id) cambiar(cambio);
  };
}

/** The sale that was charged last, until the next one starts: what is pressed then is for that one. */
export function cobradaALaVista(): Venta | undefined {
  const ultima = cobrada.leer();
  return ultima?.aLaVista ? ultima.venta : undefined;
}

export function guardarCobrada(): void {
  const anterior = cobrada.leer();
  if (anterior?.aLaVista) cobrada.poner({ ...anterior, aLaVista: false });
}
