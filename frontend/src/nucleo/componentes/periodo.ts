/*
 * Turns a period into its first and last day. A named one is worked out from the clock whenever
 * `diasDe` is called, while a typed pair passes through as it is.
 */
import { dentroDe, fechaLocalISO, sumarDias } from '#shared/formato.ts';

/** Calendar days; both count, and null leaves that end open. */
interface Dias {
  desde: string | null;
  hasta: string | null;
}

const entre = (desde: string | null, hasta: string | null): Dias => ({ desde, hasta });
/**
 * `Date` carries what overflows: month -1 in January is last December, and day 0 is the last of
 * the month before, so 0, 0 in March gives 28 or 29 February.
 */
const delMes = (hoy: Date, meses: number, dia: number) =>
  fechaLocalISO(new Date(hoy.getFullYear(), hoy.getMonth() + meses, dia));

/**
 * A bare date is parsed as UTC, so its weekday is read in UTC too. Monday goes back 0 days, and
 * Sunday (0 + 6) % 7 = 6.
 */
export const lunesDe = (dia: string) => sumarDias(dia, -((new Date(dia).getUTCDay() + 6) % 7));

export const PERIODOS = {
  siempre: { titulo: 'Cualquier día', dias: () => entre(null, null) },
  hoy: { titulo: 'Hoy', dias: (hoy: Date) => entre(dentroDe(0, hoy), dentroDe(0, hoy)) },
  ayer: { titulo: 'Ayer', dias: (hoy: Date) => entre(dentroDe(-1, hoy), dentroDe(-1, hoy)) },
  semana: { titulo: 'Últimos 7 días', dias: (hoy: Date) => entre(dentroDe(-6, hoy), dentroDe(0, hoy)) },
  estaSemana: {
    titulo: 'Esta semana',
    dias: (hoy: Date) => entre(lunesDe(dentroDe(0, hoy)), dentroDe(0, hoy)),
  },
  mes: { titulo: 'Este mes', dias: (hoy: Date) => entre(delMes(hoy, 0, 1), dentroDe(0, hoy)) },
  mesPasado: { titulo: 'El mes pasado', dias: (hoy: Date) => entre(delMes(hoy, -1, 1), delMes(hoy, 0, 0)) },
  anio: { titulo: 'Este año', dias: (hoy: Date) => entre(`${hoy.getFullYear()}-01-01`, dentroDe(0, hoy)) },
} as const;

/** By its name, so that "today" is still today after midnight; or two days that somebody typed. */
export type Periodo = keyof typeof PERIODOS | Dias;

export function diasDe(periodo: Periodo, hoy = new Date()): Dias {
  return typeof periodo === 'string' ? PERIODOS[periodo].dias(hoy) : periodo;
}
