import type { Medio, MedioPago } from '#shared/ventas.ts';

/** The methods on offer. "Otro QR" is only for shops whose own QR is a connected Mercado Pago account. */
export function mediosOfrecidos(medios: readonly MedioPago[]): Medio[] {
  return medios.filter(({ id, activo }) => activo && id !== 'qr_otro').map(({ id }) => id);
}
