import { entero, totalBase } from './ventas.ts';

/** What regular customers get. The till shows what the service will charge. */

export interface ConfigFrecuentes {
  puntos: {
    activo: boolean;
    /** How much a sale has to come to for each point. */
    pesosPorPuntoCentavos: number;
    puntosParaCanje: number;
    valorCanjeCentavos: number;
  };
  cumpleanos: {
    activo: boolean;
    porcentaje: number;
    /** Before and after the birthday. */
    dias: number;
    /** The greeting, with "{nombre}" where the customer's name goes. */
    mensaje: string | null;
  };
  descuentoFijo: { activo: boolean };
}

export const FRECUENTES_POR_DEFECTO: ConfigFrecuentes = {
  puntos: {
    activo: false,
    pesosPorPuntoCentavos: 100_000,
    puntosParaCanje: 100,
    valorCanjeCentavos: 500_000,
  },
  cumpleanos: { activo: false, porcentaje: 10, dias: 7, mensaje: null },
  descuentoFijo: { activo: false },
};

const TIPOS_BENEFICIO = ['puntos', 'cumpleanos', 'fijo'] as const;

export type TipoBeneficio = (typeof TIPOS_BENEFICIO)[number];

export const esTipoBeneficio = (valor: unknown): valor is TipoBeneficio =>
  TIPOS_BENEFICIO.some((tipo) => tipo === valor);

/** What a customer can use today. */
export interface Beneficios {
  puntos: number;
  canjesPosibles: number;
  valorCanjeCentavos: number;
  puntosParaCanje: number;
  cumpleanos: { porcentaje: number } | null;
  /** It was written down today, by somebody who may give no discounts. */
  cumpleDesdeHoy?: boolean;
  descuentoFijo: { porcentaje: number } | null;
}

/** A percentage comes off what goes out, whatever comes back for it; points pay no more than there is to pay. */
export function baseDelBeneficio(
  tipo: unknown,
  renglones: readonly { totalCentavos: number }[],
  promoCentavos: number,
): number {
  const cuentan = tipo === 'puntos' ? renglones : renglones.filter((r) => r.totalCentavos > 0);
  return totalBase(cuentan, 0, promoCentavos).total;
}

/** How much a benefit takes off `base`. A percentage comes off nothing that a quote lowered already. */
export function importeBeneficio(
  tipo: TipoBeneficio,
  beneficios: Beneficios,
  base: number,
  canjes: number,
  yaRebajado = 0,
): number {
  if (base <= 0) return 0;
  if (tipo === 'puntos') {
    const posibles = Math.min(Math.max(0, canjes), beneficios.canjesPosibles);
    return Math.min(base, posibles * beneficios.valorCanjeCentavos);
  }
  const descuento = tipo === 'cumpleanos' ? beneficios.cumpleanos : beneficios.descuentoFijo;
  return entero((Math.max(0, base - yaRebajado) * (descuento?.porcentaje ?? 0)) / 100);
}

/** Whether a birthday (1990-12-28, or 12-28 without its year) is at most so many days away, past or to come. */
export function cercaDelCumpleanos(nacimiento: string | null, hoy: Date, dias: number): boolean {
  const [, mes, dia] = /(\d\d)-(\d\d)$/.exec(nacimiento ?? '') ?? [];
  // Calendar days are counted in UTC, where each one has 24 hours. 29 February becomes 1 March by itself.
  const diaDeHoy = Date.UTC(hoy.getFullYear(), hoy.getMonth(), hoy.getDate());
  return [-1, 0, 1].some((anio) => {
    const cumple = Date.UTC(hoy.getFullYear() + anio, Number(mes) - 1, Number(dia));
    return Math.abs(cumple - diaDeHoy) <= dias * 86_400_000;
  });
}
