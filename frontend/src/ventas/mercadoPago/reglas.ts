import type { Pago } from '@/ventas/vender/cuentas/borrador.ts';

export interface EnLaVenta {
  /** The payment that the till is waiting for. It has no charge until the service has answered. */
  porMercadoPago?: { pago: Pago; importeCentavos: number; conCartel: boolean; cobroId?: number };
}

export interface EnElPago {
  mercadoPago?: { cobroId: number } | { aMano: true };
}

export const cobroDe = ({ mercadoPago }: EnElPago) =>
  mercadoPago && 'cobroId' in mercadoPago ? mercadoPago.cobroId : undefined;
