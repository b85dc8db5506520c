/*
 * Keeps the expenses of a unit and ties them to the till. An expense paid in cash first creates a
 * till movement and then stores its id, by which removing the expense can take the movement back
 * as well. Rows are switched off and not deleted, which is what lets a removal be undone. Totals
 * are kept apart by currency in SQL and joined only on reading, with the quote of that moment.
 */
import { convertirSiSePuede, formatearMoneda, type Moneda, nombreUnidad } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, dato, filas, insertar, type Sql, sql, transaccion } from '../../../db/sql.ts';
import { moverEfectivo, quitarMovimiento } from '../../caja/caja.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { ahora, fechaONada, hoy, importe, moneda } from '../entrada.ts';
import { unidadActiva } from './fila.ts';

/** What was spent on getting a unit ready, in either currency. */

export interface Gasto {
  id: number;
  fecha: string;
  detalle: string;
  moneda: Moneda;
  importeCentavos: number;
  /**
   * Derived: true when the expense has a till movement.
   */
  deCaja: boolean;
  /** Taken off what a consigned unit's owner is paid. */
  descuentaDueno: boolean;
  usuario: string;
}

/**
 * Only those switched on, by date and then by id. SQLite gives the two flags as 0 or 1, so they
 * are turned into booleans at the end.
 */
export function listarGastos(db: Base, unidadId: number): Gasto[] {
  return filas<Omit<Gasto, 'deCaja' | 'descuentaDueno'> & { deCaja: 0 | 1; descuentaDueno: 0 | 1 }>(
    db,
    sql`SELECT g.id, g.fecha, g.detalle, g.moneda, g.importe_centavos AS importeCentavos,
               g.caja_movimiento_id IS NOT NULL AS deCaja, g.descuenta_dueno AS descuentaDueno,
               COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario
        FROM unidad_gastos g LEFT JOIN usuarios u ON u.id = g.usuario_id
        WHERE g.unidad_id = ${unidadId} AND g.activo = 1 ORDER BY g.fecha, g.id`,
  ).map((g) => ({ ...g, deCaja: g.deCaja === 1, descuentaDueno: g.descuentaDueno === 1 }));
}

export interface Gastado {
  gastos_ars: number;
  gastos_usd: number;
}

/**
 * TOTAL gives 0 where SUM would give NULL, so a unit without expenses needs no special case.
 */
const gastadoEn = (cual: Moneda, cuales: Sql) => sql`(
  SELECT TOTAL(importe_centavos) FROM unidad_gastos g
  WHERE unidad_id = u.id AND activo = 1 AND moneda = ${cual} AND ${cuales})`;

/** The columns of `Gastado`, for a query in which the unit is `u`, of the expenses `g` that `cuales` selects. */
export const gastado = (cuales = sql`TRUE`): Sql =>
  sql`${gastadoEn('ARS', cuales)} AS gastos_ars, ${gastadoEn('USD', cuales)} AS gastos_usd`;

/** Without a quote, those in the other currency are left out. */
export function gastosEn(
  { gastos_ars, gastos_usd }: Gastado,
  a: Moneda,
  cotizacion: number | undefined,
): number {
  // Each sum is converted on its own. With the dollar at 1250, 10000 cents of a dollar become
  // 12500000 cents of a peso; without a quote that part is null and counts as 0, while the part
  // already in currency `a` stays.
  return (
    (convertirSiSePuede(gastos_ars, 'ARS', a, cotizacion) ?? 0) +
    (convertirSiSePuede(gastos_usd, 'USD', a, cotizacion) ?? 0)
  );
}

/** `datos` is {detalle, moneda, importeCentavos, fecha, deCaja, descuentaDueno}. Gives the expense's id. */
export function agregarGasto(db: Base, unidadId: number, datos: Campos, autorId: number): number {
  return transaccion(db, () => {
    // Read first, so a unit that doesn't exist or is switched off stops everything before the till
    // is touched.
    const unidad = nombreUnidad(unidadActiva(db, unidadId));
    const detalle = textoOpcional(datos.detalle, 120);
    if (!detalle) {
      throw new ErrorUsuario(
        'Escribí en qué se gastó.',
        'Por ejemplo "Service completo" o "Chapa y pintura puerta".',
      );
    }
    const plata = {
      importeCentavos: importe(datos.importeCentavos, 'el importe'),
      moneda: moneda(datos.moneda),
    };
    // The till comes before the expense, because the row stores the movement's id. Both are in one
    // transaction, so a failure further on doesn't leave cash taken out for an expense that isn't
    // there.
    const movimientoId = datos.deCaja
      ? moverEfectivo(db, { ...plata, tipo: 'gasto', motivo: `${detalle} (${unidad})` }, autorId).id
      : null;

    const id = insertar(db, 'unidad_gastos', {
      unidad_id: unidadId,
      fecha: fechaONada(datos.fecha) ?? hoy(),
      detalle,
      moneda: plata.moneda,
      importe_centavos: plata.importeCentavos,
      caja_movimiento_id: movimientoId,
      descuenta_dueno: datos.descuentaDueno === true ? 1 : 0,
      usuario_id: autorId,
      creado: ahora(),
    });
    const cuanto = formatearMoneda(plata.importeCentavos, plata.moneda);
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'unidad_gasto',
      entidadId: id,
      descripcion: `Anotó un gasto de ${cuanto} en ${unidad}: ${detalle}${movimientoId ? ' (salió de la caja)' : ''}`,
      antes: { id, movimientoId },
    });
    return id;
  });
}

export function quitarGasto(db: Base, unidadId: number, id: number, autorId: number): void {
  transaccion(db, () => {
    // Looked for among the unit's own active expenses, so an id of another unit, or one already
    // removed, isn't found. It also keeps the detail and amount for the audit text.
    const gasto = listarGastos(db, unidadId).find((g) => g.id === id);
    if (!gasto) throw noEncontrado('ese gasto');
    unidadActiva(db, unidadId);
    const aclaracion = desactivarGasto(db, id);
    const cuanto = formatearMoneda(gasto.importeCentavos, gasto.moneda);
    registrar(db, {
      usuarioId: autorId,
      accion: 'borrar',
      entidad: 'unidad_gasto_quitado',
      entidadId: id,
      descripcion: `Quitó el gasto "${gasto.detalle}" (${cuanto})${aclaracion ? `: ${aclaracion}` : ''}`,
      antes: { id },
    });
  });
}

/** Tells when the money can't go back into the till. */
function desactivarGasto(db: Base, id: number): string | undefined {
  actualizar(db, 'unidad_gastos', id, { activo: 0 });
  // Switching the row off leaves this column as it was, so it can still be read after the update.
  const movimientoId = dato<number>(db, sql`SELECT caja_movimiento_id FROM unidad_gastos WHERE id = ${id}`);
  // False from `quitarMovimiento` means that the cash entry stays, which happens once its till is
  // closed. The expense is off in either case, and the text lets the user know.
  const queda = movimientoId && !quitarMovimiento(db, movimientoId);
  return queda ? 'el gasto en la caja ya cerrada queda como estaba' : undefined;
}

/**
 * Undoing an addition is the same work as removing it; the text returned joins the undo's
 * description.
 */
export const deshacerGasto: Deshacedor = (db, { antes }) => desactivarGasto(db, idDe(campos(antes).id));

export const deshacerGastoQuitado: Deshacedor = (db, { antes }) => {
  // Only the expense comes back. No new cash movement is made, so the text asks for it to be noted
  // by hand.
  actualizar(db, 'unidad_gastos', idDe(campos(antes).id), { activo: 1 });
  return 'si había salido de la caja, anotalo de nuevo en la caja';
};
