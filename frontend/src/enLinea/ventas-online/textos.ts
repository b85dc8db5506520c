/*
 * Words shared by the screens of online sales: a sale's state, its date and its name.
 */
import type { VentaOnline } from '#servidor/lib/enLinea/tiendas/ventas.ts';
import { NOMBRE_TIENDA } from '#shared/tiendas.ts';
import type { NombreEstado } from '@/nucleo/componentes/Insignia.tsx';
import { cuando } from '@/nucleo/formato.ts';

const ESTADOS = {
  nueva: 'Nueva',
  preparada: 'Preparada',
  despachada: 'Despachada',
  cancelada: 'Cancelada',
} as const;

/**
 * What happened outside the normal course wins over the kept state: a dispatched sale cancelled in
 * the store reads "Cancelada en la tienda", even if its sale was annulled too.
 */
export function estadoDe({ estado, canceladaEnTienda, ventaAnulada }: VentaOnline): NombreEstado {
  if (canceladaEnTienda) return 'Cancelada en la tienda';
  return ventaAnulada ? 'Anulada' : ESTADOS[estado];
}

/** A store may write its dates any way it likes. */
export const fechaDe = ({ fecha }: VentaOnline) =>
  /^\d{4}-/.test(fecha) && Date.parse(fecha) ? cuando(fecha) : fecha;

/** "venta 1042 de Tiendanube" */
export const nombreDe = ({ numero, tienda }: VentaOnline) => `venta ${numero} de ${NOMBRE_TIENDA[tienda]}`;
