/*
 * Turns the report's invoice counts into the matters to attend to: two urgent, then two pending,
 * each with a link or null. Held invoices are subtracted from the waiting ones so that none is
 * counted twice: 5 pending with 2 held give 2 and 3.
 */
import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, pendiente, urgente } from '@/nucleo/asunto.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';

export const VENTAS_SIN_FACTURA = '/ventas?factura=falta';

export function asuntosDeFacturas({ facturas }: ParaRevisar, { puede, abre }: Sesion): Asunto[] {
  // A report without invoice figures gives no matters at all.
  if (!facturas) return [];
  // Whoever sells is told also without this screen: somebody has to let the owner know.
  const lista = (filtro: string) => (abre('facturas') ? `/facturas${filtro}` : null);
  // The filtered sales list needs both the reports permission and the sales screen; failing
  // either, the link falls back to the unfiltered invoices, or to null.
  const sinFactura = puede('reportes') && abre('ventas') ? VENTAS_SIN_FACTURA : lista('');
  const falta = !facturas.configurada && 'Falta terminar de configurar la factura electrónica';
  // biome-ignore format: one to a line
  return [
    urgente(facturas.rechazadas, lista('?estado=rechazadas'), 'factura rechazada, para revisar', 'facturas rechazadas, para revisar', !abre('facturas') && 'Avisale al dueño'),
    urgente(facturas.retenidas, lista('?estado=pendientes'), 'factura para buscar en ARCA', 'facturas para buscar en ARCA', 'Por la copia que se restauró'),
    pendiente(facturas.pendientes - facturas.retenidas, lista('?estado=pendientes'), 'factura esperando a ARCA', 'facturas esperando a ARCA', falta),
    pendiente(facturas.ventasSinFactura, sinFactura, 'venta a la que le falta la factura', 'ventas a las que les falta la factura'),
  ];
}
