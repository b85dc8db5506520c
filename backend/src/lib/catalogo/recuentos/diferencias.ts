/*
 * Nets what each stock count corrected in the ledger, per variant, and values those nets by month.
 * The same grouped query serves the plain count, the map and the monthly report, so a variant
 * whose corrections cancel out is missing from all three. The map and the report read it through
 * one generator, in pages with a pause after each, and the report prices a page before it asks for
 * the next.
 */
import type { Base } from '../../../db/conexion.ts';
import { conjunto, dato, filas, sql } from '../../../db/sql.ts';
import { crearRespiro } from '../../nucleo/respiro.ts';
import { referenciaRecuento, ultimoMovimiento } from '../stock.ts';

/** What stock counts found once they were closed. */

/**
 * By variant, what the count corrected: below zero it was missing. By its net, a count that was undone and applied
 * again stands for its last result.
 */
export async function loCorregido(db: Base, id: number): Promise<Map<number, number>> {
  const netos = new Map<number, number>();
  for await (const tanda of corregidosPorTandas(db, id)) {
    for (const { varianteId, neto } of tanda) netos.set(varianteId, neto);
  }
  return netos;
}

/**
 * Unlike the paged readers it runs in one go and takes the ledger as it stands, with no upper id.
 */
export const cuantosCorrigio = (db: Base, id: number) =>
  dato<number>(db, sql`SELECT COUNT(*) FROM (${corregidos(id)})`) ?? 0;

interface Neto {
  varianteId: number;
  neto: number;
}

/**
 * Corrections of -3, +3 and -2 leave -2; with -3 and +3 alone the variant drops out. Rounding
 * comes before the comparison with 0, so a trace of floating point is no difference. The paging
 * relies on the order by variant.
 */
const corregidos = (id: number, cuales = sql``) => sql`
  SELECT variante_id AS varianteId, ROUND(SUM(cantidad), 3) AS neto FROM movimientos_stock
  WHERE tipo = 'recuento' AND referencia = ${referenciaRecuento(id)} ${cuales}
  GROUP BY variante_id HAVING neto <> 0 ORDER BY variante_id`;

const POR_TANDA = 500;

async function* corregidosPorTandas(db: Base, id: number): AsyncGenerator<readonly Neto[]> {
  // Not what is undone or applied meanwhile: half of it would be read.
  const tope = ultimoMovimiento(db);
  const respirar = crearRespiro();
  for (let ultimo: number | undefined = 0; ultimo !== undefined; ) {
    const siguen = sql`AND variante_id > ${ultimo} AND id <= ${tope}`;
    const tanda: readonly Neto[] = filas(db, sql`${corregidos(id, siguen)} LIMIT ${POR_TANDA}`);
    yield tanda;
    // The next page starts after the last variant of this one. With 1200 variants the pages hold
    // 500, 500 and 200, and the short one ends the loop; after exactly 500 an empty page follows,
    // which the callers must accept.
    ultimo = tanda.length < POR_TANDA ? undefined : tanda.at(-1)?.varianteId;
    await respirar();
  }
}

export interface DiferenciaMensual {
  /** 2026-03 */
  mes: string;
  /** Pieces, kilos and metres alike. */
  faltantes: number;
  sobrantes: number;
  /** How many articles had something missing, or left over. */
  conFaltante: number;
  /**
   * An article that was short in one count and over in another of the same month is in both
   * figures.
   */
  conSobrante: number;
  /**
   * At the cost the product has when the report is read, not when the count was closed.
   */
  costoFaltantesCentavos: number;
  costoSobrantesCentavos: number;
  recuentos: number;
}

/** This month and the 11 before it, the latest first. */
export async function diferenciasPorMes(db: Base): Promise<DiferenciaMensual[]> {
  const hoy = new Date();
  // Local midnight on the first: in March 2026 the month index is 2 - 11 = -9, which Date turns
  // into April 2025.
  const desde = new Date(hoy.getFullYear(), hoy.getMonth() - 11, 1).toISOString();
  const aplicados = filas<{ id: number; mes: string }>(
    db,
    sql`SELECT id, STRFTIME('%Y-%m', cerrado, 'localtime') AS mes
        FROM recuentos WHERE estado = 'aplicado' AND cerrado >= ${desde} ORDER BY mes DESC`,
  );
  // A Map keeps the order of insertion, so the months stay as the query sorted them.
  const meses = new Map<string, { recuentos: Set<number>; faltan: Suma; sobran: Suma }>();
  for (const { id, mes } of aplicados) {
    const suyo = meses.get(mes) ?? { recuentos: new Set<number>(), faltan: nada(), sobran: nada() };
    meses.set(mes, suyo);
    for await (const tanda of corregidosPorTandas(db, id)) {
      const costos = costosDe(
        db,
        tanda.map((n) => n.varianteId),
      );
      for (const { varianteId, neto } of tanda) {
        // Inside the loop, so a count that corrected nothing is not counted, and a month with only
        // such counts is left out below.
        suyo.recuentos.add(id);
        sumar(neto < 0 ? suyo.faltan : suyo.sobran, varianteId, Math.abs(neto), costos.get(varianteId) ?? 0);
      }
    }
  }
  const conDiferencias = [...meses].filter(([, { recuentos }]) => recuentos.size > 0);
  return conDiferencias.map(([mes, { recuentos, faltan, sobran }]) => ({
    mes,
    faltantes: faltan.milesimas / 1000,
    sobrantes: sobran.milesimas / 1000,
    conFaltante: faltan.variantes.size,
    conSobrante: sobran.variantes.size,
    costoFaltantesCentavos: Math.round(faltan.valor / 1000),
    costoSobrantesCentavos: Math.round(sobran.valor / 1000),
    recuentos: recuentos.size,
  }));
}

/** In thousandths, so that thousands of weights add up exactly. */
interface Suma {
  milesimas: number;
  valor: number;
  variantes: Set<number>;
}

const nada = (): Suma => ({ milesimas: 0, valor: 0, variantes: new Set() });

function sumar(suma: Suma, varianteId: number, cantidad: number, costo: number): void {
  const milesimas = Math.round(cantidad * 1000);
  suma.milesimas += milesimas;
  // Thousandths times centavos, divided by 1000 and rounded once at the end: 0.255 kg at 1999 is
  // 509745, so 510 centavos.
  suma.valor += milesimas * costo;
  suma.variantes.add(varianteId);
}

function costosDe(db: Base, varianteIds: readonly number[]): Map<number, number> {
  const costos = filas<{ id: number; costo: number }>(
    db,
    sql`SELECT v.id, p.costo_centavos AS costo
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id IN ${conjunto(varianteIds)}`,
  );
  return new Map(costos.map(({ id, costo }) => [id, costo]));
}
