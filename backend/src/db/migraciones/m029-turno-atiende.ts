/*
 * Adds who attends an appointment, as text without a users reference.
 */
import type { Migracion } from '../herramientas.ts';

export const m029: Migracion = {
  id: '029-turno-atiende',
  descripcion: 'Quién atiende el turno',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('turnos', 'atiende', 'TEXT');
  },
};
