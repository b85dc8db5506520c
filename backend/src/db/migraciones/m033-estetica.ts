/*
 * Adds vehicle sizes, prices per size and prepaid wash packages. A package is sold as a product,
 * becomes a row in abonos and is spent through rows in abono_usos.
 */
import type { Migracion } from '../herramientas.ts';

export const m033: Migracion = {
  id: '033-estetica',
  descripcion: 'Tamaño del vehículo, precios por tamaño y abonos de lavados',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    agregarColumna('vehiculos', 'tamano', 'TEXT');
    agregarColumna('productos', 'abono_lavados', 'INTEGER');
    agregarColumna('productos', 'abono_servicio_id', 'INTEGER REFERENCES productos (id)');

    // The composite key gives one price per product and size, so changing a price is an update.
    crearTabla(
      'precios_tamano',
      `producto_id INTEGER NOT NULL REFERENCES productos (id),
       tamano TEXT NOT NULL,
       precio_centavos INTEGER NOT NULL,
       PRIMARY KEY (producto_id, tamano)`,
    );

    // lavados is copied from the sale moment, so editing the product doesn't resize packages
    // already sold.
    crearTabla(
      'abonos',
      `id INTEGER PRIMARY KEY,
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       producto_id INTEGER NOT NULL REFERENCES productos (id),
       servicio_id INTEGER REFERENCES productos (id),
       lavados INTEGER NOT NULL,
       venta_id INTEGER REFERENCES ventas (id),
       avisado TEXT,
       creado TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_abonos_cliente', 'abonos', 'cliente_id, activo');

    // There is no remaining counter in abonos, so the balance comes from counting active uses: 10
    // washes with 3 active uses leave 7.
    crearTabla(
      'abono_usos',
      `id INTEGER PRIMARY KEY,
       abono_id INTEGER NOT NULL REFERENCES abonos (id),
       orden_id INTEGER REFERENCES ordenes_trabajo (id),
       venta_id INTEGER REFERENCES ventas (id),
       fecha TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_abono_usos_abono', 'abono_usos', 'abono_id, activo');

    // Placed last because abonos must exist first.
    agregarColumna('orden_items', 'abono_id', 'INTEGER REFERENCES abonos (id)');
  },
};
