import type { Migracion } from '../herramientas.ts';

export const m060: Migracion = {
  id: '060-esperas-de-cajas',
  descripcion: 'Las ventas que una caja conectada deja en espera son suyas también sin conexión',
  aplicar(_db, { agregarColumna, crearIndice }) {
    agregarColumna('ventas_espera', 'puesto_id', 'INTEGER REFERENCES puestos (id)');
    agregarColumna('ventas_espera', 'id_local', 'TEXT');
    // A sale that was taken back leaves its row: no later one gets its id, and its register may name it once more.
    agregarColumna('ventas_espera', 'retomada', 'TEXT');
    crearIndice('ux_ventas_espera_local', 'ventas_espera', 'puesto_id, id_local', true);
    crearIndice('ix_ventas_espera_retomada', 'ventas_espera', 'retomada');
  },
};
