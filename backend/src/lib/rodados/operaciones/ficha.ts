/*
 * Loads operations and works out their money, and holds the guards and the writer that the changes
 * go through. `leerOperaciones` runs one query for the operations with their unit and buyer, then
 * one each for trade-ins, payments and plans of all of them, and `aOperacion` joins the results.
 * Total, covered and missing amounts are derived on each read and not stored, so a change has to
 * be read back to see its effect. The profit is worked out only for those who may see costs.
 */
import { comisionConsignacion } from '#shared/agencia.ts';
import {
  convertirSiSePuede,
  type EstadoOperacion,
  type Moneda,
  type NOMBRE_A_CARGO,
  type Nombrable,
  nombreUnidad,
  type Origen,
  totalDeOperacion,
} from '#shared/rodados.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, type Columnas, conjunto, filas, filasDeCada, type Sql, sql } from '../../../db/sql.ts';
import type { MedioCobro } from '../../caja/cobros.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { cotizacionDolar } from '../config.ts';
import { ahora, hoy } from '../entrada.ts';
import { type EstadoPlan, sumasDeCuotas } from '../financiacion/cuotas.ts';
import { contratoDe, type FilaContrato } from '../unidades/fila.ts';
import { type Gastado, gastado, gastosEn } from '../unidades/gastos.ts';

/** The sale of one unit to one buyer. Every amount is in its currency, but for what a payment was made in. */
export interface Operacion {
  id: number;
  numero: number;
  fecha: string;
  unidadId: number;
  unidad: string;
  dominio: string | null;
  clienteId: number;
  cliente: string;
  telefono: string | null;
  documento: string | null;
  domicilio: string | null;
  moneda: Moneda;
  precioCentavos: number;
  gastosTransferenciaCentavos: number;
  gastosACargo: keyof typeof NOMBRE_A_CARGO;
  creditoTerceroCentavos: number;
  creditoTerceroEntidad: string | null;
  /** Of the outside credit, what its lender hasn't paid the dealership yet. */
  creditoPendienteCentavos: number;
  /** What its plans cover: a whole capital, but of one that was annulled only what was paid of it. */
  financiadoCentavos: number;
  /** Of that, what plans that were annulled brought in. */
  deOtrosPlanesCentavos: number;
  /** Collected in instalments, interest included, and not given back. */
  enCuotasCentavos: number;
  estado: EstadoOperacion;
  reservaHasta: string | null;
  boletoFecha: string | null;
  anuladaMotivo: string | null;
  notas: string | null;
  /**
   * Stored as JSON in one column; null until the delivery, and again once that is undone.
   */
  entrega: Entrega | null;
  usuario: string;
  /**
   * Only those that still stand, unlike the payments.
   */
  tomas: Toma[];
  /** Those that were undone too. */
  pagos: PagoOperacion[];
  /**
   * The one that isn't annulled, if there is one.
   */
  plan: PlanDeOperacion | null;
  /**
   * The price, plus the transfer costs when the buyer bears them.
   */
  totalCentavos: number;
  /** By trade-ins, payments, the outside credit and the dealership's own plan. */
  cubiertoCentavos: number;
  pagadoCentavos: number;
  /**
   * Stops at 0. What was covered beyond the total shows in `excesoDe` instead.
   */
  faltaCentavos: number;
  /** null without cost visibility, and when it takes a quote that is missing. */
  gananciaCentavos: number | null;
}

export interface Entrega {
  fecha: string;
  km: number | null;
  llaves: number | null;
  conPapeles: boolean;
  detalle: string | null;
}

interface Toma {
  id: number;
  unidadId: number;
  unidad: string;
  dominio: string | null;
  valorCentavos: number;
}

/** Its amounts are positive also for a refund. */
export interface PagoOperacion {
  id: number;
  fecha: string;
  /**
   * The sign comes from here: sums have to subtract a `devolucion` themselves.
   */
  tipo: 'sena' | 'pago' | 'credito' | 'devolucion';
  medio: MedioCobro;
  moneda: Moneda;
  importeCentavos: number;
  cotizacion: number | null;
  /**
   * In the sale's currency, rounded to a centavo: US$ 0,10 at 1000.555 count as 10,006.
   */
  equivalenteCentavos: number;
  usuario: string;
  activo: boolean;
}

interface PlanDeOperacion {
  id: number;
  capitalCentavos: number;
  cuotas: number;
  cuotaCentavos: number;
  estado: EstadoPlan;
  saldoCentavos: number;
  atrasadoCentavos: number;
}

/**
 * Costs are off unless asked for, so the guards below give operations whose profit is null.
 * Callers that answer a user read again with `conCostos`.
 */
export function obtenerOperacion(db: Base, id: number, conCostos = false): Operacion {
  const [operacion] = leerOperaciones(db, sql`WHERE o.id = ${id}`, conCostos);
  if (!operacion) throw noEncontrado('esa operación');
  return operacion;
}

/** Where every change to an operation starts. */
export function operacionAbierta(db: Base, id: number): Operacion {
  const operacion = obtenerOperacion(db, id);
  if (operacion.estado === 'anulada') throw operacionAnulada();
  return operacion;
}

/** For what is agreed, which the delivery settles. */
export function operacionSinEntregar(db: Base, id: number): Operacion {
  // Adds to the check for annulment, so a caller needs just one of the two guards.
  const operacion = operacionAbierta(db, id);
  if (operacion.estado === 'entregada') throw new ErrorUsuario('La operación ya se entregó.');
  return operacion;
}

export const operacionAnulada = () => new ErrorUsuario('Esa operación está anulada.');

/** How much more than its total the buyer has covered. */
export const excesoDe = (o: Operacion) => Math.max(0, o.cubiertoCentavos - o.totalCentavos);

export const valorDeTomas = (tomas: readonly Toma[]) => sumarPor(tomas, (t) => t.valorCentavos);

export function escribirOperacion(db: Base, id: number, columnas: Columnas): void {
  // The timestamp comes after the spread, so the columns passed in can't replace it.
  actualizar(db, 'operaciones', id, { ...columnas, actualizado: ahora() });
}

/** `cuales` is the query's end, from its WHERE on: the operation is `o`, its unit `u` and its buyer `c`. */
export function leerOperaciones(db: Base, cuales: Sql, conCostos: boolean): Operacion[] {
  // In SQLite, CROSS JOIN with a condition matches like an inner join but keeps the tables in this
  // order, so the operations are read first. The user is a LEFT JOIN, since an operation without
  // one must still appear. On a unit sold for a commission, expenses marked `descuenta_dueno` are
  // left out of the sum, and so don't lower the dealership's profit.
  const leidas = filas<FilaOperacion>(
    db,
    sql`SELECT o.*, u.marca, u.modelo, u.version, u.anio, u.dominio, u.moneda AS moneda_unidad, u.costo_centavos,
               u.origen, u.consig_comision_tipo, u.consig_comision_valor, u.consig_vence,
               ${PARTE_LIQUIDADA} AS parte_liquidada, ${gastado(sql`NOT (g.descuenta_dueno AND ${POR_COMISION})`)},
               ${EN_CUOTAS} AS en_cuotas, c.nombre AS cliente, c.telefono, c.documento, c.direccion,
               COALESCE(quien.nombre, 'AUTOMÁTICO') AS usuario
        FROM operaciones o
        CROSS JOIN unidades u ON u.id = o.unidad_id
        CROSS JOIN clientes c ON c.id = o.cliente_id
        LEFT JOIN usuarios quien ON quien.id = o.usuario_id
        ${cuales}`,
  );
  // The ids are gathered once, so a list of any length takes the same three further queries.
  const ids = conjunto(leidas.map((f) => f.id));
  const [tomas, pagos, plan] = [tomasDe(db, ids), pagosDe(db, ids), planesDe(db, ids)];
  const deHoy = cotizacionDolar(db)?.valor;
  return leidas.map((f) => {
    const suyos = pagos(f.id);
    // The quote for the profit is that of the newest payment in force that has one, then the
    // contract's, then today's. Payments come in order of id, so the last is the newest. With 1100
    // followed by a mistaken 110, the 110 rules until that payment is undone, and then 1100 does
    // again.
    const suya = suyos.findLast((p) => p.activo && p.cotizacion !== null)?.cotizacion ?? f.cotizacion;
    return aOperacion(f, {
      tomas: tomas(f.id),
      pagos: suyos,
      plan: plan(f.id),
      gananciaCentavos: conCostos ? gananciaDe(f, suya ?? deHoy) : null,
    });
  });
}

/** Whether the unit is its owner's: the dealership earns a commission, and the rest is theirs, paid or not. */
const POR_COMISION = sql`(u.origen = 'consignacion' AND u.consig_comision_valor IS NOT NULL)`;

/** How much of the price was the commission, as it was settled with the owner last. */
const PARTE_LIQUIDADA = sql`(
  SELECT 1.0 * comision_centavos / precio_centavos FROM consignacion_liquidaciones
  WHERE unidad_id = u.id AND operacion_id = o.id AND activo = 1
    AND precio_operacion_centavos = o.precio_centavos ORDER BY id DESC LIMIT 1)`;

/**
 * Plans that were annulled count too, as what was collected on them stays until it is given back.
 * TOTAL yields 0 where SUM would yield NULL for no rows.
 */
const EN_CUOTAS = sql`(
  SELECT TOTAL(IIF(r.tipo = 'devolucion', -r.equivalente_centavos, r.equivalente_centavos))
  FROM planes_financiacion p JOIN plan_pagos r ON r.plan_id = p.id
  WHERE p.operacion_id = o.id AND r.activo = 1)`;

interface FilaOperacion extends Nombrable, Gastado, FilaContrato {
  id: number;
  numero: number;
  fecha: string;
  unidad_id: number;
  cliente_id: number;
  moneda: Moneda;
  precio_centavos: number;
  gastos_transferencia_centavos: number;
  gastos_a_cargo: Operacion['gastosACargo'];
  credito_tercero_centavos: number;
  credito_tercero_entidad: string | null;
  financiado_centavos: number;
  en_cuotas: number;
  estado: EstadoOperacion;
  reserva_hasta: string | null;
  boleto_fecha: string | null;
  /** That of the contract's day. */
  cotizacion: number | null;
  origen: Origen;
  /**
   * A fraction, for which the query multiplies by 1.0 to avoid an integer division. It is null
   * without a settlement in force, and also once the sale's price has changed since.
   */
  parte_liquidada: number | null;
  entrega: string | null;
  anulada_motivo: string | null;
  notas: string | null;
  dominio: string | null;
  moneda_unidad: Moneda;
  costo_centavos: number;
  cliente: string;
  telefono: string | null;
  documento: string | null;
  direccion: string | null;
  usuario: string;
}

/**
 * A price of 100,000 with 5,000 of costs on the buyer makes a total of 105,000. A trade-in of
 * 30,000, 10,006 paid and 20,000 of credit still to come cover 60,006, which leaves 44,994
 * missing.
 */
function aOperacion(
  f: FilaOperacion,
  { tomas, pagos, plan, gananciaCentavos }: Pick<Operacion, 'tomas' | 'pagos' | 'plan' | 'gananciaCentavos'>,
): Operacion {
  const precio = {
    precioCentavos: f.precio_centavos,
    gastosTransferenciaCentavos: f.gastos_transferencia_centavos,
    gastosACargo: f.gastos_a_cargo,
  };
  const total = totalDeOperacion(precio);
  // Undone payments stay in the list that is returned, but count in none of the sums.
  const activos = pagos.filter((p) => p.activo);
  const pagado = sumarPor(activos, (p) => (p.tipo === 'devolucion' ? -1 : 1) * p.equivalenteCentavos);
  const delCredito = sumarPor(activos, (p) => (p.tipo === 'credito' ? p.equivalenteCentavos : 0));
  // A payment of the lender's moves its amount from pending to paid, and what is covered stays the
  // same: of 30,000, once 10,000 came in, 20,000 are pending. If the lender pays slightly more
  // than agreed, this stops at 0.
  const creditoPendiente = Math.max(0, f.credito_tercero_centavos - delCredito);
  const cubierto = valorDeTomas(tomas) + pagado + creditoPendiente + f.financiado_centavos;
  // `deOtrosPlanesCentavos` is what remains of the financed amount after the current plan's
  // capital, or all of it when there is no plan.
  return {
    id: f.id,
    numero: f.numero,
    fecha: f.fecha,
    unidadId: f.unidad_id,
    unidad: nombreUnidad(f),
    dominio: f.dominio,
    clienteId: f.cliente_id,
    cliente: f.cliente,
    telefono: f.telefono,
    documento: f.documento,
    domicilio: f.direccion,
    moneda: f.moneda,
    creditoTerceroCentavos: f.credito_tercero_centavos,
    creditoTerceroEntidad: f.credito_tercero_entidad,
    creditoPendienteCentavos: creditoPendiente,
    financiadoCentavos: f.financiado_centavos,
    deOtrosPlanesCentavos: f.financiado_centavos - (plan?.capitalCentavos ?? 0),
    enCuotasCentavos: f.en_cuotas,
    estado: f.estado,
    reservaHasta: f.reserva_hasta,
    boletoFecha: f.boleto_fecha,
    anuladaMotivo: f.anulada_motivo,
    notas: f.notas,
    entrega: f.entrega === null ? null : JSON.parse(f.entrega),
    usuario: f.usuario,
    tomas,
    pagos,
    plan,
    totalCentavos: total,
    cubiertoCentavos: cubierto,
    pagadoCentavos: pagado,
    faltaCentavos: Math.max(0, total - cubierto),
    gananciaCentavos,
    ...precio,
  };
}

/**
 * The buyer's transfer costs are neither income nor expense here; they lower the profit only when
 * the dealership bears them. A unit that cost 60,000 and sells for 100,000 leaves 40,000 even with
 * 5,000 of costs on the buyer.
 */
function gananciaDe(f: FilaOperacion, cotizacion: number | undefined): number | null {
  const deja = loQueDeja(f, cotizacion);
  if (deja === null) return null;
  const transferencia = f.gastos_a_cargo === 'agencia' ? f.gastos_transferencia_centavos : 0;
  return deja - gastosEn(f, f.moneda, cotizacion) - transferencia;
}

/** Of its price. The commission of a unit that is its owner's is as it was settled with them, or else as agreed. */
function loQueDeja(f: FilaOperacion, cotizacion: number | undefined): number | null {
  const enSuMoneda = (centavos: number) =>
    convertirSiSePuede(centavos, f.moneda_unidad, f.moneda, cotizacion);
  // False for a unit of another origin, and empty for a consignment without a contract; both are
  // then reckoned as the dealership's own, by price less cost. A cost of 1000 US cents at 1200
  // takes 1,200,000 from a price of 1,500,000 and leaves 300,000.
  const contrato = f.origen === 'consignacion' && contratoDe(f);
  if (!contrato) {
    const costo = enSuMoneda(f.costo_centavos);
    return costo === null ? null : f.precio_centavos - costo;
  }
  // What was settled goes before what the contract says. Being a share of the price, it needs no
  // quote.
  if (f.parte_liquidada !== null) return Math.round(f.precio_centavos * f.parte_liquidada);
  // A fixed commission is in the unit's currency, so it may need a quote and give null without
  // one; the other kind is worked out straight from the sale's price.
  return contrato.comisionTipo === 'fija'
    ? enSuMoneda(contrato.comisionValor)
    : comisionConsignacion(contrato, f.precio_centavos);
}

/**
 * Loads the trade-ins of all the ids at once and returns a lookup by operation, which gives an
 * empty list where there are none. `pagosDe` and `planesDe` follow the same pattern.
 */
function tomasDe(db: Base, ids: Sql): (operacionId: number) => Toma[] {
  const tomas = filasDeCada<Omit<Toma, 'unidad'> & Nombrable>(
    db,
    sql`SELECT t.operacion_id AS de, t.id, t.unidad_id AS unidadId, t.valor_centavos AS valorCentavos,
               u.marca, u.modelo, u.version, u.anio, u.dominio
        FROM operacion_tomas t JOIN unidades u ON u.id = t.unidad_id
        WHERE t.operacion_id IN ${ids} AND t.activo = 1 ORDER BY t.id`,
  );
  return (operacionId) =>
    (tomas.get(operacionId) ?? []).map((t) => ({
      id: t.id,
      unidadId: t.unidadId,
      unidad: nombreUnidad(t),
      dominio: t.dominio,
      valorCentavos: t.valorCentavos,
    }));
}

/**
 * Not filtered by `activo`, because undone payments are shown too. The column arrives as 0 or 1
 * under another name and is turned into the boolean that the interface promises.
 */
function pagosDe(db: Base, ids: Sql): (operacionId: number) => PagoOperacion[] {
  const pagos = filasDeCada<Omit<PagoOperacion, 'activo'> & { enPie: 0 | 1 }>(
    db,
    sql`SELECT p.operacion_id AS de, p.id, p.fecha, p.tipo, p.medio, p.moneda,
               p.importe_centavos AS importeCentavos, p.cotizacion, p.equivalente_centavos AS equivalenteCentavos,
               COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario, p.activo AS enPie
        FROM operacion_pagos p LEFT JOIN usuarios u ON u.id = p.usuario_id
        WHERE p.operacion_id IN ${ids} ORDER BY p.id`,
  );
  return (operacionId) =>
    (pagos.get(operacionId) ?? []).map(({ enPie, ...pago }) => Object.assign(pago, { activo: enPie === 1 }));
}

/**
 * The join yields one row per instalment, and the grouping folds them into one per plan, with the
 * sums taken as of today. Annulled plans are left out here; what they brought in is still within
 * `financiado_centavos`.
 */
function planesDe(db: Base, ids: Sql): (operacionId: number) => PlanDeOperacion | null {
  const planes = filasDeCada<PlanDeOperacion>(
    db,
    sql`SELECT p.operacion_id AS de, p.id, p.capital_centavos AS capitalCentavos, p.cuotas,
               p.cuota_centavos AS cuotaCentavos, p.estado,
               ${sumasDeCuotas(hoy())}
        FROM planes_financiacion p CROSS JOIN plan_cuotas q ON q.plan_id = p.id
        WHERE p.operacion_id IN ${ids} AND p.estado <> 'anulado' GROUP BY p.operacion_id, p.id`,
  );
  return (operacionId) => planes.get(operacionId)?.[0] ?? null;
}
