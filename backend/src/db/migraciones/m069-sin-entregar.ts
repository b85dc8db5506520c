/*
 * Adds `sin_entregar` to the lines of sales, with 0 for those already stored.
 */
import type { Migracion } from '../herramientas.ts';

export const m069: Migracion = {
  id: '069-sin-entregar',
  descripcion: 'Lo que falta entregar de una obra se puede cancelar, y se devuelve la plata',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('venta_items', 'sin_entregar', 'INTEGER NOT NULL DEFAULT 0');
  },
};
