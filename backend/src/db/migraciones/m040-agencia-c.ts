/*
 * Extends the agency's units with consignment terms and adds tables for settlements, interested
 * people and paperwork. Settlements hang from a unit and may name an operation; paperwork always
 * hangs from an operation. The three tables carry activo, so a row can be switched off without
 * being deleted.
 */
import type { Migracion } from '../herramientas.ts';

export const m040: Migracion = {
  id: '040-agencia-c',
  descripcion: 'Consignaciones, interesados y trámites de la agencia',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    // These stay null on existing units. The value is REAL, unlike the amounts in cents, so it can
    // hold a fraction.
    agregarColumna('unidades', 'consig_comision_tipo', 'TEXT');
    agregarColumna('unidades', 'consig_comision_valor', 'REAL');
    agregarColumna('unidades', 'consig_vence', 'TEXT');
    // SQLite adds a NOT NULL column only with a default; existing expenses start as not deducted
    // from the owner.
    agregarColumna('unidad_gastos', 'descuenta_dueno', 'INTEGER NOT NULL DEFAULT 0');

    // Amounts are whole cents: 1500.50 is stored as 150050. The cash movement may be null, so a
    // settlement can exist without one.
    crearTabla(
      'consignacion_liquidaciones',
      `id INTEGER PRIMARY KEY,
       unidad_id INTEGER NOT NULL REFERENCES unidades (id),
       operacion_id INTEGER REFERENCES operaciones (id),
       fecha TEXT NOT NULL,
       moneda TEXT NOT NULL DEFAULT 'ARS',
       precio_centavos INTEGER NOT NULL,
       comision_centavos INTEGER NOT NULL,
       gastos_centavos INTEGER NOT NULL,
       neto_centavos INTEGER NOT NULL,
       medio TEXT NOT NULL,
       caja_movimiento_id INTEGER REFERENCES caja_movimientos (id),
       costo_anterior_centavos INTEGER,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_consig_liq_unidad', 'consignacion_liquidaciones', 'unidad_id, activo');

    crearTabla(
      'interesados',
      `id INTEGER PRIMARY KEY,
       nombre TEXT NOT NULL,
       telefono TEXT,
       cliente_id INTEGER REFERENCES clientes (id),
       tipo TEXT,
       marca TEXT,
       modelo TEXT,
       anio_desde INTEGER,
       presupuesto_centavos INTEGER,
       moneda TEXT NOT NULL DEFAULT 'ARS',
       entrega_usado INTEGER NOT NULL DEFAULT 0,
       usado TEXT,
       origen TEXT NOT NULL DEFAULT 'otro',
       estado TEXT NOT NULL DEFAULT 'nuevo',
       proximo_contacto TEXT,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    // With activo and estado fixed, the rows come out already ordered by proximo_contacto.
    crearIndice('ix_interesados_estado', 'interesados', 'activo, estado, proximo_contacto');

    // pasos starts as an empty JSON object, so a new row has no steps recorded.
    crearTabla(
      'tramites',
      `id INTEGER PRIMARY KEY,
       operacion_id INTEGER NOT NULL REFERENCES operaciones (id),
       tipo TEXT NOT NULL DEFAULT 'transferencia',
       pasos TEXT NOT NULL DEFAULT '{}',
       prenda TEXT,
       gestor TEXT,
       costo_gestor_centavos INTEGER NOT NULL DEFAULT 0,
       gastos_centavos INTEGER NOT NULL DEFAULT 0,
       notas TEXT,
       terminado TEXT,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_tramites_operacion', 'tramites', 'operacion_id, activo');
  },
};
