import { agruparPor } from '#shared/tablas.ts';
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

/** Rows by the record that each belongs to, which they name `de`. */
export function agrupar<Fila extends { de: number }>(
  todas: readonly Fila[],
): Map<number, Omit<Fila, 'de'>[]> {
  const grupos = [...agruparPor(todas, (fila) => fila.de)];
  return new Map(grupos.map(([id, suyas]) => [id, suyas.map(({ de: _, ...fila }) => fila)]));
}
