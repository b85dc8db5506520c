/*
 * Adds the integer column `por_kilo` to the items of supplier lists; those already there get 0.
 */
import type { Migracion } from '../herramientas.ts';

export const m088: Migracion = {
  id: '088-precio-por-kilo',
  descripcion: 'La lista de un proveedor puede decir lo que cuesta un kilo',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('proveedor_lista_items', 'por_kilo', 'INTEGER NOT NULL DEFAULT 0');
  },
};
