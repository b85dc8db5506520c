/*
 * Creates the table of suggestions. A row starts as 'nueva', and a null enviada means that no
 * sending has been recorded for it.
 */
import type { Migracion } from '../herramientas.ts';

export const m054: Migracion = {
  id: '054-sugerencias',
  descripcion: 'Cajón de sugerencias',
  aplicar(_db, { crearTabla }) {
    crearTabla(
      'sugerencias',
      `id INTEGER PRIMARY KEY,
       texto TEXT NOT NULL,
       usuario_id INTEGER,
       quien TEXT,
       pantalla TEXT,
       creada TEXT NOT NULL,
       enviada TEXT,
       estado TEXT NOT NULL DEFAULT 'nueva',
       estado_cambiado TEXT`,
    );
  },
};
