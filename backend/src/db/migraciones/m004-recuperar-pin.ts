/*
 * Adds debe_cambiar_pin to usuarios; the default 0 leaves the flag off for existing users.
 */
import type { Migracion } from '../herramientas.ts';

export const m004: Migracion = {
  id: '004-recuperar-pin',
  descripcion: 'Cambio de PIN al entrar y recuperación del dueño',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('usuarios', 'debe_cambiar_pin', 'INTEGER NOT NULL DEFAULT 0');
  },
};
