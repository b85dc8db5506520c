/*
 * Gives customers their delivery data and creates orders, their lines and the cheques received. An
 * order starts in the stage 'armar' and can later name the sale it became, while the sale can name
 * the order through pedido_id. Cheques start in 'cartera' and can point to the collection that
 * brought them and to a supplier.
 */
import type { Migracion } from '../herramientas.ts';

export const m041: Migracion = {
  id: '041-distribuidora',
  descripcion: 'Pedidos, cheques y datos de reparto de los clientes',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    // lista_id and preventista_id have no REFERENCES here, so SQLite does not check that the rows
    // they name exist.
    agregarColumna('clientes', 'lista_id', 'INTEGER');
    agregarColumna('clientes', 'zona', 'TEXT');
    agregarColumna('clientes', 'dias_visita', 'TEXT');
    agregarColumna('clientes', 'preventista_id', 'INTEGER');
    agregarColumna('clientes', 'factura_siempre', 'INTEGER NOT NULL DEFAULT 0');
    // The reverse link of pedidos.venta_id; this side is a plain integer without a foreign key.
    agregarColumna('ventas', 'pedido_id', 'INTEGER');

    // hoja_id has no REFERENCES because the route sheets table is created only in m042.
    crearTabla(
      'pedidos',
      `id INTEGER PRIMARY KEY,
       numero INTEGER NOT NULL,
       fecha TEXT NOT NULL,
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       preventista_id INTEGER REFERENCES usuarios (id),
       entrega TEXT NOT NULL,
       estado TEXT NOT NULL DEFAULT 'armar',
       lista_id INTEGER,
       notas TEXT,
       total_centavos INTEGER NOT NULL DEFAULT 0,
       autorizado_por INTEGER REFERENCES usuarios (id),
       autorizado_fecha TEXT,
       venta_id INTEGER REFERENCES ventas (id),
       hoja_id INTEGER,
       origen TEXT NOT NULL DEFAULT 'pc',
       ref_origen TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    // The order of the columns matters: equality on activo and estado leaves the rows sorted by
    // entrega.
    crearIndice('ix_pedidos_estado', 'pedidos', 'activo, estado, entrega');
    crearIndice('ix_pedidos_cliente', 'pedidos', 'cliente_id');
    crearIndice('ix_pedidos_numero', 'pedidos', 'numero');
    crearIndice('ix_pedidos_preventista', 'pedidos', 'preventista_id');
    crearIndice('ix_pedidos_venta', 'pedidos', 'venta_id');
    crearIndice('ix_pedidos_hoja', 'pedidos', 'hoja_id');
    crearIndice('ix_pedidos_ref_origen', 'pedidos', 'ref_origen');

    // The line keeps its own name and price, so a later change to the variant does not alter what
    // was ordered. entregada stays null until a quantity is written, which tells "not recorded"
    // apart from zero.
    crearTabla(
      'pedido_items',
      `id INTEGER PRIMARY KEY,
       pedido_id INTEGER NOT NULL REFERENCES pedidos (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       nombre TEXT NOT NULL,
       cantidad REAL NOT NULL,
       precio_centavos INTEGER NOT NULL,
       descuento_centavos INTEGER NOT NULL DEFAULT 0,
       entregada REAL`,
    );
    crearIndice('ix_pedido_items_pedido', 'pedido_items', 'pedido_id');

    // pago is required and emision is not, and the index on estado ends with pago so that cheques
    // in one state can be read by that date.
    crearTabla(
      'cheques',
      `id INTEGER PRIMARY KEY,
       tipo TEXT NOT NULL DEFAULT 'fisico',
       banco TEXT NOT NULL,
       numero TEXT NOT NULL,
       emision TEXT,
       pago TEXT NOT NULL,
       librador TEXT NOT NULL,
       cuit TEXT,
       importe_centavos INTEGER NOT NULL,
       cliente_id INTEGER REFERENCES clientes (id),
       cobro_id INTEGER REFERENCES cobros (id),
       estado TEXT NOT NULL DEFAULT 'cartera',
       estado_fecha TEXT,
       proveedor_id INTEGER REFERENCES proveedores (id),
       destino TEXT,
       motivo TEXT,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_cheques_estado', 'cheques', 'activo, estado, pago');
    crearIndice('ix_cheques_cobro', 'cheques', 'cobro_id');
  },
};
