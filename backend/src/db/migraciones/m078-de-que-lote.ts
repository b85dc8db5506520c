/*
 * Adds an optional `origen_id` to lots, null for those already stored.
 */
import type { Migracion } from '../herramientas.ts';

export const m078: Migracion = {
  id: '078-de-que-lote',
  descripcion: 'Lo que pasó de un artículo a otro sabe con qué lote entró',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('lotes', 'origen_id', 'INTEGER');
  },
};
