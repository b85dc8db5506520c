import type { Base } from './conexion.ts';
import { columna, conjunto, sql } from './sql.ts';

/**
 * Tables that say nothing new: triggers keep them up with others, so that what every screen asks is read and not added up
 * over all the years. A register's copy makes its own. Each with how it is filled from what there is.
 */
export const DERIVADAS: Readonly<Record<string, string>> = {
  // By business day.
  ventas_por_dia: `
    SELECT COALESCE(date(fecha, '-3 hours'), ''), estado, COUNT(*), SUM(total_centavos + recargo_centavos)
    FROM ventas GROUP BY 1, 2`,
  // Every sale that lacks the invoice it was to have, and a few that don't: `SIN_FACTURA` tells.
  por_facturar: `
    SELECT id FROM ventas v WHERE facturar = 1 AND estado = 'cerrada' AND NOT EXISTS (
      SELECT 1 FROM comprobantes c
      WHERE c.venta_id = v.id AND c.clase = 'factura' AND c.detalle IS NULL AND c.estado <> 'descartado'
        AND NOT EXISTS (SELECT 1 FROM comprobantes WHERE asociado_id = c.id AND detalle IS NULL))`,
  // What each customer owes.
  saldos:
    'SELECT cliente_id, SUM(importe_centavos) FROM cuenta_movimientos WHERE activo = 1 GROUP BY cliente_id',
  // What is owed to each supplier.
  saldos_proveedores:
    'SELECT proveedor_id, SUM(importe_centavos) FROM proveedor_movimientos WHERE activo = 1 GROUP BY proveedor_id',
  compras_de_clientes: `
    SELECT cliente_id, COUNT(*) FROM ventas WHERE cliente_id IS NOT NULL AND estado = 'cerrada' GROUP BY cliente_id`,
  // Every name that an article was ever sold under. By the articles' index, the lines would be read all over the file.
  nombres_vendidos: 'SELECT DISTINCT variante_id, nombre FROM venta_items NOT INDEXED',
};

export const esDerivada = (tabla: string) => tabla in DERIVADAS;

/** The statements that make anew those that the database has. */
export function rehacerDerivadas(db: Base, cuales = Object.keys(DERIVADAS)): string[] {
  const hay = columna<string>(
    db,
    sql`SELECT name FROM sqlite_master WHERE type = 'table' AND name IN ${conjunto(cuales)}`,
  );
  return hay.flatMap((tabla) => [`DELETE FROM ${tabla}`, `INSERT INTO ${tabla} ${DERIVADAS[tabla]}`]);
}
