/*
 * Reads expenses back: the list of a period, one by its id, and the sums by category. `periodo`
 * turns what a request says into two days, which `enLosDias` makes into the condition shared by
 * the list and the summary. Rows come through `leerGastos`, which joins the names and tells
 * whether a till's movement is in force. Removed expenses are left out of all three.
 */
import type { MedioGasto } from '#shared/compras.ts';
import { fechaLocalISO } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, type Sql, sql } from '../../../db/sql.ts';
import { type Campos, numeroDe } from '../../nucleo/entrada.ts';
import { noEncontrado } from '../../nucleo/errores.ts';

/** What the shop spends on other things than goods to sell. */
export interface Gasto {
  id: number;
  /** The day on which it was paid. */
  fecha: string;
  /**
   * Null when the expense has no category; then `aQuien` or `detalle` says what it was.
   */
  categoriaId: number | null;
  categoria: string | null;
  aQuien: string | null;
  cuit: string | null;
  detalle: string | null;
  comprobante: string | null;
  importeCentavos: number;
  medio: MedioGasto;
  /** Its money came out of a till. */
  enCaja: boolean;
  usuario: string;
  conArchivo: boolean;
}

/** Days: the first counts, the last doesn't. */
export interface Dias {
  desde: string;
  hasta: string;
}

/** What a request asks for; otherwise this month. */
export function periodo({ desde, hasta }: Campos): Dias {
  const hoy = new Date();
  // Date carries months over the year's end: in December, month 11 + 1 gives 1 January of the next
  // year.
  const primero = (meses: number) => fechaLocalISO(new Date(hoy.getFullYear(), hoy.getMonth() + meses, 1));
  // Each end falls back on its own, so a request may give just one of them.
  return { desde: diaDe(desde) ?? primero(0), hasta: diaDe(hasta) ?? primero(1) };
}

function diaDe(valor: unknown): string | undefined {
  if (typeof valor !== 'string') return undefined;
  // A plain day is kept as it is. Date would read it as midnight UTC, which at UTC-3 is still the
  // day before.
  if (/^\d{4}-\d\d-\d\d$/.test(valor)) return valor;
  const instante = new Date(valor);
  return Number.isNaN(instante.getTime()) ? undefined : fechaLocalISO(instante);
}

/** The newest first. Category 0 is that of the expenses without one; what is no number asks for all. */
export function listarGastos(db: Base, dias: Dias, categoriaId?: unknown): Gasto[] {
  const categoria = numeroDe(categoriaId);
  // `IS` also matches null, which `=` never does, so 0 turned into null finds the expenses without
  // a category.
  const suya = Number.isNaN(categoria) ? sql`` : sql`AND g.categoria_id IS ${categoria || null}`;
  return leerGastos(db, sql`${enLosDias(dias)} ${suya} ORDER BY g.fecha DESC, g.id DESC LIMIT 2000`);
}

export function obtenerGasto(db: Base, id: number): Gasto {
  // A removed expense counts as not found, so it can't be changed or removed again.
  const [gasto] = leerGastos(db, sql`g.id = ${id} AND g.activo = 1`);
  if (!gasto) throw noEncontrado('ese gasto');
  return gasto;
}

export interface ResumenGastos extends Dias {
  totalCentavos: number;
  /** The largest first. */
  porCategoria: { categoriaId: number | null; nombre: string; totalCentavos: number; cantidad: number }[];
}

export function resumenGastos(db: Base, dias: Dias): ResumenGastos {
  // Expenses without a category form one group of their own, since GROUP BY puts nulls together.
  // The sums have no limit of rows, unlike the list, so in a very long period they may cover more
  // than it shows.
  const porCategoria = filas<ResumenGastos['porCategoria'][number]>(
    db,
    sql`SELECT g.categoria_id AS categoriaId, COALESCE(c.nombre, 'Sin categoría') AS nombre,
               SUM(g.importe_centavos) AS totalCentavos, COUNT(*) AS cantidad
        FROM gastos g LEFT JOIN gasto_categorias c ON c.id = g.categoria_id
        WHERE ${enLosDias(dias)} GROUP BY g.categoria_id ORDER BY totalCentavos DESC`,
  );
  return { ...dias, totalCentavos: sumarPor(porCategoria, (c) => c.totalCentavos), porCategoria };
}

/**
 * The last day is left out, so one month can end on the day the next begins and no expense counts
 * twice.
 */
const enLosDias = ({ desde, hasta }: Dias) =>
  sql`g.activo = 1 AND g.fecha >= ${desde} AND g.fecha < ${hasta}`;

function leerGastos(db: Base, cuales: Sql): Gasto[] {
  // The left joins keep expenses that lack a category, a movement or a user. `enCaja` comes as
  // null without a movement and 0 with one switched off; both become false.
  return filas<Omit<Gasto, 'enCaja' | 'conArchivo'> & { enCaja: 0 | 1 | null; conArchivo: 0 | 1 }>(
    db,
    sql`SELECT g.id, g.fecha, g.categoria_id AS categoriaId, c.nombre AS categoria, g.a_quien AS aQuien, g.cuit,
               g.detalle, g.comprobante, g.importe_centavos AS importeCentavos, g.medio, m.activo AS enCaja,
               COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario,
               EXISTS (SELECT 1 FROM adjuntos WHERE entidad = 'gasto' AND entidad_id = g.id AND activo = 1) AS conArchivo
        FROM gastos g
        LEFT JOIN gasto_categorias c ON c.id = g.categoria_id
        LEFT JOIN caja_movimientos m ON m.id = g.caja_movimiento_id
        LEFT JOIN usuarios u ON u.id = g.usuario_id
        WHERE ${cuales}`,
  ).map((g) => ({ ...g, enCaja: g.enCaja === 1, conArchivo: g.conArchivo === 1 }));
}
