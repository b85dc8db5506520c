import { calcularMora, diasEntreFechas, type NOMBRE_ESTADO_PLAN } from '#shared/financiacion.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, type Sql, sql } from '../../../db/sql.ts';

/** What each instalment of a plan stands at on a given day. */

export type EstadoPlan = keyof typeof NOMBRE_ESTADO_PLAN;

export interface FilaCuota {
  id: number;
  numero: number;
  vencimiento: string;
  capital_centavos: number;
  interes_centavos: number;
  importe_centavos: number;
  pagado_centavos: number;
  /** Interest that a payoff waived. */
  quita_centavos: number;
  /** The day of the last collection that found it late, which settled its late interest until then. */
  mora_desde: string | null;
  ultimo_aviso: string | null;
}

export function cuotasDe(db: Base, planId: number): FilaCuota[] {
  return filas<FilaCuota>(db, sql`SELECT * FROM plan_cuotas WHERE plan_id = ${planId} ORDER BY numero`);
}

export const saldoDe = (c: FilaCuota) =>
  Math.max(0, c.importe_centavos - c.pagado_centavos - c.quita_centavos);

/** The same in a query, of the instalment `q`. */
export const SALDO = sql`MAX(0, q.importe_centavos - q.pagado_centavos - q.quita_centavos)`;

/** The columns `saldoCentavos` and `atrasadoCentavos` of a group of instalments `q` of the plans `p`. */
export function sumasDeCuotas(dia: string): Sql {
  return sql`TOTAL(${SALDO}) FILTER (WHERE p.estado = 'vigente') AS saldoCentavos,
             TOTAL(${SALDO}) FILTER (WHERE p.estado = 'vigente' AND q.vencimiento < ${dia}) AS atrasadoCentavos`;
}

/** What was paid went to the interest first. */
function capitalPendiente(c: FilaCuota): number {
  const capital = c.capital_centavos - Math.max(0, c.pagado_centavos - c.interes_centavos);
  return Math.max(0, Math.min(capital, saldoDe(c)));
}

const estaVencida = (c: FilaCuota, dia: string) => c.vencimiento < dia && saldoDe(c) > 0;

export const diasAtraso = (c: FilaCuota, dia: string) =>
  estaVencida(c, dia) ? diasEntreFechas(c.vencimiento, dia) : 0;

function diasMora({ vencimiento, mora_desde }: FilaCuota, dia: string): number {
  if (vencimiento >= dia) return 0;
  return diasEntreFechas(mora_desde && mora_desde > vencimiento ? mora_desde : vencimiento, dia);
}

export const moraDe = (c: FilaCuota, moraDiaria: number, dia: string) =>
  calcularMora(saldoDe(c), moraDiaria, diasMora(c, dia));

export const moraPropuesta = (cuotas: readonly FilaCuota[], moraDiaria: number, dia: string) =>
  sumarPor(cuotas, (c) => moraDe(c, moraDiaria, dia));

/** Of one not yet due, a payoff takes only the capital. */
export const paraCancelar = (c: FilaCuota, dia: string) =>
  c.vencimiento > dia ? capitalPendiente(c) : saldoDe(c);

/** What pays a plan off, late interest apart, and the interest that this waives. */
export function cancelacion(cuotas: readonly FilaCuota[], dia: string): { monto: number; quita: number } {
  const monto = sumarPor(cuotas, (c) => paraCancelar(c, dia));
  return { monto, quita: sumarPor(cuotas, saldoDe) - monto };
}

export interface Cuota {
  id: number;
  numero: number;
  vencimiento: string;
  capitalCentavos: number;
  interesCentavos: number;
  importeCentavos: number;
  pagadoCentavos: number;
  quitaCentavos: number;
  saldoCentavos: number;
  estado: 'pagada' | 'vencida' | 'parcial' | 'pendiente';
  diasAtraso: number;
  moraCentavos: number;
  ultimoAviso: string | null;
}

export function aCuota(c: FilaCuota, moraDiaria: number, dia: string): Cuota {
  return {
    id: c.id,
    numero: c.numero,
    vencimiento: c.vencimiento,
    capitalCentavos: c.capital_centavos,
    interesCentavos: c.interes_centavos,
    importeCentavos: c.importe_centavos,
    pagadoCentavos: c.pagado_centavos,
    quitaCentavos: c.quita_centavos,
    saldoCentavos: saldoDe(c),
    estado: estadoDe(c, dia),
    diasAtraso: diasAtraso(c, dia),
    moraCentavos: moraDe(c, moraDiaria, dia),
    ultimoAviso: c.ultimo_aviso,
  };
}

function estadoDe(c: FilaCuota, dia: string): Cuota['estado'] {
  if (saldoDe(c) === 0) return 'pagada';
  if (c.vencimiento < dia) return 'vencida';
  return c.pagado_centavos > 0 ? 'parcial' : 'pendiente';
}
