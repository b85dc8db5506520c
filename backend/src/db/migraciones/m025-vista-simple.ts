/*
 * Adds the view chosen by each user; null means no choice is stored.
 */
import type { Migracion } from '../herramientas.ts';

export const m025: Migracion = {
  id: '025-vista-simple',
  descripcion: 'Vista simple o completa de cada persona',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('usuarios', 'vista', 'TEXT');
  },
};
