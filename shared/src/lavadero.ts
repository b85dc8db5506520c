export interface ConfigLavadero {
  /** Whether a car may be charged while it is in the queue, or only as it leaves. */
  cobro: 'entrar' | 'retirar';
  /** After `cada` paid washes the next is free, up to the cap when there is one. */
  gratis: { activo: boolean; cada: number; topeCentavos: number | null };
  tele: boolean;
}

export const CONFIG_LAVADERO_POR_DEFECTO: ConfigLavadero = {
  cobro: 'retirar',
  gratis: { activo: false, cada: 10, topeCentavos: null },
  tele: false,
};

export const ETAPAS = ['espera', 'lavando', 'listo'] as const;
export type Etapa = (typeof ETAPAS)[number];

/** Owns the cars that come in without a name or a phone. */
export const CLIENTE_DE_PASO = 'CLIENTES DE PASO';

export function minutosDesde(instante: string | null, ahora = Date.now()): number {
  return instante ? Math.max(0, Math.floor((ahora - Date.parse(instante)) / 60_000)) : 0;
}

/** What the customer still pays of a free wash. */
export function precioDelGratis(precioCentavos: number, topeCentavos: number | null): number {
  return topeCentavos === null ? 0 : Math.max(0, precioCentavos - topeCentavos);
}
