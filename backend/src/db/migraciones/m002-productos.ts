/*
 * Builds the catalogue and stock schema: products split into variants, with codes, batches, stock
 * movements and kit parts attached to the variant rather than the product. Parent tables are
 * created before those that refer to them, and the main price list is seeded as soon as its table
 * exists. Prices are whole centavos, while quantities are REAL so that fractions such as 0.5 fit.
 * It relies on usuarios from the first migration for the author of a stock movement.
 */
import type { Base } from '../conexion.ts';
import type { Migracion } from '../herramientas.ts';
import { dato, ejecutar, sql } from '../sql.ts';

export const m002: Migracion = {
  id: '002-productos',
  descripcion: 'Productos, variantes, códigos, precios, stock, lotes y búsqueda',
  aplicar(db, { crearTabla, crearIndice, ajustePorDefecto }) {
    crearTabla(
      'categorias',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_categorias_nombre', 'categorias', 'nombre');

    crearTabla(
      'proveedores',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       cuit TEXT,
       telefono TEXT,
       contacto TEXT,
       notas TEXT,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_proveedores_nombre', 'proveedores', 'nombre');

    crearTabla(
      'listas_precio',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       principal INTEGER NOT NULL DEFAULT 0,
       orden INTEGER NOT NULL DEFAULT 0,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    // This has to follow the creation of listas_precio, since the helper reads and writes that
    // table straight away.
    sembrarListaPrincipal(db);

    crearTabla(
      'productos',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       marca TEXT,
       categoria_id INTEGER REFERENCES categorias (id),
       proveedor_id INTEGER REFERENCES proveedores (id),
       unidad TEXT NOT NULL DEFAULT 'u',
       costo_centavos INTEGER NOT NULL DEFAULT 0,
       precio_centavos INTEGER NOT NULL DEFAULT 0,
       iva_alicuota REAL NOT NULL DEFAULT 21,
       stock_minimo REAL NOT NULL DEFAULT 0,
       controla_stock INTEGER NOT NULL DEFAULT 1,
       controla_vencimiento INTEGER NOT NULL DEFAULT 0,
       tecla_rapida INTEGER NOT NULL DEFAULT 0,
       es_kit INTEGER NOT NULL DEFAULT 0,
       atributos TEXT NOT NULL DEFAULT '{}',
       notas TEXT,
       precio_actualizado TEXT,
       etiqueta_impresa TEXT,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_productos_categoria', 'productos', 'categoria_id');
    crearIndice('ix_productos_proveedor', 'productos', 'proveedor_id');
    crearIndice('ix_productos_activo', 'productos', 'activo');

    // Stock is held per variant, so a product's total is the sum over its variants.
    // precio_centavos may be NULL here, unlike in productos, which keeps "no price of its own"
    // distinct from a price of 0.
    crearTabla(
      'variantes',
      `id INTEGER PRIMARY KEY,
       producto_id INTEGER NOT NULL REFERENCES productos (id),
       talle TEXT,
       color TEXT,
       stock REAL NOT NULL DEFAULT 0,
       precio_centavos INTEGER,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_variantes_producto', 'variantes', 'producto_id');

    crearTabla(
      'codigos',
      `id INTEGER PRIMARY KEY,
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       codigo TEXT NOT NULL,
       tipo TEXT NOT NULL DEFAULT 'barras',
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL`,
    );
    // Uniqueness covers active rows only. A code can sit on any number of rows with activo = 0,
    // but a second row with activo = 1 is refused, and so is reactivating an old row while another
    // active one holds the same code. The WHERE clause is why this is raw SQL; the crearIndice
    // calls pass no condition.
    db.exec('CREATE UNIQUE INDEX IF NOT EXISTS ux_codigos_activos ON codigos (codigo) WHERE activo = 1');
    crearIndice('ix_codigos_variante', 'codigos', 'variante_id');

    // The composite key gives a product at most one price per list, so changing a price means
    // updating or replacing the row.
    crearTabla(
      'precios',
      `producto_id INTEGER NOT NULL REFERENCES productos (id),
       lista_id INTEGER NOT NULL REFERENCES listas_precio (id),
       precio_centavos INTEGER NOT NULL,
       PRIMARY KEY (producto_id, lista_id)`,
    );

    crearTabla(
      'lotes',
      `id INTEGER PRIMARY KEY,
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       vencimiento TEXT NOT NULL,
       cantidad REAL NOT NULL,
       creado TEXT NOT NULL`,
    );
    crearIndice('ix_lotes_vencimiento', 'lotes', 'vencimiento');
    crearIndice('ix_lotes_variante', 'lotes', 'variante_id');

    // stock_resultante stores the level after the movement, so the history can be read without
    // adding up earlier rows. Code that inserts a movement has to supply a value that matches
    // variantes.stock.
    crearTabla(
      'movimientos_stock',
      `id INTEGER PRIMARY KEY,
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       fecha TEXT NOT NULL,
       tipo TEXT NOT NULL,
       cantidad REAL NOT NULL,
       stock_resultante REAL NOT NULL,
       motivo TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       referencia TEXT`,
    );
    crearIndice('ix_movimientos_variante', 'movimientos_stock', 'variante_id, fecha');

    crearTabla(
      'kit_componentes',
      `kit_id INTEGER NOT NULL REFERENCES productos (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       cantidad REAL NOT NULL,
       PRIMARY KEY (kit_id, variante_id)`,
    );

    // The tokenizer drops case and accents, so "cafe" finds "Café". The extra prefix indexes speed
    // up searches on the first two or three characters, such as "le*" or "lec*". The table keeps
    // its own text, and no trigger is created here to copy changes from productos.
    db.exec(`
      CREATE VIRTUAL TABLE IF NOT EXISTS productos_busqueda
      USING fts5 (texto, tokenize = 'unicode61 remove_diacritics 2', prefix = '2 3')`);

    ajustePorDefecto('balanza', {
      prefijos: ['20', '21', '22', '23', '24', '25', '26', '27', '28', '29'],
      digitosCodigo: 5,
      modo: 'peso',
      decimalesImporte: 0,
    });
  },
};

/**
 * Inserts the main price list unless a row with principal = 1 is already there, so running it
 * again adds no second one. SELECT 1 yields a value only when a row matches, hence the test
 * against undefined.
 */
function sembrarListaPrincipal(db: Base): void {
  if (dato(db, sql`SELECT 1 FROM listas_precio WHERE principal = 1`) !== undefined) return;
  ejecutar(db, sql`INSERT INTO listas_precio (nombre, principal, orden) VALUES ('Precio de venta', 1, 0)`);
}
