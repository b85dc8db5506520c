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
  return lejosDe(creible(db), ahora) > CERRADO_MS;
}

/** Keeps up with the clock while it is believable. Called now and then, with or without sales. */
export function seguirFecha(db: Base, ahora = new Date()): void {
  const hasta = creible(db);
  if (!hasta) return;
  const lejos = lejosDe(hasta, ahora);
  if (lejos <= HORA_MS) return;
  const nueva = lejos > CERRADO_MS ? hasta : ahora.toISOString();
  if (nueva !== leerAjuste(db, AJUSTE)) guardarAjuste(db, AJUSTE, nueva);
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

/** Undefined for a shop that has never sold: nothing there contradicts its clock. */
const creible = (db: Base): string | undefined =>
  texto(leerAjuste(db, AJUSTE)) ||
  dato<string>(db, sql`SELECT fecha FROM ventas ORDER BY id DESC LIMIT 1`) ||
  undefined;

const lejosDe = (hasta: string | undefined, ahora: Date): number =>
  hasta ? Math.abs(ahora.getTime() - Date.parse(hasta)) : 0;
