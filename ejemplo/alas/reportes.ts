/*
 * Gives up to three employees a commission and a sales goal, matched by rank to what each sold
 * lately.
 */
import { dato, sql } from '#servidor/db/sql.ts';
import { guardarMeta } from '#servidor/lib/reportes/vendedores.ts';
import { QUIEN_VENDIO } from '#servidor/lib/ventas/sumas.ts';
import { haceDias } from '#shared/formato.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import type { Ala } from '../ala.ts';
import type { Tienda } from '../tienda.ts';

export const REPORTES: Ala = { sucesos: [], enElPresente: ponerMetas };

/** Beside what each sold in the last 30 days: one has both, one a goal within reach, and one only a commission. */
const METAS = [
  { comisionPorcentaje: 3, exigencia: 1.15 },
  { comisionPorcentaje: 1.5, exigencia: 0.8 },
  { comisionPorcentaje: 2, exigencia: 0 },
];

function ponerMetas({ db, empleados }: Tienda): void {
  // Whoever sold nothing is left out, as a goal worked out from zero would be zero.
  const queVenden = empleados
    .map(({ id }) => ({ id, vendido: vendidoPor(db, id) }))
    .filter(({ vendido }) => vendido > 0)
    .sort((a, b) => b.vendido - a.vendido);
  // The best seller gets the first entry, and with fewer sellers than entries the rest go unused.
  for (const [i, { comisionPorcentaje, exigencia }] of METAS.entries()) {
    const quien = queVenden[i];
    if (!quien) return;
    // Two significant digits make a round goal: 1,234,567 × 1.15 becomes 1,400,000. A factor of 0
    // leaves no goal.
    const objetivoCentavos = Math.min(Number((quien.vendido * exigencia).toPrecision(2)), IMPORTE_MAXIMO);
    guardarMeta(db, quien.id, { comisionPorcentaje, objetivoCentavos });
  }
}

/**
 * TOTAL gives 0 instead of null when there are no sales.
 */
const vendidoPor = (db: Tienda['db'], usuarioId: number) =>
  dato<number>(
    db,
    sql`SELECT TOTAL(v.total_centavos) FROM ventas v
        WHERE v.fecha >= ${haceDias(30)} AND v.estado = 'cerrada' AND ${QUIEN_VENDIO} = ${usuarioId}`,
  ) ?? 0;
