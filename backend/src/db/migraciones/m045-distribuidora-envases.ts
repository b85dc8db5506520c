/*
 * Adds a return reason to sale lines and sets up returnable containers: a catalogue, the link from
 * products and a ledger of movements per customer.
 */
import type { Migracion } from '../herramientas.ts';

export const m045: Migracion = {
  id: '045-distribuidora-envases',
  descripcion: 'Motivo de lo que vuelve del reparto y envases retornables',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    agregarColumna('venta_items', 'motivo_devolucion', 'TEXT');

    crearTabla(
      'envases',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL`,
    );

    // Comes after the catalogue it refers to. With foreign keys on, SQLite takes an added
    // REFERENCES column only if it defaults to null, so existing products start without a
    // container.
    agregarColumna('productos', 'envase_id', 'INTEGER REFERENCES envases (id)');
    agregarColumna('productos', 'envases_por_unidad', 'REAL NOT NULL DEFAULT 1');

    crearTabla(
      'envase_movimientos',
      `id INTEGER PRIMARY KEY,
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       envase_id INTEGER NOT NULL REFERENCES envases (id),
       cantidad REAL NOT NULL,
       tipo TEXT NOT NULL,
       venta_id INTEGER REFERENCES ventas (id),
       hoja_id INTEGER REFERENCES hojas_ruta (id),
       detalle TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       fecha TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    // Finds the active movements of one customer.
    crearIndice('ix_envase_mov_cliente', 'envase_movimientos', 'cliente_id, activo');
    crearIndice('ix_envase_mov_venta', 'envase_movimientos', 'venta_id');
  },
};
