import { navigate } from 'wouter/use-browser-location';
import type { OrigenDePapel } from '@/ventas/vender/pasos.ts';
import { celda } from './celda.ts';

/** How other screens hand things to the till. The sale in progress is never dropped to make room for them. */

/** An area's paper, the sale of an exchange or of a work that is cancelled, or just the customer. */
type Origen = OrigenDePapel | 'cambio' | 'cancelacion' | 'cliente';

export const direccionVender = (origen: Origen, id: number) => `/vender?${origen}=${id}`;

export const abrirEnVender = (origen: Origen, id: number) => navigate(direccionVender(origen, id));

export interface ArticuloTraido {
  productoId: number;
  /** Without it the till asks, if there is more than one. */
  varianteId?: number;
  cantidad?: number;
  /** As it was written down in its place: "20 m", "2 cajas". */
  pedido?: string | null;
}

/** An article, or a code as if it had been scanned there: a voucher's. */
type Traido = ArticuloTraido | { codigo: string };

/** What waits for the till to open. */
export const traidos = celda<readonly Traido[]>([]);

/** Adds them to the sale in progress, and goes to it. */
export function llevarAVender(articulos: readonly Traido[]): void {
  traidos.poner([...traidos.leer(), ...articulos]);
  navigate('/vender');
}
