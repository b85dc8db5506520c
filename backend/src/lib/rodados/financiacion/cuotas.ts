import {
  type DeudaDeCuota,
  deudaDeCuota,
  type NOMBRE_ESTADO_PLAN,
  saldoDeCuota,
} from '#shared/financiacion.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, type Sql, sql } from '../../../db/sql.ts';

/** The instalments of a plan, and what they add up to on a given day. */

export type EstadoPlan = keyof typeof NOMBRE_ESTADO_PLAN;

export interface FilaCuota {
  id: number;
  numero: number;
  vencimiento: string;
  capitalCentavos: number;
  interesCentavos: number;
  importeCentavos: number;
  pagadoCentavos: number;
  quitaCentavos: number;
  /** The day of the last collection that found it late. */
  moraDesde: string | null;
  ultimoAviso: string | null;
}

/** Of the instalment `q`. */
export const COLUMNAS_CUOTA = sql`
  q.id, q.numero, q.vencimiento, q.capital_centavos AS capitalCentavos, q.interes_centavos AS interesCentavos,
  q.importe_centavos AS importeCentavos, q.pagado_centavos AS pagadoCentavos, q.quita_centavos AS quitaCentavos,
  q.mora_desde AS moraDesde, q.ultimo_aviso AS ultimoAviso`;

export function cuotasDe(db: Base, planId: number): FilaCuota[] {
  return filas(
    db,
    sql`SELECT ${COLUMNAS_CUOTA} FROM plan_cuotas q WHERE q.plan_id = ${planId} ORDER BY q.numero`,
  );
}

/** What the instalment `q` owes, as `saldoDeCuota` says it. */
export const SALDO = sql`MAX(0, q.importe_centavos - q.pagado_centavos - q.quita_centavos)`;

/** The columns `saldoCentavos` and `atrasadoCentavos` of a group of instalments `q` of the plans `p`. */
export function sumasDeCuotas(dia: string): Sql {
  return sql`TOTAL(${SALDO}) FILTER (WHERE p.estado = 'vigente') AS saldoCentavos,
             TOTAL(${SALDO}) FILTER (WHERE p.estado = 'vigente' AND q.vencimiento < ${dia}) AS atrasadoCentavos`;
}

export const moraPropuesta = (cuotas: readonly FilaCuota[], moraDiaria: number, dia: string) =>
  sumarPor(cuotas, (c) => deudaDeCuota(c, moraDiaria, dia).moraCentavos);

/** Of one not yet due, a payoff takes only the capital. */
export const paraCancelar = (c: FilaCuota, dia: string) =>
  c.vencimiento > dia ? capitalPendiente(c) : saldoDeCuota(c);

/** What of a plan's capital nobody has paid. */
export const capitalSinPagar = (cuotas: readonly FilaCuota[]) => sumarPor(cuotas, capitalPendiente);

/** What was paid went to the interest first. */
function capitalPendiente(c: FilaCuota): number {
  const capital = c.capitalCentavos - Math.max(0, c.pagadoCentavos - c.interesCentavos);
  return Math.max(0, Math.min(capital, saldoDeCuota(c)));
}

/** What pays a plan off, late interest apart, and the interest that this waives. */
export function cancelacion(cuotas: readonly FilaCuota[], dia: string): { monto: number; quita: number } {
  const monto = sumarPor(cuotas, (c) => paraCancelar(c, dia));
  return { monto, quita: sumarPor(cuotas, saldoDeCuota) - monto };
}

export interface Cuota extends Omit<FilaCuota, 'moraDesde'>, DeudaDeCuota {}

export function aCuota(fila: FilaCuota, moraDiaria: number, dia: string): Cuota {
  const { moraDesde, ...cuota } = fila;
  return { ...cuota, ...deudaDeCuota(fila, moraDiaria, dia) };
}
