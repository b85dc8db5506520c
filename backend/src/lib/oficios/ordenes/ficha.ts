/*
 * Reads orders out of the database in the shape the rest of the program uses. leerResumenes holds
 * the one big query for headers; the single order, the list and the vehicle's history each pass it
 * a condition. Lines come separately from renglonesPorOrden, which serves many orders in one
 * query, and obtenerOrden adds them and the panels to the header. Rows switched off with activo =
 * 0 are left out of orders, lines and panels.
 */
import { haceDias, normalizarEspacios } from '#shared/formato.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import {
  type AccionPieza,
  ESTADOS_ABIERTOS,
  ESTADOS_ORDEN,
  type EstadoOrden,
  nombreVehiculo,
  normalizarPatente,
  type Recepcion,
} from '#shared/vehiculos.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, filas, lista, type Sql, sql, unir } from '../../../db/sql.ts';
import { ES_MERCADERIA } from '../../catalogo/variantes.ts';
import { contiene } from '../../nucleo/comparar.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { CLIENTE_DE_ORDEN, vehiculoCoincide } from '../vehiculos.ts';
import { recepcionGuardada } from './recepcion.ts';

export interface RenglonOrden {
  id: number;
  /** Goods or labour, by what is known of it today. */
  tipo: 'articulo' | 'trabajo';
  /** What keeps none may turn out to be a job: whoever did it is written down. */
  llevaStock: boolean;
  /** null for a line of free text. */
  varianteId: number | null;
  /**
   * Comes through the variant, so it is null whenever varianteId is.
   */
  productoId: number | null;
  descripcion: string;
  unidad: Unidad;
  cantidad: number;
  precioCentavos: number;
  /**
   * 0 for what the customer brought, whatever price the row holds.
   */
  totalCentavos: number;
  mecanico: string | null;
  /** The customer brought it: it is shown and never sold. */
  delCliente: boolean;
  /**
   * The subscription that covers the line, or null; a line read with one is stored at price 0.
   */
  abonoId: number | null;
}

/** Of the line `i`: what was written down as a job may have turned out to be goods since. */
export const TIPO = sql`
  IIF(EXISTS (SELECT 1 FROM variantes v JOIN productos p ON p.id = v.producto_id
              WHERE v.id = i.variante_id AND ${ES_MERCADERIA}), 'articulo', i.tipo)`;

export interface Pieza {
  id: number;
  pieza: string;
  accion: AccionPieza;
  /**
   * True whenever accion is 'pintar', even if the stored flag says 0.
   */
  pintar: boolean;
}

export interface Siniestro {
  aseguradoraId: number | null;
  aseguradora: string | null;
  /**
   * Kept in the order's siniestro column; numero on the order itself is the order's own number.
   */
  numero: string | null;
  perito: string | null;
  inspeccion: string | null;
  franquiciaCentavos: number;
}

interface CabeceraOrden {
  id: number;
  numero: number;
  estado: EstadoOrden;
  vehiculoId: number;
  vehiculo: string;
  patente: string | null;
  /**
   * The customer that CLIENTE_DE_ORDEN picks, which need not be read as the row's cliente_id.
   */
  clienteId: number;
  cliente: string;
  telefono: string | null;
  km: number | null;
  pedido: string | null;
  observaciones: string | null;
  prometido: string | null;
  /**
   * When the order was opened, from its creado column.
   */
  ingreso: string;
  terminado: string | null;
  entregado: string | null;
  /**
   * Not null once the order is charged. That can happen before delivery, so it has to be checked
   * apart from the state.
   */
  ventaId: number | null;
  ventaNumero: number | null;
  proximoKm: number | null;
  proximaFecha: string | null;
  avisadoListo: string | null;
  usuario: string | null;
  diagnostico: string | null;
  aprobado: string | null;
  aprobadoComo: string | null;
  garantiaDias: number | null;
  garantiaKm: number | null;
  /**
   * null when no claim field holds anything.
   */
  siniestro: Siniestro | null;
  recepcion: Recepcion | null;
  /**
   * In lists it is added up by the query; obtenerOrden replaces it with the sum of the lines it
   * has read.
   */
  totalCentavos: number;
}

export interface ResumenOrden extends CabeceraOrden {
  cantidadRenglones: number;
}

export interface VisitaAlTaller extends ResumenOrden {
  /**
   * The descriptions of the visit's lines in one text, empty if it has none.
   */
  detalle: string;
}

export interface Orden extends CabeceraOrden {
  piezas: Pieza[];
  renglones: RenglonOrden[];
}

/**
 * Also fails for an order that was switched off, because leerResumenes does not return it.
 */
export function obtenerOrden(db: Base, id: number): Orden {
  const [resumen] = leerResumenes(db, sql`o.id = ${id}`);
  if (!resumen) throw noEncontrado('esa orden');
  // The count is dropped because the full order carries the lines themselves.
  const { cantidadRenglones: _, ...cabecera } = resumen;
  const renglones = renglonesDe(db, id);
  return { ...cabecera, piezas: piezasDe(db, id), renglones, totalCentavos: totalDe(renglones) };
}

interface FiltroOrdenes {
  /** "abiertas" or a state; anything else is all of them. */
  estado: unknown;
  /**
   * Taken as it comes from the request; normalizarEspacios decides whether there is anything to
   * search for.
   */
  q: unknown;
  /** How far back the delivered and the cancelled ones go. */
  dias: number;
}

export function listarOrdenes(db: Base, { estado, q, dias }: FiltroOrdenes): ResumenOrden[] {
  // A state that is not known gives an empty list, and the condition on state is then not added at
  // all.
  const estados = estado === 'abiertas' ? ESTADOS_ABIERTOS : ESTADOS_ORDEN.filter((e) => e === estado);
  const condiciones = [sql`o.activo = 1`];
  if (estados.length > 0) condiciones.push(sql`o.estado IN (${lista(estados)})`);
  // The cut-off applies only when one of these two states is asked for by name, and goes by the
  // last change, not by the opening date.
  if (estado === 'entregada' || estado === 'cancelada')
    condiciones.push(sql`o.actualizado >= ${haceDias(dias)}`);
  if (normalizarEspacios(q)) condiciones.push(ordenCoincide(q));
  // The inner query picks the 300 newest ids before the joins and the sums per order are done.
  // leerResumenes sorts again, since IN does not keep an order.
  return leerResumenes(
    db,
    sql`o.id IN (SELECT o.id FROM ordenes_trabajo o WHERE ${unir(condiciones, ' AND ')}
                 ORDER BY o.creado DESC, o.id DESC LIMIT 300)`,
  );
}

/**
 * Has no limit on the number of visits, and leaves out the cancelled ones.
 */
export function historialVehiculo(db: Base, vehiculoId: number): VisitaAlTaller[] {
  const ordenes = leerResumenes(db, sql`o.vehiculo_id = ${vehiculoId} AND o.estado <> 'cancelada'`);
  // One query brings the lines of all visits, instead of one query for each.
  const renglones = renglonesPorOrden(
    db,
    ordenes.map((o) => o.id),
  );
  return ordenes.map((orden) => ({
    ...orden,
    detalle: (renglones.get(orden.id) ?? []).map((r) => r.descripcion).join(' · '),
  }));
}

export function renglonesDe(db: Base, ordenId: number): RenglonOrden[] {
  return renglonesPorOrden(db, [ordenId]).get(ordenId) ?? [];
}

export function renglonesPorOrden(db: Base, ordenIds: readonly number[]): Map<number, RenglonOrden[]> {
  // Each id starts with an empty list, so an order without lines is still in the map.
  const porOrden = new Map(ordenIds.map((id): [number, RenglonOrden[]] => [id, []]));
  const leidos = filas<
    Omit<RenglonOrden, 'llevaStock' | 'delCliente' | 'totalCentavos'> & {
      ordenId: number;
      llevaStock: 0 | 1 | null;
      delCliente: 0 | 1;
    }
  >(
    db,
    sql`SELECT i.orden_id AS ordenId, i.id, ${TIPO} AS tipo, i.variante_id AS varianteId, p.id AS productoId, i.descripcion,
               p.controla_stock AS llevaStock, p.unidad, i.cantidad, i.precio_centavos AS precioCentavos, i.mecanico,
               i.del_cliente AS delCliente, i.abono_id AS abonoId
        FROM orden_items i LEFT JOIN variantes v ON v.id = i.variante_id LEFT JOIN productos p ON p.id = v.producto_id
        WHERE i.orden_id IN ${conjunto(ordenIds)} AND i.activo = 1 ORDER BY i.orden, i.id`,
  );
  // The flags arrive as 0, 1 or null and leave as booleans. A line of free text has no product, so
  // its llevaStock is null and becomes false.
  for (const { ordenId, ...r } of leidos) {
    porOrden.get(ordenId)?.push({
      ...r,
      llevaStock: r.llevaStock === 1,
      unidad: unidadDe(r.unidad),
      totalCentavos: r.delCliente ? 0 : totalRenglon(r.precioCentavos, r.cantidad),
      delCliente: r.delCliente === 1,
    });
  }
  return porOrden;
}

export function totalDe(renglones: readonly RenglonOrden[]): number {
  return sumarPor(renglones, (r) => r.totalCentavos);
}

function piezasDe(db: Base, ordenId: number): Pieza[] {
  return filas<Omit<Pieza, 'pintar'> & { pintar: 0 | 1 }>(
    db,
    sql`SELECT id, pieza, accion, pintar FROM orden_piezas WHERE orden_id = ${ordenId} AND activo = 1 ORDER BY orden, id`,
  ).map((p) => ({ ...p, pintar: p.accion === 'pintar' || p.pintar === 1 }));
}

/**
 * Matches the vehicle, the customer's name or the exact order number: "12" finds number 12 through
 * the last condition, but not 120. When normalizarPatente gives null the condition is a plain 1,
 * which lets every order through.
 */
function ordenCoincide(q: unknown): Sql {
  if (normalizarPatente(q) === null) return sql`1`;
  return sql`(o.vehiculo_id IN (SELECT v.id FROM vehiculos v WHERE ${vehiculoCoincide(q)})
              OR ${CLIENTE_DE_ORDEN} IN (SELECT id FROM clientes WHERE ${contiene(sql`nombre`, q)})
              OR CAST(o.numero AS TEXT) = ${normalizarEspacios(q)})`;
}

/**
 * The row before aResumen reshapes it: the vehicle is still in parts, the claim is loose columns
 * and the reception sheet is text.
 */
type FilaOrden = Omit<ResumenOrden, 'vehiculo' | 'siniestro' | 'recepcion'> &
  Omit<Siniestro, 'numero'> & {
    marca: string;
    modelo: string;
    anio: number | null;
    siniestro: string | null;
    recepcion: string | null;
  };

/** The newest first. */
function leerResumenes(db: Base, cuales: Sql): ResumenOrden[] {
  // Shared by the total and the count. It refers to o.id, so it only works inside a query that
  // names the order o.
  const suyos = sql`FROM orden_items WHERE orden_id = o.id AND activo = 1`;
  // Each line is rounded before adding: half a unit at 333 cents is 166.5 and counts as 167. TOTAL
  // gives 0 where SUM would give null for an order without lines. The condition is joined with
  // AND, so one containing OR must bring its own brackets. The insurer, sale and user are
  // optional; the vehicle and customer must exist for the order to appear.
  return filas<FilaOrden>(
    db,
    sql`SELECT o.id, o.numero, o.estado, o.vehiculo_id AS vehiculoId, v.marca, v.modelo, v.anio, v.patente,
               c.id AS clienteId, c.nombre AS cliente, c.telefono, o.km, o.pedido, o.observaciones, o.prometido,
               o.creado AS ingreso, o.terminado, o.entregado, o.venta_id AS ventaId, venta.numero AS ventaNumero,
               o.proximo_km AS proximoKm, o.proxima_fecha AS proximaFecha, o.avisado_listo AS avisadoListo,
               u.nombre AS usuario, o.diagnostico, o.aprobado, o.aprobado_como AS aprobadoComo,
               o.garantia_dias AS garantiaDias, o.garantia_km AS garantiaKm, o.aseguradora_id AS aseguradoraId,
               a.nombre AS aseguradora, o.siniestro, o.perito, o.inspeccion,
               o.franquicia_centavos AS franquiciaCentavos, o.recepcion,
               (SELECT TOTAL(ROUND(precio_centavos * cantidad)) ${suyos} AND del_cliente = 0) AS totalCentavos,
               (SELECT COUNT(*) ${suyos}) AS cantidadRenglones
        FROM ordenes_trabajo o JOIN vehiculos v ON v.id = o.vehiculo_id JOIN clientes c ON c.id = ${CLIENTE_DE_ORDEN}
        LEFT JOIN clientes a ON a.id = o.aseguradora_id LEFT JOIN ventas venta ON venta.id = o.venta_id
        LEFT JOIN usuarios u ON u.id = o.usuario_id
        WHERE o.activo = 1 AND ${cuales} ORDER BY o.creado DESC, o.id DESC`,
  ).map(aResumen);
}

/**
 * Takes the claim's columns out of the row and gathers them in one object, so that they do not
 * also appear loose on the order.
 */
function aResumen(leida: FilaOrden): ResumenOrden {
  const {
    marca,
    modelo,
    anio,
    aseguradoraId,
    aseguradora,
    perito,
    inspeccion,
    franquiciaCentavos,
    ...orden
  } = leida;
  const siniestro = {
    aseguradoraId,
    aseguradora,
    numero: orden.siniestro,
    perito,
    inspeccion,
    franquiciaCentavos,
  };
  // An excess of 0 counts as empty like null does: five empty fields and a 0 give no claim, while
  // an excess of 5000 alone gives one. The spread goes first because siniestro and recepcion
  // replace the raw columns of the same name.
  return {
    ...orden,
    vehiculo: nombreVehiculo(leida),
    siniestro: Object.values(siniestro).some(Boolean) ? siniestro : null,
    recepcion: recepcionGuardada(orden.recepcion),
  };
}
