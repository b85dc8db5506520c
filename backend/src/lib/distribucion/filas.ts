import type { Base } from '../../db/conexion.ts';
import { actualizar, type Columnas } from '../../db/sql.ts';

/** Writes those columns of a row, and when. */
export function cambiarFila(
  db: Base,
  tabla: 'pedidos' | 'hojas_ruta' | 'cheques',
  id: number,
  cambios: Columnas,
): void {
  actualizar(db, tabla, id, { ...cambios, actualizado: new Date().toISOString() });
}
