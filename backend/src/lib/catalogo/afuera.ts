import { redondear } from '#shared/formato.ts';
import type { FueraDelEstante } from '#shared/recuentos.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';
import { SIN_DECIR } from './stock.ts';

/** Goods that have left the shelf and not yet the stock: on a vehicle that isn't charged, on a truck. */

type Leer = (db: Base, instante: string) => readonly { varianteId: number; cantidad: number }[];

let lugares: readonly Leer[] = [];

/** The wings above know where they are: `alas.ts` hands them over. */
export function presentarAfuera(...deCadaAla: readonly Leer[]): void {
  lugares = deCadaAla;
}

/** By variant; at an instant that is gone, as it was then. */
export function loQueEstaAfuera(db: Base, instante = new Date().toISOString()): Map<number, number> {
  const afuera = new Map<number, number>();
  for (const { varianteId, cantidad } of lugares.flatMap((leer) => leer(db, instante))) {
    afuera.set(varianteId, redondear((afuera.get(varianteId) ?? 0) + cantidad));
  }
  return afuera;
}

/** For whoever says how many there are of one. */
export function suyoAfuera(db: Base, varianteId: number): FueraDelEstante {
  const sinDecir = dato(
    db,
    sql`SELECT ${SIN_DECIR} FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  return { afuera: loQueEstaAfuera(db).get(varianteId) ?? 0, ...(sinDecir === 1 && { sinDecir: true }) };
}
