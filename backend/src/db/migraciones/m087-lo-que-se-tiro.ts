/*
 * Adds the numeric column `salieron` to `lotes`, with zero for the rows already there.
 */
import type { Migracion } from '../herramientas.ts';

export const m087: Migracion = {
  id: '087-lo-que-se-tiro',
  descripcion: 'Lo que se da de baja por vencido sale de su lote',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('lotes', 'salieron', 'REAL NOT NULL DEFAULT 0');
  },
};
