/*
 * Adds the start of a wash and a free-wash flag to work orders, and indexes a vehicle's orders by
 * state.
 */
import type { Migracion } from '../herramientas.ts';

export const m048: Migracion = {
  id: '048-lavadero',
  descripcion: 'Lavadero: fila de lavados y lavado gratis',
  aplicar(_db, { agregarColumna, crearIndice }) {
    agregarColumna('ordenes_trabajo', 'lavado_inicio', 'TEXT');
    agregarColumna('ordenes_trabajo', 'lavado_gratis', 'INTEGER NOT NULL DEFAULT 0');
    crearIndice('ix_ordenes_vehiculo_estado', 'ordenes_trabajo', 'vehiculo_id, estado');
  },
};
