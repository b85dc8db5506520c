/*
 * Reads sales from the database and puts together the full record that the rest of the program
 * works with. Both ways in, one sale by id or a filtered list, end in `leerVentas` and differ just
 * in the tail of the query. It reads the sales first, then their promotions, lines, payments and
 * vouchers for all those ids together, and joins them in memory by the sale's id, so a longer list
 * doesn't add queries here. Last, flat columns and 0/1 flags become nested objects and booleans.
 * Nothing is written.
 */
import { esTipoBeneficio } from '#shared/frecuentes.ts';
import type { MarcaMp } from '#shared/mercadoPago.ts';
import type { Unidad } from '#shared/productos.ts';
import type { PagoCalculado, PorVolver } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, filas, filasDeCada, type Sql, sql, unir } from '../../db/sql.ts';
import type { Comprobante } from '../arca/comprobantes.ts';
import type { Beneficio } from '../clientes/frecuentes.ts';
import { leerJson } from '../nucleo/ajustes.ts';
import { campos, enteroEntre } from '../nucleo/entrada.ts';
import { noEncontrado } from '../nucleo/errores.ts';
import { loQueQueda } from './devoluciones.ts';
import { devueltoDe, QUE_SALIO } from './renglones.ts';
import { type ObraDeVenta, vecinosDe } from './vecinos.ts';

/** A sale as everybody reads it. */
export interface Venta {
  id: number;
  numero: number;
  fecha: string;
  estado: 'cerrada' | 'anulada';
  cliente: string | null;
  notas: string | null;
  /**
   * 'AUTOMÁTICO' when no user matches the sale.
   */
  usuario: string;
  /** Who sold, when it wasn't the person at the till. */
  vendedor: string | null;
  obra: ObraDeVenta | null;
  /** The wholesale order that it delivers, or of which it takes goods back. */
  pedido: { id: number; numero: number } | null;
  /** The work order that it charges. */
  orden: { id: number; numero: number } | null;
  subtotalCentavos: number;
  promoCentavos: number;
  promos: { nombre: string; veces: number; descuentoCentavos: number }[];
  descuentoCentavos: number;
  recargoCentavos: number;
  /** What was charged, surcharges included. */
  totalCentavos: number;
  clienteId: number | null;
  facturar: boolean;
  renglones: RenglonDeVenta[];
  pagos: PagoDeVenta[];
  /**
   * The voucher that this sale gave out for an exchange, while it is active; one that paid is in
   * `pagos`.
   */
  valeEmitido: { codigo: string; importeCentavos: number; vence: string | null } | null;
  beneficio: Beneficio | null;
  sinConexion: boolean;
  /** It is only in a register's copy: at the main PC its id and its number will be another sale's. */
  provisoria: boolean;
  /**
   * The sum of its active points movements of kind 'gana'; 0 without any.
   */
  puntosGanados: number;
  /**
   * Depends on `estado` alone: null for a sale that stands.
   */
  anulada: { fecha: string; usuario: string; motivo: string | null } | null;
  comprobantes: Comprobante[];
  /**
   * False also for a sale that has no till, since the join then finds no closing.
   */
  cajaCerrada: boolean;
}

/** `ventas.sin_conexion` of a sale that a register's copy booked itself. No main PC ever holds this value. */
export const PROVISORIA = 2;

export interface RenglonDeVenta {
  id: number;
  varianteId: number;
  productoId: number;
  nombre: string;
  cantidad: number;
  unidad: Unidad;
  precioUnitarioCentavos: number;
  descuentoCentavos: number;
  totalCentavos: number;
  /** The VAT rate that its price has in it. */
  iva: number;
  devolucion: boolean;
  /**
   * How much of this line came back in later sales; 0 for a line whose quantity isn't positive,
   * which has nothing to return.
   */
  devueltoCantidad: number;
  /** Of a work's line: what hasn't left yet, and so can't come back. */
  sinEntregar: number;
  /** What is left of it to come back; null for what came back itself. */
  porVolver: PorVolver | null;
}

/**
 * The stored payment with the names that its reference stands for already looked up. `ref_id`
 * itself isn't among the columns read.
 */
export interface PagoDeVenta extends PagoCalculado {
  mercadoPago: MarcaMp | null;
  /** Whose account owes it, when that isn't the sale's customer: an insurer's. */
  aCuentaDe: string | null;
  /** The voucher that paid, as it is by now. */
  vale: { codigo: string; saldoCentavos: number; vence: string | null } | null;
}

/** Its columns, which are empty for any other payment. */
interface ValeQuePago {
  /**
   * Null means that no voucher paid. It is tested first, because the other columns are then empty
   * too, whatever the type of the balance says.
   */
  codigo: string | null;
  saldoCentavos: number;
  vence: string | null;
}

interface FiltroVentas {
  cajaId?: number | undefined;
  /** Instants; the first counts, the last doesn't. */
  desde?: string | undefined;
  hasta?: string | undefined;
  /**
   * Unchecked input: `listarVentas` brings it into range.
   */
  limite?: unknown;
}

export function obtenerVenta(db: Base, id: number): Venta {
  const [venta] = leerVentas(db, sql`WHERE v.id = ${id}`);
  if (!venta) throw noEncontrado('esa venta');
  return venta;
}

/** Newest first. */
export function listarVentas(db: Base, { cajaId, desde, hasta, limite }: FiltroVentas = {}): Venta[] {
  // The condition that is always true keeps the WHERE valid when no filter is given.
  const condiciones = [
    sql`1 = 1`,
    ...(cajaId === undefined ? [] : [sql`v.caja_id = ${cajaId}`]),
    ...(desde === undefined ? [] : [sql`v.fecha >= ${desde}`]),
    ...(hasta === undefined ? [] : [sql`v.fecha < ${hasta}`]),
  ];
  // Between 1 and 500, with 200 to fall back on.
  const cuantas = enteroEntre(limite, 1, 500, 200);
  // Goes by id, so by the order in which the sales were booked here. One made without connection
  // and booked later comes by its id, even if its `fecha` is earlier.
  return leerVentas(db, sql`WHERE ${unir(condiciones, ' AND ')} ORDER BY v.id DESC LIMIT ${cuantas}`);
}

/**
 * Leaves out the fields that come from other queries or are stored in another form; those that
 * need converting come back below with the type of their column.
 */
interface FilaVenta
  extends Omit<
    Venta,
    | 'obra'
    | 'pedido'
    | 'orden'
    | 'promos'
    | 'renglones'
    | 'pagos'
    | 'valeEmitido'
    | 'beneficio'
    | 'comprobantes'
    | 'facturar'
    | 'sinConexion'
    | 'provisoria'
    | 'cajaCerrada'
    | 'anulada'
  > {
  facturar: 0 | 1;
  /**
   * Three values, not two: anything but 0 was made without connection, and `PROVISORIA` marks in
   * addition that it is just in a register's copy.
   */
  sinConexion: 0 | 1 | typeof PROVISORIA;
  cajaCerrada: 0 | 1;
  beneficio: string | null;
  anuladaFecha: string | null;
  /**
   * The query fills it in even for a sale that stands, so it can't tell whether one was annulled:
   * `estado` does.
   */
  anuladaUsuario: string;
  anuladaMotivo: string | null;
  /**
   * Null when there is no order, and then `pedidoNumero` is empty as well, in spite of its type.
   * The work order's pair below follows the same rule.
   */
  pedidoId: number | null;
  pedidoNumero: number;
  ordenId: number | null;
  ordenNumero: number;
}

/** `cuales` is the query's end, from its WHERE on. */
function leerVentas(db: Base, cuales: Sql): Venta[] {
  // `IS NOT` compares nulls as values, where `<>` would give NULL. `total_centavos` is kept
  // without the surcharge, which is added here: 10000 and 500 read as 10500. The LEFT JOINs keep a
  // sale whose till, order or users are missing.
  const ventas = filas<FilaVenta>(
    db,
    sql`SELECT v.id, v.numero, v.fecha, v.estado, v.cliente, v.notas,
               COALESCE(cajero.nombre, 'AUTOMÁTICO') AS usuario,
               CASE WHEN v.vendedor_id IS NOT v.usuario_id THEN vendedor.nombre END AS vendedor,
               v.subtotal_centavos AS subtotalCentavos, v.promo_centavos AS promoCentavos,
               v.descuento_centavos AS descuentoCentavos, v.recargo_centavos AS recargoCentavos,
               v.total_centavos + v.recargo_centavos AS totalCentavos, v.cliente_id AS clienteId, v.facturar,
               v.beneficio, v.sin_conexion AS sinConexion, c.cerrada IS NOT NULL AS cajaCerrada,
               v.anulada_fecha AS anuladaFecha, COALESCE(anulo.nombre, 'AUTOMÁTICO') AS anuladaUsuario,
               v.anulada_motivo AS anuladaMotivo, p.id AS pedidoId, p.numero AS pedidoNumero,
               o.id AS ordenId, o.numero AS ordenNumero,
               (SELECT COALESCE(SUM(puntos), 0) FROM puntos_movimientos
                WHERE venta_id = v.id AND tipo = 'gana' AND activo = 1) AS puntosGanados
        FROM ventas v
        LEFT JOIN usuarios cajero ON cajero.id = v.usuario_id
        LEFT JOIN usuarios vendedor ON vendedor.id = v.vendedor_id
        LEFT JOIN usuarios anulo ON anulo.id = v.anulada_usuario
        LEFT JOIN pedidos p ON p.id = v.pedido_id
        LEFT JOIN ordenes_trabajo o ON o.id = v.orden_id
        LEFT JOIN cajas c ON c.id = v.caja_id
        ${cuales}`,
  );
  const ids = ventas.map((v) => v.id);
  // `de` is the sale's id, by which `filasDeCada` groups the rows. The queries below that use it
  // follow the same form.
  const promos = filasDeCada<Venta['promos'][number]>(
    db,
    sql`SELECT venta_id AS de, nombre, veces, descuento_centavos AS descuentoCentavos
        FROM venta_promos WHERE venta_id IN ${conjunto(ids)} ORDER BY id`,
  );
  // The rounding to 3 decimals clears the noise of subtracting fractions: 0.3 - 0.1 would give
  // 0.19999999999999998 instead of 0.2, and a line delivered in full might not read as exactly 0.
  const renglones = filasDeCada<Omit<RenglonDeVenta, 'devolucion' | 'porVolver'> & { devolucion: 0 | 1 }>(
    db,
    sql`SELECT i.venta_id AS de, i.id, i.variante_id AS varianteId, i.producto_id AS productoId, i.nombre,
               i.cantidad, i.unidad, i.precio_unitario_centavos AS precioUnitarioCentavos,
               i.descuento_centavos AS descuentoCentavos, i.total_centavos AS totalCentavos, i.iva,
               i.devuelve_item_id IS NOT NULL AS devolucion,
               CASE WHEN i.cantidad > 0 THEN ${devueltoDe(sql`i.id`)} ELSE 0 END AS devueltoCantidad,
               ROUND(i.cantidad - ${QUE_SALIO}, 3) AS sinEntregar
        FROM venta_items i WHERE i.venta_id IN ${conjunto(ids)} ORDER BY i.id`,
  );
  // Goes by the line's id, not the sale's, as its use below shows.
  const quedan = loQueQueda(db, ids);
  // What `ref_id` points to depends on `medio`, so both joins test it: without that, a deposit
  // with the same number as a voucher would show that voucher. The tests are in the ON, since in
  // the WHERE they would drop the other payments. The customer joins just when it isn't the sale's
  // own, which leaves `aCuentaDe` null in the usual case.
  const pagos = filasDeCada<Omit<PagoDeVenta, 'vale'> & ValeQuePago>(
    db,
    sql`SELECT p.venta_id AS de, p.mp_marca AS mercadoPago, p.medio, p.importe_centavos AS importeCentavos,
               p.recargo_centavos AS recargoCentavos, p.importe_centavos + p.recargo_centavos AS cobradoCentavos,
               p.recibido_centavos AS recibidoCentavos, p.vuelto_centavos AS vueltoCentavos, p.cuotas,
               c.nombre AS aCuentaDe, vale.codigo, vale.saldo_centavos AS saldoCentavos, vale.vence
        FROM venta_pagos p
        JOIN ventas v ON v.id = p.venta_id
        LEFT JOIN vales vale ON p.medio = 'vale' AND vale.id = p.ref_id
        LEFT JOIN clientes c ON p.medio = 'cuenta' AND c.id = p.ref_id AND c.id IS NOT v.cliente_id
        WHERE p.venta_id IN ${conjunto(ids)} ORDER BY p.id`,
  );
  // Grouped like the rest, though the record takes the first one of a sale.
  const vales = filasDeCada<NonNullable<Venta['valeEmitido']>>(
    db,
    sql`SELECT venta_id AS de, codigo, importe_centavos AS importeCentavos, vence
        FROM vales WHERE venta_id IN ${conjunto(ids)} AND tipo = 'cambio' AND activo = 1`,
  );
  const vecinos = vecinosDe(db);
  const obras = vecinos.obras.obrasDeVentas(db, ids);
  const comprobantes = vecinos.facturacion.comprobantesDeVentas(db, ids);

  // The columns named here are pulled out so that `...v` doesn't carry them into the record; they
  // return nested under `pedido`, `orden` and `anulada`. The fields after the spread replace the
  // stored forms of the same name, so the spread has to come first.
  return ventas.map(
    ({
      anuladaFecha,
      anuladaUsuario,
      anuladaMotivo,
      pedidoId,
      pedidoNumero,
      ordenId,
      ordenNumero,
      ...v
    }) => ({
      ...v,
      obra: obras.get(v.id) ?? null,
      pedido: pedidoId === null ? null : { id: pedidoId, numero: pedidoNumero },
      orden: ordenId === null ? null : { id: ordenId, numero: ordenNumero },
      promos: promos.get(v.id) ?? [],
      facturar: v.facturar === 1,
      renglones: (renglones.get(v.id) ?? []).map((r) => ({
        ...r,
        devolucion: r.devolucion === 1,
        porVolver: quedan.get(r.id) ?? null,
      })),
      pagos: (pagos.get(v.id) ?? []).map(({ codigo, saldoCentavos, vence, ...pago }) => ({
        ...pago,
        vale: codigo === null ? null : { codigo, saldoCentavos, vence },
      })),
      valeEmitido: vales.get(v.id)?.[0] ?? null,
      beneficio: leerBeneficio(v.beneficio),
      sinConexion: v.sinConexion !== 0,
      provisoria: v.sinConexion === PROVISORIA,
      anulada:
        v.estado === 'anulada'
          ? { fecha: anuladaFecha ?? '', usuario: anuladaUsuario, motivo: anuladaMotivo }
          : null,
      comprobantes: comprobantes.get(v.id) ?? [],
      cajaCerrada: v.cajaCerrada === 1,
    }),
  );
}

/**
 * Turns the saved JSON back into a benefit. An unknown `tipo` gives null, so a sale without a
 * benefit, or with one of a kind that isn't recognised, still reads. A missing `canjes` counts as
 * 0.
 */
function leerBeneficio(guardado: string | null): Beneficio | null {
  const { tipo, centavos, canjes } = campos(leerJson(guardado));
  return esTipoBeneficio(tipo) ? { tipo, centavos: Number(centavos), canjes: Number(canjes ?? 0) } : null;
}
