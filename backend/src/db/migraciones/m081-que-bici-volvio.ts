/*
 * Adds to sold bikes a second reference to a sale line, and an index to find them by
 * `venta_item_id`.
 */
import type { Migracion } from '../herramientas.ts';

export const m081: Migracion = {
  id: '081-que-bici-volvio',
  descripcion: 'De varias bicis iguales se sabe cuál volvió',
  aplicar(_db, { agregarColumna, crearIndice }) {
    agregarColumna('bicis_vendidas', 'volvio_item_id', 'INTEGER REFERENCES venta_items (id)');
    crearIndice('ix_bicis_vendidas_renglon', 'bicis_vendidas', 'venta_item_id');
  },
};
