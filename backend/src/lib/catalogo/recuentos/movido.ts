import { redondear } from '#shared/formato.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, filas, type Sql, sql } from '../../../db/sql.ts';
import { DICE_MENOS } from '../salidas.ts';
import { seDijo, type TipoMovimientoStock, tiposDe } from '../stock.ts';

/**
 * What happened to the goods after somebody counted them. A movement counts by when it happened, and not by when it was
 * entered; what another count corrected moved no goods.
 */

export interface Movido {
  /** What surely moved after. */
  movido: number;
  /** What was entered after, and may have been on the shelf, or gone from it, when it was counted. */
  dudoso?: number;
  /** Where that comes from, for people. */
  porque?: string;
}

export const NADA_MOVIDO: Movido = { movido: 0 };

interface Movimiento {
  varianteId: number;
  cantidad: number;
  tipo: TipoMovimientoStock;
  motivo: string | null;
  /** What is taken back moved nothing, as long as both came after. */
  causa: string;
  seguro: 0 | 1;
}

/** By variant, of those that the open count has; what didn't move isn't there. */
export function movidoDespuesDeContar(
  db: Base,
  recuentoId: number,
  varianteIds: readonly number[],
): Map<number, Movido> {
  // The day only spares reading all of the ledger: within an instant, its order counts.
  const movimientos = leerMovimientos(
    db,
    sql`json_each(${JSON.stringify(varianteIds)}) buscada
        CROSS JOIN recuento_items i ON i.recuento_id = ${recuentoId} AND i.variante_id = buscada.value
        CROSS JOIN movimientos_stock m ON m.variante_id = i.variante_id AND m.fecha >= i.empezado AND m.id > i.desde`,
    sql`i.empezado`,
  );
  const movidos = new Map(
    Array.from(
      agruparPor(movimientos, (m) => m.varianteId),
      ([id, suyos]) => [id, sumar(suyos)],
    ),
  );
  for (const { varianteId, cantidad } of loQueTieneSuTalle(db, recuentoId, varianteIds)) {
    const { movido, ...resto } = movidos.get(varianteId) ?? NADA_MOVIDO;
    movidos.set(varianteId, { ...resto, movido: redondear(movido - cantidad) });
  }
  // Whoever looked later knows better: the stock is what they found, and what moved since.
  for (const { varianteId, movido } of filas<{ varianteId: number; movido: number }>(
    db,
    sql`SELECT v.id AS varianteId, ROUND(v.stock - i.contado, 3) AS movido
        FROM recuento_items i JOIN variantes v ON v.id = i.variante_id
        WHERE i.recuento_id = ${recuentoId} AND i.variante_id IN ${conjunto(varianteIds)}
          AND ${vistoDespues(sql`v.id`, sql`i.empezado`)}`,
  )) {
    movidos.set(varianteId, { movido });
  }
  return movidos;
}

/**
 * What sizes began with that came after an article was counted without them: it is among what was counted. What came out
 * of its stock is in the ledger already.
 */
const loQueTieneSuTalle = (db: Base, recuentoId: number, varianteIds: readonly number[]) =>
  filas<{ varianteId: number; cantidad: number }>(
    db,
    sql`SELECT g.id AS varianteId, SUM(m.cantidad) AS cantidad
        FROM json_each(${JSON.stringify(varianteIds)}) buscada
        CROSS JOIN recuento_items i ON i.recuento_id = ${recuentoId} AND i.variante_id = buscada.value
        CROSS JOIN variantes g ON g.id = i.variante_id
        CROSS JOIN variantes v ON v.producto_id = g.producto_id AND v.activo = 1 AND ${DICE_MENOS}
        CROSS JOIN movimientos_stock m ON m.variante_id = v.id AND m.fecha >= i.empezado AND m.id > i.desde
        WHERE m.tipo = 'inicial' GROUP BY g.id`,
  );

/** Whether somebody said how many there are after that instant. */
export const vistoDespues = (varianteId: Sql, instante: Sql) =>
  seDijo(varianteId, sql`d.instante > ${instante}`);

function leerMovimientos(db: Base, desde: Sql, instante: Sql): Movimiento[] {
  return filas(
    db,
    sql`SELECT m.variante_id AS varianteId, m.cantidad, m.tipo, m.motivo,
               COALESCE(m.referencia, 'ajuste:' || m.id) AS causa,
               m.ocurrio IS NOT NULL OR m.tipo NOT IN ${tiposDe('entrada', 'correccion')} AS seguro
        FROM ${desde}
        WHERE COALESCE(m.referencia, '') NOT GLOB 'recuento:*' AND (m.ocurrio IS NULL OR m.ocurrio >= ${instante}) ORDER BY m.id`,
  );
}

function sumar(movimientos: readonly Movimiento[]): Movido {
  // What the stock begins with is there, and didn't come.
  const causas = [...agruparPor(movimientos, (m) => m.causa).values()].filter(
    (suyos) => !suyos.some((m) => m.tipo === 'inicial'),
  );
  const neto = (cuales: readonly Movimiento[]) => redondear(sumarPor(cuales, (m) => m.cantidad));
  const seguras = causas.filter((suyos) => suyos.some((m) => m.seguro));
  const dudosas = causas.filter((suyos) => !seguras.includes(suyos) && neto(suyos) !== 0);
  const dudoso = neto(dudosas.flat());
  const movido = neto(seguras.flat());
  if (dudoso === 0) return { movido };
  return { movido, dudoso, porque: [...new Set(dudosas.map(([primero]) => primero?.motivo))].join(', ') };
}

/** Of articles that a count didn't find, what came in since it began and is still there. */
export function entroDesde(db: Base, creado: string, cuales: Sql): Map<number, number> {
  const movimientos = leerMovimientos(
    db,
    sql`(SELECT v.id ${cuales}) buscada
        CROSS JOIN movimientos_stock m ON m.variante_id = buscada.id AND m.fecha >= ${creado}`,
    sql`${creado}`,
  );
  const hay = new Map<number, number>();
  for (const { varianteId, cantidad } of movimientos) {
    const habia = hay.get(varianteId);
    if (habia !== undefined || cantidad > 0) hay.set(varianteId, redondear((habia ?? 0) + cantidad));
  }
  return hay;
}
