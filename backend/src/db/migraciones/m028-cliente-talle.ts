/*
 * Adds a free-text size to clients, null when it isn't recorded.
 */
import type { Migracion } from '../herramientas.ts';

export const m028: Migracion = {
  id: '028-cliente-talle',
  descripcion: 'Talle habitual del cliente',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('clientes', 'talle', 'TEXT');
  },
};
