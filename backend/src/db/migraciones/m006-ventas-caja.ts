/*
 * Creates the till and sales schema: a till session owns cash movements and sales, and a sale owns
 * its lines and its payments. Amounts are whole centavos, which avoids rounding drift in sums.
 * Sale lines copy what they need from the catalogue, so past sales stay readable after products
 * change. The last steps store default payment methods, ticket options and a minimum margin.
 */
import type { Migracion } from '../herramientas.ts';

export const m006: Migracion = {
  id: '006-ventas-caja',
  descripcion: 'Ventas, cobros y caja',
  aplicar(_db, { crearTabla, crearIndice, ajustePorDefecto }) {
    // The closing columns are nullable because a session is inserted before its count is known. A
    // NULL contado_centavos means not counted, which differs from a count of 0.
    crearTabla(
      'cajas',
      `id INTEGER PRIMARY KEY,
       abierta TEXT NOT NULL,
       cerrada TEXT,
       usuario_apertura INTEGER REFERENCES usuarios (id),
       usuario_cierre INTEGER REFERENCES usuarios (id),
       inicial_centavos INTEGER NOT NULL DEFAULT 0,
       automatica INTEGER NOT NULL DEFAULT 0,
       contado_centavos INTEGER,
       esperado_centavos INTEGER,
       detalle_conteo TEXT,
       notas TEXT`,
    );
    crearIndice('ix_cajas_abiertas', 'cajas', 'cerrada');

    crearTabla(
      'caja_movimientos',
      `id INTEGER PRIMARY KEY,
       caja_id INTEGER NOT NULL REFERENCES cajas (id),
       fecha TEXT NOT NULL,
       tipo TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       motivo TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_caja_movimientos', 'caja_movimientos', 'caja_id');

    // numero is unique and separate from id, so code that inserts a sale must supply a free
    // number. A cancelled sale keeps its row: the anulada columns record when, who and why, and
    // the number stays taken.
    crearTabla(
      'ventas',
      `id INTEGER PRIMARY KEY,
       numero INTEGER NOT NULL UNIQUE,
       fecha TEXT NOT NULL,
       caja_id INTEGER REFERENCES cajas (id),
       usuario_id INTEGER REFERENCES usuarios (id),
       estado TEXT NOT NULL DEFAULT 'cerrada',
       subtotal_centavos INTEGER NOT NULL,
       descuento_centavos INTEGER NOT NULL DEFAULT 0,
       recargo_centavos INTEGER NOT NULL DEFAULT 0,
       total_centavos INTEGER NOT NULL,
       cliente TEXT,
       notas TEXT,
       anulada_fecha TEXT,
       anulada_usuario INTEGER REFERENCES usuarios (id),
       anulada_motivo TEXT`,
    );
    crearIndice('ix_ventas_fecha', 'ventas', 'fecha');
    crearIndice('ix_ventas_caja', 'ventas', 'caja_id');

    // Name, price, cost and tax rate are stored per line, so editing a product leaves earlier
    // sales and their margins alone. The stock columns are apart from variante_id and cantidad, so
    // a line can sell one variant and record stock taken from another.
    crearTabla(
      'venta_items',
      `id INTEGER PRIMARY KEY,
       venta_id INTEGER NOT NULL REFERENCES ventas (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       producto_id INTEGER NOT NULL REFERENCES productos (id),
       nombre TEXT NOT NULL,
       unidad TEXT NOT NULL DEFAULT 'u',
       cantidad REAL NOT NULL,
       precio_unitario_centavos INTEGER NOT NULL,
       descuento_centavos INTEGER NOT NULL DEFAULT 0,
       total_centavos INTEGER NOT NULL,
       costo_unitario_centavos INTEGER NOT NULL DEFAULT 0,
       iva REAL NOT NULL DEFAULT 21,
       stock_variante_id INTEGER REFERENCES variantes (id),
       stock_cantidad REAL NOT NULL DEFAULT 0,
       prueba_item_id INTEGER REFERENCES prueba_items (id)`,
    );
    crearIndice('ix_venta_items_venta', 'venta_items', 'venta_id');
    crearIndice('ix_venta_items_producto', 'venta_items', 'producto_id');

    // A sale may have several payment rows, which allows it to be split between methods.
    crearTabla(
      'venta_pagos',
      `id INTEGER PRIMARY KEY,
       venta_id INTEGER NOT NULL REFERENCES ventas (id),
       medio TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       recargo_centavos INTEGER NOT NULL DEFAULT 0,
       recibido_centavos INTEGER NOT NULL,
       vuelto_centavos INTEGER NOT NULL DEFAULT 0,
       cuotas INTEGER`,
    );
    crearIndice('ix_venta_pagos_venta', 'venta_pagos', 'venta_id');

    // A parked sale is one text value with no foreign keys to products and no sale number, so it
    // takes up nothing in ventas.
    crearTabla(
      'ventas_espera',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       datos TEXT NOT NULL,
       creado TEXT NOT NULL,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );

    // These ids are what venta_pagos.medio can refer to. As the methods live in a setting and not
    // in a table, no foreign key checks them, and renaming an id would leave earlier payments
    // without a match.
    ajustePorDefecto('medios_pago', [
      { id: 'efectivo', nombre: 'Efectivo', recargo: 0, activo: true },
      { id: 'debito', nombre: 'Débito', recargo: 0, activo: true },
      { id: 'credito', nombre: 'Crédito', recargo: 0, activo: true },
      { id: 'transferencia', nombre: 'Transferencia', recargo: 0, activo: true },
      { id: 'qr', nombre: 'QR', recargo: 0, activo: true },
    ]);
    ajustePorDefecto('ticket', {
      imprimir: 'preguntar',
      impresora: '',
      ancho: 80,
      pie: '¡Gracias por tu compra!',
    });
    ajustePorDefecto('margen_minimo', 20);
  },
};
