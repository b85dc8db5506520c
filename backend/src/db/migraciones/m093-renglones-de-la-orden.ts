/*
 * Adds the integer column `de_orden` to the lines of sales; those already there get 0.
 */
import type { Migracion } from '../herramientas.ts';

export const m093: Migracion = {
  id: '093-renglones-de-la-orden',
  descripcion: 'De una venta se sabe qué renglones son de su orden de trabajo',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('venta_items', 'de_orden', 'INTEGER NOT NULL DEFAULT 0');
  },
};
