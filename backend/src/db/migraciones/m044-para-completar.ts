/*
 * Adds a flag for products still to be completed; existing ones start at 0.
 */
import type { Migracion } from '../herramientas.ts';

export const m044: Migracion = {
  id: '044-para-completar',
  descripcion: 'Artículos cargados rápido desde la caja, para completar',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('productos', 'para_completar', 'INTEGER NOT NULL DEFAULT 0');
  },
};
