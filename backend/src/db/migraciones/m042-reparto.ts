/*
 * Creates route sheets and their stops, and lets a sale line carry a loss. A stop joins a sheet to
 * an order and can then name the sale and the return that came out of it.
 */
import type { Migracion } from '../herramientas.ts';

export const m042: Migracion = {
  id: '042-reparto',
  descripcion: 'Hojas de ruta, rendición del reparto y pérdidas en las devoluciones',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    crearTabla(
      'hojas_ruta',
      `id INTEGER PRIMARY KEY,
       numero INTEGER NOT NULL,
       fecha TEXT NOT NULL,
       chofer_id INTEGER REFERENCES usuarios (id),
       chofer TEXT,
       vehiculo TEXT,
       estado TEXT NOT NULL DEFAULT 'armando',
       salida TEXT,
       rendida TEXT,
       efectivo_esperado_centavos INTEGER,
       efectivo_entregado_centavos INTEGER,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    // Sheets of one state come out sorted by date.
    crearIndice('ix_hojas_ruta_estado', 'hojas_ruta', 'activo, estado, fecha');
    crearIndice('ix_hojas_ruta_numero', 'hojas_ruta', 'numero');

    // This table needs hojas_ruta and the pedidos of m041 for its foreign keys. rendida exists
    // both here and on the sheet, so a stop can be settled apart from the whole.
    crearTabla(
      'hoja_paradas',
      `id INTEGER PRIMARY KEY,
       hoja_id INTEGER NOT NULL REFERENCES hojas_ruta (id),
       pedido_id INTEGER NOT NULL REFERENCES pedidos (id),
       orden INTEGER NOT NULL DEFAULT 0,
       venta_id INTEGER REFERENCES ventas (id),
       resultado TEXT NOT NULL DEFAULT 'pendiente',
       devolucion_venta_id INTEGER REFERENCES ventas (id),
       cobros TEXT,
       notas TEXT,
       rendida TEXT`,
    );
    crearIndice('ix_hoja_paradas_hoja', 'hoja_paradas', 'hoja_id');
    crearIndice('ix_hoja_paradas_pedido', 'hoja_paradas', 'pedido_id');

    agregarColumna('venta_items', 'perdida', 'TEXT');
  },
};
