/*
 * Adds insurance claim data to work orders and a table for the body parts each order covers.
 */
import type { Migracion } from '../herramientas.ts';

export const m032: Migracion = {
  id: '032-chapa',
  descripcion: 'Siniestros, aseguradoras y piezas de la orden',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    // Insurers are stored as clients, so this second link to clientes stands apart from the
    // order's own cliente_id.
    agregarColumna('ordenes_trabajo', 'aseguradora_id', 'INTEGER REFERENCES clientes (id)');
    agregarColumna('ordenes_trabajo', 'siniestro', 'TEXT');
    agregarColumna('ordenes_trabajo', 'perito', 'TEXT');
    agregarColumna('ordenes_trabajo', 'inspeccion', 'TEXT');
    agregarColumna('ordenes_trabajo', 'franquicia_centavos', 'INTEGER NOT NULL DEFAULT 0');
    // Marks which clients are insurers; existing ones get 0.
    agregarColumna('clientes', 'aseguradora', 'INTEGER NOT NULL DEFAULT 0');

    // accion and pintar are independent, so a part can be painted whether or not it is repaired.
    crearTabla(
      'orden_piezas',
      `id INTEGER PRIMARY KEY,
       orden_id INTEGER NOT NULL REFERENCES ordenes_trabajo (id),
       pieza TEXT NOT NULL,
       accion TEXT NOT NULL DEFAULT 'reparar',
       pintar INTEGER NOT NULL DEFAULT 1,
       orden INTEGER NOT NULL DEFAULT 0,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_orden_piezas_orden', 'orden_piezas', 'orden_id, activo');
  },
};
