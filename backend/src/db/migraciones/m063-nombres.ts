import { rehacerDerivadas } from '../derivadas.ts';
import type { Migracion } from '../herramientas.ts';

export const m063: Migracion = {
  id: '063-nombres',
  descripcion: 'Buscar un nombre en las ventas y las facturas es rápido también después de muchos años',
  aplicar(db, { crearTabla, crearIndice }) {
    crearTabla(
      'nombres_vendidos',
      'variante_id INTEGER NOT NULL, nombre TEXT NOT NULL, PRIMARY KEY (variante_id, nombre)',
    );
    db.exec(`
      CREATE TRIGGER IF NOT EXISTS tr_venta_items_nombre AFTER INSERT ON venta_items
      WHEN NOT EXISTS (SELECT 1 FROM nombres_vendidos WHERE variante_id = NEW.variante_id AND nombre = NEW.nombre)
      BEGIN INSERT INTO nombres_vendidos VALUES (NEW.variante_id, NEW.nombre); END`);
    for (const sentencia of rehacerDerivadas(db, ['nombres_vendidos'])) db.exec(sentencia);

    // The sales of an article, without reading its lines.
    db.exec('DROP INDEX IF EXISTS ix_venta_items_variante');
    crearIndice('ix_venta_items_variante', 'venta_items', 'variante_id, venta_id');
    db.exec('CREATE INDEX IF NOT EXISTS ix_ventas_nombre ON ventas (cliente) WHERE cliente IS NOT NULL');

    // Whom a voucher was for, as `QUIEN` says it, and its number: what it is looked for by.
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_comprobantes_quien ON comprobantes (doc_nro || ' ' || COALESCE(receptor_nombre, ''))`);
    crearIndice('ix_comprobantes_numero', 'comprobantes', 'numero');
  },
};
