import { leerNumero, texto } from '#shared/formato.ts';
import type { Celda } from '../../archivos/planilla/index.ts';
import { diceNada } from '../planillas/celdas.ts';

/** What one costs, where a supplier writes its price, its discount and what the row comes to. */

/** In pesos; NaN is what isn't written. */
export interface Escrito {
  cantidad: number;
  precio: number;
  importe: number;
  /** What the discount leaves of each peso. */
  queda: number;
}

/** "10+5" takes 5 % off what 10 % left. Of nothing and 0 all of it is left; of what is no discount, NaN. */
export function quedaTras(descuento: Celda): number {
  const escrito = texto(descuento).slice(0, 60);
  if (diceNada(escrito) || escrito.trim() === '') return 1;
  return (typeof descuento === 'number' ? [descuento] : escrito.replaceAll('%', '').split('+'))
    .map(leerNumero)
    .reduce((queda, parte) => (parte >= 0 && parte <= 100 ? queda * (1 - parte / 100) : Number.NaN), 1);
}

/** The row's amount is what is owed: no discount comes off it again. */
export function precioDe({ cantidad, precio, importe, queda }: Escrito, restaDescuento: boolean): number {
  if (Number.isNaN(precio)) return importe / cantidad;
  // A free unit, at 100 %: it costs nothing, unless the row is owed all the same.
  if (queda === 0) return importe > 0 ? precio : 0;
  return restaDescuento ? precio * queda : precio;
}

/** Above 0 when the row's amount needs the discount, below 0 when its price has it already, 0 when it doesn't tell. */
export const pideDescuento = (escrito: Escrito): number =>
  escrito.queda > 0 && escrito.queda < 1
    ? Number(da(escrito, escrito.precio * escrito.queda)) - Number(da(escrito, escrito.precio))
    : 0;

/** Whether so many at that price come to the row's amount. Prices are rounded to centavos, and some to whole pesos. */
export function da({ cantidad, importe }: Escrito, precio: number): boolean {
  const redondeo = Math.max(0.005 * cantidad, Math.min(0.5 * cantidad, 0.005 * Math.abs(importe)));
  return Math.abs(precio * cantidad - importe) <= redondeo + 0.01;
}
