import { rehacerDerivadas } from '../derivadas.ts';
import type { Migracion } from '../herramientas.ts';
import { crearDisparadores, disparadoresDeSaldos } from './m061-sumas.ts';

export const m063: Migracion = {
  id: '063-nombres',
  descripcion: 'Buscar un nombre en las ventas y las facturas es rápido también después de muchos años',
  aplicar(db, { crearTabla, crearIndice }) {
    crearTabla(
      'nombres_vendidos',
      'variante_id INTEGER NOT NULL, nombre TEXT NOT NULL, PRIMARY KEY (variante_id, nombre)',
    );
    crearTabla('saldos_proveedores', 'proveedor_id INTEGER PRIMARY KEY, saldo_centavos INTEGER NOT NULL');
    crearDisparadores(db, [
      [
        'tr_venta_items_nombre',
        `INSERT ON venta_items WHEN NOT EXISTS (
           SELECT 1 FROM nombres_vendidos WHERE variante_id = NEW.variante_id AND nombre = NEW.nombre)`,
        'INSERT INTO nombres_vendidos VALUES (NEW.variante_id, NEW.nombre);',
      ],
      ...disparadoresDeSaldos('tr_proveedor', 'proveedor_movimientos', 'saldos_proveedores', 'proveedor_id'),
    ]);
    for (const sentencia of rehacerDerivadas(db, ['nombres_vendidos', 'saldos_proveedores']))
      db.exec(sentencia);

    // The sales of an article, without reading its lines.
    db.exec('DROP INDEX IF EXISTS ix_venta_items_variante');
    crearIndice('ix_venta_items_variante', 'venta_items', 'variante_id, venta_id');
    db.exec('CREATE INDEX IF NOT EXISTS ix_ventas_nombre ON ventas (cliente) WHERE cliente IS NOT NULL');

    // What a voucher is looked for by: whom it was for, as `QUIEN` says it, and its number.
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_comprobantes_quien ON comprobantes (doc_nro || ' ' || COALESCE(receptor_nombre, ''))`);
    crearIndice('ix_comprobantes_numero', 'comprobantes', 'numero');

    // The newest purchases of a supplier, and the last visit of a vehicle.
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_compras_recibidas ON compras (proveedor_id) WHERE estado = 'recibida';
      CREATE INDEX IF NOT EXISTS ix_ordenes_visitas ON ordenes_trabajo (vehiculo_id, entregado)
        WHERE estado = 'entregada' AND activo = 1`);
    // What is sold loose out of the goods that arrive.
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_productos_sueltos ON productos (suelto_de_variante_id)
        WHERE suelto_de_variante_id IS NOT NULL`);
  },
};
