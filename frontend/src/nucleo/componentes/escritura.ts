import { dentroDe, esDia } from '#shared/formato.ts';

export { escribirNumero, leerCifra } from '#shared/formato.ts';

/**
 * Where the days of a field lie: how many ahead one may be that is typed without its year. A purchase may bear next
 * week's date, and a cheque that is deposited today last week's.
 */
const ADELANTE = { atras: 31, cerca: 183, adelante: 365 - 31 };
export type Lado = keyof typeof ADELANTE;

/** A day as people type it: 31/3, 31-3-26, 31/03/2026, 3103, 310326. */
export function leerDia(escrito: string, hoy: Date, lado: Lado = 'atras'): string | null {
  const partes =
    /^(\d\d?)[/.-](\d\d?)(?:[/.-](\d\d|\d{4})?)?$/.exec(escrito) ??
    /^(\d\d)(\d\d)(\d\d|\d{4})?$/.exec(escrito);
  if (!partes) return null;
  const [, dia = '', mes = '', anio = anioDe(dia, mes, hoy, lado)] = partes;
  // Two digits are a year to come while that is near, as an expiry; otherwise a past one, as a birth.
  const siglo = anio.length === 4 ? '' : 2000 + Number(anio) <= hoy.getFullYear() + 15 ? '20' : '19';
  const leido = diaDe(siglo + anio, mes, dia);
  return esDia(leido) ? leido : null;
}

const diaDe = (anio: string | number, mes: string, dia: string) =>
  `${anio}-${mes.padStart(2, '0')}-${dia.padStart(2, '0')}`;

/** The latest that leaves the day no further ahead than that. */
function anioDe(dia: string, mes: string, hoy: Date, lado: Lado): string {
  const ultimo = dentroDe(ADELANTE[lado], hoy);
  const este = hoy.getFullYear();
  return String([este + 1, este].find((anio) => diaDe(anio, mes, dia) <= ultimo) ?? este - 1);
}

/** An hour as people type it: 9, 930, 9.30, 9:30. What is none goes as it is, for the service to refuse. */
export function leerHora(escrita: string): string {
  const [, horas, minutos = '00'] = /^(\d{1,2}?)[:.,]?(\d\d)?$/.exec(escrita.trim()) ?? [];
  return horas ? `${horas.padStart(2, '0')}:${minutos}` : escrita;
}
