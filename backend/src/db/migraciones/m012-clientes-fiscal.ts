/*
 * Adds two nullable columns, one to clients and one to invoices; rows already stored keep null in
 * both.
 */
import type { Migracion } from '../herramientas.ts';

export const m012: Migracion = {
  id: '012-clientes-fiscal',
  descripcion: 'Condición frente al IVA del cliente y notas de crédito parciales',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('clientes', 'condicion_iva', 'INTEGER');
    agregarColumna('comprobantes', 'detalle', 'TEXT');
  },
};
