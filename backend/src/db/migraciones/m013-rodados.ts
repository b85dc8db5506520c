/*
 * Creates the vehicle sales model: units, their expenses and state history, the sale operations,
 * the units taken in exchange and the payments. It then extends the existing collections and cash
 * registers so they can hold a second currency. Units come first because the expenses, history,
 * operations and exchanges reference them, and operaciones must precede its exchanges and
 * payments. Amounts are integers in cents, so 1250 means 12.50, and the moneda beside an amount
 * says which currency it is in.
 */
import type { Migracion } from '../herramientas.ts';

export const m013: Migracion = {
  id: '013-rodados',
  descripcion: 'Unidades, operaciones de venta de unidades y cobros en dólares',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    // papeles starts as '{}', an empty JSON object, so a reader can parse it without a null check.
    // operacion_toma_id is declared without REFERENCES, so the database doesn't verify it and the
    // writing code must keep it valid.
    crearTabla(
      'unidades',
      `id INTEGER PRIMARY KEY,
       tipo TEXT NOT NULL DEFAULT 'auto',
       marca TEXT NOT NULL,
       modelo TEXT NOT NULL,
       version TEXT,
       anio INTEGER,
       dominio TEXT,
       chasis TEXT,
       motor TEXT,
       color TEXT,
       km INTEGER,
       combustible TEXT,
       transmision TEXT,
       puertas INTEGER,
       cilindrada INTEGER,
       condicion TEXT NOT NULL DEFAULT 'usada',
       origen TEXT NOT NULL DEFAULT 'compra',
       origen_cliente_id INTEGER REFERENCES clientes (id),
       origen_proveedor_id INTEGER REFERENCES proveedores (id),
       origen_nombre TEXT,
       origen_documento TEXT,
       moneda TEXT NOT NULL DEFAULT 'ARS',
       costo_centavos INTEGER NOT NULL DEFAULT 0,
       precio_centavos INTEGER NOT NULL DEFAULT 0,
       precio_minimo_centavos INTEGER,
       estado TEXT NOT NULL DEFAULT 'preparacion',
       ingreso TEXT NOT NULL,
       papeles TEXT NOT NULL DEFAULT '{}',
       notas TEXT,
       operacion_toma_id INTEGER,
       activo INTEGER NOT NULL DEFAULT 1,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    // Put activo first when filtering; a query by estado alone can't seek directly on this index.
    crearIndice('ix_unidades_estado', 'unidades', 'activo, estado');
    crearIndice('ix_unidades_dominio', 'unidades', 'dominio');

    // Each expense carries its own moneda, so amounts of one unit can't be added up before
    // grouping or converting them. caja_movimiento_id is null when no cash movement is linked.
    crearTabla(
      'unidad_gastos',
      `id INTEGER PRIMARY KEY,
       unidad_id INTEGER NOT NULL REFERENCES unidades (id),
       fecha TEXT NOT NULL,
       detalle TEXT NOT NULL,
       moneda TEXT NOT NULL DEFAULT 'ARS',
       importe_centavos INTEGER NOT NULL,
       caja_movimiento_id INTEGER REFERENCES caja_movimientos (id),
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL`,
    );
    crearIndice('ix_unidad_gastos', 'unidad_gastos', 'unidad_id, activo');

    // Holds one row per recorded state, separate from unidades.estado, which keeps a single value;
    // a state change that should leave a trace needs both writes.
    crearTabla(
      'unidad_historial',
      `id INTEGER PRIMARY KEY,
       unidad_id INTEGER NOT NULL REFERENCES unidades (id),
       fecha TEXT NOT NULL,
       estado TEXT NOT NULL,
       detalle TEXT,
       usuario_id INTEGER REFERENCES usuarios (id)`,
    );
    crearIndice('ix_unidad_historial', 'unidad_historial', 'unidad_id');

    // The operation stores its own price and currency, so later edits to the unit's price don't
    // alter it. Third-party credit and financed amounts default to 0, which lets sums run without
    // null handling.
    crearTabla(
      'operaciones',
      `id INTEGER PRIMARY KEY,
       numero INTEGER NOT NULL,
       fecha TEXT NOT NULL,
       unidad_id INTEGER NOT NULL REFERENCES unidades (id),
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       moneda TEXT NOT NULL DEFAULT 'ARS',
       precio_centavos INTEGER NOT NULL,
       gastos_transferencia_centavos INTEGER NOT NULL DEFAULT 0,
       gastos_a_cargo TEXT NOT NULL DEFAULT 'comprador',
       credito_tercero_centavos INTEGER NOT NULL DEFAULT 0,
       credito_tercero_entidad TEXT,
       financiado_centavos INTEGER NOT NULL DEFAULT 0,
       estado TEXT NOT NULL DEFAULT 'reservada',
       reserva_hasta TEXT,
       boleto_fecha TEXT,
       entrega TEXT,
       anulada_motivo TEXT,
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    // This index isn't unique, so the database won't reject a repeated numero.
    crearIndice('ix_operaciones_numero', 'operaciones', 'numero');
    crearIndice('ix_operaciones_estado', 'operaciones', 'estado, fecha');
    crearIndice('ix_operaciones_unidad', 'operaciones', 'unidad_id');
    crearIndice('ix_operaciones_cliente', 'operaciones', 'cliente_id');

    // unidad_id here is the unit received in exchange, while operaciones.unidad_id is the unit
    // being sold. Being a separate table, it admits several exchanges per operation.
    crearTabla(
      'operacion_tomas',
      `id INTEGER PRIMARY KEY,
       operacion_id INTEGER NOT NULL REFERENCES operaciones (id),
       unidad_id INTEGER NOT NULL REFERENCES unidades (id),
       valor_centavos INTEGER NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_operacion_tomas', 'operacion_tomas', 'operacion_id');

    // equivalente_centavos is required even when cotizacion is null, so totals can be read from it
    // without recalculating with a rate. The original amount stays in importe_centavos with its
    // moneda.
    crearTabla(
      'operacion_pagos',
      `id INTEGER PRIMARY KEY,
       operacion_id INTEGER NOT NULL REFERENCES operaciones (id),
       fecha TEXT NOT NULL,
       tipo TEXT NOT NULL DEFAULT 'pago',
       medio TEXT NOT NULL,
       moneda TEXT NOT NULL DEFAULT 'ARS',
       importe_centavos INTEGER NOT NULL,
       cotizacion REAL,
       equivalente_centavos INTEGER NOT NULL,
       cobro_id INTEGER REFERENCES cobros (id),
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_operacion_pagos', 'operacion_pagos', 'operacion_id, activo');

    // The default labels the collections already stored as ARS. It is also needed because SQLite
    // refuses to add a NOT NULL column without a non-null default.
    agregarColumna('cobros', 'moneda', `TEXT NOT NULL DEFAULT 'ARS'`);
    agregarColumna('cobros', 'importe_moneda_centavos', 'INTEGER');
    agregarColumna('cobros', 'cotizacion', 'REAL');
    agregarColumna('caja_movimientos', 'moneda', `TEXT NOT NULL DEFAULT 'ARS'`);
    agregarColumna('cajas', 'inicial_usd_centavos', 'INTEGER NOT NULL DEFAULT 0');
    // The counted and expected dollar amounts stay null until written, so null can be told apart
    // from a real count of 0.
    agregarColumna('cajas', 'contado_usd_centavos', 'INTEGER');
    agregarColumna('cajas', 'esperado_usd_centavos', 'INTEGER');
  },
};
