import { esDia } from '#shared/formato.ts';

export { escribirNumero, leerCifra } from '#shared/formato.ts';

/**
 * A day as people type it: 31/3 (of this year), 31-3-26, 31/03/2026, 3103, 310326.
 * `porVenir`: of a day to come, as a cheque's, 10/1 typed in December is next year's.
 */
export function leerDia(escrito: string, hoy: Date, porVenir = false): string | null {
  const partes =
    /^(\d\d?)[/.-](\d\d?)(?:[/.-](\d\d|\d{4})?)?$/.exec(escrito) ??
    /^(\d\d)(\d\d)(\d\d|\d{4})?$/.exec(escrito);
  if (!partes) return null;
  const [, dia = '', mes = '', anio = String(anioDe(Number(mes), hoy, porVenir))] = partes;
  // Two digits are a year to come while that is near, as an expiry; otherwise a past one, as a birth.
  const siglo = anio.length === 4 ? '' : 2000 + Number(anio) <= hoy.getFullYear() + 15 ? '20' : '19';
  const leido = `${siglo}${anio}-${mes.padStart(2, '0')}-${dia.padStart(2, '0')}`;
  return esDia(leido) ? leido : null;
}

/** A day to come may have passed a little ago, as that of a cheque to deposit: not half a year ago. */
function anioDe(mes: number, hoy: Date, porVenir: boolean): number {
  return hoy.getFullYear() + (porVenir && hoy.getMonth() + 1 - mes > 6 ? 1 : 0);
}
