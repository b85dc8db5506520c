/*
 * Adds pairing state to the registers: those that already exist start as confirmed, with no
 * verification code.
 */
import type { Migracion } from '../herramientas.ts';

export const m038: Migracion = {
  id: '038-confirmar-caja',
  descripcion: 'Código de verificación al conectar una caja',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('puestos', 'confirmado', 'INTEGER NOT NULL DEFAULT 1');
    agregarColumna('puestos', 'verificacion', 'TEXT');
  },
};
