import { esClaveDe } from './tablas.ts';

/** How proposed prices are rounded: up to the next multiple of the step. */
export const REDONDEOS = {
  nada: { nombre: 'Sin redondeo', pasoCentavos: 1 },
  peso: { nombre: 'A $ 1', pasoCentavos: 100 },
  diez: { nombre: 'A $ 10', pasoCentavos: 1_000 },
  cincuenta: { nombre: 'A $ 50', pasoCentavos: 5_000 },
  cien: { nombre: 'A $ 100', pasoCentavos: 10_000 },
} as const;

export type Redondeo = keyof typeof REDONDEOS;

export function esRedondeo(valor: unknown): valor is Redondeo {
  return esClaveDe(REDONDEOS, valor);
}

/** Always up: a shop that rounds doesn't give margin away, also after a decrease. */
export function redondearPrecio(centavos: number, redondeo: Redondeo = 'diez'): number {
  const paso = REDONDEOS[redondeo].pasoCentavos;
  return Math.ceil(centavos / paso) * paso;
}

/** What a mass change may do to a price, in percent. */
export const esPorcentajeDeAumento = (porcentaje: number) =>
  porcentaje >= -90 && porcentaje <= 500 && porcentaje !== 0;

/** To whole centavos before the step rounds: 100,000 and 10 % are 110,000, not a hair more. */
export function precioConPorcentaje(
  centavos: number,
  porcentaje: number,
  redondeo: Redondeo = 'nada',
): number {
  return redondearPrecio(Math.round((centavos * (100 + porcentaje)) / 100), redondeo);
}

/** By how many points of percentage a price changes more, or less, than was asked: what the rounding adds. */
export const desvio = (antes: number, despues: number, porcentaje: number) =>
  antes > 0 ? Math.abs(((despues - antes) * 100) / antes - porcentaje) : 0;

/** The rounding weighs more than the change itself: a screw of $ 25 goes to $ 50 for 3 %. */
export const cambiaDeMas = (antes: number, despues: number, porcentaje: number) =>
  desvio(antes, despues, porcentaje) > Math.abs(porcentaje);
