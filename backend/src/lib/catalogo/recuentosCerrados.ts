import { haceDias, redondear } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, dato, fila, filas, sql } from '../../db/sql.ts';
import { crearRespiro } from '../nucleo/respiro.ts';
import { anotarPerdida, type Causa, moverStock } from './stock.ts';

/** What stock counts found once they were closed. */

export const referenciaRecuento = (id: number) => `recuento:${id}` as const;

/**
 * By variant, what the count corrected: below zero it was missing. By its net, a count that was undone and applied
 * again stands for its last result.
 */
export function loCorregido(db: Base, id: number): Map<number, number> {
  return new Map(filas<Neto>(db, corregidos(id)).map((n) => [n.varianteId, n.neto]));
}

export async function loCorregidoSinFrenar(db: Base, id: number): Promise<Map<number, number>> {
  const netos = new Map<number, number>();
  for await (const tanda of corregidosPorTandas(db, id)) {
    for (const { varianteId, neto } of tanda) netos.set(varianteId, neto);
  }
  return netos;
}

export const cuantosCorrigio = (db: Base, id: number) =>
  dato<number>(db, sql`SELECT COUNT(*) FROM (${corregidos(id)})`) ?? 0;

interface Neto {
  varianteId: number;
  neto: number;
}

const corregidos = (id: number, cuales = sql``) => sql`
  SELECT variante_id AS varianteId, ROUND(SUM(cantidad), 3) AS neto FROM movimientos_stock
  WHERE tipo = 'recuento' AND referencia = ${referenciaRecuento(id)} ${cuales}
  GROUP BY variante_id HAVING neto <> 0 ORDER BY variante_id`;

const POR_TANDA = 500;

async function* corregidosPorTandas(db: Base, id: number): AsyncGenerator<readonly Neto[]> {
  // Not what is undone or applied meanwhile: half of it would be read.
  const tope = dato<number | null>(db, sql`SELECT MAX(id) FROM movimientos_stock`) ?? 0;
  const respirar = crearRespiro();
  for (let ultimo: number | undefined = 0; ultimo !== undefined; ) {
    const siguen = sql`AND variante_id > ${ultimo} AND id <= ${tope}`;
    const tanda: readonly Neto[] = filas(db, sql`${corregidos(id, siguen)} LIMIT ${POR_TANDA}`);
    yield tanda;
    ultimo = tanda.length < POR_TANDA ? undefined : tanda.at(-1)?.varianteId;
    await respirar();
  }
}

/**
 * Before `salio` leaves the stock, which was gone from the shelf at the instant `ocurrio`: a later count that is closed found
 * it missing already. So it is with a sale that a till without line made. Afterwards would be too late for the article's
 * lots, which end when the stock runs out.
 */
export function reponerLoYaContado(
  db: Base,
  varianteId: number,
  salio: number,
  ocurrio: string,
  usuarioId: number | null,
  porque = 'ya estaba vendido',
): void {
  const recuento = contadoDespues(db, varianteId, ocurrio);
  if (!recuento) return;
  // What it took for lost wasn't; the rest was left over besides.
  const faltaba = loQueFaltaba(recuento, salio);
  explicar(db, varianteId, recuento, { cuanto: faltaba, porque, usuarioId, perdida: true });
  explicar(db, varianteId, recuento, { cuanto: redondear(salio - faltaba), porque, usuarioId });
}

/**
 * After `volvio` came back because its sale, of the instant `salio`, was annulled: when a later count found about as many
 * too many, they had never left the shelf. Says whether it was so.
 */
export function descontarLoQueNoSalio(
  db: Base,
  varianteId: number,
  volvio: number,
  salio: string,
  usuarioId: number,
): boolean {
  const { neto } = contadoDespues(db, varianteId, salio) ?? { neto: 0 };
  if (volvio <= 0 || neto * 2 <= volvio) return false;
  reponerLoYaContado(db, varianteId, -volvio, salio, usuarioId, 'no se había vendido');
  return true;
}

/** The same before `sale` goes back out, which was entered at the instant `entro`: what a later count missed never came. */
export function reponerLoQueFaltaba(
  db: Base,
  varianteId: number,
  sale: number,
  entro: string,
  usuarioId: number | null,
): void {
  const recuento = fila<Contado>(
    db,
    sql`SELECT r.id, r.nombre, ROUND(SUM(m.cantidad), 3) AS neto
        FROM recuentos r JOIN movimientos_stock m ON m.referencia = 'recuento:' || r.id
        WHERE r.estado = 'aplicado' AND r.cerrado > ${entro} AND m.tipo = 'recuento' AND m.variante_id = ${varianteId}
        GROUP BY r.id HAVING neto < 0 ORDER BY r.cerrado LIMIT 1`,
  );
  if (!recuento) return;
  const cuanto = loQueFaltaba(recuento, sale);
  explicar(db, varianteId, recuento, { cuanto, porque: 'no había llegado', usuarioId, perdida: true });
}

interface Contado {
  id: number;
  nombre: string;
  /** What it corrected. */
  neto: number;
}

/** The first closed count that looked at the article after that instant. */
function contadoDespues(db: Base, varianteId: number, instante: string): Contado | undefined {
  return fila(
    db,
    sql`SELECT r.id, r.nombre, COALESCE((
          SELECT ROUND(SUM(cantidad), 3) FROM movimientos_stock
          WHERE tipo = 'recuento' AND referencia = 'recuento:' || r.id AND variante_id = ${varianteId}), 0) AS neto
        FROM recuentos r
        LEFT JOIN recuento_items i ON i.recuento_id = r.id AND i.variante_id = ${varianteId}
        WHERE r.estado = 'aplicado' AND r.cerrado > ${instante}
          AND IIF(i.empezado IS NULL, ${varianteId} IN (
                SELECT variante_id FROM movimientos_stock
                WHERE tipo = 'recuento' AND referencia = 'recuento:' || r.id), i.empezado > ${instante})
        ORDER BY r.cerrado LIMIT 1`,
  );
}

/** How much less it missed, had it known; below zero, more. */
const loQueFaltaba = ({ neto }: Contado, salio: number) =>
  redondear(Math.max(0, -neto) - Math.max(0, -neto - salio));

interface Explicacion {
  cuanto: number;
  porque: string;
  usuarioId: number | null;
  /** The count took it for lost. */
  perdida?: boolean;
}

/** Of what the count corrected, so much has its reason by now. */
function explicar(
  db: Base,
  varianteId: number,
  { id, nombre }: Contado,
  { cuanto, porque, usuarioId, perdida }: Explicacion,
): void {
  if (cuanto === 0) return;
  const referencia = referenciaRecuento(id);
  const causa: Causa = { tipo: 'recuento', motivo: `Recuento: ${nombre} (${porque})`, usuarioId, referencia };
  const { movimientoId } = moverStock(db, varianteId, cuanto, causa);
  if (perdida) anotarPerdida(db, movimientoId, referencia);
}

/** What purchases didn't bring since, because the count had found it: once that is undone, they do. */
export function traerLoYaContado(
  db: Base,
  varianteId: number,
  cerrado: string,
  usuarioId: number | null,
): void {
  for (const { referencia, falta } of filas<{ referencia: `compra:${number}`; falta: number }>(
    db,
    sql`SELECT referencia, ROUND(-SUM(cantidad), 3) AS falta FROM movimientos_stock
        WHERE variante_id = ${varianteId} AND fecha >= ${cerrado} AND +tipo = 'recuento' AND referencia LIKE 'compra:%'
        GROUP BY referencia HAVING falta > 0`,
  )) {
    moverStock(db, varianteId, falta, {
      tipo: 'recuento',
      motivo: 'Deshacer recuento',
      usuarioId,
      referencia,
    });
  }
}

const DIAS_SIN_CARGAR = 7;

/**
 * By variant, how many more last week's counts found than the stock said: they may be a delivery that was on the shelf
 * before anybody entered it.
 */
export function sobraronHacePoco(db: Base, varianteIds: readonly number[]): Map<number, number> {
  const desde = haceDias(DIAS_SIN_CARGAR);
  const sobraron = filas<{ varianteId: number; sobro: number }>(
    db,
    sql`SELECT variante_id AS varianteId, ROUND(SUM(cantidad), 3) AS sobro FROM movimientos_stock
        WHERE variante_id IN ${conjunto(varianteIds)} AND fecha >= ${desde} AND +tipo = 'recuento'
          -- What explains an older count found nothing.
          AND COALESCE((SELECT cerrado FROM recuentos WHERE 'recuento:' || id = referencia), fecha) >= ${desde}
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
