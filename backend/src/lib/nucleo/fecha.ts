import { texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from './ajustes.ts';
import { registrar } from './auditoria.ts';
import { campos } from './entrada.ts';

/**
 * A spent battery or a mistyped year sends a PC's clock far off, and what ended by date wouldn't begin again by itself.
 * So the shop remembers until when its clock was believable. It begins with its last sale; those that are made while
 * the date is in doubt bear that same date, and prove nothing.
 */
const AJUSTE = 'fecha_creible';
const HORA_MS = 3_600_000;
const DIA_MS = 24 * HORA_MS;
/** A shop may well stay closed that long without anybody being asked. */
const CERRADO_MS = 5 * DIA_MS;

/** While the date is in doubt, how many days the clock has gone on without another jump. */
const AJUSTE_SEGUIDOS = 'fecha_dias_seguidos';
/** After so many it is the shop's: it was closed for longer, and nobody has to be asked months later. */
const DIAS_SEGUIDOS = 3;

/** They are this PC's, whatever the shop's data is restored from. */
export const AJUSTES_FECHA = [AJUSTE, AJUSTE_SEGUIDOS];

export function fechaEnDuda(db: Base, ahora = new Date()): boolean {
  return lejosDe(creible(db), ahora) > CERRADO_MS;
}

/** Keeps up with the clock while it is believable. Called now and then, with or without sales. */
export function seguirFecha(db: Base, ahora = new Date()): void {
  const hasta = creible(db);
  if (!hasta) return;
  const lejos = lejosDe(hasta, ahora);
  if (lejos <= HORA_MS) return;
  const nueva = lejos > CERRADO_MS && !sigueDerecho(db, ahora) ? hasta : ahora.toISOString();
  if (nueva !== leerAjuste(db, AJUSTE)) guardarAjuste(db, AJUSTE, nueva);
}

function sigueDerecho(db: Base, ahora: Date): boolean {
  const { desde, dias } = campos(leerAjuste(db, AJUSTE_SEGUIDOS));
  const paso = ahora.getTime() - Date.parse(texto(desde));
  if (paso >= 0 && paso < DIA_MS) return false;
  const seguidos = paso >= DIA_MS && paso <= CERRADO_MS ? Number(dias) + 1 : 0;
  guardarAjuste(db, AJUSTE_SEGUIDOS, { desde: ahora.toISOString(), dias: seguidos });
  return seguidos >= DIAS_SEGUIDOS;
}

/** Somebody looked at the date, and it is right. */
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
