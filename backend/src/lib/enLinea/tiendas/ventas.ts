/** Online orders as the screens see them. */
import { normalizarBusqueda } from '#shared/formato.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import {
  ESTADOS_VENTA_ONLINE,
  type EstadoVentaOnline,
  MAXIMO_VENTAS_ONLINE,
  type Tienda,
} from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, dato, filas, filasDeCada, type Sql, sql } from '../../../db/sql.ts';
import { ES_LO_DE_ANTES } from '../../catalogo/variantes.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { enTandas } from '../../nucleo/respiro.ts';
import { contarPublicaciones, SIN_VINCULAR } from './publicaciones.ts';

/**
 * An order with its lines, put together by `leerVentas` from the stored row, the sale that it
 * became and the current catalogue. Everything about the sale is read anew each time, so it can
 * change without the order being touched.
 */
export interface VentaOnline {
  id: number;
  tienda: Tienda;
  extId: string;
  numero: string;
  /** As the store wrote it. */
  fecha: string;
  estado: EstadoVentaOnline;
  /** The store cancelled it after it had left, and nobody has looked into it. */
  canceladaEnTienda: boolean;
  comprador: string;
  documento: string | null;
  email: string | null;
  telefono: string | null;
  envio: string | null;
  direccion: string | null;
  /** The store's, which may hold the shipping. */
  totalCentavos: number;
  descuentoCentavos: number;
  medioPago: string | null;
  /**
   * Stays set when the sale is annulled, which is how `ventaAnulada` is worked out. A new despatch
   * replaces it.
   */
  ventaId: number | null;
  ventaNumero: number | null;
  /** It was despatched, and its sale annulled since. */
  ventaAnulada: boolean;
  renglones: RenglonOnline[];
  /** Lines without an article, or without its size. */
  sinVincular: number;
}

/**
 * A line keeps the store's own wording beside the shop's article, so it can still be recognised
 * before and after it is linked.
 */
export interface RenglonOnline {
  id: number;
  varianteId: number | null;
  productoId: number | null;
  /** It is an article in sizes, and nobody said which. */
  faltaTalle: boolean;
  /** The shop's, or the store's while the line has no article. */
  nombre: string;
  nombreTienda: string;
  sku: string | null;
  cantidad: number;
  precioCentavos: number;
}

/** Somebody has to do something about it. */
export const ABIERTA = sql`(estado IN ('nueva', 'preparada') OR cancelada_en_tienda = 1)`;

/**
 * `cuales` goes into the WHERE as it is, so it has to be a complete condition on the columns of
 * `ventas_online`.
 */
export function contarVentasOnline(db: Base, cuales: Sql): number {
  return dato<number>(db, sql`SELECT COUNT(*) FROM ventas_online WHERE ${cuales}`) ?? 0;
}

/**
 * `canceladas` counts only orders that were cancelled after leaving and not looked into, not those
 * in the state 'cancelada'. `sinVincular` counts listings, unlike the field of that name in an
 * order, which counts lines.
 */
export function resumenVentasOnline(db: Base) {
  return {
    nuevas: contarVentasOnline(db, sql`estado = 'nueva'`),
    preparadas: contarVentasOnline(db, sql`estado = 'preparada'`),
    canceladas: contarVentasOnline(db, sql`cancelada_en_tienda = 1`),
    sinVincular: contarPublicaciones(db, SIN_VINCULAR),
  };
}

/** The open ones oldest first, as they are served; any other view newest first. */
export async function listarVentasOnline(
  db: Base,
  filtro: { ver?: string; q?: string },
): Promise<VentaOnline[]> {
  // Holds the view's condition and order but no limit: without a search the limit is added to it,
  // while a search needs all the ids, or it would miss matches beyond the first page.
  const ids = sql`SELECT id FROM ventas_online ${vista(filtro.ver || 'abiertas')}`;
  const buscado = normalizarBusqueda(filtro.q).trim();
  if (!buscado) return leerVentas(db, columna<number>(db, sql`${ids} LIMIT ${MAXIMO_VENTAS_ONLINE}`));

  // The ids are searched 1,000 at a time in the order of the view, and the search stops once there
  // are enough. `cual.key` is the position within the batch, so sorting by it keeps that order.
  const halladas: number[] = [];
  for await (const tanda of enTandas(columna<number>(db, ids), 1000)) {
    // `instr` looks for the text literally, so `%` and `_` are no wildcards, and `concat_ws` skips
    // a null e-mail instead of making the whole text null.
    const coinciden = sql`
      SELECT o.id FROM json_each(${JSON.stringify(tanda)}) cual CROSS JOIN ventas_online o ON o.id = cual.value
      WHERE instr(normalizar(concat_ws(' ', o.numero, o.comprador, o.email)), ${buscado}) ORDER BY cual.key`;
    if (halladas.push(...columna<number>(db, coinciden)) >= MAXIMO_VENTAS_ONLINE) break;
  }
  // The last batch may overshoot: with 499 found and 300 more in the next one there would be 799.
  return leerVentas(db, halladas.slice(0, MAXIMO_VENTAS_ONLINE));
}

function vista(ver: string): Sql {
  // The plus keeps it from going through the whole history by date for the few that are open.
  if (ver === 'abiertas') return sql`WHERE ${ABIERTA} ORDER BY +fecha, id`;
  // A view that is no known state, such as 'todas', gets no condition and lists everything. The id
  // settles the order between equal dates.
  const delEstado = ESTADOS_VENTA_ONLINE.some((estado) => estado === ver)
    ? sql`WHERE estado = ${ver}`
    : sql``;
  return sql`${delEstado} ORDER BY fecha DESC, id DESC`;
}

/**
 * An id without a row simply yields an empty list from `leerVentas`, and here that becomes the
 * error for the user.
 */
export function obtenerVentaOnline(db: Base, id: number): VentaOnline {
  const [venta] = leerVentas(db, [id]);
  if (!venta) throw noEncontrado('esa venta online');
  return venta;
}

/**
 * The row as SQLite returns it, with 0 and 1 for the flags; `aVentaOnline` turns them into
 * booleans.
 */
type FilaVenta = Omit<VentaOnline, 'canceladaEnTienda' | 'ventaAnulada' | 'renglones' | 'sinVincular'> & {
  canceladaEnTienda: 0 | 1;
  ventaAnulada: 0 | 1;
};

interface FilaRenglon extends Omit<RenglonOnline, 'nombre' | 'faltaTalle'> {
  faltaTalle: 0 | 1;
  producto: string | null;
  talle: string | null;
  color: string | null;
}

/** In the order of `ids`. */
function leerVentas(db: Base, ids: readonly number[]): VentaOnline[] {
  // The lines of all the orders are read in one query and grouped by `de`, the order's id. The
  // joins are left ones so that a line without an article survives; its `faltaTalle` is then never
  // 1.
  const renglones = filasDeCada<FilaRenglon>(
    db,
    sql`SELECT i.id, i.venta_online_id AS de, i.variante_id AS varianteId, i.nombre_tienda AS nombreTienda, i.sku,
               i.cantidad, i.precio_centavos AS precioCentavos, p.id AS productoId, p.nombre AS producto, v.talle, v.color,
               ${ES_LO_DE_ANTES} AND v.stock <= 0 AS faltaTalle
        FROM ventas_online_items i
        LEFT JOIN variantes v ON v.id = i.variante_id LEFT JOIN productos p ON p.id = v.producto_id
        WHERE i.venta_online_id IN ${conjunto(ids)} ORDER BY i.id`,
  );
  // `json_each` gives each id its position, and sorting by that keeps the caller's order, while an
  // id that doesn't exist drops out. `IS 'anulada'` yields 0 instead of null for an order without
  // a sale.
  return filas<FilaVenta>(
    db,
    sql`SELECT o.id, o.tienda, o.ext_id AS extId, o.numero, o.fecha, o.estado,
               o.cancelada_en_tienda AS canceladaEnTienda, o.comprador, o.documento, o.email, o.telefono, o.envio,
               o.direccion, o.total_centavos AS totalCentavos, o.descuento_centavos AS descuentoCentavos,
               o.medio_pago AS medioPago, o.venta_id AS ventaId, v.numero AS ventaNumero,
               o.estado = 'despachada' AND v.estado IS 'anulada' AS ventaAnulada
        FROM json_each(${JSON.stringify(ids)}) cual CROSS JOIN ventas_online o ON o.id = cual.value
        LEFT JOIN ventas v ON v.id = o.venta_id ORDER BY cual.key`,
  ).map((venta) => aVentaOnline(venta, renglones.get(venta.id) ?? []));
}

/**
 * A line counts once in `sinVincular`, whether it has no article at all or one whose size is still
 * to be chosen.
 */
function aVentaOnline(venta: FilaVenta, renglones: readonly FilaRenglon[]): VentaOnline {
  return {
    ...venta,
    canceladaEnTienda: venta.canceladaEnTienda === 1,
    ventaAnulada: venta.ventaAnulada === 1,
    renglones: renglones.map((r) => ({
      id: r.id,
      varianteId: r.varianteId,
      productoId: r.productoId,
      faltaTalle: r.faltaTalle === 1,
      nombre: r.producto === null ? r.nombreTienda : etiquetaVariante(r.producto, r.talle, r.color),
      nombreTienda: r.nombreTienda,
      sku: r.sku,
      cantidad: r.cantidad,
      precioCentavos: r.precioCentavos,
    })),
    sinVincular: renglones.filter((r) => r.varianteId === null || r.faltaTalle).length,
  };
}
