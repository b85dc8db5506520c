/*
 * Adds the components of sold kits and the product settings for cutting rolls.
 */
import type { Migracion } from '../herramientas.ts';

export const m019: Migracion = {
  id: '019-kits-rollos',
  descripcion: 'Kits armados con otros artículos y cortes de rollo con retazos',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    // Components hang from the sold line, so what a sale used stays readable whatever happens
    // later to the kit.
    crearTabla(
      'venta_item_componentes',
      `id INTEGER PRIMARY KEY,
       venta_item_id INTEGER NOT NULL REFERENCES venta_items (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       cantidad REAL NOT NULL`,
    );
    crearIndice('ix_venta_item_componentes_item', 'venta_item_componentes', 'venta_item_id');

    agregarColumna('productos', 'rollo_largo', 'REAL');
    agregarColumna('productos', 'retazo_minimo', 'REAL');
    // Points to another product in the same table; null means none is set.
    agregarColumna('productos', 'retazos_producto_id', 'INTEGER REFERENCES productos (id)');
  },
};
