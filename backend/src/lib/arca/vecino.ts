/*
 * Gathers the invoicing functions and SQL conditions that sales use into one object, with two
 * functions wrapped to fit its shape.
 */
import { sql } from '../../db/sql.ts';
import type { Vecinos } from '../ventas/vecinos.ts';
import { avisarNuevaFactura } from './cola.ts';
import { comprobantesDeVentas } from './comprobantes.ts';
import { datosFiscales } from './configuracion.ts';
import { crearFactura } from './facturas.ts';
import { totalFacturable } from './importes.ts';
import { alAnularVenta, alReaplicarVenta, notasPorCambio } from './notas.ts';
import { FACTURA_VIGENTE, retener, SIN_FACTURA } from './tabla.ts';

/** How invoicing joins a sale. */
export const FACTURACION: Vecinos['facturacion'] = {
  notasPorCambio,
  totalFacturable,
  // The last argument is fixed here, so sales can't choose it.
  crearFactura: (db, ventaId, receptor, usuarioId) => crearFactura(db, ventaId, receptor, usuarioId, true),
  // Holds back every voucher of the sale, whatever its class or state, and drops the count.
  retenerFactura: (db, ventaId) => void retener(db, sql`venta_id = ${ventaId}`),
  alAnularVenta,
  alReaplicarVenta,
  comprobantesDeVentas,
  FACTURA_VIGENTE,
  SIN_FACTURA,
  datosFiscales,
  avisarNuevaFactura,
};
