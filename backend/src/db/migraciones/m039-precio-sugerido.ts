/*
 * Adds a suggested price to supplier list items; it stays null where none is given.
 */
import type { Migracion } from '../herramientas.ts';

export const m039: Migracion = {
  id: '039-precio-sugerido',
  descripcion: 'Precio sugerido al público en las listas de proveedores',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('proveedor_lista_items', 'sugerido_centavos', 'INTEGER');
  },
};
