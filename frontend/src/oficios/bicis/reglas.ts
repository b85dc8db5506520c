import type { BiciUsada } from '#servidor/lib/ventas/vecinos.ts';
import type { PlanVenta } from '#shared/bicis.ts';
import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface Cuadro {
  varianteId: number;
  cuadro: string;
}

export interface Vuelta {
  /** The line of the sale that it left in. */
  itemId: number;
  biciId: number;
}

export interface EnLaVenta {
  /** One for each bike that is sold with its frame number. */
  cuadros?: readonly Cuadro[];
  /** Which ones come back, of several in one line. */
  bicisQueVuelven?: readonly Vuelta[];
}

export interface EnElPago {
  usado?: BiciUsada;
  plan?: PlanVenta;
}

export const VENTA: ReglaDeVenta = {
  entrada: ({ cuadros = [], bicisQueVuelven = [] }) => ({
    bicis: [...cuadros, ...bicisQueVuelven.map(({ biciId }) => ({ biciId }))],
  }),
  lazos: ({ cuadros = [], bicisQueVuelven = [] }) => [
    ...cuadros.map((cuadro) => ({
      tieneLoSuyo: ({ renglones }: Borrador) => renglones.some((r) => r.varianteId === cuadro.varianteId),
      sin: (b: Borrador) => ({ cuadros: b.cuadros?.filter((c) => c !== cuadro) }),
    })),
    ...bicisQueVuelven.map((vuelta) => ({
      tieneLoSuyo: ({ renglones }: Borrador) => renglones.some((r) => r.origen?.itemId === vuelta.itemId),
      sin: (b: Borrador) => ({ bicisQueVuelven: b.bicisQueVuelven?.filter((v) => v !== vuelta) }),
    })),
  ],
};
