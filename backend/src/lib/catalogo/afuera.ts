import { redondear } from '#shared/formato.ts';
import type { FueraDelEstante } from '#shared/recuentos.ts';
import type { Base } from '../../db/conexion.ts';
import { fila, filas, sql } from '../../db/sql.ts';
import type { Salida } from './salidas.ts';
import { SIN_DECIR } from './stock.ts';
import { vendidoSinSeguir } from './vendido.ts';

/**
 * Goods that have left the shelf and not yet the stock, on a vehicle that isn't charged or on a truck; and those that have
 * left the stock and not yet the shop.
 */

type Leer = (db: Base, instante: string) => readonly Salida[];

let lugares: readonly Leer[] = [];

/** The wings above know where they are: `alas.ts` hands them over. */
export function presentarAfuera(...deCadaAla: readonly Leer[]): void {
  lugares = deCadaAla;
}

/** By variant; at an instant that is gone, as it was then. */
export const loQueEstaAfuera = (db: Base, instante = new Date().toISOString()) =>
  porVariante(lugares.flatMap((leer) => leer(db, instante)));

/** By variant, what is put aside for customers who left a deposit: of a kit or a pack, what it held then. */
export const loApartado = (db: Base) =>
  porVariante(
    filas<Salida>(
      db,
      sql`SELECT DISTINCT i.id, COALESCE(m.variante_id, i.variante_id) AS varianteId,
                 COALESCE(-m.cantidad, i.cantidad) AS cantidad
          FROM senas s CROSS JOIN sena_items i ON i.sena_id = s.id AND i.retirado_venta_id IS NULL
          LEFT JOIN movimientos_stock m ON m.referencia = 'sena_item:' || i.id AND m.tipo = 'apartado'
          WHERE s.estado = 'apartada'`,
    ),
  );

function porVariante(salidas: readonly Salida[]): Map<number, number> {
  const suma = new Map<number, number>();
  for (const { varianteId, cantidad } of salidas) {
    suma.set(varianteId, redondear((suma.get(varianteId) ?? 0) + cantidad));
  }
  return suma;
}

/** For whoever says how many there are of one. */
export function suyoAfuera(db: Base, varianteId: number): FueraDelEstante {
  const dicho = fila<{ falta: 0 | 1; lleva: 0 | 1 }>(
    db,
    sql`SELECT ${SIN_DECIR} AS falta, p.controla_stock AS lleva FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  return {
    afuera: loQueEstaAfuera(db).get(varianteId) ?? 0,
    ...(dicho?.falta && { sinDecir: { vendidos: dicho.lleva ? 0 : vendidoSinSeguir(db, varianteId) } }),
  };
}
