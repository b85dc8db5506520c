import { type Ambiente, type Clase, type Letra, type Receptor, tipoComprobante } from '#shared/arca.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, fila, filas, type Sql, sql } from '../../db/sql.ts';
import { vueltasDeRenglon } from '../catalogo/vendido.ts';
import { noEncontrado } from '../nucleo/errores.ts';
import type { Importes } from './importes.ts';

/** The table `comprobantes`, as this wing's operations read and write it. */

export type EstadoComprobante = 'pendiente' | 'rechazado' | 'autorizado' | 'descartado';

export interface FilaComprobante {
  id: number;
  venta_id: number | null;
  clase: Clase;
  tipo: number;
  punto_venta: number;
  numero: number | null;
  fecha: string | null;
  estado: EstadoComprobante;
  cae: string | null;
  cae_vence: string | null;
  doc_tipo: number;
  doc_nro: string;
  receptor_nombre: string | null;
  receptor_domicilio: string | null;
  condicion_iva_receptor: number;
  neto_centavos: number;
  iva_centavos: number;
  total_centavos: number;
  iva_detalle: string;
  /** A credit note's invoice; a replacement invoice's partial note. */
  asociado_id: number | null;
  ambiente: Ambiente;
  /** The reservation: a request under this number left, and nobody knows yet what became of it. */
  numero_intentado: number | null;
  intentos: number;
  error: string | null;
  proximo_intento: string | null;
  creado: string;
  /** The returned lines of a partial voucher; null for that of a whole sale. */
  detalle: string | null;
}

/**
 * Of a voucher `c`: the invoice of a whole sale, neither discarded nor cancelled by a whole credit note, nor followed
 * by another because partial ones had left nothing of it.
 */
export const FACTURA_VIGENTE = sql`
  c.clase = 'factura' AND c.detalle IS NULL AND c.estado <> 'descartado'
  AND NOT EXISTS (SELECT 1 FROM comprobantes otra
                  WHERE otra.venta_id = c.venta_id AND otra.id > c.id AND otra.clase = 'factura'
                    AND otra.detalle IS NULL AND otra.estado <> 'descartado')
  AND NOT EXISTS (SELECT 1 FROM comprobantes nota
                  WHERE nota.asociado_id = c.id AND nota.detalle IS NULL AND nota.estado <> 'descartado')`;

/** The `proximo_intento` of a voucher that waits for a person and not for the clock. */
export const NUNCA = '9999-12-31T00:00:00.000Z';

/** Of a voucher `n`: an exchange's note on the invoice of an earlier sale. */
export const NOTA_DE_CAMBIO = sql`
  n.clase = 'nota_credito' AND n.detalle IS NOT NULL AND n.estado <> 'descartado'
  AND (SELECT detalle IS NULL FROM comprobantes WHERE id = n.asociado_id)`;

/**
 * Of a sale `v`: what its invoice is for. That is what was charged, with what the goods that came back in it paid and
 * a note took off their own invoice, and without what came back of it in other sales.
 */
export const SE_FACTURA = sql`(
  v.total_centavos + v.recargo_centavos
  + (SELECT COALESCE(SUM(total), 0) FROM (
       SELECT n.total_centavos AS total, MAX(n.id) FROM comprobantes n
       WHERE n.venta_id = v.id AND ${NOTA_DE_CAMBIO} GROUP BY n.detalle))
  + (SELECT COALESCE(SUM(d.total_centavos + d.descuento_pago_centavos), 0)
     FROM venta_items i JOIN ${vueltasDeRenglon(sql`i.id`)} WHERE i.venta_id = v.id))`;

/**
 * Of a sale `v`: it was to be invoiced, and isn't. Whoever discarded what came with a backup found it at the agency,
 * and whoever had an invoice credited may ask for another, of that very sale.
 */
export const SIN_FACTURA = sql`
  v.id IN (SELECT venta_id FROM por_facturar) AND v.facturar = 1 AND v.estado = 'cerrada' AND v.total_centavos + v.recargo_centavos > 0
  AND NOT EXISTS (SELECT 1 FROM comprobantes c WHERE c.venta_id = v.id AND ${FACTURA_VIGENTE})
  AND (SELECT IIF(estado = 'descartado', proximo_intento = ${NUNCA}, 1) FROM comprobantes
       WHERE venta_id = v.id AND clase = 'factura' AND detalle IS NULL ORDER BY id DESC LIMIT 1) IS NOT 1
  AND ${SE_FACTURA} > 0`;

/** It came with a backup, and only a person can tell whether the agency has it by now. */
export const estaRetenido = (c: FilaComprobante) => c.proximo_intento === NUNCA;

/** The agency has it, or may have: from here on only another voucher takes it back. */
export const salio = (c: FilaComprobante) => c.estado === 'autorizado' || c.numero_intentado !== null;

/** By id. `condicion` names the voucher `c`. */
export function filasDonde(db: Base, condicion: Sql): FilaComprobante[] {
  return filas(db, sql`SELECT * FROM comprobantes c WHERE ${condicion} ORDER BY c.id`);
}

export function ultimaDonde(db: Base, condicion: Sql): FilaComprobante | undefined {
  return filasDonde(db, condicion).at(-1);
}

export function buscarFila(db: Base, id: number | null): FilaComprobante | undefined {
  return fila(db, sql`SELECT * FROM comprobantes WHERE id = ${id}`);
}

export function obtenerFila(db: Base, id: number): FilaComprobante {
  const c = buscarFila(db, id);
  if (!c) throw noEncontrado('ese comprobante');
  return c;
}

export function facturaVigente(db: Base, ventaId: number | null): FilaComprobante | undefined {
  return ultimaDonde(db, sql`c.venta_id = ${ventaId} AND ${FACTURA_VIGENTE}`);
}

export function estadoDeVenta(db: Base, ventaId: number | null): string | undefined {
  return dato<string>(db, sql`SELECT estado FROM ventas WHERE id = ${ventaId}`);
}

export function receptorDe(c: FilaComprobante): Receptor {
  return {
    docTipo: c.doc_tipo,
    docNro: c.doc_nro,
    nombre: c.receptor_nombre,
    condicionIva: c.condicion_iva_receptor,
    domicilio: c.receptor_domicilio,
  };
}

export function importesDe(c: FilaComprobante): Importes {
  return {
    total: c.total_centavos,
    neto: c.neto_centavos,
    iva: c.iva_centavos,
    detalle: JSON.parse(c.iva_detalle),
  };
}

/** The lines that a partial voucher covers. */
export function itemsDe({ detalle }: FilaComprobante): number[] | null {
  return detalle === null ? null : JSON.parse(detalle).map((renglon: { itemId: number }) => renglon.itemId);
}

/** What a voucher says. */
export interface Contenido {
  clase: Clase;
  letra: Letra;
  receptor: Receptor;
  importes: Importes;
}

export interface Nuevo extends Contenido {
  ventaId: number | null;
  puntoVenta: number;
  ambiente: Ambiente;
  asociadoId?: number;
  detalle?: string | null;
  /** With one, it is born rejected. */
  problema?: string | undefined;
}

/** One made in place of a discarded voucher that came with a backup waits for a person, as that one did. */
export function insertar(db: Base, nuevo: Nuevo, usuarioId: number): number {
  const { clase, letra, receptor: r, importes: i, problema = null } = nuevo;
  const anterior = ultimaDonde(
    db,
    sql`c.venta_id = ${nuevo.ventaId} AND c.clase = ${clase} AND +c.asociado_id IS ${nuevo.asociadoId ?? null}`,
  );
  const { id } = ejecutar(
    db,
    sql`INSERT INTO comprobantes
          (venta_id, clase, tipo, punto_venta, estado, doc_tipo, doc_nro, receptor_nombre, receptor_domicilio,
           condicion_iva_receptor, neto_centavos, iva_centavos, total_centavos, iva_detalle, asociado_id, ambiente,
           error, detalle, usuario_id, creado)
        VALUES
          (${nuevo.ventaId}, ${clase}, ${tipoComprobante(letra, clase)}, ${nuevo.puntoVenta},
           ${problema ? 'rechazado' : 'pendiente'}, ${r.docTipo}, ${r.docNro}, ${r.nombre}, ${r.domicilio},
           ${r.condicionIva}, ${i.neto}, ${i.iva}, ${i.total}, ${JSON.stringify(i.detalle)},
           ${nuevo.asociadoId ?? null}, ${nuevo.ambiente}, ${problema}, ${nuevo.detalle ?? null}, ${usuarioId},
           ${new Date().toISOString()})`,
  );
  if (anterior?.estado === 'descartado' && estaRetenido(anterior)) retener(db, sql`id = ${id}`);
  return id;
}

/** Keeps them out of the queue until somebody retries them, and gives how many. A rejection keeps its reason. */
export function retener(db: Base, cuales: Sql): number {
  const motivo =
    'Volvió con una copia de seguridad, y puede que ARCA ya lo haya autorizado. Buscalo en ARCA: si está';
  // Under the number that it has reserved, a retry finds it and takes its CAE.
  return ejecutar(
    db,
    sql`UPDATE comprobantes
        SET proximo_intento = ${NUNCA},
            error = concat(IIF(estado = 'rechazado', error || ' ', NULL), ${motivo},
                           ' con un número que no sea el ' || numero_intentado, ', descartalo acá; si no, reintentalo.')
        WHERE ${cuales}`,
  ).cambios;
}

export function reescribir(
  db: Base,
  id: number,
  { clase, letra, receptor: r, importes: i }: Contenido,
): void {
  cambiar(
    db,
    id,
    sql`tipo = ${tipoComprobante(letra, clase)}, doc_tipo = ${r.docTipo}, doc_nro = ${r.docNro},
        receptor_nombre = ${r.nombre}, receptor_domicilio = ${r.domicilio}, condicion_iva_receptor = ${r.condicionIva},
        neto_centavos = ${i.neto}, iva_centavos = ${i.iva}, total_centavos = ${i.total},
        iva_detalle = ${JSON.stringify(i.detalle)}`,
  );
}

export function cambiar(db: Base, id: number, asignaciones: Sql): void {
  ejecutar(db, sql`UPDATE comprobantes SET ${asignaciones} WHERE id = ${id}`);
}

/** With it go the vouchers that wait for it. */
export function marcarDescartado(db: Base, id: number): void {
  ejecutar(
    db,
    sql`UPDATE comprobantes SET estado = 'descartado'
        WHERE id = ${id} OR (asociado_id = ${id} AND estado <> 'autorizado')`,
  );
}
