/*
 * Adds purchases with their lines, a movement ledger for suppliers and another for customer
 * points, then extends clientes and ventas to match. Purchases refer to suppliers and variants
 * from the second migration, and points refer to customers from the seventh, so both must exist.
 * Default settings for frequent customers and labels close the step.
 */
import type { Migracion } from '../herramientas.ts';

export const m008: Migracion = {
  id: '008-compras-clientes',
  descripcion: 'Compras a proveedores, cuenta con proveedores, clientes frecuentes y etiquetas',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice, ajustePorDefecto }) {
    // A purchase can exist without a supplier, but numero is required and unique. recibida and
    // anulada are dates that stay NULL until the event happens, alongside the estado text.
    crearTabla(
      'compras',
      `id INTEGER PRIMARY KEY,
       numero INTEGER NOT NULL UNIQUE,
       proveedor_id INTEGER REFERENCES proveedores (id),
       fecha TEXT NOT NULL,
       estado TEXT NOT NULL DEFAULT 'recibida',
       remito TEXT,
       total_centavos INTEGER NOT NULL DEFAULT 0,
       pagado_centavos INTEGER NOT NULL DEFAULT 0,
       vence TEXT,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       recibida TEXT,
       anulada TEXT,
       anulada_usuario INTEGER REFERENCES usuarios (id)`,
    );
    crearIndice('ix_compras_proveedor', 'compras', 'proveedor_id, fecha');
    crearIndice('ix_compras_estado', 'compras', 'estado');

    // cantidad_pedida is optional and apart from cantidad, so an order for 10 that arrives as 8
    // keeps both figures. costo_anterior_centavos holds the earlier cost, and NULL means none was
    // recorded.
    crearTabla(
      'compra_items',
      `id INTEGER PRIMARY KEY,
       compra_id INTEGER NOT NULL REFERENCES compras (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       producto_id INTEGER NOT NULL REFERENCES productos (id),
       nombre TEXT NOT NULL,
       cantidad_pedida REAL,
       cantidad REAL NOT NULL,
       costo_centavos INTEGER NOT NULL,
       costo_anterior_centavos INTEGER,
       vencimiento TEXT,
       lote_id INTEGER`,
    );
    crearIndice('ix_compra_items_compra', 'compra_items', 'compra_id');
    crearIndice('ix_compra_items_producto', 'compra_items', 'producto_id');

    // caja_movimiento_id is a plain integer, so the database does not check that the cash movement
    // exists.
    crearTabla(
      'proveedor_movimientos',
      `id INTEGER PRIMARY KEY,
       proveedor_id INTEGER NOT NULL REFERENCES proveedores (id),
       fecha TEXT NOT NULL,
       tipo TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       compra_id INTEGER REFERENCES compras (id),
       medio TEXT,
       caja_movimiento_id INTEGER,
       detalle TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_proveedor_mov', 'proveedor_movimientos', 'proveedor_id, fecha');
    crearIndice('ix_proveedor_mov_compra', 'proveedor_movimientos', 'compra_id');

    // Existing customers get NULL for birthday and discount and 0 for frecuente, so nobody gains a
    // benefit from the upgrade itself.
    agregarColumna('clientes', 'nacimiento', 'TEXT');
    agregarColumna('clientes', 'descuento_porcentaje', 'REAL');
    agregarColumna('clientes', 'frecuente', 'INTEGER NOT NULL DEFAULT 0');

    crearTabla(
      'puntos_movimientos',
      `id INTEGER PRIMARY KEY,
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       fecha TEXT NOT NULL,
       tipo TEXT NOT NULL,
       puntos INTEGER NOT NULL,
       venta_id INTEGER REFERENCES ventas (id),
       detalle TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_puntos_cliente', 'puntos_movimientos', 'cliente_id');
    crearIndice('ix_puntos_venta', 'puntos_movimientos', 'venta_id');

    agregarColumna('ventas', 'beneficio', 'TEXT');

    // Points, birthday and fixed discount all start switched off. The amounts are in centavos:
    // 100000 is 1000 pesos and 500000 is 5000 pesos.
    ajustePorDefecto('clientes_frecuentes', {
      puntos: {
        activo: false,
        pesosPorPuntoCentavos: 100000,
        puntosParaCanje: 100,
        valorCanjeCentavos: 500000,
      },
      cumpleanos: { activo: false, porcentaje: 10, dias: 7 },
      descuentoFijo: { activo: false },
    });
    ajustePorDefecto('etiquetas', {
      formato: 'a4-3x8',
      impresora: null,
      conPrecio: true,
      conCodigo: true,
    });
  },
};
