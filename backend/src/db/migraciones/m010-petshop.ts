/*
 * Creates the pet shop tables and ties them to existing sales and products. Pets hang from a
 * client, reminders hang from a pet, and an appointment may point to both. The order of calls
 * follows the references: pets come before reminders and appointments, and the new column on
 * ventas comes after turnos exists.
 */
import type { Migracion } from '../herramientas.ts';

export const m010: Migracion = {
  id: '010-petshop',
  descripcion: 'Mascotas, recordatorios, recompra, turnos de peluquería y venta suelta',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    crearTabla(
      'mascotas',
      `id INTEGER PRIMARY KEY,
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       nombre TEXT NOT NULL,
       especie TEXT NOT NULL DEFAULT 'perro',
       raza TEXT,
       sexo TEXT,
       nacimiento TEXT,
       peso_kg REAL,
       notas TEXT,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    // Both columns are equality filters, so one client's active pets are found without reading the
    // inactive ones.
    crearIndice('ix_mascotas_cliente', 'mascotas', 'cliente_id, activo');

    crearTabla(
      'mascota_recordatorios',
      `id INTEGER PRIMARY KEY,
       mascota_id INTEGER NOT NULL REFERENCES mascotas (id),
       tipo TEXT NOT NULL,
       nombre TEXT NOT NULL,
       aplicada TEXT,
       proxima TEXT NOT NULL,
       avisado TEXT,
       hecho TEXT,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL`,
    );
    // The date comes last so that a query fixing activo and hecho can scan proxima as a range.
    crearIndice('ix_recordatorios_proxima', 'mascota_recordatorios', 'activo, hecho, proxima');
    crearIndice('ix_recordatorios_mascota', 'mascota_recordatorios', 'mascota_id');

    // The composite key allows one row per client and product, so a repeated notice must update
    // avisado instead of inserting.
    crearTabla(
      'recompra_avisos',
      `cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       producto_id INTEGER NOT NULL REFERENCES productos (id),
       avisado TEXT NOT NULL,
       PRIMARY KEY (cliente_id, producto_id)`,
    );

    // The cliente and servicio texts are required while their ids may be null, so an appointment
    // can exist without a client or product record.
    crearTabla(
      'turnos',
      `id INTEGER PRIMARY KEY,
       fecha TEXT NOT NULL,
       hora TEXT NOT NULL,
       duracion_min INTEGER NOT NULL DEFAULT 60,
       cliente_id INTEGER REFERENCES clientes (id),
       cliente TEXT NOT NULL,
       telefono TEXT,
       mascota_id INTEGER REFERENCES mascotas (id),
       mascota TEXT,
       producto_id INTEGER REFERENCES productos (id),
       servicio TEXT NOT NULL,
       precio_centavos INTEGER NOT NULL DEFAULT 0,
       estado TEXT NOT NULL DEFAULT 'reservado',
       venta_id INTEGER REFERENCES ventas (id),
       avisado TEXT,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_turnos_fecha', 'turnos', 'fecha, hora');
    crearIndice('ix_turnos_venta', 'turnos', 'venta_id');

    // Closes a two-way link with turnos.venta_id; code that joins or separates a sale and an
    // appointment has to keep both sides in step.
    agregarColumna('ventas', 'turno_id', 'INTEGER REFERENCES turnos (id)');
    agregarColumna('productos', 'suelto_de_variante_id', 'INTEGER REFERENCES variantes (id)');
    agregarColumna('productos', 'suelto_cantidad', 'REAL');
  },
};
