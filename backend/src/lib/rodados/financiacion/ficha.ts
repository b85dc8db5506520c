/*
 * Reads plans from the database and shapes them for the list, the spreadsheet and the page of a
 * single plan. A plan's row is joined to its operation, buyer and unit, while its balance is never
 * stored there: a second query adds it up from the instalments for the current day. `resumen`
 * merges the two, and both the list and the single plan go through it, so they agree on the
 * figures. The single plan then adds its terms, instalments, receipts and what it would take to
 * pay it off today. The SQL fragments are exported so that other queries can use the same aliases
 * and definitions.
 */
import { type Frecuencia, type Metodo, NOMBRE_ESTADO_PLAN, NOMBRE_GARANTIA } from '#shared/financiacion.ts';
import { texto } from '#shared/formato.ts';
import { LIMITE, type Moneda, NOMBRE_MONEDA, type Nombrable, nombreUnidad } from '#shared/rodados.ts';
import { esClaveDe, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, fila, filas, type Sql, sql } from '../../../db/sql.ts';
import { type Columna, type HojaXlsx, pesosXlsx } from '../../archivos/planilla/index.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { hoy } from '../entrada.ts';
import { hojaConMonedas } from '../hoja.ts';
import type { PagoOperacion } from '../operaciones/ficha.ts';
import { buscandoOperacion } from '../operaciones/lista.ts';
import {
  aCuota,
  type Cuota,
  cancelacion,
  cuotasDe,
  type EstadoPlan,
  moraPropuesta,
  SALDO,
  sumasDeCuotas,
} from './cuotas.ts';

/** The dealership's own plans, as they are read. Amounts are in the plan's currency, which is its operation's. */

export type Garantia = keyof typeof NOMBRE_GARANTIA;

/**
 * What is worked out from the instalments at reading time, so it changes with the day even when
 * nobody writes to the plan.
 */
interface Sumas {
  /** These two are 0 unless the plan is running. */
  saldoCentavos: number;
  /**
   * Part of `saldoCentavos`, not added to it. An instalment due today isn't late yet, since the
   * comparison is strict.
   */
  atrasadoCentavos: number;
  /**
   * Counts the instalments with nothing left to pay, whether by money or by waived interest, in
   * any state of the plan.
   */
  cuotasPagadas: number;
  /**
   * The earliest instalment that still owes something, so it can lie in the past. Null once all
   * are paid or the plan isn't running.
   */
  proximoVencimiento: string | null;
}

export interface ResumenPlan extends Sumas {
  id: number;
  operacionId: number;
  operacionNumero: number;
  clienteId: number;
  cliente: string;
  telefono: string | null;
  unidad: string;
  dominio: string | null;
  moneda: Moneda;
  capitalCentavos: number;
  cuotas: number;
  frecuencia: Frecuencia;
  estado: EstadoPlan;
  garantia: Garantia;
  garantiaPorLiberar: boolean;
}

/**
 * The share of a receipt that went to one instalment. Money and waiver both lower its balance: in
 * an early payoff, 25000 paid and 10000 waived settle an instalment of 35000.
 */
export interface Aplicado {
  cuota: number;
  importeCentavos: number;
  quitaCentavos: number;
}

/** A receipt. Its `equivalenteCentavos` includes the late interest. */
export interface PagoPlan extends Omit<PagoOperacion, 'tipo'> {
  numero: number;
  /**
   * A 'devolucion' is money going back, so it counts as negative in the plan's paid total.
   */
  tipo: 'cuota' | 'cancelacion' | 'devolucion';
  moraCentavos: number;
  /**
   * What was proposed on the day, kept beside what was charged: 3250 proposed and 1000 charged
   * means 2250 forgiven.
   */
  moraPropuestaCentavos: number;
  aplicado: Aplicado[];
}

/**
 * Taken from what `obtenerPlan` returns, so a field added or dropped there changes this type for
 * everyone who uses it.
 */
export type Plan = ReturnType<typeof obtenerPlan>;

export function obtenerPlan(db: Base, id: number) {
  // Read once, so that the sums, the late interest and the payoff are all of the same day even if
  // midnight passes in between.
  const dia = hoy();
  const p = filaPlan(db, id);
  const cuotas = cuotasDe(db, id);
  // The instalments of an annulled plan keep their unpaid balance as history. Leaving them out
  // here makes the payoff, its waiver and the late interest 0 for a plan that isn't running, while
  // `detalle` below still shows them.
  const porCobrar = p.estado === 'vigente' ? cuotas : [];
  const { monto, quita } = cancelacion(porCobrar, dia);
  // Undone receipts come too, marked as not active. `pagadoCentavos` below skips them, subtracts
  // refunds and leaves out late interest: a receipt of 11000 with 1000 of late interest adds
  // 10000.
  const pagos = pagosDe(db, id);
  return {
    ...resumen(p, sumasDe(db, [p], dia).get(id)),
    fecha: p.fecha,
    documento: p.documento,
    domicilio: p.direccion,
    contadoCentavos: p.contado_centavos,
    anticipoCentavos: p.anticipo_centavos,
    primerVencimiento: p.primer_vencimiento,
    metodo: p.metodo,
    tasa: p.tasa,
    tna: p.tna,
    tea: p.tea,
    cft: p.cft,
    cuotaCentavos: p.cuota_centavos,
    interesCentavos: p.total_centavos - p.capital_centavos,
    totalCentavos: p.total_centavos,
    moraDiaria: p.mora_diaria,
    ...garantiaDe(p),
    notas: p.notas,
    usuario: p.usuario,
    detalle: cuotas.map((c): Cuota => aCuota(c, p.mora_diaria, dia)),
    pagos,
    pagadoCentavos: sumarPor(
      pagos.filter((r) => r.activo),
      (r) => (r.tipo === 'devolucion' ? -1 : 1) * (r.equivalenteCentavos - r.moraCentavos),
    ),
    moraPropuestaCentavos: moraPropuesta(porCobrar, p.mora_diaria, dia),
    cancelacionCentavos: monto,
    quitaCancelacionCentavos: quita,
  };
}

/**
 * Filters that group several states. They are looked up before the states themselves, so a key
 * here must not be the name of a state.
 */
const POR_ESTADO = { cerrados: sql`p.estado IN ('terminado', 'cancelado')`, todos: sql`TRUE` };

/** `filtro` is {estado, q}. The running ones first, each kind newest first. */
export function listarPlanes(db: Base, { estado, q }: Campos): ResumenPlan[] {
  // A missing or unknown state isn't an error: it lists all but the annulled plans.
  const porDefecto = esClaveDe(NOMBRE_ESTADO_PLAN, estado)
    ? sql`p.estado = ${estado}`
    : sql`p.estado <> 'anulado'`;
  // A blank search adds no condition. In the ORDER BY below, the comparison gives 0 for running
  // plans and 1 for the others, which is what puts the running ones first.
  const buscado = texto(q).trim();
  return leerResumenes(
    db,
    sql`WHERE ${esClaveDe(POR_ESTADO, estado) ? POR_ESTADO[estado] : porDefecto}
          AND ${buscado ? buscandoOperacion(buscado, 1) : sql`TRUE`}
        ORDER BY p.estado <> 'vigente', p.id DESC LIMIT ${LIMITE.planes}`,
  );
}

/**
 * Goes through the same list as the screen, so its filter and its row limit hold for the
 * spreadsheet as well.
 */
export function exportarPlanes(db: Base, filtro: Campos): HojaXlsx[] {
  return [hojaConMonedas('Planes', COLUMNAS, listarPlanes(db, filtro))];
}

/** Whether the plan `p` is paid, and the dealership still holds its pledge or its notes. */
export const GARANTIA_POR_LIBERAR = sql`
  (p.estado IN ('terminado', 'cancelado') AND p.garantia <> 'ninguna' AND p.garantia_liberada IS NULL)`;

/** `cuales` is the query's end, from its WHERE on. */
export function leerResumenes(db: Base, cuales: Sql): ResumenPlan[] {
  // This query picks, orders and limits whole plans. The sums then come from one more query for
  // just those ids, not one for each plan.
  const planes = filas<FilaResumen>(db, sql`SELECT ${DEL_RESUMEN} FROM ${PLANES} ${cuales}`);
  const sumas = sumasDe(db, planes, hoy());
  // Mapping over `planes` keeps the order that `cuales` asked for, which the grouped sums don't
  // promise.
  return planes.map((p) => resumen(p, sumas.get(p.id)));
}

/**
 * A row as the database gives it, with column names. `resumen` turns it into the names the rest of
 * the program reads.
 */
export interface FilaResumen extends Nombrable {
  id: number;
  operacion_id: number;
  moneda: Moneda;
  capital_centavos: number;
  cuotas: number;
  frecuencia: Frecuencia;
  estado: EstadoPlan;
  garantia: Garantia;
  mora_diaria: number;
  /**
   * A condition computed in SQL comes back as 0 or 1, not as a boolean.
   */
  por_liberar: 0 | 1;
  operacion_numero: number;
  cliente_id: number;
  cliente: string;
  telefono: string | null;
  dominio: string | null;
}

export interface FilaPlan extends FilaResumen {
  fecha: string;
  contado_centavos: number;
  anticipo_centavos: number;
  primer_vencimiento: string;
  metodo: Metodo;
  tasa: number;
  tna: number;
  tea: number;
  cft: number;
  cuota_centavos: number;
  total_centavos: number;
  prenda_inscripcion: string | null;
  pagares_cantidad: number | null;
  pagares_numeracion: string | null;
  garantia_liberada: string | null;
  notas: string | null;
  documento: string | null;
  direccion: string | null;
  usuario: string;
}

/** The plans `p`, each with its operation `o`, its buyer `c` and its unit `u`. */
export const PLANES = sql`
  planes_financiacion p
  CROSS JOIN operaciones o ON o.id = p.operacion_id
  CROSS JOIN clientes c ON c.id = o.cliente_id
  CROSS JOIN unidades u ON u.id = o.unidad_id`;

/** The columns of `FilaResumen`. */
export const DEL_RESUMEN = sql`
  p.id, p.operacion_id, p.moneda, p.capital_centavos, p.cuotas, p.frecuencia, p.estado, p.garantia, p.mora_diaria,
  ${GARANTIA_POR_LIBERAR} AS por_liberar, o.numero AS operacion_numero, o.cliente_id, c.nombre AS cliente,
  c.telefono, u.marca, u.modelo, u.version, u.anio, u.dominio`;

/**
 * `p.*` and `DEL_RESUMEN` name some columns twice, but both come from the same row `p`, so the
 * values agree. The user is a LEFT JOIN, so a plan without one is still found and shows
 * 'AUTOMÁTICO'.
 */
export function filaPlan(db: Base, id: number): FilaPlan {
  const plan = fila<FilaPlan>(
    db,
    sql`SELECT p.*, ${DEL_RESUMEN}, c.documento, c.direccion, COALESCE(quien.nombre, 'AUTOMÁTICO') AS usuario
        FROM ${PLANES} LEFT JOIN usuarios quien ON quien.id = p.usuario_id WHERE p.id = ${id}`,
  );
  // Callers can rely on getting a row: an unknown id ends here, before anything is computed or
  // written.
  if (!plan) throw noEncontrado('ese plan de cuotas');
  return plan;
}

export const garantiaDe = (p: FilaPlan) => ({
  prendaInscripcion: p.prenda_inscripcion,
  pagaresCantidad: p.pagares_cantidad,
  pagaresNumeracion: p.pagares_numeracion,
  garantiaLiberada: p.garantia_liberada,
});

/**
 * One row per plan that has instalments. Where no instalment passes a filter, TOTAL gives 0 and
 * MIN gives null, so a plan that isn't running has zero sums and no next due date without a
 * special case.
 */
function sumasDe(db: Base, planes: readonly FilaResumen[], dia: string): Map<number, Sumas> {
  const sumas = filas<Sumas & { id: number }>(
    db,
    sql`SELECT p.id, ${sumasDeCuotas(dia)}, COUNT(*) FILTER (WHERE ${SALDO} = 0) AS cuotasPagadas,
               MIN(q.vencimiento) FILTER (WHERE p.estado = 'vigente' AND ${SALDO} > 0) AS proximoVencimiento
        FROM planes_financiacion p CROSS JOIN plan_cuotas q ON q.plan_id = p.id
        WHERE p.id IN ${conjunto(planes.map((p) => p.id))} GROUP BY p.id`,
  );
  return new Map(sumas.map((s) => [s.id, s]));
}

function resumen(p: FilaResumen, sumas: Sumas | undefined): ResumenPlan {
  // The inner join above leaves out a plan with no instalments. That is a broken record and not a
  // user's mistake, hence the plain error instead of a balance of 0.
  if (!sumas) throw new Error(`El plan ${p.id} no tiene cuotas`);
  return {
    id: p.id,
    operacionId: p.operacion_id,
    operacionNumero: p.operacion_numero,
    clienteId: p.cliente_id,
    cliente: p.cliente,
    telefono: p.telefono,
    unidad: nombreUnidad(p),
    dominio: p.dominio,
    moneda: p.moneda,
    capitalCentavos: p.capital_centavos,
    cuotas: p.cuotas,
    frecuencia: p.frecuencia,
    estado: p.estado,
    saldoCentavos: sumas.saldoCentavos,
    atrasadoCentavos: sumas.atrasadoCentavos,
    cuotasPagadas: sumas.cuotasPagadas,
    proximoVencimiento: sumas.proximoVencimiento,
    garantia: p.garantia,
    garantiaPorLiberar: p.por_liberar === 1,
  };
}

/**
 * Oldest first by id, which is the order the receipts were made in. `aplicado` arrives as JSON
 * text cut out of a larger stored object and is parsed here, and `activo` turns from 0 or 1 into a
 * boolean.
 */
function pagosDe(db: Base, planId: number): PagoPlan[] {
  return filas<Omit<PagoPlan, 'aplicado' | 'activo'> & { aplicado: string; activo: 0 | 1 }>(
    db,
    sql`SELECT r.id, r.numero, r.fecha, r.tipo, r.medio, r.moneda, r.importe_centavos AS importeCentavos,
               r.cotizacion, r.equivalente_centavos AS equivalenteCentavos, r.mora_centavos AS moraCentavos,
               r.mora_propuesta_centavos AS moraPropuestaCentavos, r.aplicado -> 'aplicado' AS aplicado,
               COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario, r.activo
        FROM plan_pagos r LEFT JOIN usuarios u ON u.id = r.usuario_id WHERE r.plan_id = ${planId} ORDER BY r.id`,
  ).map((r) => ({ ...r, aplicado: JSON.parse(r.aplicado), activo: r.activo === 1 }));
}

/**
 * Each entry is a heading, a cell kind, a number and the function that takes the value from a
 * plan. Amounts go through `pesosXlsx` because plans hold them in cents.
 */
const COLUMNAS: readonly Columna<ResumenPlan>[] = [
  ['Operación', 'numero', 10, (p) => p.operacionNumero],
  ['Cliente', 'texto', 28, (p) => p.cliente],
  ['Teléfono', 'texto', 16, (p) => p.telefono],
  ['Unidad', 'texto', 30, (p) => p.unidad],
  ['Dominio', 'texto', 11, (p) => p.dominio],
  ['Estado', 'texto', 14, (p) => NOMBRE_ESTADO_PLAN[p.estado]],
  ['Moneda', 'texto', 9, (p) => NOMBRE_MONEDA[p.moneda]],
  ['Financiado', 'dinero', 15, (p) => pesosXlsx(p.capitalCentavos)],
  ['Cuotas', 'numero', 8, (p) => p.cuotas],
  ['Pagadas', 'numero', 8, (p) => p.cuotasPagadas],
  ['Falta cobrar', 'dinero', 15, (p) => pesosXlsx(p.saldoCentavos)],
  ['Atrasado', 'dinero', 14, (p) => pesosXlsx(p.atrasadoCentavos)],
  ['Próximo vencimiento', 'fecha', 12, (p) => p.proximoVencimiento],
  ['Garantía', 'texto', 20, (p) => NOMBRE_GARANTIA[p.garantia]],
];
