/*
 * Creates instalment plans for vehicle operations, with the schedule of each plan and the payments
 * received against it. The plan row holds the agreed terms, its instalments hold what is due and
 * settled, and each payment keeps a record of how it was applied.
 */
import type { Migracion } from '../herramientas.ts';

export const m021: Migracion = {
  id: '021-financiacion',
  descripcion: 'Planes de cuotas propios de la agencia y cobranza',
  aplicar(_db, { crearTabla, crearIndice }) {
    // Amounts, rates and dates of the agreement have no defaults, so an insert must supply all of
    // them. Keeping the calculated results beside the inputs means a later change in the formula
    // doesn't alter signed plans.
    crearTabla(
      'planes_financiacion',
      `id INTEGER PRIMARY KEY,
       operacion_id INTEGER NOT NULL REFERENCES operaciones (id),
       fecha TEXT NOT NULL,
       moneda TEXT NOT NULL,
       contado_centavos INTEGER NOT NULL,
       anticipo_centavos INTEGER NOT NULL,
       capital_centavos INTEGER NOT NULL,
       cuotas INTEGER NOT NULL,
       frecuencia TEXT NOT NULL,
       primer_vencimiento TEXT NOT NULL,
       metodo TEXT NOT NULL,
       tasa REAL NOT NULL,
       tna REAL NOT NULL,
       tea REAL NOT NULL,
       cft REAL NOT NULL,
       cuota_centavos INTEGER NOT NULL,
       total_centavos INTEGER NOT NULL,
       mora_diaria REAL NOT NULL,
       garantia TEXT NOT NULL DEFAULT 'ninguna',
       prenda_inscripcion TEXT,
       pagares_cantidad INTEGER,
       pagares_numeracion TEXT,
       garantia_liberada TEXT,
       estado TEXT NOT NULL DEFAULT 'vigente',
       notas TEXT,
       usuario_id INTEGER REFERENCES usuarios (id),
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_planes_operacion', 'planes_financiacion', 'operacion_id');

    // pagado_centavos and quita_centavos are running amounts kept apart, so money received isn't
    // confused with money forgiven. Both start at 0.
    crearTabla(
      'plan_cuotas',
      `id INTEGER PRIMARY KEY,
       plan_id INTEGER NOT NULL REFERENCES planes_financiacion (id),
       numero INTEGER NOT NULL,
       vencimiento TEXT NOT NULL,
       capital_centavos INTEGER NOT NULL,
       interes_centavos INTEGER NOT NULL,
       importe_centavos INTEGER NOT NULL,
       pagado_centavos INTEGER NOT NULL DEFAULT 0,
       quita_centavos INTEGER NOT NULL DEFAULT 0,
       mora_desde TEXT,
       ultimo_aviso TEXT`,
    );
    crearIndice('ix_plan_cuotas_plan', 'plan_cuotas', 'plan_id');
    // Finds due instalments across all plans by date, without going through each plan.
    crearIndice('ix_plan_cuotas_vencimiento', 'plan_cuotas', 'vencimiento');

    // The late charge proposed and the one recorded have separate columns, so a difference between
    // them stays visible. aplicado is required because undoing a payment needs to know what it
    // covered.
    crearTabla(
      'plan_pagos',
      `id INTEGER PRIMARY KEY,
       plan_id INTEGER NOT NULL REFERENCES planes_financiacion (id),
       numero INTEGER NOT NULL,
       fecha TEXT NOT NULL,
       tipo TEXT NOT NULL,
       medio TEXT NOT NULL,
       moneda TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       cotizacion REAL,
       equivalente_centavos INTEGER NOT NULL,
       mora_centavos INTEGER NOT NULL DEFAULT 0,
       mora_propuesta_centavos INTEGER NOT NULL DEFAULT 0,
       aplicado TEXT NOT NULL,
       cobro_id INTEGER REFERENCES cobros (id),
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_plan_pagos_plan', 'plan_pagos', 'plan_id');
    crearIndice('ix_plan_pagos_numero', 'plan_pagos', 'numero');
  },
};
