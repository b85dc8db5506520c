import type { Base } from '../../db/conexion.ts';
import { conjunto, filasDeCada, sql } from '../../db/sql.ts';

/** What is left to pay of something that was charged to an account. */
export interface Impago {
  fecha: string;
  importeCentavos: number;
}

/**
 * What each customer's debt is made of, the newest first. Goods that came back cancel what was charged for them, and
 * payments settle the oldest charges, so the newest are owed. A payment that was given back never settled any. They are
 * looked for from the last one back: an account of many years takes no longer than what is owed.
 */
export function impagosDeCada(db: Base, ids: readonly number[]): ReadonlyMap<number, Impago[]> {
  return filasDeCada<Impago>(
    db,
    sql`WITH RECURSIVE impagos (cliente_id, id, fecha, debia, resto) AS (
          SELECT cliente_id, 0, '~', 0, saldo_centavos FROM saldos
          WHERE cliente_id IN ${conjunto(ids)} AND saldo_centavos > 0
          UNION ALL
          SELECT m.cliente_id, m.id, m.fecha, i.resto, i.resto - ${SIN_LO_QUE_VOLVIO}
          FROM impagos i JOIN cuenta_movimientos m ON m.id = (
            SELECT id FROM cuenta_movimientos INDEXED BY ix_cuenta_cliente
            WHERE activo = 1 AND cliente_id = i.cliente_id AND importe_centavos > 0 AND cobro_id IS NULL
              AND fecha <= i.fecha AND (fecha < i.fecha OR id < i.id)
            ORDER BY fecha DESC, id DESC LIMIT 1)
          WHERE i.resto > 0)
        SELECT cliente_id AS de, fecha, debia - MAX(resto, 0) AS importeCentavos FROM impagos
        WHERE debia > MAX(resto, 0) ORDER BY cliente_id, fecha DESC, id DESC`,
  );
}

/**
 * Of a charge `m`. A sale may have charged an account twice: what came back is taken off the first. The signs keep the
 * search to the sale's own indexes, where an account would be read from end to end.
 */
const SIN_LO_QUE_VOLVIO = sql`
  IIF(m.venta_id IS NULL, m.importe_centavos, MAX(0, MIN(m.importe_centavos, (
    SELECT SUM(importe_centavos) FROM cuenta_movimientos
    WHERE +activo = 1 AND +cliente_id = m.cliente_id
      AND ((venta_id = m.venta_id AND importe_centavos > 0 AND id <= m.id) OR de_venta_id = m.venta_id)))))`;

/** Since when each of those who owe has owed. */
export function debenDesde(db: Base, ids: readonly number[]): ReadonlyMap<number, string> {
  return new Map([...impagosDeCada(db, ids)].map(([id, impagos]) => [id, impagos.at(-1)?.fecha ?? '']));
}
