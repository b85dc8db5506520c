/*
 * Creates clients' vehicles, the work orders opened for them and the lines of each order, then
 * links sales to orders. The tables follow the chain of references, and the sales column goes last
 * because it needs ordenes_trabajo.
 */
import type { Migracion } from '../herramientas.ts';

export const m030: Migracion = {
  id: '030-vehiculos',
  descripcion: 'Vehículos de los clientes y órdenes de trabajo',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    // patente is nullable and its index isn't unique, so vehicles without a plate are accepted and
    // repeated plates aren't rejected.
    crearTabla(
      'vehiculos',
      `id INTEGER PRIMARY KEY,
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       patente TEXT,
       marca TEXT NOT NULL,
       modelo TEXT NOT NULL,
       anio INTEGER,
       color TEXT,
       combustible TEXT,
       km INTEGER,
       notas TEXT,
       proximo_km INTEGER,
       proxima_fecha TEXT,
       proximo_detalle TEXT,
       avisado TEXT,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_vehiculos_cliente', 'vehiculos', 'cliente_id, activo');
    crearIndice('ix_vehiculos_patente', 'vehiculos', 'patente');

    // The order has its own cliente_id, so moving the vehicle to another client doesn't change who
    // an old order belongs to. km is likewise the order's own reading, separate from the
    // vehicle's.
    crearTabla(
      'ordenes_trabajo',
      `id INTEGER PRIMARY KEY,
       numero INTEGER NOT NULL,
       vehiculo_id INTEGER NOT NULL REFERENCES vehiculos (id),
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       estado TEXT NOT NULL DEFAULT 'en_taller',
       km INTEGER,
       pedido TEXT,
       observaciones TEXT,
       prometido TEXT,
       terminado TEXT,
       entregado TEXT,
       venta_id INTEGER REFERENCES ventas (id),
       proximo_km INTEGER,
       proxima_fecha TEXT,
       avisado_listo TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_ordenes_estado', 'ordenes_trabajo', 'estado, creado');
    crearIndice('ix_ordenes_vehiculo', 'ordenes_trabajo', 'vehiculo_id');
    crearIndice('ix_ordenes_numero', 'ordenes_trabajo', 'numero');

    // orden is the position of the line and orden_id is the order it belongs to. variante_id may
    // be null, so descripcion is what every line can be shown by.
    crearTabla(
      'orden_items',
      `id INTEGER PRIMARY KEY,
       orden_id INTEGER NOT NULL REFERENCES ordenes_trabajo (id),
       tipo TEXT NOT NULL DEFAULT 'articulo',
       variante_id INTEGER REFERENCES variantes (id),
       descripcion TEXT NOT NULL,
       cantidad REAL NOT NULL DEFAULT 1,
       precio_centavos INTEGER NOT NULL DEFAULT 0,
       orden INTEGER NOT NULL DEFAULT 0,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_orden_items_orden', 'orden_items', 'orden_id, activo');

    // The reverse of ordenes_trabajo.venta_id; billing an order must fill both sides for either
    // lookup to work.
    agregarColumna('ventas', 'orden_id', 'INTEGER REFERENCES ordenes_trabajo (id)');
  },
};
