/*
 * Reads orders and customer accounts out of the tables into the shapes that the other order code
 * works with. leerPedido joins the stored order with its names and lines; obtenerPedido builds on
 * it, adding the customer's debt and limit and, while the order is open, what stock is short. The
 * summary columns and their joins are separate SQL fragments that have to be used together, with
 * the order aliased as `p`. Nothing here writes.
 */
import { ESTADOS_PEDIDO_ABIERTOS, type EstadoPedido, NOMBRE_ESTADO_PEDIDO } from '#shared/distribuidora.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { fila, filas, sql } from '../../../db/sql.ts';
import { listaVigente } from '../../catalogo/catalogos.ts';
import { SALDO } from '../../clientes/ficha.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { type Faltante, faltantes } from './comprometido.ts';

/** A wholesale customer's order, as everybody reads it. */

export interface ResumenPedido {
  id: number;
  numero: number;
  fecha: string;
  clienteId: number;
  cliente: string;
  clienteCodigo: string | null;
  zona: string | null;
  preventistaId: number | null;
  preventista: string | null;
  entrega: string;
  estado: EstadoPedido;
  totalCentavos: number;
  /**
   * How many lines the order has; the lines themselves are in `items` of the fuller types.
   */
  renglones: number;
  origen: 'pc' | 'celular';
  ventaId: number | null;
  ventaNumero: number | null;
  hojaId: number | null;
  hojaNumero: number | null;
}

export interface RenglonDePedido {
  id: number;
  productoId: number;
  varianteId: number;
  /**
   * The name stored on the line, not read from the product.
   */
  nombre: string;
  unidad: Unidad;
  /** Of a pack: how many it holds, and of what. */
  bulto: { cantidad: number; varianteId: number; nombre: string } | null;
  cantidad: number;
  precioCentavos: number;
  descuentoCentavos: number;
  totalCentavos: number;
  /** null until the order has a sale. */
  entregada: number | null;
}

/** What the order itself says, without how the account and the stock stand. */
export interface PedidoGuardado extends ResumenPedido {
  telefono: string | null;
  direccion: string | null;
  /** Its prices hold for what is added; null also once it was deleted. */
  listaId: number | null;
  /**
   * Joined by the stored list id, without the listaVigente step that `listaId` goes through, so
   * the two need not agree.
   */
  lista: string | null;
  notas: string | null;
  items: RenglonDePedido[];
  autorizado: { usuario: string; fecha: string } | null;
  usuario: string;
}

export interface Pedido extends PedidoGuardado {
  deudaCentavos: number;
  /**
   * null means no limit, and then pasaTopeCentavos is 0.
   */
  topeCentavos: number | null;
  /** By how much the debt and this order together pass the limit. */
  pasaTopeCentavos: number;
  facturaSiempre: boolean;
  /**
   * Empty for an order that is no longer open, without looking at the stock.
   */
  faltantes: Faltante[];
}

/**
 * With a debt of 80000, an order of 50000 and a limit of 100000, pasaTopeCentavos is 30000; below
 * the limit it stops at 0. The customer's other open orders are not added here, while
 * controlarCredito does add them, so an order can be in 'espera' and still show 0.
 */
export function obtenerPedido(db: Base, id: number): Pedido {
  const pedido = leerPedido(db, id);
  const { deuda, tope, facturaSiempre } = cuentaCliente(db, pedido.clienteId);
  const abierto = estaAbierto(pedido);
  return {
    ...pedido,
    deudaCentavos: deuda,
    topeCentavos: tope,
    pasaTopeCentavos: abierto && tope !== null ? Math.max(0, deuda + pedido.totalCentavos - tope) : 0,
    facturaSiempre,
    faltantes: abierto ? faltantes(db, pedido.items, id) : [],
  };
}

/**
 * Cheaper than obtenerPedido, as it skips the account and the stock. An order with activo = 0
 * counts as not found.
 */
export function leerPedido(db: Base, id: number): PedidoGuardado {
  const pedido = fila<
    Omit<PedidoGuardado, 'items' | 'autorizado'> & { autorizo: string | null; cuando: string | null }
  >(
    db,
    sql`SELECT ${RESUMEN}, c.telefono, c.direccion, ${listaVigente(db, sql`p.lista_id`)} AS listaId, l.nombre AS lista, p.notas,
               COALESCE(anoto.nombre, '') AS usuario, autorizo.nombre AS autorizo, p.autorizado_fecha AS cuando
        FROM pedidos p ${SUS_DATOS}
        LEFT JOIN listas_precio l ON l.id = p.lista_id
        LEFT JOIN usuarios anoto ON anoto.id = p.usuario_id
        LEFT JOIN usuarios autorizo ON autorizo.id = p.autorizado_por
        WHERE p.id = ${id} AND p.activo = 1`,
  );
  if (!pedido) throw noEncontrado('ese pedido');
  const { autorizo, cuando, ...datos } = pedido;
  // The authorisation needs both a name and a date: if the user's row can't be joined, it reads as
  // null even though the id is stored.
  return {
    ...datos,
    items: renglonesDePedido(db, id),
    autorizado: autorizo && cuando ? { usuario: autorizo, fecha: cuando } : null,
  };
}

/** The summary of an order `p`, joined with `SUS_DATOS`. */
export const RESUMEN = sql`
  p.id, p.numero, p.fecha, p.cliente_id AS clienteId, c.nombre AS cliente, c.codigo AS clienteCodigo, c.zona,
  p.preventista_id AS preventistaId, u.nombre AS preventista, p.entrega, p.estado,
  p.total_centavos AS totalCentavos, (SELECT COUNT(*) FROM pedido_items WHERE pedido_id = p.id) AS renglones,
  p.origen, p.venta_id AS ventaId, v.numero AS ventaNumero, p.hoja_id AS hojaId, h.numero AS hojaNumero`;

/**
 * Only the customer is required. The other joins are LEFT because an order may have no preseller,
 * sale or sheet, and an inner join would make it vanish from the results.
 */
export const SUS_DATOS = sql`
  JOIN clientes c ON c.id = p.cliente_id
  LEFT JOIN usuarios u ON u.id = p.preventista_id
  LEFT JOIN ventas v ON v.id = p.venta_id
  LEFT JOIN hojas_ruta h ON h.id = p.hoja_id`;

/**
 * The order by id matters: entregarPedido builds its quantities in this order, and anotarEntregado
 * matches them to the lines by position, also sorted by id. A product that isn't a pack has no
 * `baseId`, and its `bulto` is null.
 */
function renglonesDePedido(db: Base, pedidoId: number): RenglonDePedido[] {
  return filas<
    Omit<RenglonDePedido, 'bulto' | 'totalCentavos'> & { baseId: number | null; base: string; trae: number }
  >(
    db,
    sql`SELECT i.id, p.id AS productoId, i.variante_id AS varianteId, i.nombre, p.unidad, i.cantidad, i.entregada,
               i.precio_centavos AS precioCentavos, i.descuento_centavos AS descuentoCentavos,
               p.pack_variante_id AS baseId, base.nombre AS base, COALESCE(p.pack_cantidad, 1) AS trae
        FROM pedido_items i
        JOIN variantes v ON v.id = i.variante_id JOIN productos p ON p.id = v.producto_id
        LEFT JOIN variantes vb ON vb.id = p.pack_variante_id LEFT JOIN productos base ON base.id = vb.producto_id
        WHERE i.pedido_id = ${pedidoId} ORDER BY i.id`,
  ).map(({ baseId, base, trae, ...item }) => ({
    ...item,
    unidad: unidadDe(item.unidad),
    bulto: baseId === null ? null : { cantidad: trae, varianteId: baseId, nombre: base },
    totalCentavos: totalRenglon(item.precioCentavos, item.cantidad, item.descuentoCentavos),
  }));
}

export interface CuentaCliente {
  /** Positive: the customer owes it. */
  deuda: number;
  tope: number | null;
  nombre: string;
  activo: boolean;
  listaId: number | null;
  preventistaId: number | null;
  facturaSiempre: boolean;
}

/**
 * An inactive customer is returned too, with `activo` false; refusing one is up to the caller, as
 * leerCliente does. Only a missing row throws.
 */
export function cuentaCliente(db: Base, clienteId: number): CuentaCliente {
  const cuenta = fila<Omit<CuentaCliente, 'activo' | 'facturaSiempre'> & { activo: 0 | 1; factura: 0 | 1 }>(
    db,
    sql`SELECT ${SALDO} AS deuda, tope_centavos AS tope, nombre, activo, lista_id AS listaId,
               preventista_id AS preventistaId, factura_siempre AS factura
        FROM clientes c WHERE id = ${clienteId}`,
  );
  if (!cuenta) throw noEncontrado('ese cliente');
  const { activo, factura, ...datos } = cuenta;
  return { ...datos, activo: activo === 1, facturaSiempre: factura === 1 };
}

/**
 * Decides both whether an order may still be changed or cancelled and whether its shortages and
 * excess are worked out.
 */
export function estaAbierto({ estado }: { estado: EstadoPedido }): boolean {
  return ESTADOS_PEDIDO_ABIERTOS.includes(estado);
}

/** "ya está entregado" */
export function yaEsta({ estado }: { estado: EstadoPedido }): string {
  return `ya está ${NOMBRE_ESTADO_PEDIDO[estado].toLowerCase()}`;
}
