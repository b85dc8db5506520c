/*
 * Adds the text column `orden_devuelta` to sales, null in those already there, and an index that
 * finds sales by their `orden_id`.
 */
import type { Migracion } from '../herramientas.ts';

export const m091: Migracion = {
  id: '091-orden-devuelta',
  descripcion: 'Una venta que volvió entera abre su orden de trabajo, y recuerda cómo estaba',
  aplicar(_db, { agregarColumna, crearIndice }) {
    agregarColumna('ventas', 'orden_devuelta', 'TEXT');
    crearIndice('ix_ventas_orden', 'ventas', 'orden_id');
  },
};
