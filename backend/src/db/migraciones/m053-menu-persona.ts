/*
 * Adds a nullable menu choice to users; existing ones have none.
 */
import type { Migracion } from '../herramientas.ts';

export const m053: Migracion = {
  id: '053-menu-persona',
  descripcion: 'Menú elegido por cada persona',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('usuarios', 'menu', 'TEXT');
  },
};
