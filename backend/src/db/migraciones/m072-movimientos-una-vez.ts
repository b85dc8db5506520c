/*
 * Adds a text id to cash movements and an index to find them by it; stored movements have none.
 */
import type { Migracion } from '../herramientas.ts';

export const m072: Migracion = {
  id: '072-movimientos-una-vez',
  descripcion: 'Un movimiento de caja cuya respuesta se perdió se anota una sola vez',
  aplicar(_db, { agregarColumna, crearIndice }) {
    agregarColumna('caja_movimientos', 'id_local', 'TEXT');
    crearIndice('ix_caja_movimientos_id_local', 'caja_movimientos', 'id_local');
  },
};
