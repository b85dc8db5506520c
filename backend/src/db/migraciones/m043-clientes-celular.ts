/*
 * Marks customers that come from a phone by a reference, indexed for lookup; existing customers
 * start with nothing to check.
 */
import type { Migracion } from '../herramientas.ts';

export const m043: Migracion = {
  id: '043-clientes-celular',
  descripcion: 'Clientes cargados por los preventistas desde el celular',
  aplicar(_db, { agregarColumna, crearIndice }) {
    agregarColumna('clientes', 'ref_celular', 'TEXT');
    agregarColumna('clientes', 'celular_revisar', 'INTEGER NOT NULL DEFAULT 0');
    crearIndice('ix_clientes_ref_celular', 'clientes', 'ref_celular');
  },
};
