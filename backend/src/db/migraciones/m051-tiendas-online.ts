/*
 * Links products to online shops and stores the sales made there. A publication may point to a
 * local variant, and an online sale may point to the local sale it became. The lines of an online
 * sale hang from it and keep the shop's own identifiers.
 */
import type { Migracion } from '../herramientas.ts';

export const m051: Migracion = {
  id: '051-tiendas-online',
  descripcion: 'Tiendas online: publicaciones vinculadas y ventas online',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    agregarColumna('productos', 'tienda_online', 'INTEGER NOT NULL DEFAULT 0');

    // variante_id is nullable, so a publication can be kept before it is linked to a variant. The
    // shop's price and stock have columns apart from the last ones recorded.
    crearTabla(
      'tienda_publicaciones',
      `id INTEGER PRIMARY KEY,
       tienda TEXT NOT NULL,
       ext_producto TEXT NOT NULL,
       ext_variante TEXT NOT NULL DEFAULT '',
       sku TEXT,
       nombre TEXT NOT NULL,
       precio_tienda INTEGER,
       stock_tienda REAL,
       variante_id INTEGER REFERENCES variantes (id),
       vinculo TEXT,
       ultimo_stock INTEGER,
       ultimo_precio INTEGER,
       error TEXT,
       error_fecha TEXT,
       activo INTEGER NOT NULL DEFAULT 1,
       visto TEXT,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    // One row per shop, product and variant. ext_variante is NOT NULL because SQLite counts nulls
    // as different in a unique index and would accept the same pair twice.
    crearIndice(
      'ux_tienda_publicaciones',
      'tienda_publicaciones',
      'tienda, ext_producto, ext_variante',
      true,
    );
    crearIndice('ix_tienda_publicaciones_variante', 'tienda_publicaciones', 'variante_id');

    // venta_id stays null while the online sale has no local one.
    crearTabla(
      'ventas_online',
      `id INTEGER PRIMARY KEY,
       tienda TEXT NOT NULL,
       ext_id TEXT NOT NULL,
       numero TEXT NOT NULL,
       fecha TEXT NOT NULL,
       estado TEXT NOT NULL DEFAULT 'nueva',
       cancelada_en_tienda INTEGER NOT NULL DEFAULT 0,
       comprador TEXT NOT NULL,
       documento TEXT,
       email TEXT,
       telefono TEXT,
       envio TEXT,
       direccion TEXT,
       total_centavos INTEGER NOT NULL DEFAULT 0,
       descuento_centavos INTEGER NOT NULL DEFAULT 0,
       medio_pago TEXT,
       venta_id INTEGER REFERENCES ventas (id),
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_ventas_online_estado', 'ventas_online', 'estado, fecha');
    crearIndice('ix_ventas_online_ext', 'ventas_online', 'tienda, ext_id');

    // A line without a local variant is still readable, because it keeps the name used by the
    // shop.
    crearTabla(
      'ventas_online_items',
      `id INTEGER PRIMARY KEY,
       venta_online_id INTEGER NOT NULL REFERENCES ventas_online (id),
       variante_id INTEGER REFERENCES variantes (id),
       ext_producto TEXT,
       ext_variante TEXT,
       sku TEXT,
       nombre_tienda TEXT NOT NULL,
       cantidad REAL NOT NULL,
       precio_centavos INTEGER NOT NULL`,
    );
    crearIndice('ix_ventas_online_items_venta', 'ventas_online_items', 'venta_online_id');
  },
};
