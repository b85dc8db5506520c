/*
 * Adds the bicycle shop's data: bikes sold, used bikes taken in, and installment plans of its own.
 * A sale is the root of the three. A plan splits into installments, and its payments are stored
 * against the plan, with the share of each installment in a_cuotas. Tables are created parents
 * first, so plans precede what refers to them.
 */
import type { Migracion } from '../herramientas.ts';

export const m052: Migracion = {
  id: '052-bicicleteria',
  descripcion: 'Bicicletería: bicis vendidas, bicis usadas y cuotas propias',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    // Null on existing products, which therefore hold no bike data.
    agregarColumna('productos', 'bici', 'TEXT');

    // The article's name is copied into the row. The frame number may be missing, and con_cuadro
    // is stored apart so that its absence can be told from a bike that needs none.
    crearTabla(
      'bicis_vendidas',
      `id INTEGER PRIMARY KEY,
       venta_id INTEGER NOT NULL REFERENCES ventas (id),
       venta_item_id INTEGER REFERENCES venta_items (id),
       producto_id INTEGER NOT NULL REFERENCES productos (id),
       variante_id INTEGER REFERENCES variantes (id),
       articulo TEXT NOT NULL,
       con_cuadro INTEGER NOT NULL DEFAULT 0,
       cuadro TEXT,
       cliente_id INTEGER REFERENCES clientes (id),
       fecha TEXT NOT NULL,
       service_avisado TEXT,
       service_hecho TEXT,
       activo INTEGER NOT NULL DEFAULT 1,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_bicis_vendidas_venta', 'bicis_vendidas', 'venta_id');
    // Lets a bike be found by its frame number without knowing the sale.
    crearIndice('ix_bicis_vendidas_cuadro', 'bicis_vendidas', 'cuadro');
    crearIndice('ix_bicis_vendidas_cliente', 'bicis_vendidas', 'cliente_id, activo');

    crearTabla(
      'bicis_usadas',
      `id INTEGER PRIMARY KEY,
       venta_id INTEGER NOT NULL REFERENCES ventas (id),
       producto_id INTEGER NOT NULL REFERENCES productos (id),
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       cliente_id INTEGER REFERENCES clientes (id),
       descripcion TEXT NOT NULL,
       cuadro TEXT,
       valor_centavos INTEGER NOT NULL,
       fecha TEXT NOT NULL,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_bicis_usadas_venta', 'bicis_usadas', 'venta_id');
    crearIndice('ix_bicis_usadas_producto', 'bicis_usadas', 'producto_id');

    // The agreed terms are stored with the plan. No constraint ties capital, interest, total and
    // installment together, so changing one does not move the others.
    crearTabla(
      'cuotas_planes',
      `id INTEGER PRIMARY KEY,
       numero INTEGER NOT NULL,
       venta_id INTEGER NOT NULL REFERENCES ventas (id),
       cliente_id INTEGER NOT NULL REFERENCES clientes (id),
       fecha TEXT NOT NULL,
       capital_centavos INTEGER NOT NULL,
       interes_centavos INTEGER NOT NULL DEFAULT 0,
       total_centavos INTEGER NOT NULL,
       cuotas INTEGER NOT NULL,
       cuota_centavos INTEGER NOT NULL,
       frecuencia TEXT NOT NULL DEFAULT 'mensual',
       primer_vencimiento TEXT NOT NULL,
       interes_mensual REAL NOT NULL DEFAULT 0,
       mora_diaria REAL NOT NULL DEFAULT 0,
       estado TEXT NOT NULL DEFAULT 'vigente',
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_cuotas_planes_venta', 'cuotas_planes', 'venta_id');
    crearIndice('ix_cuotas_planes_cliente', 'cuotas_planes', 'cliente_id, estado');
    crearIndice('ix_cuotas_planes_numero', 'cuotas_planes', 'numero');

    // The amount paid sits beside the amount due, which allows part payments: with 50000 due and
    // 20000 paid, 30000 cents remain.
    crearTabla(
      'cuotas_plan_cuotas',
      `id INTEGER PRIMARY KEY,
       plan_id INTEGER NOT NULL REFERENCES cuotas_planes (id),
       numero INTEGER NOT NULL,
       vencimiento TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       pagado_centavos INTEGER NOT NULL DEFAULT 0,
       ultimo_aviso TEXT`,
    );
    // Reads the installments of a plan in the order of their number.
    crearIndice('ix_cuotas_plan_cuotas_plan', 'cuotas_plan_cuotas', 'plan_id, numero');

    // Late interest has two amounts, the proposed and the charged, so the two can differ. a_cuotas
    // starts as an empty JSON list.
    crearTabla(
      'cuotas_pagos',
      `id INTEGER PRIMARY KEY,
       plan_id INTEGER NOT NULL REFERENCES cuotas_planes (id),
       fecha TEXT NOT NULL,
       medio TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       mora_centavos INTEGER NOT NULL DEFAULT 0,
       mora_propuesta_centavos INTEGER NOT NULL DEFAULT 0,
       a_cuotas TEXT NOT NULL DEFAULT '[]',
       cobro_id INTEGER REFERENCES cobros (id),
       usuario_id INTEGER REFERENCES usuarios (id),
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_cuotas_pagos_plan', 'cuotas_pagos', 'plan_id, activo');
  },
};
