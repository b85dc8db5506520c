import type { Migracion } from '../herramientas.ts';

export const m059: Migracion = {
  id: '059-devoluciones',
  descripcion: 'Lo que vuelve trae su parte del descuento por medio de pago, y baja lo que se debe en cuotas',
  aplicar(_db, { agregarColumna, crearIndice }) {
    agregarColumna('venta_items', 'descuento_pago_centavos', 'INTEGER NOT NULL DEFAULT 0');
    // The sale in which the goods came back, of what lowered a plan without being a payment.
    agregarColumna('cuotas_pagos', 'venta_id', 'INTEGER REFERENCES ventas (id)');
    crearIndice('ix_cuotas_pagos_venta', 'cuotas_pagos', 'venta_id');
  },
};
