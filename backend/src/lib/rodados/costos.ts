import { alcanza } from '#shared/permisos.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { obtenerUsuario, type Usuario } from '../nucleo/usuarios.ts';

/** Whether somebody is shown, and may change, what units cost and how low they may go. */
export function verCostos({ esDueno, permisos }: Pick<Usuario, 'esDueno' | 'permisos'>): boolean {
  return esDueno || alcanza(permisos.reportes, 'ver');
}

/** The same of whoever undoes a change. */
export function deshaceConCostos(db: Base, quien: number): boolean {
  const usuario = obtenerUsuario(db, quien);
  return usuario !== undefined && verCostos(usuario);
}

/** Whether the row `a` of the log tells what a unit cost: an expense, an agreement, a settlement, or their cash. */
export const CAMBIO_DE_COSTOS = sql`
  a.entidad IN ('unidad_gasto', 'unidad_gasto_quitado', 'consignacion_contrato', 'consignacion_liquidacion')
  OR a.entidad = 'caja_movimiento' AND a.entidad_id IN (
    SELECT caja_movimiento_id FROM unidad_gastos UNION ALL SELECT caja_movimiento_id FROM consignacion_liquidaciones)`;

export function esCambioDeCostos(db: Base, cambioId: number): boolean {
  return dato(db, sql`SELECT 1 FROM auditoria a WHERE a.id = ${cambioId} AND (${CAMBIO_DE_COSTOS})`) === 1;
}

export const costosDelDueno = () =>
  new ErrorUsuario('Los costos de las unidades los maneja el dueño.', 'Pedile que lo deshaga.', 403);
