/*
 * Stores each supplier price list as a header plus its rows, so lists from different dates
 * coexist. The header must be inserted before its items, which reference it.
 */
import type { Migracion } from '../herramientas.ts';

export const m018: Migracion = {
  id: '018-listas-proveedor',
  descripcion: 'Listas de precios de los proveedores',
  aplicar(_db, { crearTabla, crearIndice }) {
    crearTabla(
      'proveedor_listas',
      `id INTEGER PRIMARY KEY,
       proveedor_id INTEGER NOT NULL REFERENCES proveedores (id),
       fecha TEXT NOT NULL,
       archivo TEXT NOT NULL,
       origen TEXT NOT NULL DEFAULT 'planilla',
       sumar_iva INTEGER NOT NULL DEFAULT 0,
       renglones INTEGER NOT NULL DEFAULT 0,
       aplicada TEXT,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );
    // Adding id after the supplier lets the latest list of one supplier be read from the end of
    // its range.
    crearIndice('ix_proveedor_listas_proveedor', 'proveedor_listas', 'proveedor_id, id');

    // variante_id is null while a row has no matching article, and costo_anterior_centavos is null
    // when there is no earlier cost to compare. proveedor_id repeats the header's value and must
    // agree with it.
    crearTabla(
      'proveedor_lista_items',
      `id INTEGER PRIMARY KEY,
       lista_id INTEGER NOT NULL REFERENCES proveedor_listas (id),
       proveedor_id INTEGER NOT NULL REFERENCES proveedores (id),
       fila INTEGER NOT NULL,
       codigo_proveedor TEXT,
       codigo_barras TEXT,
       descripcion TEXT NOT NULL,
       busqueda TEXT NOT NULL,
       costo_centavos INTEGER NOT NULL,
       costo_anterior_centavos INTEGER,
       variante_id INTEGER REFERENCES variantes (id),
       multiplicador REAL NOT NULL DEFAULT 1,
       como TEXT`,
    );
    crearIndice('ix_lista_items_lista', 'proveedor_lista_items', 'lista_id');
    crearIndice('ix_lista_items_variante', 'proveedor_lista_items', 'variante_id');
  },
};
