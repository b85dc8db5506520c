/*
 * Adds the same column to a supplier's equivalences and to its list lines, with 0 for rows already
 * stored.
 */
import type { Migracion } from '../herramientas.ts';

export const m074: Migracion = {
  id: '074-sin-talle',
  descripcion: 'Lo que dice un proveedor puede ser un artículo entero, y no uno de sus talles',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('proveedor_equivalencias', 'sin_talle', 'INTEGER NOT NULL DEFAULT 0');
    agregarColumna('proveedor_lista_items', 'sin_talle', 'INTEGER NOT NULL DEFAULT 0');
  },
};
