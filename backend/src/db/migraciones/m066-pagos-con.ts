import type { Migracion } from '../herramientas.ts';

export const m066: Migracion = {
  id: '066-pagos-con',
  descripcion: 'Los vales y las reservas se ven enseguida después de muchos años de cuentas corrientes',
  aplicar(db) {
    // What a payment refers to depends on its means: voucher 7 mustn't go through all that customer 7 ever owed.
    db.exec(`
      DROP INDEX IF EXISTS ix_venta_pagos_ref;
      CREATE INDEX ix_venta_pagos_ref ON venta_pagos (ref_id, medio) WHERE ref_id IS NOT NULL`);
  },
};
