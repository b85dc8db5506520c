/*
 * Builds the sales report of a period: totals, profit, breakdowns, and the stock that didn't move.
 * `reporte` does all its reading inside one `enUnMomento`, so the figures agree with each other
 * even if sales go on meanwhile. The articles sold are read once and passed both to
 * `cifrasDeVentas` and to `noSeVende`. Long readings are split into stretches or batches, and work
 * in memory takes turns through `enSuTurno`.
 */
import { type Moneda, redondear } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, filas, type Sql, sql } from '../../db/sql.ts';
import { pagadoPorMedio } from '../caja/pagado.ts';
import { salieronAdentro } from '../catalogo/vendido.ts';
import { enUnMomento } from '../nucleo/momento.ts';
import { enSuTurno, leerPorTandas, type Periodo } from '../nucleo/respiro.ts';
import {
  contadas,
  costoVendido,
  entre,
  gananciaDe,
  porTramos,
  RENGLONES,
  sinCostoDe,
  sumarGrupos,
  sumarPorTramos,
  totalesVendidos,
  totalPorTramos,
  vendidoPorPersona,
} from '../ventas/sumas.ts';
import {
  type Articulo,
  anuladasDelPeriodo,
  articulosDelPeriodo,
  horasVendidas,
  mayores,
  porCategoria,
  porTotal,
  segunElReloj,
  type Vendido,
} from './desglose.ts';

/** How the shop sold in a period. */
export interface Reporte extends Periodo, Vendido {
  /** These three are null for a business without that trade. */
  unidades: { operaciones: number; porMoneda: { moneda: Moneda; totalCentavos: number }[] } | null;
  cobradoUsdCentavos: number | null;
  peluqueriaCentavos: number | null;
  gananciaCentavos: number;
  sinCostoCentavos: number;
  ticketPromedioCentavos: number;
  anuladas: number;
  /** What came in apart from the sales. */
  cobrosCentavos: number;
  /** Days and hours without sales are absent. */
  porDia: (Vendido & { dia: string })[];
  porHora: (Vendido & { hora: number })[];
  porMedio: { medio: string; totalCentavos: number }[];
  porVendedor: (Vendido & { usuario: string })[];
  masVendidos: { nombre: string; unidad: string; cantidad: number; totalCentavos: number }[];
  /**
   * This list and the next are null when `variantes` is off, which differs from an empty list,
   * where nothing sold had the trait.
   */
  porTalle: { talle: string; cantidad: number }[] | null;
  porColor: { color: string; cantidad: number }[] | null;
  porCategoria: { nombre: string; totalCentavos: number }[];
  noSeVende: { total: number; articulos: ArticuloQuieto[] };
}

interface ArticuloQuieto {
  nombre: string;
  unidad: string;
  stock: number;
  /**
   * The cost of all the stock and not of one unit: 4 units at 250 give 1000.
   */
  costoCentavos: number;
}

export function reporte(
  db: Base,
  desde: string,
  hasta: string,
  variantes: boolean,
  conUnidades = false,
  conPeluqueria = false,
): Promise<Reporte> {
  const periodo = { desde, hasta };
  return enUnMomento(db, async (momento) => {
    // Read before the rest because two parts of the answer need it: the breakdowns by article, and
    // the list of what didn't sell, which leaves these out.
    const articulos = await articulosDelPeriodo(momento, periodo);
    return {
      unidades: conUnidades ? operacionesFirmadas(momento, periodo) : null,
      cobradoUsdCentavos: conUnidades ? await cobrado(momento, periodo, EN_DOLARES) : null,
      peluqueriaCentavos: conPeluqueria ? await vendidoEnPeluqueria(momento, periodo) : null,
      ...(await cifrasDeVentas(momento, periodo, articulos, variantes)),
      noSeVende: await noSeVende(momento, periodo, articulos),
    };
  });
}

/** What the screen and the workbook both show. */
export type CifrasDeVentas = Omit<
  Reporte,
  'unidades' | 'cobradoUsdCentavos' | 'peluqueriaCentavos' | 'noSeVende'
>;

/**
 * Takes the articles ready made, and a `db` on which the caller has already opened the moment if
 * the figures must agree.
 */
export async function cifrasDeVentas(
  db: Base,
  periodo: Periodo,
  articulos: readonly Articulo[],
  variantes: boolean,
): Promise<CifrasDeVentas> {
  const totales = await totalesVendidos(db, periodo);
  const costo = await costoVendido(db, periodo);
  // Days and hours are both grouped from these same rows, so their totals match and the sales are
  // gone through once.
  const horas = await horasVendidas(db, periodo);
  return {
    ...periodo,
    ventas: totales.ventas,
    totalCentavos: totales.totalCentavos,
    gananciaCentavos: gananciaDe(totales, costo),
    sinCostoCentavos: sinCostoDe(costo),
    ticketPromedioCentavos: totales.promedioCentavos,
    anuladas: (await anuladasDelPeriodo(db, periodo)).cantidad,
    cobrosCentavos: await cobrado(db, periodo, sql`importe_centavos`),
    porDia: segunElReloj(horas, (reloj) => reloj.toISOString().slice(0, 10)).map(([dia, v]) => ({
      dia,
      ...v,
    })),
    porHora: segunElReloj(horas, (reloj) => reloj.getUTCHours()).map(([hora, v]) => ({ hora, ...v })),
    porMedio: await porMedio(db, periodo),
    porVendedor: await porVendedor(db, periodo),
    ...(await porArticulo(articulos, variantes)),
  };
}

/** Each list goes through all that was sold, and has a turn of its own. */
async function porArticulo(articulos: readonly Articulo[], variantes: boolean) {
  // The lists are awaited in order, one turn each. Sizes and colours aren't even worked out
  // without `variantes`, and the cost is taken off each category before it goes out.
  return {
    masVendidos: await enSuTurno(() =>
      mayores(articulos, (a) => a.cantidad, 25).map(({ nombre, unidad, cantidad, totalCentavos }) => ({
        nombre,
        unidad,
        cantidad: redondear(cantidad),
        totalCentavos,
      })),
    ),
    porTalle: variantes
      ? await enSuTurno(() =>
          cantidadesPor(articulos, 'talle').map(([talle, cantidad]) => ({ talle, cantidad })),
        )
      : null,
    porColor: variantes
      ? await enSuTurno(() =>
          cantidadesPor(articulos, 'color').map(([color, cantidad]) => ({ color, cantidad })),
        )
      : null,
    porCategoria: await enSuTurno(() =>
      mayores(porCategoria(articulos), porTotal, 15).map(({ costo: _, ...categoria }) => categoria),
    ),
  };
}

/**
 * Payments in other currencies stay in the sum as 0, so the same query serves for both amounts.
 */
const EN_DOLARES = sql`IIF(moneda = 'USD', importe_moneda_centavos, 0)`;

/**
 * `importe` is an SQL expression evaluated for each active payment: the peso amount in one call,
 * `EN_DOLARES` in the other. TOTAL gives 0 for a period without payments.
 */
function cobrado(db: Base, periodo: Periodo, importe: Sql): Promise<number> {
  const suma = sql`SELECT TOTAL(${importe}) FROM cobros WHERE activo = 1 AND ${entre(sql`fecha`, periodo)}`;
  return enSuTurno(() => dato<number>(db, suma) ?? 0);
}

async function porMedio(db: Base, periodo: Periodo): Promise<Reporte['porMedio']> {
  // The same means of payment comes back in several stretches, and its totals are added under one
  // `medio`.
  const medios = await sumarPorTramos<{ medio: string; total: number }>(
    db,
    periodo,
    (tramo) => pagadoPorMedio(sql`NULL`, contadas(tramo)),
    { por: (m) => m.medio, sumar: ['total'] },
  );
  return mayores(medios, (m) => m.total).map(({ medio, total }) => ({ medio, totalCentavos: total }));
}

async function porVendedor(db: Base, periodo: Periodo): Promise<Reporte['porVendedor']> {
  const personas = await vendidoPorPersona(db, periodo);
  return personas.map(({ nombre, ...vendido }) => ({ usuario: nombre, ...vendido }));
}

/**
 * Articles without the trait form a group too, which is dropped at the end: M with 2, M with 3 and
 * one without a size with 4 give only M with 5.
 */
function cantidadesPor(articulos: readonly Articulo[], rasgo: 'talle' | 'color'): [string, number][] {
  const grupos = sumarGrupos(articulos, { por: (a) => a[rasgo], sumar: ['cantidad'] });
  return mayores(grupos, (g) => g.cantidad).flatMap(({ [rasgo]: cual, cantidad }) =>
    cual ? [[cual, cantidad]] : [],
  );
}

/** Stock that was there all the period, and that neither went out nor came back in it. */
async function noSeVende(
  db: Base,
  periodo: Periodo,
  vendidos: readonly Articulo[],
): Promise<Reporte['noSeVende']> {
  // Lines at zero or below are looked for apart, so that a product that only came back in the
  // period counts as moved.
  const devueltos = await porTramos<{ productoId: number }>(
    db,
    periodo,
    (tramo) =>
      sql`SELECT i.producto_id AS productoId FROM ${RENGLONES} WHERE ${contadas(tramo)} AND i.cantidad <= 0`,
  );
  const adentro = await salieronAdentro(db, periodo);
  // Three sources make up what moved: the ids in `adentro`, the articles sold and those returned.
  // Leaving one out would list as still a product that wasn't.
  const seMovieron = await enSuTurno(
    () => new Set([...adentro, ...[...vendidos, ...devueltos].map((a) => a.productoId)]),
  );
  const activos = columna<number>(db, sql`SELECT id FROM productos WHERE activo = 1`);
  // The stock is that of the active variants together. Rounding to 3 decimals before comparing
  // keeps out the dust of floating point: 0.1 + 0.2 - 0.3 isn't exactly 0, and would pass as
  // stock. A product created within the period is left out, as it hadn't been there from the
  // start.
  const quietos = await leerPorTandas(
    activos.filter((id) => !seMovieron.has(id)),
    (tanda) =>
      filas<ArticuloQuieto>(
        db,
        sql`SELECT p.nombre, p.unidad, SUM(v.stock) AS stock, SUM(v.stock) * p.costo_centavos AS costoCentavos
            FROM productos p JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
            WHERE p.id IN ${conjunto(tanda)} AND p.controla_stock = 1 AND p.creado < ${periodo.desde}
            GROUP BY p.id HAVING ROUND(SUM(v.stock), 3) > 0`,
      ).map((a) => ({ ...a, stock: redondear(a.stock), costoCentavos: entero(a.costoCentavos) })),
  );
  // The batches know nothing of each other's order, so sorting has to wait for all of them. What
  // ties up more money goes first, and with equal cost, the larger stock.
  quietos.sort((a, b) => b.costoCentavos - a.costoCentavos || b.stock - a.stock);
  // `total` counts them all, though the list stops at ten: 37 still products give 37 and ten
  // articles.
  return { total: quietos.length, articulos: quietos.slice(0, 10) };
}

/** Pesos and dollars stay apart. */
function operacionesFirmadas(db: Base, { desde, hasta }: Periodo): Reporte['unidades'] {
  // The bounds are cut to their day, so 2026-03-01T03:00:00.000Z becomes 2026-03-01, and are
  // compared with the date of the `boleto`, or with `fecha` if there is none.
  const dias = { desde: desde.slice(0, 10), hasta: hasta.slice(0, 10) };
  // Whatever isn't USD counts as ARS, a null currency included, so there are two rows at most.
  const monedas = filas<{ moneda: Moneda; operaciones: number; totalCentavos: number }>(
    db,
    sql`SELECT IIF(moneda = 'USD', 'USD', 'ARS') AS moneda, COUNT(*) AS operaciones,
               SUM(precio_centavos) AS totalCentavos
        FROM operaciones
        WHERE estado IN ('boleto', 'entregada') AND ${entre(sql`COALESCE(boleto_fecha, fecha)`, dias)} GROUP BY 1`,
  );
  return {
    operaciones: sumarPor(monedas, (m) => m.operaciones),
    porMoneda: monedas.map(({ moneda, totalCentavos }) => ({ moneda, totalCentavos })),
  };
}

async function vendidoEnPeluqueria(db: Base, periodo: Periodo): Promise<number> {
  // The products are found by the present name of their category, so renaming it takes its past
  // sales out of this figure too. The unary plus keeps SQLite from starting at an index on
  // `producto_id`, which leaves the stretch to narrow the lines.
  const { centavos } = await totalPorTramos(
    db,
    periodo,
    (tramo) => sql`SELECT TOTAL(i.total_centavos) AS centavos FROM ${RENGLONES}
                   WHERE ${contadas(tramo)} AND +i.producto_id IN (
                     SELECT p.id FROM categorias c JOIN productos p ON p.categoria_id = c.id
                     WHERE c.nombre = 'Peluquería' COLLATE NOCASE)`,
    { centavos: 0 },
  );
  return centavos;
}
