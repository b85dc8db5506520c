/*
 * Lists the pending instalments of running plans and works out which customers are to be told
 * about them today. One read in batches yields them by due day with their debt as of today, and
 * both the full board and its short summary filter that list and group it into messages. Marking
 * instalments as told writes the day that the next round of notices is decided on. Days are texts
 * of the form "2024-05-10", so comparing and sorting them as texts follows the calendar.
 */
import { DIAS_ENTRE_AVISOS_ATRASO, deudaDeCuota } from '#shared/financiacion.ts';
import { diasEntreFechas, inicioDiaLocal, sumarDias } from '#shared/formato.ts';
import { type Moneda, nombreUnidad } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, conjunto, dato, ejecutar, filas, sql } from '../../../db/sql.ts';
import { idsDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { enTandas } from '../../nucleo/respiro.ts';
import { hoy } from '../entrada.ts';
import { configFinanciacion } from './config.ts';
import { COLUMNAS_CUOTA, type FilaCuota, SALDO } from './cuotas.ts';
import {
  DEL_RESUMEN,
  type FilaResumen,
  GARANTIA_POR_LIBERAR,
  leerResumenes,
  PLANES,
  type ResumenPlan,
} from './ficha.ts';

/** The collections board: who is late, who is about to be, and whom to tell. */

export interface CuotaACobrar {
  cuotaId: number;
  planId: number;
  operacionId: number;
  operacionNumero: number;
  clienteId: number;
  cliente: string;
  telefono: string | null;
  unidad: string;
  numero: number;
  /** How many instalments its plan has. */
  de: number;
  vencimiento: string;
  moneda: Moneda;
  importeCentavos: number;
  saldoCentavos: number;
  diasAtraso: number;
  moraCentavos: number;
  /**
   * The day `marcarAvisos` last wrote, whether for a reminder or an overdue notice; null if it was
   * never marked.
   */
  ultimoAviso: string | null;
}

/** One message to one customer. */
export interface Aviso {
  clienteId: number;
  cliente: string;
  telefono: string | null;
  tipo: 'atraso' | 'recordatorio';
  cuotas: CuotaACobrar[];
}

export interface Cobranza {
  atrasadas: CuotaACobrar[];
  /**
   * From today to seven days ahead, both included, so it spans eight days.
   */
  semana: CuotaACobrar[];
  cobradoMes: { moneda: Moneda; importeCentavos: number; moraCentavos: number; cobros: number }[];
  avisos: Aviso[];
  garantias: ResumenPlan[];
}

export async function cobranza(db: Base): Promise<Cobranza> {
  const dia = hoy();
  const { diasAviso } = configFinanciacion(db);
  const finDeSemana = sumarDias(dia, 7);
  // One read serves the week and the reminders, so it reaches the further of the two. With 3 days'
  // notice it reads 7 days ahead; with 10 it reads 10, and the filter for the week leaves out the
  // last three.
  const cuotas = await cuotasPendientes(db, dia, sumarDias(dia, Math.max(7, diasAviso)));
  return {
    atrasadas: cuotas.filter((c) => c.vencimiento < dia),
    semana: cuotas.filter((c) => c.vencimiento >= dia && c.vencimiento <= finDeSemana),
    cobradoMes: cobradoDesde(db, inicioDiaLocal(`${dia.slice(0, 7)}-01`)),
    avisos: armarAvisos(cuotas, dia, diasAviso),
    garantias: leerResumenes(db, sql`WHERE ${GARANTIA_POR_LIBERAR} ORDER BY p.actualizado, p.id`),
  };
}

export async function resumenCobranza(db: Base) {
  const dia = hoy();
  const { diasAviso } = configFinanciacion(db);
  // There is no list of the week here, so the days of notice are far enough. Late ones come
  // anyway, as the limit is only an upper one.
  const cuotas = await cuotasPendientes(db, dia, sumarDias(dia, diasAviso));
  return {
    cuotasAtrasadas: cuotas.filter((c) => c.vencimiento < dia).length,
    avisosCuotas: armarAvisos(cuotas, dia, diasAviso).length,
    garantiasPorLiberar:
      dato<number>(db, sql`SELECT COUNT(*) FROM planes_financiacion p WHERE ${GARANTIA_POR_LIBERAR}`) ?? 0,
  };
}

/** Those instalments were told of today. Gives how many were named. */
export function marcarAvisos(db: Base, cuotas: unknown): number {
  const ids = idsDe(cuotas);
  if (ids.length === 0) throw new ErrorUsuario('No hay cuotas para marcar.');
  // The new day replaces the earlier one, and `avisoQueToca` then keeps quiet about these
  // instalments until their next notice falls due.
  ejecutar(db, sql`UPDATE plan_cuotas SET ultimo_aviso = ${hoy()} WHERE id IN ${conjunto(ids)}`);
  return ids.length;
}

/** Whether the instalment `q` of the plan `p` is still to be collected. */
export const PENDIENTE = sql`p.estado = 'vigente' AND ${SALDO} > 0`;

/** Those of the running plans that fall due up to a day: by due day, customer and number. Read in turns. */
export async function cuotasPendientes(db: Base, dia: string, hasta = '9999'): Promise<CuotaACobrar[]> {
  // This order by customer lasts to the end: the map keeps it, the batches are cut from it and
  // `leerPendientes` returns rows by position in the batch.
  const planes = filas<FilaResumen>(
    db,
    sql`SELECT ${DEL_RESUMEN} FROM ${PLANES} WHERE p.estado = 'vigente' ORDER BY ${alfabetico(sql`c.nombre`)}, p.id`,
  );
  const porId = new Map(planes.map((p) => [p.id, Object.assign(p, { unidad: nombreUnidad(p) })]));
  // Each day's come by customer, so only the days are left to sort.
  const porDia = new Map<string, CuotaACobrar[]>();
  for await (const ids of enTandas([...porId.keys()], 50)) {
    for (const cuota of leerPendientes(db, ids, hasta)) {
      const plan = porId.get(cuota.planId);
      const delDia = porDia.get(cuota.vencimiento) ?? [];
      if (plan) delDia.push(aCobranza(cuota, plan, dia));
      porDia.set(cuota.vencimiento, delDia);
    }
  }
  // Sorts the days alone; within a day the customers keep the order they were added in.
  return [...porDia.keys()].sort().flatMap((vencimiento) => porDia.get(vencimiento) ?? []);
}

/** In the order of the plans. */
function leerPendientes(db: Base, planes: readonly number[], hasta: string) {
  // `elegido.key` is the position in the JSON array, which keeps the order of the plans. In
  // SQLite, CROSS JOIN fixes the order of the tables, and INDEXED BY makes the query fail if that
  // index can't be used. PENDIENTE asks again for a running plan because a payment may come in
  // between two batches.
  return filas<FilaCuota & { planId: number }>(
    db,
    sql`SELECT ${COLUMNAS_CUOTA}, q.plan_id AS planId FROM json_each(${JSON.stringify(planes)}) elegido
        CROSS JOIN planes_financiacion p ON p.id = elegido.value
        CROSS JOIN plan_cuotas q INDEXED BY ix_plan_cuotas_plan ON q.plan_id = p.id
        WHERE ${PENDIENTE} AND q.vencimiento <= ${hasta} ORDER BY elegido.key, q.numero`,
  );
}

function aCobranza(cuota: FilaCuota, plan: FilaResumen & { unidad: string }, dia: string): CuotaACobrar {
  const { saldoCentavos, diasAtraso, moraCentavos } = deudaDeCuota(cuota, plan.mora_diaria, dia);
  return {
    cuotaId: cuota.id,
    planId: plan.id,
    operacionId: plan.operacion_id,
    operacionNumero: plan.operacion_numero,
    clienteId: plan.cliente_id,
    cliente: plan.cliente,
    telefono: plan.telefono,
    unidad: plan.unidad,
    numero: cuota.numero,
    de: plan.cuotas,
    vencimiento: cuota.vencimiento,
    moneda: plan.moneda,
    importeCentavos: cuota.importeCentavos,
    saldoCentavos,
    diasAtraso,
    moraCentavos,
    ultimoAviso: cuota.ultimoAviso,
  };
}

/** The instalments come by due day, so the groups come out with the longest overdue first and the reminders last. */
function armarAvisos(cuotas: readonly CuotaACobrar[], dia: string, diasAviso: number): Aviso[] {
  // The key joins kind and customer: somebody with two late instalments and one about to fall due
  // gets two messages, one naming both late ones and a separate reminder.
  const avisos = new Map<string, Aviso>();
  for (const cuota of cuotas) {
    const tipo = avisoQueToca(cuota, dia, diasAviso);
    if (!tipo) continue;
    const { clienteId, cliente, telefono } = cuota;
    const aviso = avisos.get(`${tipo} ${clienteId}`) ?? { clienteId, cliente, telefono, tipo, cuotas: [] };
    aviso.cuotas.push(cuota);
    avisos.set(`${tipo} ${clienteId}`, aviso);
  }
  return [...avisos.values()];
}

/** A reminder goes once; an overdue notice at once and then every week. */
function avisoQueToca({ vencimiento, ultimoAviso }: CuotaACobrar, dia: string, diasAviso: number) {
  // One due today isn't late yet, so it goes on to the reminder below.
  if (vencimiento < dia) {
    // A notice given up to the due day was a reminder and doesn't hold back the first overdue one.
    // Due on 05-10 and reminded on 05-08, it is told again on 05-11; after that, the days since
    // the last notice decide.
    const toca =
      !ultimoAviso ||
      ultimoAviso <= vencimiento ||
      diasEntreFechas(ultimoAviso, dia) >= DIAS_ENTRE_AVISOS_ATRASO;
    return toca ? 'atraso' : null;
  }
  // The window opens `diasAviso` days ahead. Due on 05-10 with 3 days' notice, it opens on 05-07,
  // and a mark from that day on means the reminder has gone.
  const desde = sumarDias(vencimiento, -diasAviso);
  return desde <= dia && (!ultimoAviso || ultimoAviso < desde) ? 'recordatorio' : null;
}

function cobradoDesde(db: Base, desde: string): Cobranza['cobradoMes'] {
  // The equivalent is in the plan's currency whatever the customer paid with, so it can be added
  // up by that currency. Undone receipts and money given back are left out.
  return filas(
    db,
    sql`SELECT p.moneda, SUM(r.equivalente_centavos) AS importeCentavos, SUM(r.mora_centavos) AS moraCentavos,
               COUNT(*) AS cobros
        FROM plan_pagos r CROSS JOIN planes_financiacion p ON p.id = r.plan_id
        WHERE r.activo = 1 AND r.tipo <> 'devolucion' AND r.fecha >= ${desde} GROUP BY p.moneda`,
  );
}
