import { type Beneficios, importeBeneficio, type TipoBeneficio } from '#shared/frecuentes.ts';
import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  beneficio?: { tipo: TipoBeneficio; canjes: number };
}

export interface EnElComprador {
  beneficios?: Beneficios | null;
}

export const VENTA: ReglaDeVenta = {
  entrada: (_, { beneficio }) => ({ beneficio }),
  // A fixed discount costs the new customer nothing: it is applied.
  conCliente: (_, cliente) => ({
    beneficio: cliente?.beneficios?.descuentoFijo ? { tipo: 'fijo', canjes: 0 } : undefined,
  }),
};

/** What the chosen benefit takes off a sale of that amount, part of which a quote may have lowered already. */
export function beneficioSobre({ beneficio, cliente }: Borrador, base: number, yaRebajado: number) {
  const suyos = cliente?.beneficios;
  if (!beneficio || !suyos) return null;
  // No more points are spent than the sale can use.
  const canjes = Math.min(beneficio.canjes, suyos.canjesPosibles, Math.ceil(base / suyos.valorCanjeCentavos));
  const centavos = importeBeneficio(beneficio.tipo, suyos, base, canjes, yaRebajado);
  return centavos > 0 ? { tipo: beneficio.tipo, canjes, centavos } : null;
}
