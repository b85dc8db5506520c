import { redondear } from './formato.ts';

/** The arithmetic of a stock count, for the screen that shows it and the service that applies it. */

export interface LoContado {
  contado: number | null;
  /** The stock as the system has it. */
  sistema: number;
  /** What was sold, came back and so on after it was counted. */
  movido: number;
  /** What was entered after it was counted, as a delivery, and may have been on the shelf already. */
  dudoso: number;
  /** What was out of the shelf then, in orders that aren't charged yet: the stock still has it. */
  afuera: number;
}

/** Of what was out, as much as was missing: a part may be in an order and still on the shelf. */
export function afueraDe(item: LoContado, movido = movidoDespues(item)): number {
  const { contado, sistema, afuera } = item;
  return Math.max(0, Math.min(afuera, redondear(sistema - movido - (contado ?? 0))));
}

/** `yaEstaba`: whoever counted saw what is `dudoso`. */
export const movidoDespues = (item: LoContado, yaEstaba = pareceQueYaEstaba(item)) =>
  redondear(item.movido + (yaEstaba ? 0 : item.dudoso));

/** Until somebody says it, whichever agrees better with the stock. */
export function pareceQueYaEstaba(item: LoContado): boolean {
  if (item.dudoso === 0) return false;
  const sobra = (yaEstaba: boolean) => Math.abs(loQueHay(item, movidoDespues(item, yaEstaba)) - item.sistema);
  return sobra(true) < sobra(false);
}

/** The stock that the count says there is now. */
export const loQueHay = (item: LoContado, movido = movidoDespues(item)) =>
  redondear((item.contado ?? 0) + afueraDe(item, movido) + movido);

/** Below zero something is missing; 0 also while it isn't counted. */
export const diferenciaDe = (item: LoContado) =>
  item.contado === null ? 0 : redondear(loQueHay(item) - item.sistema);
