/*
 * Adds indexes for lookups by sale, variant, returned line and package, and links a package to the
 * sale that cancelled it.
 */
import type { Migracion } from '../herramientas.ts';

export const m034: Migracion = {
  id: '034-revision',
  descripcion: 'Índices de rendimiento y baja de abonos por cambio',
  aplicar(_db, { agregarColumna, crearIndice }) {
    // SQLite doesn't index referencing columns by itself, so these searches would otherwise scan
    // whole tables.
    crearIndice('ix_venta_items_devuelve', 'venta_items', 'devuelve_item_id');
    crearIndice('ix_venta_items_variante', 'venta_items', 'variante_id');
    crearIndice('ix_vales_venta', 'vales', 'venta_id');
    crearIndice('ix_cuenta_mov_venta', 'cuenta_movimientos', 'venta_id');
    crearIndice('ix_ordenes_venta', 'ordenes_trabajo', 'venta_id');
    crearIndice('ix_orden_items_abono', 'orden_items', 'abono_id');
    crearIndice('ix_abono_usos_venta', 'abono_usos', 'venta_id');
    crearIndice('ix_abonos_venta', 'abonos', 'venta_id');

    // Separate from venta_id, the sale of origin. The column must exist before its index.
    agregarColumna('abonos', 'venta_baja_id', 'INTEGER REFERENCES ventas (id)');
    crearIndice('ix_abonos_venta_baja', 'abonos', 'venta_baja_id');
  },
};
