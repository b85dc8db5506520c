import { haceDias, redondear } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, dato, fila, filas, sql } from '../../db/sql.ts';
import { enTandas } from '../nucleo/respiro.ts';
import { anotarPerdida, type Causa, moverStock } from './stock.ts';

/** What stock counts found once they were closed. */

export const referenciaRecuento = (id: number) => `recuento:${id}` as const;

/**
 * By variant, what the count corrected: below zero it was missing. By its net, a count that was undone and applied
 * again stands for its last result.
 */
export function loCorregido(db: Base, id: number): Map<number, number> {
  const netos = new Map<number, number>();
  for (const { varianteId, neto } of filas<{ varianteId: number; neto: number }>(db, corregidos(id))) {
    netos.set(varianteId, neto);
  }
  return netos;
}

export const cuantosCorrigio = (db: Base, id: number) =>
  dato<number>(db, sql`SELECT COUNT(*) FROM (${corregidos(id)})`) ?? 0;

const corregidos = (id: number) => sql`
  SELECT variante_id AS varianteId, ROUND(SUM(cantidad), 3) AS neto FROM movimientos_stock
  WHERE tipo = 'recuento' AND referencia = ${referenciaRecuento(id)} GROUP BY variante_id HAVING neto <> 0`;

/**
 * A till without line sold `salio` at the instant `ocurrio`, and the sale arrives once a later count is closed: what it
 * took was missing there already, and isn't any more.
 */
export function reponerLoYaContado(
  db: Base,
  varianteId: number,
  salio: number,
  ocurrio: string,
  usuarioId: number | null,
): void {
  const recuento = fila<{ id: number; nombre: string }>(
    db,
    sql`SELECT r.id, r.nombre FROM recuentos r
        LEFT JOIN recuento_items i ON i.recuento_id = r.id AND i.variante_id = ${varianteId}
        WHERE r.estado = 'aplicado' AND r.cerrado > ${ocurrio}
          AND IIF(i.empezado IS NULL, ${varianteId} IN (
                SELECT variante_id FROM movimientos_stock
                WHERE tipo = 'recuento' AND referencia = 'recuento:' || r.id), i.empezado > ${ocurrio})
        ORDER BY r.cerrado LIMIT 1`,
  );
  if (!recuento) return;
  const referencia = referenciaRecuento(recuento.id);
  const neto = dato<number | null>(
    db,
    sql`SELECT SUM(cantidad) FROM movimientos_stock
        WHERE tipo = 'recuento' AND referencia = ${referencia} AND variante_id = ${varianteId}`,
  );
  // What it took for lost wasn't; the rest was left over besides.
  const faltaba = Math.max(0, Math.min(salio, -(neto ?? 0)));
  const motivo = `Recuento: ${recuento.nombre} (ya estaba vendido)`;
  for (const cuanto of [faltaba, redondear(salio - faltaba)].filter((c) => c !== 0)) {
    const causa: Causa = { tipo: 'recuento', motivo, usuarioId, referencia };
    const { movimientoId } = moverStock(db, varianteId, cuanto, causa);
    if (cuanto === faltaba) anotarPerdida(db, movimientoId, referencia);
  }
}

const DIAS_SIN_CARGAR = 7;

/**
 * By variant, how many more last week's counts found than the stock said: they may be a delivery that was on the shelf
 * before anybody entered it.
 */
export function sobraronHacePoco(db: Base, varianteIds: readonly number[]): Map<number, number> {
  const sobraron = filas<{ varianteId: number; sobro: number }>(
    db,
    sql`SELECT variante_id AS varianteId, ROUND(SUM(cantidad), 3) AS sobro FROM movimientos_stock
        WHERE variante_id IN ${conjunto(varianteIds)} AND fecha >= ${haceDias(DIAS_SIN_CARGAR)} AND +tipo = 'recuento'
        GROUP BY variante_id HAVING sobro > 0`,
  );
  return new Map(sobraron.map((s) => [s.varianteId, s.sobro]));
}

export interface DiferenciaMensual {
  /** 2026-03 */
  mes: string;
  /** Pieces, kilos and metres alike. */
  faltantes: number;
  sobrantes: number;
  /** How many articles had something missing, or left over. */
  conFaltante: number;
  conSobrante: number;
  costoFaltantesCentavos: number;
  costoSobrantesCentavos: number;
  recuentos: number;
}

/** This month and the 11 before it, the latest first. */
export async function diferenciasPorMes(db: Base): Promise<DiferenciaMensual[]> {
  const hoy = new Date();
  const desde = new Date(hoy.getFullYear(), hoy.getMonth() - 11, 1).toISOString();
  const aplicados = filas<{ id: number; mes: string }>(
    db,
    sql`SELECT id, STRFTIME('%Y-%m', cerrado, 'localtime') AS mes
        FROM recuentos WHERE estado = 'aplicado' AND cerrado >= ${desde} ORDER BY mes DESC`,
  );
  const meses = new Map<string, { recuentos: number; faltan: Suma; sobran: Suma }>();
  for (const { id, mes } of aplicados) {
    const netos = loCorregido(db, id);
    if (netos.size === 0) continue;
    const suyo = meses.get(mes) ?? { recuentos: 0, faltan: nada(), sobran: nada() };
    meses.set(mes, suyo);
    suyo.recuentos++;
    for await (const tanda of enTandas([...netos.keys()])) {
      for (const { varianteId, costo } of costosDe(db, tanda)) {
        const neto = netos.get(varianteId) ?? 0;
        sumar(neto < 0 ? suyo.faltan : suyo.sobran, varianteId, Math.abs(neto), costo);
      }
    }
  }
  return Array.from(meses, ([mes, { recuentos, faltan, sobran }]) => ({
    mes,
    faltantes: faltan.milesimas / 1000,
    sobrantes: sobran.milesimas / 1000,
    conFaltante: faltan.variantes.size,
    conSobrante: sobran.variantes.size,
    costoFaltantesCentavos: Math.round(faltan.valor / 1000),
    costoSobrantesCentavos: Math.round(sobran.valor / 1000),
    recuentos,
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
  suma.valor += milesimas * costo;
  suma.variantes.add(varianteId);
}

const costosDe = (db: Base, varianteIds: readonly number[]) =>
  filas<{ varianteId: number; costo: number }>(
    db,
    sql`SELECT v.id AS varianteId, p.costo_centavos AS costo
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id IN ${conjunto(varianteIds)}`,
  );
