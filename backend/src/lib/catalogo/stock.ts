import { enMayuscula, esDia, formatearDia, formatearNumero, redondear } from '#shared/formato.ts';
import { UNIDADES, type Unidad } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, fila, Sql, sql, transaccion } from '../../db/sql.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { campos, decimalDe } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { dondeEstaAhora } from './salidas.ts';
import { nombreVariante } from './variantes.ts';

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
  /** What leaves is lost: nobody bought it, and no other article has it. */
  perdida?: boolean;
  /** The instant at which the goods moved, where it is known: of others that are entered afterwards, nobody can say. */
  ocurrio?: string | undefined;
}

/**
 * Changes the variant's stock and adds the line to the ledger, inside the caller's transaction.
 * A shop sells what it has in its hands, so the stock may go below zero. A closed count stands over whatever moved before
 * it: what comes to be known afterwards leaves the stock as it was counted.
 */
export function moverStock(
  db: Base,
  varianteId: number,
  delta: number,
  causa: Causa,
): { movimientoId: number; stock: number } {
  const habia = leerStock(db, varianteId);
  const recuento = causa.ocurrio ? contadoDespues(db, varianteId, causa.ocurrio) : undefined;
  // What comes in comes first: an article's lots end when its stock runs out.
  if (recuento && delta < 0) explicar(db, varianteId, recuento, delta, causa.usuarioId);
  const stock = redondear(partida(leerStock(db, varianteId)) + delta);
  const movimientoId = anotar(db, varianteId, redondear(delta), stock, causa);
  if (recuento && delta > 0) explicar(db, varianteId, recuento, delta, causa.usuarioId);
  const queda = recuento ? leerStock(db, varianteId) : stock;
  seguirHasta(db, varianteId, redondear(queda - partida(habia)), causa);
  return { movimientoId, stock: queda };
}

/** What comes back, or is taken out, of an article that has its stock elsewhere by now. */
function seguirHasta(db: Base, varianteId: number, delta: number, causa: Causa): void {
  const lugares = delta === 0 ? [] : dondeEstaAhora(db, varianteId, delta);
  if (lugares.length === 0) return;
  const { motivo, usuarioId, ocurrio = new Date().toISOString() } = causa;
  const suya: Causa = { tipo: 'ajuste', motivo, usuarioId, ocurrio, referencia: `variante:${varianteId}` };
  fijarStock(db, varianteId, redondear(leerStock(db, varianteId) - delta), suya);
  for (const lugar of lugares) moverStock(db, lugar.varianteId, lugar.cantidad, suya);
}

export const referenciaRecuento = (id: number) => `recuento:${id}` as const;

interface Contado {
  id: number;
  nombre: string;
  /** What it corrected: below zero it was missing. */
  neto: number;
  empezo: 0 | 1;
}

/** What the count `r` did to a variant's stock. Its day spares reading all of the ledger. */
export const loSuyo = (varianteId: Sql | number) => sql`
  movimientos_stock WHERE variante_id = ${varianteId} AND fecha >= r.creado AND referencia = 'recuento:' || r.id`;

/** Whether the shop began with the count `r` to keep it. */
const empezoConEl = (varianteId: Sql | number) => sql`
  (SELECT ROUND(TOTAL(cantidad), 3) <> 0 FROM ${loSuyo(varianteId)} AND tipo <> 'recuento')`;

/**
 * The first closed count that looked at the article after that instant, or found none of it: unless it had been seen before
 * that, as somebody said later.
 */
const contadoDespues = (db: Base, varianteId: number, instante: string): Contado | undefined =>
  fila(
    db,
    sql`SELECT r.id, r.nombre, COALESCE((
          SELECT ROUND(SUM(cantidad), 3) FROM movimientos_stock
          WHERE tipo = 'recuento' AND referencia = 'recuento:' || r.id AND variante_id = ${varianteId}), 0) AS neto,
               ${empezoConEl(varianteId)} AS empezo
        FROM recuentos r
        LEFT JOIN recuento_items suyo ON suyo.recuento_id = r.id AND suyo.variante_id = ${varianteId}
        WHERE r.estado = 'aplicado' AND r.cerrado > ${instante}
          AND IIF(suyo.empezado IS NULL, EXISTS (
                SELECT 1 FROM movimientos_stock
                WHERE tipo = 'recuento' AND referencia = 'recuento:' || r.id AND variante_id = ${varianteId})
              AND NOT EXISTS (
                SELECT 1 FROM recuentos otro CROSS JOIN recuento_items visto ON visto.recuento_id = otro.id
                WHERE otro.estado = 'aplicado' AND otro.cerrado > r.cerrado
                  AND visto.variante_id = ${varianteId} AND visto.empezado <= ${instante}),
              suyo.empezado > ${instante})
        ORDER BY r.cerrado LIMIT 1`,
  );

/**
 * Of what the count corrected, so much has its reason by now: what it took for lost wasn't, or more was. Where the stock
 * began with it, it began with so much less, or more.
 */
function explicar(
  db: Base,
  varianteId: number,
  { id, nombre, neto, empezo }: Contado,
  delta: number,
  usuarioId: number | null,
): void {
  const referencia = referenciaRecuento(id);
  const motivo = `Recuento: ${nombre} (ya estaba contado)`;
  const causa: Causa = { tipo: empezo ? 'inicial' : 'recuento', motivo, usuarioId, referencia };
  const faltaba = empezo ? 0 : redondear(Math.max(0, -neto) - Math.max(0, delta - neto));
  const sobraba = redondear(-delta - faltaba);
  if (faltaba !== 0) anotarPerdida(db, moverStock(db, varianteId, faltaba, causa).movimientoId, referencia);
  if (sobraba !== 0) moverStock(db, varianteId, sobraba, causa);
}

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

export function diaDeVencimiento(valor: unknown): string {
  if (!esDia(valor)) throw new ErrorUsuario('Revisá la fecha de vencimiento.');
  return valor;
}

export interface Lote {
  id: number;
  varianteId: number;
  vencimiento: string;
  cantidad: number;
}

/** Stock that comes in with its expiry day. */
export function agregarLote(
  db: Base,
  varianteId: number,
  vencimiento: unknown,
  cuanto: unknown,
  autorId: number,
): Lote {
  const { etiqueta, productoId, unidad } = nombreVariante(db, varianteId);
  const dia = diaDeVencimiento(vencimiento);
  const entra = cantidad(cuanto, unidad, 'la cantidad');
  if (entra === 0) throw new ErrorUsuario('Escribí cuántas unidades vencen en esa fecha.');
  return transaccion(db, () => {
    const id = ingresarLote(db, varianteId, dia, entra, {
      tipo: 'lote',
      motivo: `Ingreso con vencimiento ${formatearDia(dia)}`,
      usuarioId: autorId,
    });
    const { cambios } = ejecutar(
      db,
      sql`UPDATE productos SET controla_vencimiento = 1 WHERE id = ${productoId} AND controla_vencimiento = 0`,
    );
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'lote',
      entidadId: id,
      descripcion: `Cargó ${entra} de ${etiqueta} que vencen el ${formatearDia(dia)}`,
      antes: {
        loteId: id,
        varianteId,
        cantidad: entra,
        ...(cambios > 0 && { productoSinLotes: productoId }),
      },
    });
    return { id, varianteId, vencimiento: dia, cantidad: entra };
  });
}

/** Writes the lot and moves its stock in, inside the caller's transaction. */
export function ingresarLote(
  db: Base,
  varianteId: number,
  vencimiento: string,
  entra: number,
  causa: Omit<Causa, 'referencia'>,
): number {
  const id = anotarLote(db, varianteId, vencimiento, entra);
  moverStock(db, varianteId, entra, { ...causa, referencia: `lote:${id}` });
  return id;
}

/**
 * For whoever moves its stock under another cause, right after: the lot ends with the next line that leaves none. Goods
 * that another article had in the lot `de` remember the one that they came in with.
 */
export function anotarLote(
  db: Base,
  varianteId: number,
  vencimiento: string,
  entra: number,
  de: number | null = null,
): number {
  return ejecutar(
    db,
    sql`INSERT INTO lotes (variante_id, vencimiento, cantidad, creado, desde, origen_id)
        VALUES (${varianteId}, ${vencimiento}, ${entra}, ${new Date().toISOString()},
                (SELECT COALESCE(MAX(id), 0) FROM movimientos_stock),
                COALESCE((SELECT origen_id FROM lotes WHERE id = ${de}), ${de}))`,
  ).id;
}

/** They never came in: neither where they were entered nor in the articles that have them since. */
export function vaciarLotes(db: Base, ids: Sql): void {
  ejecutar(db, sql`UPDATE lotes SET cantidad = 0 WHERE id IN ${ids} OR origen_id IN ${ids}`);
}

export const deshacerLote: Deshacedor = (db, { antes, fecha: ocurrio }, quien) => {
  const { loteId, varianteId, productoSinLotes } = campos(antes);
  const id = Number(loteId);
  const queda = dato<number>(db, sql`SELECT cantidad FROM lotes WHERE id = ${id}`) ?? 0;
  vaciarLotes(db, sql`(${id})`);
  if (queda > 0) {
    const motivo = 'Deshacer ingreso con vencimiento';
    const causa: Causa = { tipo: 'ajuste', motivo, usuarioId: quien, referencia: `lote:${id}`, ocurrio };
    moverStock(db, Number(varianteId), -queda, causa);
  }
  // As it was before its first lot, so that earlier changes of the product can be undone too.
  if (typeof productoSinLotes === 'number') {
    ejecutar(
      db,
      sql`UPDATE productos SET controla_vencimiento = 0
          WHERE id = ${productoSinLotes} AND NOT EXISTS (
            SELECT 1 FROM variantes v JOIN lotes l ON l.variante_id = v.id AND l.cantidad > 0
            WHERE v.producto_id = productos.id)`,
    );
  }
  return undefined;
};
