/*
 * Reads instalment plans and works out how each one stands today, without writing anything. The
 * list first picks the ids, in order and up to a limit, and then loads them in batches; a single
 * plan goes through the same loader and gains its payments and returns. The loader makes one query
 * for each kind of data, whatever the number of plans, and comoVa derives balances and delays from
 * the instalments. Payments and returns share the table cuotas_pagos, where a venta_id marks a
 * return.
 */
import { PLANES_POR_LISTA } from '#shared/bicis.ts';
import { type DeudaDeCuota, deudaDeCuota, type Frecuencia } from '#shared/financiacion.ts';
import { dentroDe, formatearNumero, normalizarBusqueda, normalizarEspacios } from '#shared/formato.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, dato, fila, filas, filasDeCada, sql, unir } from '../../../db/sql.ts';
import type { MedioCobro } from '../../caja/cobros.ts';
import { vueltasDeRenglon } from '../../catalogo/vendido.ts';
import { leerJson } from '../../nucleo/ajustes.ts';
import { contiene } from '../../nucleo/comparar.ts';
import { listaDe, numeroDe } from '../../nucleo/entrada.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { leerPorTandas } from '../../nucleo/respiro.ts';

/** The shop's own instalment plans as they stand today. What is late, and its interest, is never stored. */

const ESTADOS = ['vigente', 'pagado', 'anulado'] as const;
export type EstadoPlanPropio = (typeof ESTADOS)[number];

interface FilaPlan {
  id: number;
  numero: number;
  ventaId: number;
  ventaNumero: number;
  fecha: string;
  clienteId: number;
  cliente: string;
  telefono: string | null;
  documento: string | null;
  domicilio: string | null;
  /**
   * The price without interest; payments and returns are split between price and interest by its
   * ratio to the total.
   */
  capitalCentavos: number;
  interesCentavos: number;
  totalCentavos: number;
  cuotas: number;
  cuotaCentavos: number;
  frecuencia: Frecuencia;
  interesMensual: number;
  moraDiaria: number;
  estado: EstadoPlanPropio;
}

interface PlanConCuadro extends FilaPlan {
  /** What was sold, in a line. */
  articulos: string;
  /**
   * Money only: what returns took off is subtracted, though the instalments count it as paid.
   */
  pagadoCentavos: number;
  /** Of goods that came back, which nobody has to pay any more. */
  devueltoCentavos: number;
  /**
   * Zero unless the plan is `vigente`, as are the late amount and the late interest.
   */
  saldoCentavos: number;
  atrasadoCentavos: number;
  cuotasPagadas: number;
  proximoVencimiento: string | null;
  /**
   * Of the oldest instalment still owed, not a sum over the late ones.
   */
  diasAtraso: number;
  /** The late interest that is proposed; whoever collects decides. */
  moraCentavos: number;
  cuadro: CuotaPropia[];
}

export type ResumenPlanPropio = Omit<PlanConCuadro, 'documento' | 'domicilio' | 'moraDiaria' | 'cuadro'>;

export interface PlanPropio extends PlanConCuadro {
  /** The newest first. */
  pagos: PagoDeCuotas[];
  devoluciones: DevolucionDeCuotas[];
}

export interface FilaCuota {
  id: number;
  planId: number;
  numero: number;
  vencimiento: string;
  importeCentavos: number;
  pagadoCentavos: number;
  ultimoAviso: string | null;
}

export interface CuotaPropia extends Omit<FilaCuota, 'planId'>, DeudaDeCuota {}

/**
 * The part of a payment or return that went to one instalment, which is told by its number within
 * the plan, not by its id.
 */
export interface Imputacion {
  numero: number;
  importeCentavos: number;
}

export interface PagoDeCuotas {
  id: number;
  cobroId: number | null;
  fecha: string;
  medio: MedioCobro;
  importeCentavos: number;
  moraCentavos: number;
  usuario: string;
  aCuotas: Imputacion[];
  /**
   * True at most for the newest payment; pagosDe has the conditions.
   */
  deshacible: boolean;
}

/** What a return took off. */
export interface DevolucionDeCuotas {
  id: number;
  fecha: string;
  ventaId: number;
  ventaNumero: number;
  importeCentavos: number;
}

interface FiltroPlanes {
  estado?: string;
  /** A customer's name, phone or document, or the number of the plan or of its sale. */
  q?: string;
  clienteId?: number;
}

/** By the day of their next instalment, which puts the late ones first however old they are. */
export async function listarPlanesPropios(db: Base, filtro: FiltroPlanes = {}): Promise<ResumenPlanPropio[]> {
  // An unknown state is ignored and lists plans in every state, instead of failing.
  const estado = ESTADOS.find((e) => e === filtro.estado);
  const buscado = normalizarBusqueda(normalizarEspacios(filtro.q));
  // Anything but a whole number of up to nine digits gives null, and `numero = NULL` matches no
  // sale.
  const numero = /^[1-9]\d{0,8}$/.test(buscado) ? Number(buscado) : null;
  const coincide = sql`(
    p.cliente_id IN (SELECT id FROM clientes WHERE ${contiene(sql`concat(nombre, ' ', telefono, ' ', documento)`, buscado)})
    OR CAST(p.numero AS TEXT) = ${buscado}
    OR p.venta_id = (SELECT id FROM ventas WHERE numero = ${numero}))`;
  const condiciones = [
    estado ? sql`p.estado = ${estado}` : sql`1`,
    ...(filtro.clienteId ? [sql`p.cliente_id = ${filtro.clienteId}`] : []),
    ...(buscado ? [coincide] : []),
  ];
  // Running plans sort by the date of their first unpaid instalment. For the others IIF gives
  // NULL, which puts them last, newest first. The limit applies after this order, so running plans
  // are the last to be cut.
  const ids = columna<number>(
    db,
    sql`SELECT p.id FROM cuotas_planes p WHERE ${unir(condiciones, ' AND ')}
        ORDER BY IIF(p.estado = 'vigente', (
          SELECT vencimiento FROM cuotas_plan_cuotas
          WHERE plan_id = p.id AND pagado_centavos < importe_centavos ORDER BY numero LIMIT 1), NULL) NULLS LAST,
          p.id DESC
        LIMIT ${PLANES_POR_LISTA}`,
  );
  // The order found above survives because leerPlanes returns each batch in the order of its ids.
  const planes = await leerPorTandas(ids, (tanda) => leerPlanes(db, tanda), 100);
  return planes.map(({ documento, domicilio, moraDiaria, cuadro, ...resumen }) => resumen);
}

export function obtenerPlanPropio(db: Base, id: number): PlanPropio {
  const [plan] = leerPlanes(db, [id]);
  if (!plan) throw noEncontrado('ese plan de cuotas');
  // The date of the last return decides whether the newest payment can still be undone.
  const pagos = pagosDe(db, id, ultimaVuelta(db, plan.ventaId)?.fecha);
  return { ...plan, pagos, devoluciones: devolucionesDe(db, id) };
}

/**
 * The last return of what the plan paid for, also through exchanges. What it gave back went by what was paid until then,
 * whether it lowered the plan or not.
 */
export function ultimaVuelta(db: Base, ventaId: number): { numero: number; fecha: string } | undefined {
  // Starts at the plan's sale and follows its lines to the sales in which they came back, then the
  // lines of those in turn. UNION drops sales already visited, so the walk ends even if they lead
  // back to each other. Only sales with a negative total count as a return; an even exchange is
  // walked through but not reported.
  return fila(
    db,
    sql`WITH RECURSIVE suyas (id) AS (
          SELECT ${ventaId}
          UNION
          SELECT dv.id FROM suyas JOIN venta_items i ON i.venta_id = suyas.id JOIN ${vueltasDeRenglon(sql`i.id`)})
        SELECT numero, fecha FROM ventas WHERE id IN (SELECT id FROM suyas) AND total_centavos < 0
        ORDER BY fecha DESC, id DESC LIMIT 1`,
  );
}

/** For a customer's record, which the account doesn't tell of them. */
export function debeCuotasPropias(db: Base, clienteId: number): string | undefined {
  // Names one running plan, even if the customer has several.
  const numero = dato<number>(
    db,
    sql`SELECT numero FROM cuotas_planes WHERE cliente_id = ${clienteId} AND estado = 'vigente'`,
  );
  return numero === undefined ? undefined : `cuotas del plan N.º ${numero}`;
}

/**
 * Needs the instalments table under the alias `k`.
 */
export const COLUMNAS_CUOTA = sql`
  k.id, k.plan_id AS planId, k.numero, k.vencimiento, k.importe_centavos AS importeCentavos,
  k.pagado_centavos AS pagadoCentavos, k.ultimo_aviso AS ultimoAviso`;

/**
 * `hoy` comes from the caller, so that a whole list is measured against the same day.
 */
export function aCuota(cuota: FilaCuota, moraDiaria: number, hoy: string): CuotaPropia {
  const { id, numero, vencimiento, importeCentavos, pagadoCentavos, ultimoAviso } = cuota;
  const { saldoCentavos, estado, diasAtraso, moraCentavos } = deudaDeCuota(cuota, moraDiaria, hoy);
  // Field by field: a list makes thousands of these, and spreading a row costs more than reading it.
  return {
    id,
    numero,
    vencimiento,
    importeCentavos,
    pagadoCentavos,
    ultimoAviso,
    saldoCentavos,
    estado,
    diasAtraso,
    moraCentavos,
  };
}

/** In the order of the ids. */
function leerPlanes(db: Base, ids: readonly number[]): PlanConCuadro[] {
  // json_each gives each id its position as `j.key`, which sets the order. An id without a plan
  // yields no row, and obtenerPlanPropio turns that into its not-found error.
  const planes = filas<FilaPlan>(
    db,
    sql`SELECT p.id, p.numero, p.venta_id AS ventaId, v.numero AS ventaNumero, p.fecha, p.cliente_id AS clienteId,
               c.nombre AS cliente, c.telefono, c.documento, c.direccion AS domicilio,
               p.capital_centavos AS capitalCentavos, p.interes_centavos AS interesCentavos,
               p.total_centavos AS totalCentavos, p.cuotas, p.cuota_centavos AS cuotaCentavos, p.frecuencia,
               p.interes_mensual AS interesMensual, p.mora_diaria AS moraDiaria, p.estado
        FROM json_each(${JSON.stringify(ids)}) j JOIN cuotas_planes p ON p.id = j.value
        JOIN ventas v ON v.id = p.venta_id JOIN clientes c ON c.id = p.cliente_id ORDER BY j.key`,
  );
  // The order by `numero` matters beyond display: comoVa takes the first unpaid one as the next
  // due, and payments are spread in this order.
  const cuotas = agruparPor(
    filas<FilaCuota>(
      db,
      sql`SELECT ${COLUMNAS_CUOTA} FROM cuotas_plan_cuotas k WHERE plan_id IN ${conjunto(ids)} ORDER BY plan_id, numero`,
    ),
    (cuota) => cuota.planId,
  );
  // The dearest lines first, because only three are named in `articulos`. Lines that came back
  // have a negative quantity and are left out.
  const vendido = filasDeCada<{ nombre: string; cantidad: number }>(
    db,
    sql`SELECT venta_id AS de, nombre, cantidad FROM venta_items
        WHERE venta_id IN ${conjunto(planes.map((p) => p.ventaId))} AND cantidad > 0
        ORDER BY total_centavos DESC, id`,
  );
  // Annulled returns are inactive and don't count.
  const devuelto = filasDeCada<{ importe: number }>(
    db,
    sql`SELECT plan_id AS de, importe_centavos AS importe FROM cuotas_pagos
        WHERE plan_id IN ${conjunto(ids)} AND activo = 1 AND venta_id IS NOT NULL`,
  );
  const hoy = dentroDe(0);
  return planes.map((plan) => ({
    ...plan,
    ...comoVa(
      plan,
      cuotas.get(plan.id) ?? [],
      sumarPor(devuelto.get(plan.id) ?? [], (d) => d.importe),
      hoy,
    ),
    articulos: (vendido.get(plan.ventaId) ?? [])
      .slice(0, 3)
      .map(({ nombre, cantidad }) => (cantidad === 1 ? nombre : `${formatearNumero(cantidad)} × ${nombre}`))
      .join(', '),
  }));
}

function comoVa(
  { estado, moraDiaria }: FilaPlan,
  cuotas: readonly FilaCuota[],
  devueltoCentavos: number,
  hoy: string,
) {
  const vigente = estado === 'vigente';
  // A plan that is paid or annulled gets a daily rate of 0, so no late interest is worked out for
  // it.
  const cuadro = cuotas.map((cuota) => aCuota(cuota, vigente ? moraDiaria : 0, hoy));
  // Empty for a plan that isn't running, which makes its sums zero and its next due date null,
  // whatever its instalments say.
  const debidas = vigente ? cuadro.filter((c) => c.saldoCentavos > 0) : [];
  // A return is added to the paid amount of the instalments, so it is subtracted to leave the
  // money alone: 50000 marked as paid with 20000 returned means that 30000 was collected.
  return {
    cuadro,
    pagadoCentavos: sumarPor(cuadro, (c) => c.pagadoCentavos) - devueltoCentavos,
    devueltoCentavos,
    cuotasPagadas: cuadro.filter((c) => c.estado === 'pagada').length,
    saldoCentavos: sumarPor(debidas, (c) => c.saldoCentavos),
    atrasadoCentavos: sumarPor(debidas, (c) => (c.diasAtraso > 0 ? c.saldoCentavos : 0)),
    moraCentavos: sumarPor(debidas, (c) => c.moraCentavos),
    proximoVencimiento: debidas[0]?.vencimiento ?? null,
    diasAtraso: debidas[0]?.diasAtraso ?? 0,
  };
}

/**
 * Only the newest payment can be undone, while its shift is open and if no return came at the same
 * time or later. Without a return, `vuelta` is '', and any date sorts after it. A payment with no
 * cash record has no shift, so `cerrada` is null and doesn't block it.
 */
function pagosDe(db: Base, planId: number, vuelta = ''): PagoDeCuotas[] {
  return filas<Omit<PagoDeCuotas, 'aCuotas' | 'deshacible'> & { aCuotas: string; cerrada: string | null }>(
    db,
    sql`SELECT p.id, p.cobro_id AS cobroId, p.fecha, p.medio, p.importe_centavos AS importeCentavos,
               p.mora_centavos AS moraCentavos,
               COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario, p.a_cuotas AS aCuotas, caja.cerrada
        FROM cuotas_pagos p
        LEFT JOIN usuarios u ON u.id = p.usuario_id
        LEFT JOIN cobros c ON c.id = p.cobro_id LEFT JOIN cajas caja ON caja.id = c.caja_id
        WHERE p.plan_id = ${planId} AND p.activo = 1 AND p.venta_id IS NULL ORDER BY p.id DESC`,
  ).map(({ cerrada, aCuotas, ...pago }, lugar) => ({
    ...pago,
    aCuotas: leerImputaciones(aCuotas),
    deshacible: lugar === 0 && cerrada === null && pago.fecha > vuelta,
  }));
}

/**
 * The inner join with `ventas` leaves ordinary payments out, as their venta_id is NULL.
 */
function devolucionesDe(db: Base, planId: number): DevolucionDeCuotas[] {
  return filas(
    db,
    sql`SELECT p.id, p.fecha, v.id AS ventaId, v.numero AS ventaNumero, p.importe_centavos AS importeCentavos
        FROM cuotas_pagos p JOIN ventas v ON v.id = p.venta_id
        WHERE p.plan_id = ${planId} AND p.activo = 1 ORDER BY p.id DESC`,
  );
}

/**
 * Turns the JSON text of `a_cuotas` back into parts, passing each value through numeroDe instead
 * of trusting its stored type.
 */
export function leerImputaciones(guardadas: string): Imputacion[] {
  return listaDe(leerJson(guardadas)).map((i) => ({
    numero: numeroDe(i.numero),
    importeCentavos: numeroDe(i.importeCentavos),
  }));
}
