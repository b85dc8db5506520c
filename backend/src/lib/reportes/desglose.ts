import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, filas, sql } from '../../db/sql.ts';
import { enTandas, type Periodo } from '../nucleo/respiro.ts';
import {
  type ArticuloVendido,
  articulosVendidos,
  contadas,
  entre,
  IMPORTE,
  sumarGrupos,
  sumarPorTramos,
  totalPorTramos,
} from '../ventas/sumas.ts';

/** The two ways in which both the report and the indicators break a period's sales down: by time and by article. */

export interface Vendido {
  ventas: number;
  /** With surcharges. */
  totalCentavos: number;
}

/** This PC's offset from UTC. Today's serves for every sale, also for those of another season. */
const desfaseMs = () => -new Date().getTimezoneOffset() * 60_000;

/** The instant whose day and hour in UTC are those that this PC's clock showed. */
export const enElReloj = (instante: number) => new Date(instante + desfaseMs());

interface HoraVendida extends Vendido {
  /** Read in UTC, the day and hour on this PC's clock. */
  reloj: Date;
}

/** Every hour in which something was sold. */
export async function horasVendidas(db: Base, periodo: Periodo): Promise<HoraVendida[]> {
  const desfase = desfaseMs() / 1000;
  const horas = await sumarPorTramos<Vendido & { hora: number }>(
    db,
    periodo,
    (
      tramo,
    ) => sql`SELECT CAST((unixepoch(v.fecha) + ${desfase}) / 3600 AS INTEGER) AS hora, COUNT(*) AS ventas,
                          SUM(${IMPORTE}) AS totalCentavos
                   FROM ventas v WHERE ${contadas(tramo)} GROUP BY hora`,
    { por: (h) => h.hora, sumar: ['ventas', 'totalCentavos'] },
  );
  return horas.map(({ hora, ...vendido }) => ({ reloj: new Date(hora * 3_600_000), ...vendido }));
}

/** Those hours added up by day, by hour of the day or by weekday, in that key's order. */
export function segunElReloj<Clave extends string | number>(
  horas: readonly HoraVendida[],
  claveDe: (reloj: Date) => Clave,
): [Clave, Vendido][] {
  return Array.from(
    agruparPor(horas, (h) => claveDe(h.reloj)),
    ([clave, suyas]): [Clave, Vendido] => [
      clave,
      { ventas: sumarPor(suyas, (h) => h.ventas), totalCentavos: sumarPor(suyas, porTotal) },
    ],
  ).sort(([a], [b]) => (a < b ? -1 : 1));
}

/** How the catalogue has it today. */
interface Ficha {
  varianteId: number;
  productoId: number;
  categoriaId: number | null;
  categoria: string;
  talle: string | null;
  color: string | null;
}

export type Articulo = ArticuloVendido & Ficha;

export async function articulosDelPeriodo(db: Base, periodo: Periodo): Promise<Articulo[]> {
  const vendidos = new Map((await articulosVendidos(db, periodo)).map((a) => [a.varianteId, a]));
  const articulos: Articulo[] = [];
  for await (const tanda of enTandas([...vendidos.keys()], 1000)) {
    for (const ficha of filas<Ficha>(
      db,
      sql`SELECT v.id AS varianteId, p.id AS productoId, c.id AS categoriaId,
                 COALESCE(c.nombre, ${SIN_CATEGORIA}) AS categoria, v.talle, v.color
          FROM variantes v JOIN productos p ON p.id = v.producto_id LEFT JOIN categorias c ON c.id = p.categoria_id
          WHERE v.id IN ${conjunto(tanda)}`,
    )) {
      const vendido = vendidos.get(ficha.varianteId);
      if (vendido) articulos.push(Object.assign(vendido, ficha));
    }
  }
  return articulos;
}

export const SIN_CATEGORIA = 'Sin categoría';

export function porCategoria(
  articulos: readonly Articulo[],
): Pick<Articulo, 'nombre' | 'totalCentavos' | 'costo'>[] {
  return sumarGrupos(articulos, { por: (a) => a.categoriaId, sumar: ['totalCentavos', 'costo'] }).map(
    ({ categoria, totalCentavos, costo }) => ({ nombre: categoria, totalCentavos, costo }),
  );
}

/** The largest first, and no more than `cuantas`. Those that tie stay in their order. */
export function mayores<Fila>(
  todas: readonly Fila[],
  cuanto: (fila: Fila) => number,
  cuantas?: number,
): Fila[] {
  // Each is asked once: looking into twenty thousand articles at every comparison is a long turn.
  return todas
    .map((fila) => ({ fila, valor: cuanto(fila) }))
    .sort((a, b) => b.valor - a.valor)
    .slice(0, cuantas)
    .map(({ fila }) => fila);
}

export const porTotal = ({ totalCentavos }: { totalCentavos: number }) => totalCentavos;

export function anuladasDelPeriodo(
  db: Base,
  periodo: Periodo,
): Promise<{ cantidad: number; totalCentavos: number }> {
  return totalPorTramos(
    db,
    periodo,
    (tramo) => sql`SELECT COUNT(*) AS cantidad, TOTAL(v.total_centavos) AS totalCentavos
                   FROM ventas v WHERE ${entre(sql`v.fecha`, tramo)} AND v.estado = 'anulada'`,
    { cantidad: 0, totalCentavos: 0 },
  );
}
