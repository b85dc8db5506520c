/*
 * Stores Mercado Pago charges apart from sales and lets a sale payment name its charge.
 */
import type { Migracion } from '../herramientas.ts';

export const m049: Migracion = {
  id: '049-mercado-pago',
  descripcion: 'Cobro con Mercado Pago',
  aplicar(_db, { crearTabla, agregarColumna, crearIndice }) {
    // venta_id may be null, so a charge can be stored before it has a sale. Refunds add up from 0.
    crearTabla(
      'mp_cobros',
      `id INTEGER PRIMARY KEY,
       tipo TEXT NOT NULL,
       importe_centavos INTEGER NOT NULL,
       estado TEXT NOT NULL,
       puesto_id INTEGER,
       usuario_id INTEGER,
       venta_id INTEGER REFERENCES ventas (id),
       devuelto_centavos INTEGER NOT NULL DEFAULT 0,
       creado TEXT NOT NULL,
       actualizado TEXT NOT NULL`,
    );
    crearIndice('ix_mp_cobros_venta', 'mp_cobros', 'venta_id');

    agregarColumna('venta_pagos', 'mp_cobro_id', 'INTEGER');
    agregarColumna('venta_pagos', 'mp_marca', 'TEXT');
  },
};
