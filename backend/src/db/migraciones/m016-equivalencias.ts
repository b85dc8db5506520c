/*
 * Creates the memory of which variant a supplier's article corresponds to, and the spreadsheet
 * layout kept for each supplier.
 */
import type { Migracion } from '../herramientas.ts';

export const m016: Migracion = {
  id: '016-equivalencias',
  descripcion: 'Equivalencias de artículos y formato de planilla por proveedor',
  aplicar(db, { crearTabla, crearIndice }) {
    crearTabla(
      'proveedor_equivalencias',
      `id INTEGER PRIMARY KEY,
       proveedor_id INTEGER NOT NULL REFERENCES proveedores (id),
       codigo TEXT,
       descripcion TEXT NOT NULL,
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       multiplicador REAL NOT NULL DEFAULT 1,
       veces INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       usado TEXT NOT NULL`,
    );
    // A coded article is unique by supplier and code. The index is written as raw SQL because it
    // needs a WHERE condition, and an upsert targeting it must repeat that condition.
    db.exec(`
      CREATE UNIQUE INDEX IF NOT EXISTS ux_equivalencia_codigo
      ON proveedor_equivalencias (proveedor_id, codigo) WHERE codigo IS NOT NULL`);
    // Without a code the description identifies the article, so two uncoded rows with equal text
    // collide.
    db.exec(`
      CREATE UNIQUE INDEX IF NOT EXISTS ux_equivalencia_descripcion
      ON proveedor_equivalencias (proveedor_id, descripcion) WHERE codigo IS NULL`);
    crearIndice('ix_equivalencias_variante', 'proveedor_equivalencias', 'variante_id');

    crearTabla(
      'proveedor_formatos',
      `proveedor_id INTEGER PRIMARY KEY REFERENCES proveedores (id),
       titulos TEXT NOT NULL,
       mapeo TEXT NOT NULL,
       sumar_iva INTEGER NOT NULL DEFAULT 0,
       actualizado TEXT NOT NULL`,
    );
  },
};
