import { esRebaja } from '#shared/liquidacion.ts';

export interface TramoEscrito {
  clave: number;
  dias: number | null;
  porcentaje: number | null;
}

export const TRAMOS_INICIALES: readonly TramoEscrito[] = [
  { clave: 0, dias: 90, porcentaje: 20 },
  { clave: 1, dias: 180, porcentaje: 40 },
];

/** Older than the last one, and cheaper. */
export function otroTramo(tramos: readonly TramoEscrito[]): TramoEscrito {
  const mayor = (campo: keyof TramoEscrito) => Math.max(0, ...tramos.map((t) => t[campo] ?? 0));
  return {
    clave: mayor('clave') + 1,
    dias: mayor('dias') + 90,
    porcentaje: Math.min(80, mayor('porcentaje') + 10),
  };
}

/** The service drops any other without a word, and its goods would get the discount of the tier before. */
export const estaCompleto = ({ dias, porcentaje }: TramoEscrito) =>
  dias !== null && esRebaja(porcentaje ?? 0);
