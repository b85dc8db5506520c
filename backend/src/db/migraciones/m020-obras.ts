/*
 * Creates works delivered in parts and the delivery notes that record each handover. A work starts
 * from a sale, its items point to the sale's lines, and a note's items may point to the work's
 * items. The tables are created in that order.
 */
import type { Migracion } from '../herramientas.ts';

export const m020: Migracion = {
  id: '020-obras',
  descripcion: 'Obras que se entregan por partes y remitos de entrega',
  aplicar(_db, { crearTabla, crearIndice }) {
    crearTabla(
      'obras',
      `id INTEGER PRIMARY KEY,
       venta_id INTEGER NOT NULL REFERENCES ventas (id),
       nombre TEXT NOT NULL,
       direccion TEXT,
       notas TEXT,
       estado TEXT NOT NULL DEFAULT 'abierta',
       creado TEXT NOT NULL,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );
    crearIndice('ix_obras_venta', 'obras', 'venta_id');

    // Name and unit are copied so later article edits don't rewrite the work. With cantidad 10 and
    // entregada 4, 6 remain to be delivered.
    crearTabla(
      'obra_items',
      `id INTEGER PRIMARY KEY,
       obra_id INTEGER NOT NULL REFERENCES obras (id),
       venta_item_id INTEGER NOT NULL REFERENCES venta_items (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       nombre TEXT NOT NULL,
       unidad TEXT NOT NULL,
       cantidad REAL NOT NULL,
       entregada REAL NOT NULL DEFAULT 0`,
    );
    crearIndice('ix_obra_items_obra', 'obra_items', 'obra_id');

    // obra_id and venta_id are both nullable, so a note can belong to either. A cancelled note
    // keeps its row, with anulado filled.
    crearTabla(
      'remitos',
      `id INTEGER PRIMARY KEY,
       numero INTEGER NOT NULL,
       fecha TEXT NOT NULL,
       obra_id INTEGER REFERENCES obras (id),
       venta_id INTEGER REFERENCES ventas (id),
       cliente TEXT,
       direccion TEXT,
       recibe TEXT,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       anulado TEXT`,
    );
    crearIndice('ix_remitos_obra', 'remitos', 'obra_id');
    crearIndice('ix_remitos_venta', 'remitos', 'venta_id');
    crearIndice('ix_remitos_numero', 'remitos', 'numero');

    // obra_item_id is null for lines outside a work, which is why name and unit are stored here
    // too.
    crearTabla(
      'remito_items',
      `id INTEGER PRIMARY KEY,
       remito_id INTEGER NOT NULL REFERENCES remitos (id),
       obra_item_id INTEGER REFERENCES obra_items (id),
       nombre TEXT NOT NULL,
       unidad TEXT NOT NULL,
       cantidad REAL NOT NULL,
       falta_despues REAL,
       movimientos TEXT`,
    );
    crearIndice('ix_remito_items_remito', 'remito_items', 'remito_id');
  },
};
