import { type EstadoCompra, esTipoComprobanteCompra, type FacturaCompra } from '#shared/compras.ts';
import { esDia, finDia, inicioDia } from '#shared/formato.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, conjunto, dato, filas, type Sql, sql, unir } from '../../db/sql.ts';
import { ES_LO_DE_ANTES } from '../catalogo/variantes.ts';
import { enPieDespuesDe } from '../nucleo/auditoria.ts';
import { enteroEntre, estaVacio, idDe } from '../nucleo/entrada.ts';
import { noEncontrado } from '../nucleo/errores.ts';

/** Orders and purchases as they are read. An order becomes its purchase: they share row and number. */

export interface ResumenCompra {
  id: number;
  numero: number;
  /** Of the order; once received, of the purchase. */
  fecha: string;
  estado: EstadoCompra;
  proveedorId: number | null;
  proveedor: string | null;
  telefonoProveedor: string | null;
  /** The number on the supplier's invoice or delivery note. */
  remito: string | null;
  factura: FacturaCompra;
  totalCentavos: number;
  /** On receipt. Later payments go to the account, not to a purchase. */
  pagadoCentavos: number;
  vence: string | null;
  notas: string | null;
  usuario: string;
  recibida: string | null;
  anulada: string | null;
  cantidadRenglones: number;
}

export interface RenglonCompra {
  id: number;
  varianteId: number;
  productoId: number;
  nombre: string;
  unidad: Unidad;
  cantidadPedida: number | null;
  /** What arrived; on an open order, what was ordered. */
  cantidad: number;
  costoCentavos: number;
  costoAnteriorCentavos: number | null;
  vencimiento: string | null;
  /** Its article is still in the catalogue, and so can be received. */
  enUso: boolean;
  /** It has come in sizes or colours since it was ordered. */
  faltaTalle: boolean;
}

export interface Compra extends ResumenCompra {
  renglones: RenglonCompra[];
  /** The audit row of its receipt, for as long as undoing that gives back what was paid. */
  recepcionId: number | null;
}

/** As a request gives it. */
export interface FiltroCompras {
  estado?: unknown;
  proveedorId?: unknown;
  desde?: unknown;
  hasta?: unknown;
  orden?: unknown;
  dir?: unknown;
}

export function listarCompras(db: Base, filtro: FiltroCompras, limite?: number): ResumenCompra[] {
  return leerResumenes(db, sql`${condicionesCompras(filtro)} LIMIT ${enteroEntre(limite, 1, 500, 200)}`);
}

export function obtenerCompra(db: Base, id: number): Compra {
  const compra = resumenDeCompra(db, id);
  const recepcionId = dato<number>(
    db,
    sql`SELECT id FROM ${enPieDespuesDe(0, 'compra')} AND entidad_id = ${id}
          AND NOT EXISTS (SELECT 1 FROM caja_movimientos m JOIN cajas c ON c.id = m.caja_id
                          WHERE m.id = antes ->> 'cajaMovimientoId' AND c.cerrada IS NOT NULL)`,
  );
  const renglones = leerRenglones(db, [id]).map(({ compraId: _, ...renglon }) => renglon);
  return { ...compra, renglones, recepcionId: recepcionId ?? null };
}

export function resumenDeCompra(db: Base, id: number): ResumenCompra {
  const [compra] = leerResumenes(db, sql`WHERE c.id = ${id}`);
  if (!compra) throw noEncontrado('esa compra');
  return compra;
}

export const COMPRAS = sql`compras c LEFT JOIN proveedores p ON p.id = c.proveedor_id`;

const ORDENES = {
  numero: (sentido) => sql`c.numero ${sentido}`,
  fecha: (sentido) => sql`c.fecha ${sentido}, c.id ${sentido}`,
  proveedor: (sentido) => sql`p.id IS NULL, ${alfabetico(sql`p.nombre`)} ${sentido}, c.id DESC`,
  total: (sentido) => sql`c.total_centavos ${sentido}, c.id DESC`,
} satisfies Record<string, (sentido: Sql) => Sql>;

/** The WHERE and the ORDER BY over `COMPRAS` that the list and its export share. */
export function condicionesCompras({ estado, proveedorId, desde, hasta, orden, dir }: FiltroCompras): Sql {
  const condiciones = [sql`1`];
  if (estado === 'pedida' || estado === 'recibida' || estado === 'anulada') {
    condiciones.push(sql`c.estado = ${estado}`);
  }
  if (!estaVacio(proveedorId)) condiciones.push(sql`c.proveedor_id = ${idDe(proveedorId)}`);
  if (esDia(desde)) condiciones.push(sql`c.fecha >= ${inicioDia(desde)}`);
  if (esDia(hasta)) condiciones.push(sql`c.fecha < ${finDia(hasta)}`);
  const sentido = dir === 'asc' ? sql`ASC` : sql`DESC`;
  return sql`WHERE ${unir(condiciones, ' AND ')}
             ORDER BY ${esClaveDe(ORDENES, orden) ? ORDENES[orden](sentido) : sql`c.id DESC`}`;
}

type FilaCompra = Omit<ResumenCompra, 'factura'> & Omit<FacturaCompra, 'tipo'> & { tipo: string | null };

export function leerResumenes(db: Base, cuales: Sql): ResumenCompra[] {
  return filas<FilaCompra>(
    db,
    sql`SELECT c.id, c.numero, c.fecha, c.estado, c.proveedor_id AS proveedorId, p.nombre AS proveedor,
               p.telefono AS telefonoProveedor, c.remito, c.total_centavos AS totalCentavos,
               c.pagado_centavos AS pagadoCentavos, c.vence, c.notas, COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario,
               c.recibida, c.anulada, (SELECT COUNT(*) FROM compra_items WHERE compra_id = c.id) AS cantidadRenglones,
               c.comprobante_tipo AS tipo, c.neto21_centavos AS neto21Centavos, c.iva21_centavos AS iva21Centavos,
               c.neto105_centavos AS neto105Centavos, c.iva105_centavos AS iva105Centavos,
               c.otros_impuestos_centavos AS otrosCentavos, c.exento_centavos AS exentoCentavos
        FROM ${COMPRAS} LEFT JOIN usuarios u ON u.id = c.usuario_id ${cuales}`,
  ).map(aResumen);
}

function aResumen(compra: FilaCompra): ResumenCompra {
  const {
    tipo,
    neto21Centavos,
    iva21Centavos,
    neto105Centavos,
    iva105Centavos,
    otrosCentavos,
    exentoCentavos,
    ...resto
  } = compra;
  const importes = {
    neto21Centavos,
    iva21Centavos,
    neto105Centavos,
    iva105Centavos,
    otrosCentavos,
    exentoCentavos,
  };
  return { ...resto, factura: { tipo: esTipoComprobanteCompra(tipo) ? tipo : null, ...importes } };
}

/** Without those that a receipt added to an order and its undo took back. */
export function leerRenglones(
  db: Base,
  compraIds: readonly number[],
): (RenglonCompra & { compraId: number })[] {
  return filas<
    Omit<RenglonCompra, 'enUso' | 'faltaTalle'> & { compraId: number; enUso: 0 | 1; faltaTalle: 0 | 1 }
  >(
    db,
    sql`SELECT i.id, i.compra_id AS compraId, i.variante_id AS varianteId, i.producto_id AS productoId, i.nombre,
               p.unidad, i.cantidad_pedida AS cantidadPedida, i.cantidad, i.costo_centavos AS costoCentavos,
               i.costo_anterior_centavos AS costoAnteriorCentavos, i.vencimiento, p.activo AND v.activo AS enUso,
               ${ES_LO_DE_ANTES} AS faltaTalle
        FROM compra_items i JOIN productos p ON p.id = i.producto_id JOIN variantes v ON v.id = i.variante_id
        WHERE i.compra_id IN ${conjunto(compraIds)} AND (i.cantidad <> 0 OR i.cantidad_pedida IS NOT NULL)
        ORDER BY i.compra_id, i.id`,
  ).map((renglon) => ({
    ...renglon,
    unidad: unidadDe(renglon.unidad),
    enUso: renglon.enUso === 1,
    faltaTalle: renglon.faltaTalle === 1,
  }));
}

/** What an operation on a purchase gives back. */
export interface CambioDeCompra {
  compra: Compra;
  cambioId: number;
}
