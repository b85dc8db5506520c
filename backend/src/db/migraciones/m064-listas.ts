/*
 * Adds indexes that hold rows in the order in which lists show them, so that the first ones are
 * read without sorting.
 */
import type { Migracion } from '../herramientas.ts';

export const m064: Migracion = {
  id: '064-listas',
  descripcion: 'Las bicis vendidas, las hojas de ruta y los planes se ven enseguida después de muchos años',
  // For plans, `estado <> 'vigente'` is 0 for the current ones, which therefore come first, the
  // newest id ahead.
  aplicar(db) {
    // Each in the order of its list, which shows the first few hundred.
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_bicis_vendidas_fecha ON bicis_vendidas (fecha) WHERE activo = 1;
      CREATE INDEX IF NOT EXISTS ix_bicis_vendidas_sin_cuadro ON bicis_vendidas (fecha)
        WHERE activo = 1 AND con_cuadro = 1 AND COALESCE(cuadro, '') = '';
      CREATE INDEX IF NOT EXISTS ix_hojas_ruta_fecha ON hojas_ruta (activo, fecha, numero);
      CREATE INDEX IF NOT EXISTS ix_planes_vigentes ON planes_financiacion (estado <> 'vigente', id DESC)`);
  },
};
