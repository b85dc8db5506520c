import { esDia, LOCALE, leerNumero } from '#shared/formato.ts';

/** Money keeps its thousands dots. A measure has none, since a point typed into it is its comma. */
export function escribirNumero(numero: number, decimales: number, fijos: boolean): string {
  return numero.toLocaleString(LOCALE, {
    useGrouping: fijos,
    minimumFractionDigits: fijos && !Number.isInteger(numero) ? decimales : 0,
    maximumFractionDigits: Math.max(decimales, 3),
  });
}

/** 1.500, 1500,5 or 1500.5. With more decimals than there are, 1,500 may be either of two amounts, and is neither. */
export function leerCifra(escrito: string, decimales: number): number | null {
  const cifra = escrito.replace(/[.,]$/, '').replace(/^(-?)(?=[.,])/, '$10');
  const partes = /^-?(?:\d{1,3}(?:\.\d{3})+(?:,(\d+))?|\d+(?:[.,](\d+))?)$/.exec(cifra);
  return partes && (partes[1] ?? partes[2] ?? '').length <= decimales ? leerNumero(cifra) : null;
}

/** A day as people type it: 31/3 (of this year), 31-3-26, 31/03/2026, 3103, 310326. */
export function leerDia(escrito: string, hoy: Date): string | null {
  const partes =
    /^(\d\d?)[/.-](\d\d?)(?:[/.-](\d\d|\d{4})?)?$/.exec(escrito) ??
    /^(\d\d)(\d\d)(\d\d|\d{4})?$/.exec(escrito);
  if (!partes) return null;
  const [, dia = '', mes = '', anio = String(hoy.getFullYear())] = partes;
  // Two digits are a year to come while that is near, as an expiry; otherwise a past one, as a birth.
  const siglo = anio.length === 4 ? '' : 2000 + Number(anio) <= hoy.getFullYear() + 15 ? '20' : '19';
  const leido = `${siglo}${anio}-${mes.padStart(2, '0')}-${dia.padStart(2, '0')}`;
  return esDia(leido) ? leido : null;
}
