import type { Base } from '../../../db/conexion.ts';
import { dato, filas, sql } from '../../../db/sql.ts';
import { type Campos, enteroEntre } from '../../nucleo/entrada.ts';
import type { TipoMovimientoStock } from '../stock.ts';

interface MovimientoStock {
  id: number;
  fecha: string;
  tipo: TipoMovimientoStock;
  talle: string | null;
  color: string | null;
  cantidad: number;
  /** Of that size and colour, right after it. */
  stockResultante: number;
  motivo: string | null;
  usuario: string;
  /** The purchase that brought it, or whose annulment took it out. */
  compraId: number | null;
}

export interface Movimientos {
  movimientos: MovimientoStock[];
  total: number;
}

/** A page of the ledger of one product, the latest first. */
export function listarMovimientos(db: Base, productoId: number, pagina: Campos = {}): Movimientos {
  const limite = enteroEntre(pagina.limite, 1, 500, 100);
  const desde = enteroEntre(pagina.desde, 0, Number.MAX_SAFE_INTEGER, 0);
  return {
    // The index gives the last of each variant; only the page's rows are read.
    movimientos: filas(
      db,
      sql`SELECT m.id, m.fecha, m.tipo, v.talle, v.color, m.cantidad, m.stock_resultante AS stockResultante,
                 m.motivo, COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario,
                 IIF(m.referencia GLOB 'compra:*', CAST(substr(m.referencia, 8) AS INTEGER), NULL) AS compraId
          FROM movimientos_stock m
          JOIN variantes v ON v.id = m.variante_id
          LEFT JOIN usuarios u ON u.id = m.usuario_id
          WHERE m.id IN (
            SELECT u.id FROM variantes s CROSS JOIN movimientos_stock u ON u.id IN (
              SELECT id FROM movimientos_stock WHERE variante_id = s.id
              ORDER BY fecha DESC, id DESC LIMIT ${limite + desde})
            WHERE s.producto_id = ${productoId} ORDER BY u.fecha DESC, u.id DESC LIMIT ${limite} OFFSET ${desde})
          ORDER BY m.fecha DESC, m.id DESC`,
    ),
    total:
      dato<number>(
        db,
        sql`SELECT COUNT(*) FROM movimientos_stock
            WHERE variante_id IN (SELECT id FROM variantes WHERE producto_id = ${productoId})`,
      ) ?? 0,
  };
}
