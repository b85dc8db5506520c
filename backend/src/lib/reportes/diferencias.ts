import type { Base } from '../../db/conexion.ts';
import { ejecutar, filas, sql } from '../../db/sql.ts';

/** What didn't hold any more when a sale made without connection reached the main PC. */
export interface Diferencia {
  id: number;
  fecha: string;
  ventaId: number;
  ventaNumero: number;
  detalle: string;
  importeCentavos: number;
}

/** The fifty oldest. */
export function diferenciasSinRevisar(db: Base): Diferencia[] {
  return filas<Diferencia>(
    db,
    sql`SELECT d.id, d.fecha, d.venta_id AS ventaId, v.numero AS ventaNumero, d.detalle,
               d.importe_centavos AS importeCentavos
        FROM diferencias_sin_conexion d JOIN ventas v ON v.id = d.venta_id
        WHERE d.revisada IS NULL ORDER BY d.id LIMIT 50`,
  );
}

/** Whoever reviewed it first stays. Gives those that are left. */
export function marcarRevisada(db: Base, id: number, usuarioId: number): Diferencia[] {
  ejecutar(
    db,
    sql`UPDATE diferencias_sin_conexion SET revisada = ${new Date().toISOString()}, revisada_por = ${usuarioId}
        WHERE id = ${id} AND revisada IS NULL`,
  );
  return diferenciasSinRevisar(db);
}
