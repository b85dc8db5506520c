import { alcanza } from '#shared/permisos.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, sql } from '../../db/sql.ts';
import type { MovimientoCaja } from '../caja/caja.ts';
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

/** How the till names what the owner of a consigned unit gave back. */
export const DEVOLVIO_EL_DUENO = 'Devolución del dueño de ';

/** The cash movements of what units cost. */
const SU_EFECTIVO = sql`
  SELECT caja_movimiento_id FROM unidad_gastos WHERE caja_movimiento_id IS NOT NULL
  UNION ALL SELECT caja_movimiento_id FROM consignacion_liquidaciones WHERE caja_movimiento_id IS NOT NULL`;

/** Whether the row `a` of the log tells what a unit cost: an expense, an agreement, a settlement, or their cash. */
export const CAMBIO_DE_COSTOS = sql`
  a.entidad IN ('unidad_gasto', 'unidad_gasto_quitado', 'consignacion_contrato', 'consignacion_liquidacion', 'consignacion_devuelta')
  OR a.entidad = 'caja_movimiento'
     AND (a.entidad_id IN (${SU_EFECTIVO}) OR a.descripcion LIKE ${`%${DEVOLVIO_EL_DUENO}%`})`;

/** The till's movements for `quien`: the drawer has to add up, but whose cost an amount was may not be for them. */
export function sinCostos(
  db: Base,
  movimientos: readonly MovimientoCaja[],
  quien: Pick<Usuario, 'esDueno' | 'permisos'>,
): readonly MovimientoCaja[] {
  if (verCostos(quien)) return movimientos;
  const reservados = new Set(
    columna<number>(
      db,
      sql`SELECT id FROM caja_movimientos WHERE id IN ${conjunto(movimientos.map((m) => m.id))} AND id IN (${SU_EFECTIVO})`,
    ),
  );
  return movimientos.map((m) =>
    reservados.has(m.id) || m.motivo?.startsWith(DEVOLVIO_EL_DUENO) ? { ...m, motivo: 'De una unidad' } : m,
  );
}

export function esCambioDeCostos(db: Base, cambioId: number): boolean {
  return dato(db, sql`SELECT 1 FROM auditoria a WHERE a.id = ${cambioId} AND (${CAMBIO_DE_COSTOS})`) === 1;
}

export const costosDelDueno = () =>
  new ErrorUsuario('Los costos de las unidades los maneja el dueño.', 'Pedile que lo deshaga.', 403);
