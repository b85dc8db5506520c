/*
 * Adds a position with its precision and date to customers, and the driver's report to route
 * stops. All are nullable: existing rows have none.
 */
import type { Migracion } from '../herramientas.ts';

export const m050: Migracion = {
  id: '050-celular-chofer',
  descripcion: 'Celular del chofer y ubicación de los locales',
  aplicar(_db, { agregarColumna }) {
    agregarColumna('clientes', 'ubicacion_lat', 'REAL');
    agregarColumna('clientes', 'ubicacion_lng', 'REAL');
    agregarColumna('clientes', 'ubicacion_precision', 'INTEGER');
    agregarColumna('clientes', 'ubicacion_fecha', 'TEXT');
    agregarColumna('hoja_paradas', 'informe_chofer', 'TEXT');
  },
};
