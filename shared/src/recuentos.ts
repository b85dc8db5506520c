import { redondear } from './formato.ts';

/** The arithmetic of a stock count, for the screen that shows it and the service that applies it. */

export interface LoContado {
  contado: number | null;
  /** The stock as the system has it. */
  sistema: number;
  /** What was sold, came back and so on after it was counted. */
  movido: number;
  /** What was entered after it was counted, as a delivery, and may have been on the shelf already. */
  dudoso?: number;
  /** What was out of the shelf then, in orders that aren't charged yet: the stock still has it. */
  afuera: number;
  /**
   * Nobody had said how many there are: only what was bought, without those `vendidos` that never left the stock, tells
   * that a part may still be on the shelf.
   */
  sinDecir?: { vendidos: number };
  /** What the count corrected, once it is closed. */
  corregido?: number;
  /** Nobody kept its stock until it was counted: the count is right, whatever the system has. */
  empieza?: true;
}

export type FueraDelEstante = Pick<LoContado, 'afuera' | 'sinDecir'>;

/** Of what was out, as much as was missing: a part may be in an order and still on the shelf. */
export function afueraDe(item: LoContado, movido = movidoDespues(item)): number {
  const { contado, afuera } = item;
  const habia = redondear(item.sistema - movido - (item.sinDecir?.vendidos ?? 0));
  const faltaban = redondear(habia - (contado ?? 0));
  if (item.sinDecir && (faltaban < 0 || habia === 0)) return afuera;
  return Math.max(0, Math.min(afuera, faltaban));
}

/** Unless somebody says that whoever counted saw what is `dudoso`, it came as it was entered. */
export const movidoDespues = ({ movido, dudoso = 0 }: LoContado, yaEstaba = false) =>
  yaEstaba ? movido : redondear(movido + dudoso);

/** Whether to ask that: the count found about as many too many, or missing, as were entered afterwards. */
const parecenLosMismos = (hallados: number, anotados: number) =>
  Math.abs(hallados - anotados) * 2 < Math.abs(anotados);

export const quizasYaEstaba = (item: LoContado) =>
  parecenLosMismos(halladoSin(item), item.dudoso ?? 0) || (item.empieza === true && Boolean(item.dudoso));

/** Whether it found too many, or missing, as what was entered afterwards would have made it. */
export const concuerda = (item: LoContado) =>
  halladoSin(item) * (item.dudoso ?? 0) > 0 || quizasYaEstaba(item);

const halladoSin = (item: LoContado) =>
  redondear(loQueHay(item, item.movido) - (item.sistema - (item.dudoso ?? 0)));

/** The stock that the count says there is now. */
export const loQueHay = (item: LoContado, movido = movidoDespues(item)) =>
  redondear((item.contado ?? 0) + afueraDe(item, movido) + movido);

/** Below zero something is missing, or was; 0 also while it isn't counted. */
export const diferenciaDe = (item: LoContado) =>
  item.corregido ?? (item.contado === null || item.empieza ? 0 : redondear(loQueHay(item) - item.sistema));
