import { calcularPlan, type Frecuencia, type PlanCalculado } from './financiacion.ts';
import { LOCALE, normalizarEspacios } from './formato.ts';

/** `cuadro`: sold with its frame number. */
export type ModoBici = 'si' | 'cuadro';

export function modoBiciDe(valor: unknown): ModoBici | null {
  return valor === 'si' || valor === 'cuadro' ? valor : null;
}

/** A frame number in the one form in which it is kept. */
export function numeroDeCuadro(valor: unknown): string | null {
  return normalizarEspacios(valor).toLocaleUpperCase(LOCALE).slice(0, 40) || null;
}

/** How many bikes a line of that quantity records. */
export function bicisDelRenglon(cantidad: number): number {
  return Math.min(Math.max(Math.floor(cantidad), 1), 50);
}

export interface ConfigBicis {
  /** The free service, and how many days after the sale it falls due. */
  service: { activo: boolean; dias: number };
  /** Percent a month, percent a day, and how many days before it is due an instalment is told. */
  cuotas: { interesMensual: number; moraDiaria: number; diasAviso: number };
}

export const CONFIG_BICIS_POR_DEFECTO: ConfigBicis = {
  service: { activo: true, dias: 30 },
  cuotas: { interesMensual: 0, moraDiaria: 0.1, diasAviso: 3 },
};

/** For how long after its day the free service is still offered. */
export const DIAS_VENTANA_SERVICE = 60;

export const BICIS_POR_LISTA = 300;
export const PLANES_POR_LISTA = 500;
export const CUOTAS_PROPIAS_MAXIMO = 24;
export const INTERES_MENSUAL_MAXIMO = 30;
export const DIAS_HASTA_LA_PRIMERA_CUOTA = 120;

export interface PlanVenta {
  cuotas: number;
  frecuencia: Frecuencia;
  primerVencimiento: string;
  interesMensual: number;
}

/** The shop's own plans charge a flat monthly interest. */
export function calcularPlanVenta(capitalCentavos: number, plan: PlanVenta): PlanCalculado {
  return calcularPlan({ ...plan, capitalCentavos, metodo: 'directo', tasa: plan.interesMensual });
}

/** "cuotas 2 a 4": what a collection went to. */
export function queSePago([primera, ...otras]: readonly { numero: number }[]): string {
  if (!primera) return 'interés por atraso';
  const ultima = otras.at(-1);
  return ultima ? `cuotas ${primera.numero} a ${ultima.numero}` : `cuota ${primera.numero}`;
}
