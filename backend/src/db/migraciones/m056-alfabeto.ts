/*
 * Rebuilds the three product indexes that m055 creates, with the sort term that alfabetico gives.
 */
import type { Migracion } from '../herramientas.ts';
import { alfabetico, sql } from '../sql.ts';

export const m056: Migracion = {
  id: '056-alfabeto',
  descripcion: 'Productos en el orden del alfabeto, con sus acentos y la Ñ',
  aplicar(db) {
    // SQLite uses an index for sorting only when its term matches that of the query, so both need
    // the same text.
    const nombre = alfabetico(sql`nombre`).texto;
    db.exec(`
      DROP INDEX IF EXISTS ix_productos_categoria;
      DROP INDEX IF EXISTS ix_productos_nombre;
      DROP INDEX IF EXISTS ix_productos_para_completar;
      CREATE INDEX ix_productos_categoria ON productos (categoria_id, activo, ${nombre});
      CREATE INDEX ix_productos_nombre ON productos (activo, ${nombre});
      CREATE INDEX ix_productos_para_completar ON productos (activo, ${nombre}) WHERE para_completar = 1`);
  },
};
