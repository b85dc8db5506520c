/*
 * Adds an arrival date to orders, null while no date is known.
 */
import type { Migracion } from '../herramientas.ts';

export const m027: Migracion = {
  id: '027-encargo-llega',
  descripcion: 'Fecha aproximada de llegada del encargo',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('encargos', 'llega', 'TEXT');
  },
};
