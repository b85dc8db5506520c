/*
 * Extends work orders with diagnosis, approval and warranty, their lines with a mechanic, and
 * appointments with a vehicle.
 */
import type { Migracion } from '../herramientas.ts';

export const m031: Migracion = {
  id: '031-taller',
  descripcion: 'Aprobación, garantía, mecánico y turnos con vehículo',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('ordenes_trabajo', 'diagnostico', 'TEXT');
    agregarColumna('ordenes_trabajo', 'aprobado', 'TEXT');
    agregarColumna('ordenes_trabajo', 'aprobado_como', 'TEXT');
    agregarColumna('ordenes_trabajo', 'garantia_dias', 'INTEGER');
    agregarColumna('ordenes_trabajo', 'garantia_km', 'INTEGER');
    agregarColumna('orden_items', 'mecanico', 'TEXT');
    // The default leaves lines already stored as not supplied by the client, so their meaning
    // doesn't change.
    agregarColumna('orden_items', 'del_cliente', 'INTEGER NOT NULL DEFAULT 0');
    agregarColumna('turnos', 'vehiculo_id', 'INTEGER REFERENCES vehiculos (id)');
  },
};
