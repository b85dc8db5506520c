/*
 * Adds a nullable text column for the reception sheet to work orders.
 */
import type { Migracion } from '../herramientas.ts';

export const m037: Migracion = {
  id: '037-recepcion',
  descripcion: 'Planilla de recepción del vehículo',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('ordenes_trabajo', 'recepcion', 'TEXT');
  },
};
