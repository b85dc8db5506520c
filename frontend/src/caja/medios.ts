import type { Medio, MedioPago } from '#shared/ventas.ts';

interface Medios {
  medios: readonly MedioPago[];
  mercadoPago?: { conectado: boolean } | null;
}

/** The methods on offer. "Otro QR" is only for shops whose own QR is a connected Mercado Pago account. */
export function mediosOfrecidos({ medios, mercadoPago }: Medios): Medio[] {
  return medios
    .filter(({ id, activo }) => activo && (id !== 'qr_otro' || mercadoPago?.conectado))
    .map(({ id }) => id);
}
