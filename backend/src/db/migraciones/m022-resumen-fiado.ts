/*
 * Records which monthly credit summary was sent to which client.
 */
import type { Migracion } from '../herramientas.ts';

export const m022: Migracion = {
  id: '022-resumen-fiado',
  descripcion: 'Resumen mensual del fiado enviado a cada cliente',
  aplicar(_db, { crearTabla, crearIndice }) {
    crearTabla(
      'fiado_resumenes',
      `id INTEGER PRIMARY KEY,
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       mes TEXT NOT NULL,
       enviado TEXT NOT NULL,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );
    // One row per client and month: sending client 4 the same mes again must update the existing
    // row, since a second insert fails.
    crearIndice('ux_fiado_resumenes', 'fiado_resumenes', 'cliente_id, mes', true);
  },
};
