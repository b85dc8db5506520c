/*
 * Creates the table that holds the differences found in offline sales, each tied to its sale.
 */
import type { Migracion } from '../herramientas.ts';

export const m035: Migracion = {
  id: '035-diferencias',
  descripcion: 'Diferencias de ventas sin conexión',
  aplicar(_db, { crearTabla, crearIndice }) {
    crearTabla(
      'diferencias_sin_conexion',
      `id INTEGER PRIMARY KEY,
       fecha TEXT NOT NULL,
       venta_id INTEGER NOT NULL REFERENCES ventas (id),
       detalle TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL DEFAULT 0,
       revisada TEXT,
       revisada_por INTEGER REFERENCES usuarios (id)`,
    );
    // A row with no revisada is indexed too, because SQLite keeps nulls in its indexes.
    crearIndice('ix_diferencias_revisada', 'diferencias_sin_conexion', 'revisada');
  },
};
