/*
 * Creates a list of changed rows by table, a record of series and schema, and a nullable copy mark
 * on registers.
 */
import type { Migracion } from '../herramientas.ts';

export const m057: Migracion = {
  id: '057-copias-de-cajas',
  descripcion: 'Las copias de las cajas conectadas siguen los cambios',
  aplicar(_db, { crearTabla, agregarColumna }) {
    crearTabla('cambios', 'id INTEGER PRIMARY KEY, tabla TEXT NOT NULL, fila INTEGER NOT NULL');
    crearTabla('seguimiento', 'serie TEXT NOT NULL, esquema INTEGER NOT NULL');
    agregarColumna('puestos', 'copia_al', 'TEXT');
  },
};
