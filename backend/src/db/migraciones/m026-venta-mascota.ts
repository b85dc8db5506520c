/*
 * Links a sale to a pet; the column is nullable because many sales have none.
 */
import type { Migracion } from '../herramientas.ts';

export const m026: Migracion = {
  id: '026-venta-mascota',
  descripcion: 'Mascota de la venta',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('ventas', 'mascota_id', 'INTEGER REFERENCES mascotas (id)');
  },
};
