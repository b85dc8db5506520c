import { texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from './ajustes.ts';
import { registrar } from './auditoria.ts';

/**
 * A spent battery or a mistyped year sends a PC's clock far off, and what ended by date wouldn't begin again by itself.
 * So the shop remembers until when its clock was believable. It begins with its last sale; those that are made while
 * the date is in doubt bear that same date, and prove nothing.
 */
const AJUSTE = 'fecha_creible';
const HORA_MS = 3_600_000;
/** A shop may well stay closed that long without anybody being asked. */
const CERRADO_MS = 5 * 24 * HORA_MS;

export function fechaEnDuda(db: Base, ahora = new Date()): boolean {
  const guardada = texto(leerAjuste(db, AJUSTE));
  const creible = guardada || ultimaVenta(db) || ahora.toISOString();
  const lejos = Math.abs(ahora.getTime() - Date.parse(creible));
  const enDuda = lejos > CERRADO_MS;
  if (!enDuda && lejos > HORA_MS) guardarAjuste(db, AJUSTE, ahora.toISOString());
  else if (!guardada) guardarAjuste(db, AJUSTE, creible);
  return enDuda;
}

/** The owner looked at the date, and it is right. */
export function confirmarFecha(db: Base, usuarioId: number): void {
  guardarAjuste(db, AJUSTE, new Date().toISOString());
  registrar(db, {
    usuarioId,
    accion: 'modificar',
    entidad: 'sistema',
    descripcion: 'Confirmó que la fecha de la PC está bien',
  });
}

const ultimaVenta = (db: Base) => dato<string>(db, sql`SELECT fecha FROM ventas ORDER BY id DESC LIMIT 1`);
