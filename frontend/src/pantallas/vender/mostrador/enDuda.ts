import { celdaGuardada } from '@/celda.ts';
import { type Borrador, esBorrador } from '../cuentas/borrador.ts';

/** A register's sale that may have reached the main PC, and that its copy can't make. It waits off the counter. */
export interface VentaEnDuda {
  venta: Borrador;
  totalCentavos: number;
  /** Why the main PC didn't take it, once it has said so. */
  rechazo?: string;
}

export const enDuda = celdaGuardada<readonly VentaEnDuda[]>(
  'ventas-en-duda',
  [],
  (leido): leido is VentaEnDuda[] => Array.isArray(leido) && leido.every((una) => esBorrador(una?.venta)),
);

export function yaNoEstaEnDuda(id: string): void {
  enDuda.poner(enDuda.leer().filter(({ venta }) => venta.id !== id));
}
