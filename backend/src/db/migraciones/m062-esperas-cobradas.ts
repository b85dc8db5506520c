import type { Migracion } from '../herramientas.ts';

export const m062: Migracion = {
  id: '062-esperas-cobradas',
  descripcion: 'Una venta en espera que retomaron dos cajas se cobra una vez, o se avisa',
  aplicar(_db, { agregarColumna, crearIndice }) {
    // The id that the sale itself bears, at whichever till it is charged.
    agregarColumna('ventas_espera', 'borrador', 'TEXT');
    agregarColumna('ventas_espera', 'venta_id', 'INTEGER REFERENCES ventas (id)');
    crearIndice('ix_ventas_espera_borrador', 'ventas_espera', 'borrador');
  },
};
