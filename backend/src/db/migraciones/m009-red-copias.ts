/*
 * Registers till stations, ties till sessions to them and records which of their sales have been
 * received. Defaults leave the local network off and automatic copies without a folder.
 */
import type { Migracion } from '../herramientas.ts';

export const m009: Migracion = {
  id: '009-red-copias',
  descripcion: 'Varias cajas en la red del local y copias de seguridad automáticas',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice, ajustePorDefecto }) {
    crearTabla(
      'puestos',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       clave TEXT NOT NULL,
       creado TEXT NOT NULL,
       ultimo_contacto TEXT,
       direccion TEXT,
       activo INTEGER NOT NULL DEFAULT 1`,
    );

    // Earlier sessions keep NULL here, so they belong to no station.
    agregarColumna('cajas', 'puesto_id', 'INTEGER REFERENCES puestos (id)');
    crearIndice('ix_cajas_puesto', 'cajas', 'puesto_id, cerrada');

    // The key makes receipt repeatable: the same id_local from one station cannot be stored twice,
    // while two stations may use equal ids.
    crearTabla(
      'puesto_ventas_recibidas',
      `puesto_id INTEGER NOT NULL REFERENCES puestos (id),
       id_local TEXT NOT NULL,
       venta_id INTEGER NOT NULL REFERENCES ventas (id),
       recibida TEXT NOT NULL,
       PRIMARY KEY (puesto_id, id_local)`,
    );

    agregarColumna('ventas', 'sin_conexion', 'INTEGER NOT NULL DEFAULT 0');

    ajustePorDefecto('red_local', { activa: false });
    ajustePorDefecto('copias_auto', { carpeta: null, ultima: null, ultimoError: null });
  },
};
