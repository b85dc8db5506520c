/*
 * Adds attachments, a log of import runs and pack columns on products, plus default instalment
 * plans. It needs the tables of the two earlier migrations, because productos is altered in place.
 */
import type { Migracion } from '../herramientas.ts';

export const m003: Migracion = {
  id: '003-adjuntos-importaciones',
  descripcion: 'Adjuntos, importaciones y packs',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice, ajustePorDefecto }) {
    crearTabla(
      'adjuntos',
      `id INTEGER PRIMARY KEY,
       entidad TEXT NOT NULL,
       entidad_id INTEGER NOT NULL,
       nombre TEXT NOT NULL,
       tipo TEXT NOT NULL,
       tamano INTEGER NOT NULL,
       huella TEXT NOT NULL,
       extension TEXT NOT NULL,
       tiene_miniatura INTEGER NOT NULL DEFAULT 0,
       principal INTEGER NOT NULL DEFAULT 0,
       activo INTEGER NOT NULL DEFAULT 1,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL`,
    );
    // entidad_id can point into different tables, so it has no foreign key and lookups must filter
    // by entidad first, as the column order here expects.
    crearIndice('ix_adjuntos_entidad', 'adjuntos', 'entidad, entidad_id, activo');

    crearTabla(
      'importaciones',
      `id INTEGER PRIMARY KEY,
       fecha TEXT NOT NULL,
       usuario_id INTEGER REFERENCES usuarios (id),
       archivo TEXT NOT NULL,
       creados INTEGER NOT NULL DEFAULT 0,
       actualizados INTEGER NOT NULL DEFAULT 0,
       omitidos INTEGER NOT NULL DEFAULT 0`,
    );

    // Both pack columns are nullable, so products that already exist stay valid and simply have no
    // pack.
    agregarColumna('productos', 'pack_variante_id', 'INTEGER REFERENCES variantes (id)');
    agregarColumna('productos', 'pack_cantidad', 'REAL');

    ajustePorDefecto('cuotas', [
      { cuotas: 3, recargo: 0 },
      { cuotas: 6, recargo: 15 },
    ]);
  },
};
