/*
 * Adds to vehicles the id of an order, null for those already stored.
 */
import type { Migracion } from '../herramientas.ts';

export const m071: Migracion = {
  id: '071-quien-anoto-el-service',
  descripcion: 'Una orden que vuelve al taller conserva el próximo service que anotó',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('vehiculos', 'proximo_orden_id', 'INTEGER');
  },
};
