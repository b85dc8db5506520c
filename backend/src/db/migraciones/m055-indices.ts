import type { Migracion } from '../herramientas.ts';
import { alfabetico, sql } from '../sql.ts';

export const m055: Migracion = {
  id: '055-indices',
  descripcion: 'Listas que no se hacen esperar en un comercio grande',
  aplicar(db, { crearIndice }) {
    const nombre = alfabetico(sql`nombre`).texto;
    db.exec(`
      DROP INDEX IF EXISTS ix_productos_categoria;
      DROP INDEX IF EXISTS ix_productos_nombre;
      DROP INDEX IF EXISTS ix_productos_para_completar;
      CREATE INDEX ix_productos_categoria ON productos (categoria_id, activo, ${nombre});
      CREATE INDEX ix_productos_nombre ON productos (activo, ${nombre});
      CREATE INDEX ix_productos_para_completar ON productos (activo, ${nombre}) WHERE para_completar = 1;
      CREATE INDEX IF NOT EXISTS ix_productos_sin_precio ON productos (activo, precio_centavos)
      WHERE precio_centavos <= 0`);
    // With the stock inside, adding up that of each product reads nothing else.
    db.exec('DROP INDEX IF EXISTS ix_variantes_producto');
    crearIndice('ix_variantes_producto', 'variantes', 'producto_id, activo, stock');

    // Whether a variant ran out since one of its lots came in.
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_movimientos_agotados ON movimientos_stock (variante_id, fecha)
      WHERE stock_resultante <= 0`);
    // When the goods of each variant last came in, without going through everything that left.
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_movimientos_entradas ON movimientos_stock (variante_id, fecha)
      WHERE cantidad > 0 AND tipo IN ('inicial', 'compra', 'lote')`);
    // What each layaway took, to put it back, and what each purchase put in, to take it out again.
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_movimientos_apartados ON movimientos_stock (referencia)
      WHERE tipo = 'apartado'`);
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_movimientos_compras ON movimientos_stock (referencia)
      WHERE tipo IN ('compra', 'anulacion')`);

    // Holds all that a balance is made of.
    crearIndice('ix_cuenta_saldo', 'cuenta_movimientos', 'activo, cliente_id, fecha, importe_centavos');
    // How often and when each customer bought, without going through the sales.
    crearIndice('ix_ventas_compras', 'ventas', 'cliente_id, estado, fecha');
    // The day by which vouchers are listed, also those that have no date yet.
    crearIndice('ix_comprobantes_dia', 'comprobantes', "COALESCE(fecha, date(creado, '-3 hours')), estado");

    crearIndice('ix_ordenes_vehiculo_creado', 'ordenes_trabajo', 'vehiculo_id, creado');
    crearIndice('ix_ordenes_creado', 'ordenes_trabajo', 'creado');
    crearIndice('ix_ordenes_entregado', 'ordenes_trabajo', 'estado, entregado');
    crearIndice('ix_orden_items_mecanico', 'orden_items', 'mecanico, activo');
    crearIndice('ix_pedidos_entrega', 'pedidos', 'activo, entrega');
    crearIndice('ix_cheques_numero', 'cheques', 'numero, banco');
    crearIndice('ix_envase_mov_saldo', 'envase_movimientos', 'envase_id, activo, cliente_id, cantidad');
    crearIndice('ix_ventas_online_fecha', 'ventas_online', 'fecha');
    crearIndice('ix_ventas_online_cancelada', 'ventas_online', 'cancelada_en_tienda');
  },
};
