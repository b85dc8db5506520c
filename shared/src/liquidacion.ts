import { type Redondeo, redondearPrecio } from './redondeos.ts';

/** How a clearance lowers a price. The screens show beforehand what the service will write. */

export const MAXIMO_TRAMOS = 6;

export const REDONDEOS_LIQUIDACION: readonly Redondeo[] = ['nada', 'peso', 'diez', 'cien'];

export const esRebaja = (porcentaje: number) => porcentaje > 0 && porcentaje < 90;

export function precioRebajado(centavos: number, porcentaje: number, redondeo: Redondeo): number {
  // In thousandths, so that a half comes out exact and rounds up.
  const queda = 1000 - Math.round(porcentaje * 10);
  return Math.max(1, redondearPrecio(Math.round((centavos * queda) / 1000), redondeo));
}
