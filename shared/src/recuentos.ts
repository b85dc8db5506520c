import { redondear } from './formato.ts';

/** The arithmetic of a stock count, for the screen that shows it and the service that applies it. */

export interface LoContado {
  contado: number | null;
  /** The stock as the system has it. */
  sistema: number;
  /** What was sold, received and so on after it was counted. */
  movido: number;
  /** What was out of the shelf then, in orders that aren't charged yet: the stock still has it. */
  afuera: number;
}

/** Of what was out, as much as was missing: a part may be in an order and still on the shelf. */
export function afueraDe({ contado, sistema, movido, afuera }: LoContado): number {
  return Math.max(0, Math.min(afuera, redondear(sistema - movido - (contado ?? 0))));
}

/** The stock that the count says there is now. */
export const loQueHay = (item: LoContado, conMovido = true) =>
  redondear((item.contado ?? 0) + afueraDe(item) + (conMovido ? item.movido : 0));

/** Below zero something is missing; 0 also while it isn't counted. */
export const diferenciaDe = (item: LoContado) =>
  item.contado === null ? 0 : redondear(loQueHay(item) - item.sistema);
