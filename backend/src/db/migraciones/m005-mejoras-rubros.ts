/*
 * Creates the tables for clearance sales, garments out on trial, customer orders and stock counts.
 * Three of these follow a header and detail pattern, where the detail rows refer to the header and
 * to a product or variant from the second migration. Open or pending states come from column
 * defaults or from a closing date left NULL.
 */
import type { Migracion } from '../herramientas.ts';

export const m005: Migracion = {
  id: '005-mejoras-rubros',
  descripcion: 'Liquidaciones, prendas a prueba, encargos y recuentos de stock',
  aplicar(_db, { crearTabla, crearIndice, ajustePorDefecto }) {
    crearTabla(
      'liquidaciones',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       tramos TEXT NOT NULL,
       redondeo TEXT NOT NULL DEFAULT 'nada',
       inicio TEXT NOT NULL,
       fin TEXT,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );

    // Keeps both the earlier and the clearance price for each product, so the old price can be put
    // back. The key allows a product once per clearance, though it may appear in several
    // clearances.
    crearTabla(
      'liquidacion_precios',
      `liquidacion_id INTEGER NOT NULL REFERENCES liquidaciones (id),
       producto_id INTEGER NOT NULL REFERENCES productos (id),
       precio_anterior INTEGER NOT NULL,
       precio_liquidacion INTEGER NOT NULL,
       porcentaje REAL NOT NULL,
       PRIMARY KEY (liquidacion_id, producto_id)`,
    );

    crearTabla(
      'pruebas',
      `id INTEGER PRIMARY KEY,
       cliente TEXT NOT NULL,
       telefono TEXT,
       sale TEXT NOT NULL,
       vence TEXT NOT NULL,
       cerrada TEXT,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );
    // Rows whose cerrada is NULL lie together in this index, ordered by vence, so open trials can
    // be read by due date without a sort.
    crearIndice('ix_pruebas_abiertas', 'pruebas', 'cerrada, vence');

    crearTabla(
      'prueba_items',
      `id INTEGER PRIMARY KEY,
       prueba_id INTEGER NOT NULL REFERENCES pruebas (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       cantidad REAL NOT NULL,
       estado TEXT NOT NULL DEFAULT 'afuera',
       resuelto TEXT`,
    );
    crearIndice('ix_prueba_items', 'prueba_items', 'prueba_id');

    ajustePorDefecto('prueba_horas', 48);

    // producto_id is optional while descripcion is required, so an order can be for something
    // outside the catalogue. cantidad is free text here and cannot be summed like the REAL
    // quantities elsewhere.
    crearTabla(
      'encargos',
      `id INTEGER PRIMARY KEY,
       cliente TEXT NOT NULL,
       telefono TEXT,
       descripcion TEXT NOT NULL,
       cantidad TEXT,
       producto_id INTEGER REFERENCES productos (id),
       proveedor_id INTEGER REFERENCES proveedores (id),
       sena_centavos INTEGER NOT NULL DEFAULT 0,
       estado TEXT NOT NULL DEFAULT 'pendiente',
       notas TEXT,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );
    crearIndice('ix_encargos_estado', 'encargos', 'estado, creado');

    crearTabla(
      'recuentos',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       categoria_id INTEGER REFERENCES categorias (id),
       estado TEXT NOT NULL DEFAULT 'abierto',
       creado TEXT NOT NULL,
       cerrado TEXT,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );

    // One row per variant and count: counting the same variant again has to update contado, as a
    // second insert breaks the key.
    crearTabla(
      'recuento_items',
      `recuento_id INTEGER NOT NULL REFERENCES recuentos (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       contado REAL NOT NULL,
       actualizado TEXT NOT NULL,
       PRIMARY KEY (recuento_id, variante_id)`,
    );

    crearIndice('ix_movimientos_tipo', 'movimientos_stock', 'tipo, fecha');
  },
};
