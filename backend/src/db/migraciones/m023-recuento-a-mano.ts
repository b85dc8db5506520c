/*
 * Stores the numbered lines of a printed stock count and the variants remembered for handwritten
 * texts.
 */
import type { Migracion } from '../herramientas.ts';

export const m023: Migracion = {
  id: '023-recuento-a-mano',
  descripcion: 'Planilla impresa del recuento y artículos anotados a mano',
  aplicar(_db, { crearTabla, crearIndice }) {
    crearTabla(
      'recuento_hoja',
      `recuento_id INTEGER NOT NULL REFERENCES recuentos (id),
       numero INTEGER NOT NULL,
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       PRIMARY KEY (recuento_id, numero)`,
    );
    // Together with the primary key, this makes number and variant match one to one within a
    // count.
    crearIndice('ux_recuento_hoja_variante', 'recuento_hoja', 'recuento_id, variante_id', true);

    // texto is compared exactly, so different capitals make different keys.
    crearTabla(
      'recuento_equivalencias',
      `texto TEXT PRIMARY KEY,
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       actualizado TEXT NOT NULL`,
    );
  },
};
