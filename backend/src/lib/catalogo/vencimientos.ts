import { dentroDe, esDia, formatearDia, redondear } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { campos } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';
import { type Causa, cantidad, moverStock, ultimoMovimiento } from './stock.ts';
import { nombreVariante } from './variantes.ts';

/**
 * What may still be on the shelf of what came in with an expiry day. No sale says which lot it took from, so goods are
 * taken to leave in the order in which they expire: the stock is made of the lots that expire last. Running out ends
 * every lot so far, and what is written off for its day leaves its own.
 */

interface Lote {
  id: number;
  varianteId: number;
  vencimiento: string;
  cantidad: number;
}

export interface LoteQueQueda extends Lote {
  /** Of the `cantidad` that came in. */
  queda: number;
  /** So many of them were written off. */
  salieron: number;
}

/** What expires first comes first. */
export function lotesDelProducto(db: Base, productoId: number): LoteQueQueda[] {
  return leerLotes(db, sql`v.producto_id = ${productoId}`);
}

export const lotesDeLaVariante = (db: Base, varianteId: number) => leerLotes(db, sql`v.id = ${varianteId}`);

function leerLotes(db: Base, cuales: Sql): LoteQueQueda[] {
  return filas(
    db,
    sql`SELECT id, variante_id AS varianteId, vencimiento, cantidad, queda, salieron
        FROM (${conLoQueQueda(cuales)}) ORDER BY vencimiento, id`,
  );
}

/** The first day on which something of each product expires. */
export function proximosVencimientos(db: Base, productoIds: readonly number[]): Map<number, string> {
  const proximos = filas<{ id: number; dia: string }>(
    db,
    sql`SELECT producto_id AS id, MIN(vencimiento) AS dia
        FROM (${conLoQueQueda(sql`v.producto_id IN ${conjunto(productoIds)}`)}) WHERE queda > 0 GROUP BY producto_id`,
  );
  return new Map(proximos.map(({ id, dia }) => [id, dia]));
}

/** The products of which something expires on that day or before. For a whole catalogue it is enough to add up. */
export function vencenHasta(db: Base, dia: string): Promise<number[]> {
  const vencen = (variantes: readonly number[]) =>
    columna<number>(
      db,
      sql`SELECT producto_id FROM (${lotes(sql`v.id IN ${conjunto(variantes)} AND v.stock > 0`)}) WHERE vigente > 0
          GROUP BY variante_id
          HAVING MIN(vencimiento) <= ${dia}
             AND stock > ROUND(TOTAL(vigente) FILTER (WHERE vencimiento > ${dia}), 3)`,
    );
  return leerPorTandas(columna<number>(db, sql`SELECT DISTINCT variante_id FROM lotes`), vencen, 50);
}

/** The lots of the variants `v` that meet `cuales`; of one that has ended, nothing is `vigente`. */
const lotes = (cuales: Sql) => sql`
  WITH con_agotado AS MATERIALIZED (
    SELECT v.id, v.producto_id, v.stock, (
      SELECT MAX(id) FROM movimientos_stock WHERE variante_id = v.id AND stock_resultante <= 0) AS agotado
    FROM variantes v WHERE ${cuales})
  SELECT l.id, l.variante_id, l.vencimiento, l.cantidad, l.salieron, v.producto_id, v.stock,
         IIF(l.desde >= COALESCE(v.agotado, 0), l.cantidad - l.salieron, 0) AS vigente
  FROM con_agotado v JOIN lotes l ON l.variante_id = v.id AND l.cantidad > 0`;

const conLoQueQueda = (cuales: Sql) => sql`
  SELECT *, MAX(0, MIN(vigente, ROUND(stock - TOTAL(vigente) OVER posteriores, 3))) AS queda
  FROM (${lotes(cuales)})
  WINDOW posteriores AS (
    PARTITION BY variante_id ORDER BY vencimiento DESC, id DESC ROWS BETWEEN UNBOUNDED PRECEDING AND 1 PRECEDING)`;

// --- Written off ---------------------------------------------------------------------------------

/** What went out of a lot, as the log keeps it. */
export interface DadoDeBaja {
  loteId: number;
  cuantos: number;
}

/**
 * So many of a variant are written off for their day, out of those lots. Nobody leaves any on the shelf that has expired:
 * the others were sold.
 */
export function sacarDeSusLotes(
  db: Base,
  varianteId: number,
  loteIds: readonly number[],
  cuantos: number,
): DadoDeBaja[] {
  const hoy = dentroDe(0);
  const suyos = lotesDeLaVariante(db, varianteId).filter((lote) => loteIds.includes(lote.id));
  let faltan = cuantos;
  return suyos.map(({ id: loteId, vencimiento, cantidad, salieron }) => {
    const habia = redondear(cantidad - salieron);
    const salen = vencimiento < hoy ? habia : Math.min(habia, faltan);
    faltan = Math.max(0, redondear(faltan - salen));
    moverEnLote(db, { loteId, cuantos: salen });
    return { loteId, cuantos: salen };
  });
}

/** Below zero they come back. */
export function moverEnLote(db: Base, { loteId, cuantos }: DadoDeBaja): void {
  ejecutar(db, sql`UPDATE lotes SET salieron = ROUND(salieron + ${cuantos}, 3) WHERE id = ${loteId}`);
}

// --- Coming in -----------------------------------------------------------------------------------

export function diaDeVencimiento(valor: unknown): string {
  if (!esDia(valor)) throw new ErrorUsuario('Revisá la fecha de vencimiento.');
  return valor;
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
        VALUES (${varianteId}, ${vencimiento}, ${entra}, ${new Date().toISOString()}, ${ultimoMovimiento(db)},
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
