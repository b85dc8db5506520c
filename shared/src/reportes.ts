import { LOCALE } from './formato.ts';

/** What the reports' screens and workbooks say alike. */

/** To one decimal. */
export const porcentajeDe = (parte: number, total: number) => Math.round((parte * 1000) / total) / 10 + 0;

/** How much of a monthly goal is met, in percent; null without a goal. */
export function avanceDe(mes: { netoCentavos: number; objetivoCentavos: number }): number | null {
  return mes.objetivoCentavos > 0 ? porcentajeDe(mes.netoCentavos, mes.objetivoCentavos) : null;
}

export const nombreDeHora = (hora: number) => `De ${hora} a ${hora + 1} h`;

const MES = new Intl.DateTimeFormat(LOCALE, { month: 'long', timeZone: 'UTC' });

/** "marzo 2026" from 2026-03 */
export const nombreDeMes = (mes: string) => `${MES.format(new Date(mes))} ${mes.slice(0, 4)}`;

/** The month that many months after another: 2026-03. */
export function mesesDespues(mes: string, meses: number): string {
  const primero = new Date(mes);
  primero.setUTCMonth(primero.getUTCMonth() + meses);
  return primero.toISOString().slice(0, 7);
}
