import type { BiciUsada } from '#servidor/lib/ventas/vecinos.ts';
import type { PlanVenta } from '#shared/bicis.ts';
import type { ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface Cuadro {
  varianteId: number;
  cuadro: string;
}

export interface EnLaVenta {
  /** One for each bike that is sold with its frame number. */
  cuadros?: readonly Cuadro[];
}

export interface EnElPago {
  usado?: BiciUsada;
  plan?: PlanVenta;
}

export const VENTA: ReglaDeVenta = {
  entrada: ({ cuadros }) => ({ bicis: cuadros }),
  lazos: ({ cuadros = [] }) =>
    cuadros.map((cuadro) => ({
      tieneLoSuyo: ({ renglones }) => renglones.some((r) => r.varianteId === cuadro.varianteId),
      sin: (b) => ({ cuadros: b.cuadros?.filter((c) => c !== cuadro) }),
    })),
};
