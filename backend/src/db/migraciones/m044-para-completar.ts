import type { Migracion } from '../herramientas.ts';

export const m044: Migracion = {
  id: '044-para-completar',
  descripcion: 'Artículos cargados rápido desde la caja, para completar',
  aplicar(db, { agregarColumna }) {
    agregarColumna('productos', 'para_completar', 'INTEGER NOT NULL DEFAULT 0');
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_productos_para_completar ON productos (activo, nombre COLLATE NOCASE)
      WHERE para_completar = 1`);
  },
};
