import { esDia, fechaLocalISO, leerCifra, normalizarBusqueda } from '#shared/formato.ts';

export { escribirNumero } from '#shared/formato.ts';

interface Campo {
  decimales: number;
  negativos?: boolean;
  /** What stands behind the number there. */
  sufijo?: string;
}

/** A number as it is typed into a field, also with its unit behind it: "10%", "20 km". null for what is none. */
export function leerEnCampo(escrito: string, { decimales, negativos, sufijo = '' }: Campo): number | null {
  const cola = /[^\d.,]*$/.exec(escrito)?.[0] ?? '';
  const esSuya = normalizarBusqueda(sufijo).startsWith(normalizarBusqueda(cola));
  if ((escrito.startsWith('-') && !negativos) || !esSuya) return null;
  return leerCifra(escrito.slice(0, escrito.length - cola.length), decimales);
}

/**
 * A day as people type it: 31/3, 31-3-26, 31 3, 31/03/2026, 3103, 310326. Without its year it is the first such day from
 * `desde` on; without that too, the last one until today.
 */
export function leerDia(escrito: string, hoy: Date, desde?: string): string | null {
  const partes =
    /^(\d\d?)[/. -](\d\d?)(?:[/. -](\d\d|\d{4})?)?$/.exec(escrito) ??
    /^(\d\d)(\d\d)(\d\d|\d{4})?$/.exec(escrito);
  if (!partes) return null;
  const [, dia = '', mes = '', anio = anioDe(dia, mes, hoy, desde)] = partes;
  // Two digits are a year to come while that is near, as an expiry; otherwise a past one, as a birth.
  const siglo = anio.length === 4 ? '' : 2000 + Number(anio) <= hoy.getFullYear() + 15 ? '20' : '19';
  const leido = diaDe(siglo + anio, mes, dia);
  return esDia(leido) ? leido : null;
}

const diaDe = (anio: string | number, mes: string, dia: string) =>
  `${anio}-${mes.padStart(2, '0')}-${dia.padStart(2, '0')}`;

function anioDe(dia: string, mes: string, hoy: Date, desde?: string): string {
  const limite = desde ?? fechaLocalISO(hoy);
  const anio = Number(limite.slice(0, 4));
  const suyo = diaDe(anio, mes, dia);
  if (desde) return String(suyo < desde ? anio + 1 : anio);
  return String(suyo > limite ? anio - 1 : anio);
}

/** An hour as people type it: 9, 930, 9.30, 9:30. What is none goes as it is, for the service to refuse. */
export function leerHora(escrita: string): string {
  const [, horas, minutos = '00'] = /^(\d{1,2}?)[:.,]?(\d\d)?$/.exec(escrita.trim()) ?? [];
  return horas ? `${horas.padStart(2, '0')}:${minutos}` : escrita;
}
