/*
 * Gives each remembered format an id of its own, so that a supplier can have more than one.
 */
import type { Migracion } from '../herramientas.ts';

export const m079: Migracion = {
  id: '079-formato-por-titulos',
  descripcion: 'De cada proveedor se recuerda cómo se lee su lista y cómo su factura',
  aplicar(db, { existeColumna, crearTabla, crearIndice }) {
    if (!existeColumna('proveedor_formatos', 'id')) {
      // SQLite can't add a primary key to an existing table, so the old one is set aside, copied
      // and dropped.
      db.exec('ALTER TABLE proveedor_formatos RENAME TO formatos_de_antes');
      crearTabla(
        'proveedor_formatos',
        `id INTEGER PRIMARY KEY,
         proveedor_id INTEGER NOT NULL REFERENCES proveedores (id),
         titulos TEXT NOT NULL,
         mapeo TEXT NOT NULL,
         sumar_iva INTEGER NOT NULL DEFAULT 0,
         actualizado TEXT NOT NULL`,
      );
      db.exec(`
        INSERT INTO proveedor_formatos (proveedor_id, titulos, mapeo, sumar_iva, actualizado)
        SELECT proveedor_id, titulos, mapeo, sumar_iva, actualizado FROM formatos_de_antes;
        DROP TABLE formatos_de_antes`);
    }
    // Stands outside the condition, so it is also asked for where the id exists already.
    crearIndice('ix_formatos_proveedor', 'proveedor_formatos', 'proveedor_id');
  },
};
