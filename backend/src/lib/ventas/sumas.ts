import { CON_SERVICIOS } from '#shared/funciones/grupos.ts';
import { etiquetaVariante, type Unidad } from '#shared/productos.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, filas, type Sql, sql, type Valor } from '../../db/sql.ts';
import { ES_MERCADERIA } from '../catalogo/variantes.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { enTandas, leerPorTandas, type Periodo, tramosDeVentas } from '../nucleo/respiro.ts';

/**
 * What the sales of a period add up to, for every report alike. All of it is read in turns: figures that must agree
 * are asked for inside one `enUnMomento`.
 */

/** Of a sale `v`: what was paid for it, surcharges and all. */
export const IMPORTE = sql`(v.total_centavos + v.recargo_centavos)`;
/** Of a sale `v`: the salesperson, else the cashier. */
export const QUIEN_VENDIO = sql`COALESCE(v.vendedor_id, v.usuario_id)`;
/** The sales `v` with their lines `i`. CROSS: from the sales of those days, not through every line ever sold. */
export const RENGLONES = sql`ventas v CROSS JOIN venta_items i ON i.venta_id = v.id`;

/** Whether the instant lies in the period. */
export const entre = (instante: Sql, { desde, hasta }: Periodo) =>
  sql`${instante} >= ${desde} AND ${instante} < ${hasta}`;

/** The sales `v` that count in the period. */
export const contadas = (periodo: Periodo) => sql`${entre(sql`v.fecha`, periodo)} AND v.estado = 'cerrada'`;

export interface TotalesVendidos {
  ventas: number;
  /** With surcharges. */
  totalCentavos: number;
  /** Less what customers were let off for the way in which they paid. */
  sinRecargosCentavos: number;
  promedioCentavos: number;
}

export async function totalesVendidos(db: Base, periodo: Periodo): Promise<TotalesVendidos> {
  const totales = await totalPorTramos(
    db,
    periodo,
    (tramo) => sql`SELECT COUNT(*) AS ventas, TOTAL(${IMPORTE}) AS totalCentavos,
                          TOTAL(v.total_centavos + ${DESCUENTO_POR_PAGAR}) AS sinRecargosCentavos
                   FROM ventas v WHERE ${contadas(tramo)}`,
    { ventas: 0, totalCentavos: 0, sinRecargosCentavos: 0 },
  );
  return { ...totales, promedioCentavos: promedio(totales.totalCentavos, totales.ventas) };
}

/**
 * Of a sale `v`, below zero: one part may have paid a surcharge and the other a discount. What isn't given back of goods
 * is what was never paid for them.
 */
const DESCUENTO_POR_PAGAR = sql`IIF(v.total_centavos < 0, v.recargo_centavos, (
  SELECT TOTAL(MIN(0, recargo_centavos)) FROM venta_pagos WHERE venta_id = v.id))`;

export const promedio = (centavos: number, cuantos: number) => (cuantos ? entero(centavos / cuantos) : 0);

/** Over every line, those that came back too. */
interface CostoVendido {
  /** Not rounded. */
  costo: number;
  /** The lines' totals, before promotions and the sale's discount, */
  renglonesCentavos: number;
  /** and of those whose cost is known. */
  conCostoCentavos: number;
}

export function costoVendido(db: Base, periodo: Periodo): Promise<CostoVendido> {
  return totalPorTramos(
    db,
    periodo,
    (tramo) => sql`SELECT TOTAL(i.costo_unitario_centavos * i.cantidad) AS costo,
                          TOTAL(i.total_centavos) AS renglonesCentavos,
                          TOTAL(i.total_centavos) FILTER (WHERE i.costo_unitario_centavos > 0) AS conCostoCentavos
                   FROM ${RENGLONES} WHERE ${contadas(tramo)}`,
    { costo: 0, renglonesCentavos: 0, conCostoCentavos: 0 },
  );
}

/** Surcharges pay for the card or the instalments, so they are no profit. */
export const gananciaDe = (
  { sinRecargosCentavos }: TotalesVendidos,
  { costo }: Pick<CostoVendido, 'costo'>,
) => entero(sinRecargosCentavos - costo);

/** What was sold of articles without a cost, and so counts as profit whole. */
export const sinCostoDe = ({ renglonesCentavos, conCostoCentavos }: CostoVendido) =>
  Math.max(0, entero(renglonesCentavos - conCostoCentavos));

/** What went out of one variant. What came back isn't taken off. */
export interface ArticuloVendido {
  varianteId: number;
  /** As its first sale of the period recorded them; a job's is the catalogue's, since each order has its own words. */
  nombre: string;
  unidad: Unidad;
  cantidad: number;
  /** Before promotions and the sale's discount, */
  totalCentavos: number;
  /** and of that what was sold once its cost was known. A job may have none. */
  conCostoCentavos: number;
  /** Not rounded. */
  costo: number;
}

/** Of the line `i`: the product `p`, if it is a job. Where none are sold, what keeps no stock is goods too. */
function suTrabajo(db: Base): Sql {
  const funciones = funcionesActivas(db);
  const seVenden = CON_SERVICIOS.some((funcion) => funciones.has(funcion)) ? 1 : 0;
  return sql`FROM productos p WHERE ${seVenden} AND p.id = i.producto_id AND NOT ${ES_MERCADERIA}`;
}

type SumaDeArticulo = Omit<ArticuloVendido, 'nombre' | 'unidad'> & { renglon: number };

interface RenglonVendido {
  id: number;
  nombre: string;
  unidad: Unidad;
  /** The job, as the catalogue calls it. */
  hecho: string | null;
  talle: string | null;
  color: string | null;
}

/** In the order of their variants. Whoever wants a few of them says which with `elegir`, and no others get a name. */
export async function articulosVendidos(
  db: Base,
  periodo: Periodo,
  elegir = (sumas: SumaDeArticulo[]) => sumas,
): Promise<ArticuloVendido[]> {
  const trabajo = suTrabajo(db);
  const sumas = await sumarPorTramos<SumaDeArticulo>(
    db,
    periodo,
    (tramo) => sql`SELECT i.variante_id AS varianteId, MIN(i.id) AS renglon, TOTAL(i.cantidad) AS cantidad,
                          TOTAL(i.total_centavos) AS totalCentavos,
                          TOTAL(i.total_centavos) FILTER (
                            WHERE i.costo_unitario_centavos > 0 OR EXISTS (SELECT 1 ${trabajo} AND p.costo_centavos = 0)
                          ) AS conCostoCentavos,
                          TOTAL(i.costo_unitario_centavos * i.cantidad) AS costo
                   FROM ${RENGLONES} WHERE ${contadas(tramo)} AND i.cantidad > 0 GROUP BY i.variante_id`,
    { por: (a) => a.varianteId, sumar: ['cantidad', 'totalCentavos', 'conCostoCentavos', 'costo'] },
  );
  // Texts are dear to bring, so each comes once and not with every stretch.
  const porRenglon = new Map(elegir(sumas).map((suma) => [suma.renglon, suma]));
  const articulos: ArticuloVendido[] = [];
  for await (const tanda of enTandas([...porRenglon.keys()], 1000)) {
    for (const { id, nombre, unidad, hecho, talle, color } of filas<RenglonVendido>(
      db,
      sql`SELECT i.id, i.nombre, i.unidad, (SELECT p.nombre ${trabajo}) AS hecho, v.talle, v.color
          FROM venta_items i JOIN variantes v ON v.id = i.variante_id WHERE i.id IN ${conjunto(tanda)}`,
    )) {
      const suma = porRenglon.get(id);
      if (!suma) continue;
      const { renglon: _, ...sumado } = suma;
      articulos.push({
        nombre: hecho === null ? nombre : etiquetaVariante(hecho, talle, color),
        unidad,
        ...sumado,
      });
    }
  }
  return articulos.sort((a, b) => a.varianteId - b.varianteId);
}

/** Whoever sold most comes first. A return stays with whoever booked it; only commissions charge it to whoever sold. */
export async function vendidoPorPersona(db: Base, periodo: Periodo) {
  const personas = await sumarPorTramos<{
    id: number | null;
    nombre: string;
    ventas: number;
    totalCentavos: number;
  }>(
    db,
    periodo,
    (tramo) => sql`SELECT u.id, COALESCE(u.nombre, 'AUTOMÁTICO') AS nombre, COUNT(*) AS ventas,
                          SUM(${IMPORTE}) AS totalCentavos
                   FROM ventas v LEFT JOIN usuarios u ON u.id = ${QUIEN_VENDIO}
                   WHERE ${contadas(tramo)} GROUP BY u.id`,
    { por: (p) => p.id, sumar: ['ventas', 'totalCentavos'] },
  );
  return personas.sort((a, b) => b.totalCentavos - a.totalCentavos).map(({ id: _, ...persona }) => persona);
}

export interface ClienteQueDejo {
  nombre: string;
  /** The instant of the last purchase. */
  ultima: string;
  /** What they bought in the period, without surcharges. */
  antesCentavos: number;
}

/** Active customers who bought at least twice in the period and never since. Whoever bought most comes first. */
export async function dejaronDeComprar(db: Base, periodo: Periodo): Promise<ClienteQueDejo[]> {
  const compro = sql`v.cliente_id = c.id AND v.estado = 'cerrada' AND v.total_centavos > 0`;
  const clientes = await leerPorTandas(
    columna<number>(db, sql`SELECT id FROM clientes WHERE activo = 1`),
    (tanda) =>
      filas<ClienteQueDejo>(
        db,
        sql`SELECT c.nombre, MAX(v.fecha) AS ultima, SUM(v.total_centavos) AS antesCentavos
          FROM clientes c CROSS JOIN ventas v ON ${compro} AND ${entre(sql`v.fecha`, periodo)}
          WHERE c.id IN ${conjunto(tanda)}
            AND NOT EXISTS (SELECT 1 FROM ventas v WHERE ${compro} AND v.fecha >= ${periodo.hasta})
          GROUP BY c.id HAVING COUNT(*) >= 2`,
      ),
  );
  return clientes.sort((a, b) => b.antesCentavos - a.antesCentavos);
}

/** The rows that a query gives for each stretch of the period's sales. */
export async function porTramos<Fila>(
  db: Base,
  periodo: Periodo,
  consulta: (tramo: Periodo) => Sql,
): Promise<Fila[]> {
  const todas: Fila[] = [];
  for await (const tramo of tramosDeVentas(db, periodo)) {
    for (const fila of filas<Fila>(db, consulta(tramo))) todas.push(fila);
  }
  return todas;
}

/** The same for a query that gives one row of sums, which are added to those of `cero`. */
export async function totalPorTramos<Clave extends string>(
  db: Base,
  periodo: Periodo,
  consulta: (tramo: Periodo) => Sql,
  cero: Record<Clave, number>,
): Promise<Record<Clave, number>> {
  const total = { ...cero };
  for (const tramo of await porTramos<Record<Clave, number>>(db, periodo, consulta)) {
    for (const clave in total) total[clave] += tramo[clave];
  }
  return total;
}

/** The same for a query that groups: a group's rows become its first one, with the columns of `sumar` added up. */
export async function sumarPorTramos<Fila>(
  db: Base,
  periodo: Periodo,
  consulta: (tramo: Periodo) => Sql,
  { por, sumar }: Agrupacion<Fila>,
): Promise<Fila[]> {
  const grupos = new Map<unknown, Fila>();
  for await (const tramo of tramosDeVentas(db, periodo)) {
    juntar(grupos, filas<Fila>(db, consulta(tramo)), { por, sumar });
  }
  return [...grupos.values()];
}

/** The same for rows that are at hand, which stay as they are. */
export function sumarGrupos<Fila>(todas: readonly Fila[], agrupacion: Agrupacion<Fila>): Fila[] {
  const grupos = new Map<unknown, Fila>();
  juntar(grupos, todas, agrupacion);
  return [...grupos.values()];
}

interface Agrupacion<Fila> {
  por(fila: Fila): Valor;
  sumar: readonly { [Clave in keyof Fila]: Fila[Clave] extends number ? Clave : never }[keyof Fila][];
}

function juntar<Fila>(
  grupos: Map<unknown, Fila>,
  nuevas: readonly Fila[],
  { por, sumar }: Agrupacion<Fila>,
): void {
  for (const fila of nuevas) {
    const grupo = grupos.get(por(fila));
    if (!grupo) grupos.set(por(fila), { ...fila });
    // `sumar` names numeric columns only, which the compiler can't follow through the index.
    else for (const clave of sumar) (grupo[clave] as number) += fila[clave] as number;
  }
}
