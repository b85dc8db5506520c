import { enMayuscula, formatearNumero, redondear } from '#shared/formato.ts';
import { UNIDADES, type Unidad } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, fila, filas, Sql, sql } from '../../db/sql.ts';
import { decimalDe } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { DICE_MENOS, dondeEstaAhora, type Salida } from './salidas.ts';

/** The kinds of movement: goods new in the shop, what customers take or bring back, a stock put right, and the rest. */
const TIPOS_MOVIMIENTO_STOCK = {
  inicial: 'entrada',
  compra: 'entrada',
  lote: 'entrada',
  venta: 'cliente',
  devolucion: 'cliente',
  apartado: 'cliente',
  vuelve_apartado: 'cliente',
  prueba: 'cliente',
  vuelve_prueba: 'cliente',
  ajuste: 'correccion',
  recuento: 'correccion',
  apertura: 'otro',
  perdida: 'otro',
  anulacion: 'otro',
} as const;

export type TipoMovimientoStock = keyof typeof TIPOS_MOVIMIENTO_STOCK;

type ClaseDeMovimiento = (typeof TIPOS_MOVIMIENTO_STOCK)[TipoMovimientoStock];

/** The kinds of those sorts. Written out and not bound, or the index of what came in wouldn't be used. */
export function tiposDe(...clases: readonly ClaseDeMovimiento[]): Sql {
  const suyos = Object.entries(TIPOS_MOVIMIENTO_STOCK).filter(([, clase]) => clases.includes(clase));
  return new Sql(`(${suyos.map(([tipo]) => `'${tipo}'`).join(', ')})`, []);
}

type Origen =
  | 'ajuste'
  | 'compra'
  | 'dicho'
  | 'importacion'
  | 'lote'
  | 'producto'
  | 'prueba'
  | 'recuento'
  | 'remito'
  | 'sena'
  | 'sena_item'
  | 'variante'
  | 'venta';

/** Why a stock moves, as the ledger keeps it. */
export interface Causa {
  tipo: TipoMovimientoStock;
  /** For people. */
  motivo: string;
  /** null: the system by itself. */
  usuarioId: number | null;
  /** What did it, as a kind and an id. */
  referencia?: `${Origen}:${number}`;
  /** What took them out, where something else brings them back. */
  vuelvenDe?: Causa['referencia'];
  /** What leaves is lost: nobody bought it, and no other article has it. */
  perdida?: boolean;
  /** The instant at which the goods moved, where it is known: of others that are entered afterwards, nobody can say. */
  ocurrio?: string | undefined;
}

/**
 * Changes the variant's stock and adds the line to the ledger, inside the caller's transaction.
 * A shop sells what it has in its hands, so the stock may go below zero. What somebody said that there was stands over
 * whatever moved before they looked: what comes to be known afterwards leaves the stock as they found it.
 */
export function moverStock(
  db: Base,
  varianteId: number,
  delta: number,
  causa: Causa,
): { movimientoId: number; stock: number } {
  return moverSabiendo(
    db,
    varianteId,
    delta,
    causa,
    causa.ocurrio ? dichoDespues(db, varianteId, causa.ocurrio) : undefined,
  );
}

/** `dicho` stands over it. */
function moverSabiendo(
  db: Base,
  varianteId: number,
  delta: number,
  causa: Causa,
  dicho: Corregido | undefined,
): { movimientoId: number; stock: number } {
  if (dicho) {
    // What comes in comes first: an article's lots end when its stock runs out.
    if (delta < 0) explicar(db, dicho, delta, causa.usuarioId);
    const { movimientoId } = mover(db, varianteId, delta, causa);
    if (delta > 0) explicar(db, dicho, delta, causa.usuarioId);
    return { movimientoId, stock: leerStock(db, varianteId) };
  }
  const movido = mover(db, varianteId, delta, causa);
  const { vuelvenDe = causa.referencia } = causa;
  if (vuelvenDe && delta > 0) retomarLotes(db, varianteId, vuelvenDe, delta);
  seguirHasta(db, varianteId, redondear(delta), causa);
  return movido;
}

function mover(
  db: Base,
  varianteId: number,
  delta: number,
  causa: Causa,
): { movimientoId: number; stock: number } {
  const stock = redondear(partida(leerStock(db, varianteId)) + delta);
  return { movimientoId: anotar(db, varianteId, redondear(delta), stock, causa), stock };
}

/** With what comes back as it went, the stock may never have run out since: the lots that ended with it go on. */
function retomarLotes(
  db: Base,
  varianteId: number,
  referencia: NonNullable<Causa['referencia']>,
  vuelven: number,
): void {
  const esSuyo = sql`${referencia} IN (COALESCE(referencia, ''), 'ajuste:' || id)`;
  const salio = sql`
    SELECT MAX(id) FROM movimientos_stock WHERE variante_id = ${varianteId} AND cantidad < 0 AND ${esSuyo}`;
  const agotado = (cuales: Sql) => sql`
    SELECT MAX(id) FROM movimientos_stock WHERE variante_id = ${varianteId} AND stock_resultante <= 0 AND ${cuales}`;
  // Most articles have no lots, and then none of the ledger is read.
  ejecutar(
    db,
    sql`UPDATE lotes SET desde = (SELECT MAX(id) FROM movimientos_stock)
        WHERE variante_id = ${varianteId} AND desde < (${agotado(sql`(${salio}) IS NOT NULL`)})
          AND desde >= COALESCE(
            (${agotado(sql`NOT ${esSuyo} AND (id < (${salio}) OR stock_resultante + ${vuelven} <= 0)`)}), 0)`,
  );
}

/** What comes back, or is taken out, of an article that has its stock elsewhere by now. */
function seguirHasta(db: Base, varianteId: number, delta: number, causa: Causa): void {
  const lugares = delta === 0 ? [] : dondeEstaAhora(db, varianteId, delta);
  if (lugares.length > 0) {
    llevarA(db, varianteId, delta, lugares, causa);
    return;
  }
  const { ocurrio } = causa;
  const talle = delta < 0 && ocurrio ? talleDichoDespues(db, varianteId, ocurrio) : undefined;
  const falta = talle ? Math.max(delta, Math.min(0, talle.habia)) : 0;
  if (talle && falta < 0) llevarA(db, varianteId, falta, [{ ...talle, cantidad: falta }], causa);
}

function llevarA(
  db: Base,
  varianteId: number,
  cuantos: number,
  lugares: readonly Salida[],
  { motivo, usuarioId, ocurrio = new Date().toISOString() }: Causa,
): void {
  const suya: Causa = { tipo: 'ajuste', motivo, usuarioId, ocurrio, referencia: `variante:${varianteId}` };
  fijarStock(db, varianteId, redondear(leerStock(db, varianteId) - cuantos), suya);
  for (const lugar of lugares) moverStock(db, lugar.varianteId, lugar.cantidad, suya);
}

/**
 * The first size that was counted since, with what there was without one just then, as far as that is known now: below
 * zero, those are among the ones with a size.
 */
const talleDichoDespues = (db: Base, varianteId: number, instante: string) =>
  fila<{ varianteId: number; habia: number }>(
    db,
    sql`SELECT v.id AS varianteId, ROUND(g.stock - (
          SELECT TOTAL(cantidad) FROM movimientos_stock
          WHERE variante_id = g.id AND fecha >= d.instante AND id > d.desde
            AND (ocurrio IS NULL OR ocurrio >= d.instante)), 3) AS habia
        FROM variantes g JOIN variantes v ON v.producto_id = g.producto_id AND v.activo = 1 AND ${DICE_MENOS}
        JOIN dichos d ON d.variante_id = v.id AND d.visto = 1 AND d.instante > ${instante}
        WHERE g.id = ${varianteId} ORDER BY d.id LIMIT 1`,
  );

/**
 * Moves the stock to exactly `real`, which adding the difference to an absurd one would miss.
 * Undefined when it is there already.
 */
export function fijarStock(
  db: Base,
  varianteId: number,
  real: number,
  causa: Causa,
): { movimientoId: number; antes: number; delta: number } | undefined {
  const guardado = leerStock(db, varianteId);
  if (redondear(real - guardado) === 0) return undefined;
  const antes = partida(guardado);
  const delta = redondear(real - antes);
  return { movimientoId: anotar(db, varianteId, delta, real, causa), antes, delta };
}

/** A stock that was once stored as infinite starts again from zero: it must not keep its article from selling. */
const partida = (stock: number) => (Number.isFinite(stock) ? stock : 0);

/** The only writer of stock. Gives the id of the ledger's line. */
function anotar(db: Base, varianteId: number, delta: number, stock: number, causa: Causa): number {
  if (!Number.isFinite(delta) || !Number.isFinite(stock)) {
    throw new Error(`El stock de la variante ${varianteId} no puede moverse ${delta} y quedar en ${stock}`);
  }
  const { tipo, motivo, usuarioId, referencia = null, perdida, ocurrio = null } = causa;
  const ahora = new Date().toISOString();
  ejecutar(db, sql`UPDATE variantes SET stock = ${stock}, actualizado = ${ahora} WHERE id = ${varianteId}`);
  const { id } = ejecutar(
    db,
    sql`INSERT INTO movimientos_stock
          (variante_id, fecha, tipo, cantidad, stock_resultante, motivo, usuario_id, referencia, ocurrio)
        VALUES (${varianteId}, ${ahora}, ${tipo}, ${delta}, ${stock}, ${motivo}, ${usuarioId}, ${referencia},
                ${ocurrio})`,
  );
  if (perdida && delta < 0) anotarPerdida(db, id, referencia);
  return id;
}

/** Of a movement that brings goods back: so much less was lost. */
function anotarPerdida(db: Base, movimientoId: number, referencia: string | null): void {
  ejecutar(db, sql`INSERT INTO perdidas (movimiento_id, referencia) VALUES (${movimientoId}, ${referencia})`);
}

/**
 * Whoever undoes a change says that its losses, `cuales` of `perdidas`, are none. They stand beside the ledger, which
 * only grows: undoing April's count in May mends what April lost.
 */
export function activarPerdidas(db: Base, cuales: Sql, activo: boolean): void {
  ejecutar(db, sql`UPDATE perdidas SET activo = ${activo ? 1 : 0} WHERE ${cuales}`);
}

export function leerStock(db: Base, varianteId: number): number {
  const stock = dato<number>(db, sql`SELECT stock FROM variantes WHERE id = ${varianteId}`);
  if (stock === undefined) throw noEncontrado('esa variante');
  return stock;
}

export const referenciaRecuento = (id: number) => `recuento:${id}` as const;

// --- What somebody said that there is ------------------------------------------------------------

/** Of a variant, in a stock count or otherwise. */
export interface Dicho {
  varianteId: number;
  real: number;
  /** When they looked; just now, if it isn't known. */
  instante?: string | undefined;
  /** Nobody came upon any of it, or said how many there are: whoever saw some, before or after, knows better. */
  sinVer?: boolean;
}

export interface YaDicho {
  varianteId: number;
  dichoId: number;
  /** Where the stock was another. */
  movimientoId: number | undefined;
  delta: number;
}

/** Sets the stock to that, and remembers it. */
export function decirStock(
  db: Base,
  { varianteId, real, instante = new Date().toISOString(), sinVer = false }: Dicho,
  causa: Causa,
): YaDicho {
  const { movimientoId, delta = 0 } = fijarStock(db, varianteId, real, causa) ?? {};
  const desde = ultimoMovimiento(db);
  const suya = movimientoId === undefined ? `dicho:${desde}` : `ajuste:${movimientoId}`;
  const { id } = ejecutar(
    db,
    sql`INSERT INTO dichos (variante_id, instante, desde, tipo, motivo, referencia, visto)
        VALUES (${varianteId}, ${instante}, ${desde}, ${causa.tipo}, ${causa.motivo}, ${causa.referencia ?? suya},
                ${sinVer ? 0 : 1})`,
  );
  return { varianteId, dichoId: id, movimientoId, delta };
}

/** The last line of the stock's ledger. */
export const ultimoMovimiento = (db: Base) =>
  dato<number | null>(db, sql`SELECT MAX(id) FROM movimientos_stock`) ?? 0;

/** That somebody saw how many there are of a variant, and it stands: after an instant, or with more conditions on `d`. */
export const seDijo = (varianteId: Sql, cuando: Sql = sql`TRUE`) => sql`
  EXISTS (SELECT 1 FROM dichos d WHERE d.variante_id = ${varianteId} AND d.visto = 1 AND ${cuando})`;

/** That nobody has yet, of a variant `v` of the product `p`. */
export const SIN_DECIR = sql`(p.controla_stock = 0 OR NOT ${seDijo(sql`v.id`)})`;

export interface Corregido {
  id: number;
  varianteId: number;
  instante: string;
  tipo: 'ajuste' | 'inicial' | 'recuento';
  motivo: string;
  referencia: NonNullable<Causa['referencia']>;
  /** What it corrected: below zero it was missing. */
  neto: number;
}

/**
 * Those that meet the conditions on `d`. The instant only spares reading all of the ledger. What a stock began with in a
 * count may have stayed as that was undone: closed anew, the count corrected something else.
 */
export const leerDichos = (db: Base, cuales: Sql) =>
  filas<Corregido>(
    db,
    sql`SELECT d.id, d.variante_id AS varianteId, d.instante, d.tipo, d.motivo, d.referencia, (
          SELECT ROUND(TOTAL(m.cantidad), 3) FROM movimientos_stock m
          WHERE m.variante_id = d.variante_id AND m.fecha >= d.instante
            AND d.referencia IN (COALESCE(m.referencia, ''), 'ajuste:' || m.id)
            AND (m.tipo = 'recuento' OR d.tipo <> 'recuento')) AS neto
        FROM dichos d WHERE ${cuales} ORDER BY d.id`,
  );

/** The first that looked after that instant, of those that were said after `tras`. */
export const dichoDespues = (
  db: Base,
  varianteId: number,
  instante: string,
  tras = 0,
): Corregido | undefined =>
  leerDichos(
    db,
    sql`d.variante_id = ${varianteId} AND d.instante > ${instante} AND d.id > ${tras}
        AND (d.visto = 1 OR NOT EXISTS (
          SELECT 1 FROM dichos otro WHERE otro.variante_id = d.variante_id AND otro.id > d.id
            AND otro.visto = 1 AND otro.instante <= ${instante}))`,
  )[0];

/**
 * Of what was corrected then, so much has its reason by now: what was taken for lost wasn't, or more was. Where the stock
 * began with it, it began with so much less, or more.
 */
export function explicar(
  db: Base,
  { varianteId, tipo, motivo, referencia, neto, instante }: Corregido,
  delta: number,
  usuarioId: number | null,
): void {
  const yaEstaba = `${motivo} (ya estaba contado)`;
  const causa: Causa = { tipo, motivo: yaEstaba, usuarioId, referencia, ocurrio: instante };
  const faltaba = tipo === 'inicial' ? 0 : redondear(Math.max(0, -neto) - Math.max(0, delta - neto));
  const sobraba = redondear(-delta - faltaba);
  if (faltaba !== 0) anotarPerdida(db, mover(db, varianteId, faltaba, causa).movimientoId, referencia);
  if (sobraba !== 0) mover(db, varianteId, sobraba, causa);
}

/**
 * Nobody said it, at the instant `ocurrio`: what it corrected is taken back, and what was said since stays. What a stock
 * began with is the caller's.
 */
export function desdecir(
  db: Base,
  referencia: Corregido['referencia'],
  porque: Pick<Causa, 'motivo' | 'usuarioId' | 'ocurrio'>,
): boolean {
  const dichos = leerDichos(db, sql`d.referencia = ${referencia} AND d.tipo <> 'inicial'`);
  ejecutar(db, sql`DELETE FROM dichos WHERE id IN ${conjunto(dichos.map((d) => d.id))}`);
  const dichosLuego = new Set(
    columna<number>(db, sql`SELECT variante_id FROM dichos WHERE id > ${dichos[0]?.id ?? null}`),
  );
  for (const { id, varianteId, neto, tipo, instante } of dichos) {
    if (neto === 0) continue;
    const despues = dichosLuego.has(varianteId) ? dichoDespues(db, varianteId, instante, id) : undefined;
    moverSabiendo(db, varianteId, -neto, { ...porque, tipo, referencia }, despues);
  }
  activarPerdidas(db, sql`referencia = ${referencia}`, false);
  return dichos.length > 0;
}

const STOCK_MAXIMO = 1_000_000_000;

/** Refuses, with the sentence of its field, more than any shop has or owes of one article. */
export function controlarStockMaximo(numero: number, frase: string): void {
  if (Math.abs(numero) > STOCK_MAXIMO) {
    throw new ErrorUsuario(
      frase,
      `El máximo es ${formatearNumero(STOCK_MAXIMO)}. Fijate que no sea un código de barras.`,
    );
  }
}

/** A quantity of stock as a request gives it. `que` names the field: "el stock mínimo". */
export function cantidad(valor: unknown, unidad: Unidad, que: string, permitirNegativo = false): number {
  const numero = decimalDe(valor);
  const revisar = `Revisá ${que}: tiene que ser un número${permitirNegativo ? '' : ' igual o mayor a cero'}.`;
  controlarStockMaximo(numero, revisar);
  if (Number.isNaN(numero) || (numero < 0 && !permitirNegativo)) throw new ErrorUsuario(revisar);
  const { decimales } = UNIDADES[unidad];
  if (decimales === 0 && !Number.isInteger(numero)) {
    throw new ErrorUsuario(
      `${enMayuscula(que)} va sin decimales porque se vende por unidad.`,
      'Si se vende por metro o por kilo, cambiá la unidad.',
    );
  }
  return redondear(numero, decimales);
}
