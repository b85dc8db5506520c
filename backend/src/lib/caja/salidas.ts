import type { Base } from '../../db/conexion.ts';
import { actualizar, type Columnas, ejecutar, fila, sql } from '../../db/sql.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { cajaParaVender, quitarMovimiento } from './caja.ts';

/** Cash that leaves the drawer for a supplier or an expense. It has no line of its own in the activity. */

export const LARGO_MOTIVO = 120;

/** Gives the id of the till's movement. Called inside the payment's transaction. */
export function salidaDeCaja(db: Base, centavos: number, motivo: string, autorId: number): number {
  return ejecutar(
    db,
    sql`INSERT INTO caja_movimientos (caja_id, fecha, tipo, importe_centavos, motivo, usuario_id)
        VALUES (${cajaParaVender(db, autorId)}, ${new Date().toISOString()}, 'gasto', ${centavos},
                ${motivo.slice(0, LARGO_MOTIVO)}, ${autorId})`,
  ).id;
}

export interface SalidaDeCaja {
  id: number;
  activo: 0 | 1;
  /** Its shift was counted, so it changes no more. */
  cerrada: 0 | 1;
}

export function leerSalida(db: Base, id: number | null): SalidaDeCaja | undefined {
  return fila<SalidaDeCaja>(
    db,
    sql`SELECT m.id, m.activo, c.cerrada IS NOT NULL AS cerrada
        FROM caja_movimientos m JOIN cajas c ON c.id = m.caja_id WHERE m.id = ${id}`,
  );
}

/** Whoever changes it has seen that its shift is open. */
export function cambiarSalida(db: Base, id: number, columnas: Columnas): void {
  actualizar(db, 'caja_movimientos', id, columnas);
}

export function apagarSalida(db: Base, id: number): void {
  cambiarSalida(db, id, { activo: 0 });
}

/** For an undo: the cash of a payment, if it took any, counts in the till again. */
export function devolverALaCaja(db: Base, id: number | null, comoSeguir?: string): void {
  if (id === null || quitarMovimiento(db, id)) return;
  throw new ErrorUsuario('No se puede deshacer: el pago salió de una caja que ya se cerró.', comoSeguir);
}
