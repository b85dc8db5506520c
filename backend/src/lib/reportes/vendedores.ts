/*
 * Turns the sales and returns of a period into one row per seller, served as a list, as a
 * spreadsheet and as one person's own month. vendedoresDelPeriodo is the hub: it reads sales,
 * returns and people separately, joins them by user id through maps and lets aVendedor derive the
 * net, the average and the commission. The spreadsheet and the personal month both go through it,
 * so they share its figures. guardarMeta stores commissions and goals in usuario_metas, and
 * leerPersonas reads them back beside the user's data. Amounts stay in centavos until pesosXlsx
 * converts them for the sheet.
 */
import { diaArgentino, LOCALE, redondear } from '#shared/formato.ts';
import { avanceDe } from '#shared/reportes.ts';
import { sumarPor } from '#shared/tablas.ts';
import { comisionDe } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, filas, sql } from '../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../archivos/planilla/index.ts';
import { type Campos, leerDecimal, leerImporte } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { enUnMomento } from '../nucleo/momento.ts';
import type { Periodo } from '../nucleo/respiro.ts';
import { contadas, promedio, QUIEN_VENDIO, RENGLONES, sumarPorTramos } from '../ventas/sumas.ts';
import { periodoMes } from './periodo.ts';

/** What each person sold, the commission that it earns them and their monthly goal. Surcharges are left out. */

export interface Meta {
  usuarioId: number;
  nombre: string;
  esDueno: boolean;
  /**
   * From 0 to 100, stored with two decimals; 0 is no commission.
   */
  comisionPorcentaje: number;
  /** For a month; 0 is none. */
  objetivoCentavos: number;
}

export interface Vendedor extends Omit<Meta, 'esDueno'> {
  activo: boolean;
  ventas: number;
  unidades: number;
  vendidoCentavos: number;
  /** What came back in the period of what this person sold, whenever they sold it. */
  devolucionesCentavos: number;
  /**
   * Sold minus returned: below zero when more came back in the period than was sold in it.
   */
  netoCentavos: number;
  /**
   * Taken over what was sold before returns, not over the net.
   */
  ticketPromedioCentavos: number;
  comisionCentavos: number;
}

export type MiMes = Pick<
  Vendedor,
  'netoCentavos' | 'objetivoCentavos' | 'comisionPorcentaje' | 'comisionCentavos'
>;

/**
 * The ids come from three sources: who sold, who had something returned, and who has a commission
 * or a goal. Someone with returns but no sales still shows, while an active user with none of the
 * three does not.
 */
export function vendedoresDelPeriodo(db: Base, desde: string, hasta: string): Promise<Vendedor[]> {
  return enUnMomento(db, async (momento) => {
    const vendido = await vendidoPorPersona(momento, { desde, hasta });
    const devuelto = await devueltoPorPersona(momento, { desde, hasta });
    const personas = new Map(leerPersonas(momento).map((p) => [p.usuarioId, p]));
    const conMeta = [...personas.values()].filter(tieneMeta).map((p) => p.usuarioId);
    // The Set removes repeated ids. The filter then drops an inactive user whose goal is still
    // stored but who had no sales or returns; an id with no user row stays only through its own
    // sales or returns. Highest net first, ties by name.
    return [...new Set([...vendido.keys(), ...devuelto.keys(), ...conMeta])]
      .map((id) => aVendedor(id, personas.get(id), vendido.get(id), devuelto.get(id)))
      .filter((v) => v.activo || v.ventas > 0 || v.devolucionesCentavos !== 0)
      .sort((a, b) => b.netoCentavos - a.netoCentavos || porNombre(a, b));
  });
}

/**
 * esDueno is still 0 or 1 while sorting, so the subtraction puts owners first; it becomes a
 * boolean only afterwards.
 */
export function listarMetas(db: Base): Meta[] {
  return leerPersonas(db)
    .filter((p) => p.activo)
    .sort((a, b) => b.esDueno - a.esDueno || porNombre(a, b))
    .map(({ activo: _, ...p }) => ({ ...p, esDueno: p.esDueno === 1 }));
}

/**
 * Saves both figures at once: one that is missing from datos is read as 0, which erases what was
 * stored for it.
 */
export function guardarMeta(db: Base, usuarioId: number, datos: Campos): Meta[] {
  // An inactive user gets the same 404 as one that doesn't exist, before datos is looked at.
  if (dato(db, sql`SELECT 1 FROM usuarios WHERE id = ${usuarioId} AND activo = 1`) === undefined) {
    throw new ErrorUsuario('No encontramos ese usuario.', undefined, 404);
  }
  const porcentaje = leerDecimal(
    datos.comisionPorcentaje ?? 0,
    [0, 100],
    'Revisá el porcentaje de comisión.',
    'Va de 0 a 100, por ejemplo 3 o 2,5.',
  );
  const objetivo = leerImporte(
    datos.objetivoCentavos ?? 0,
    0,
    'Revisá el objetivo del mes.',
    'Escribí sólo números, por ejemplo 1.500.000.',
  );
  ejecutar(
    db,
    sql`INSERT OR REPLACE INTO usuario_metas (usuario_id, comision_porcentaje, objetivo_centavos, actualizado)
        VALUES (${usuarioId}, ${redondear(porcentaje, 2)}, ${objetivo}, ${new Date().toISOString()})`,
  );
  return listarMetas(db);
}

/**
 * The month is that of the Argentine day, not of UTC: at 01:00 UTC on April 1st it is still March
 * 31st there, so the period is March.
 */
export function mesActual(ahora = new Date()): Periodo {
  const { desde, hasta } = periodoMes(diaArgentino(ahora).slice(0, 7));
  return { desde, hasta };
}

/** Null for whoever has neither a commission nor a goal. */
export async function miMes(db: Base, usuarioId: number, ahora = new Date()): Promise<MiMes | null> {
  // Settled before the report is run, so whoever has neither figure costs no query over the sales.
  const persona = leerPersonas(db).find((p) => p.usuarioId === usuarioId);
  if (!persona || !tieneMeta(persona)) return null;
  const { desde, hasta } = mesActual(ahora);
  const suyo = (await vendedoresDelPeriodo(db, desde, hasta)).find((v) => v.usuarioId === usuarioId);
  // The report leaves out an inactive person without sales or returns even if they have a goal.
  // Their row is then built from zeros, keeping their percentage and goal.
  const { netoCentavos, objetivoCentavos, comisionPorcentaje, comisionCentavos } =
    suyo ?? aVendedor(usuarioId, persona);
  return { netoCentavos, objetivoCentavos, comisionPorcentaje, comisionCentavos };
}

export async function hojaVendedores(db: Base, desde: string, hasta: string): Promise<HojaXlsx> {
  const vendedores = await vendedoresDelPeriodo(db, desde, hasta);
  const hoja = armarHoja('Vendedores y comisiones', COLUMNAS, vendedores);
  // An empty period gets the headings without a row of zeros as its total.
  if (vendedores.length === 0) return hoja;
  // The key type admits only fields ending in Centavos, so a count or a percentage can't be added
  // up as money.
  const suma = (cifra: keyof Vendedor & `${string}Centavos`) =>
    pesosXlsx(sumarPor(vendedores, (v) => v[cifra]));
  // Matched to COLUMNAS by position, eleven cells in all. The nulls fall under units, average
  // ticket, percentage, goal and progress; a column added or moved there needs the same change
  // here.
  const total = [
    ...['Total', sumarPor(vendedores, (v) => v.ventas), null],
    ...[suma('vendidoCentavos'), suma('devolucionesCentavos'), suma('netoCentavos'), null],
    ...[null, suma('comisionCentavos'), null, null],
  ];
  return { ...hoja, filas: [...hoja.filas, total] };
}

/**
 * A percentage or goal of 0 means there is none, so those cells are given null instead of a zero.
 */
const COLUMNAS: readonly Columna<Vendedor>[] = [
  ['Vendedor', 'texto', 26, (v) => v.nombre],
  ['Ventas', 'numero', 9, (v) => v.ventas],
  // A `numero` column hides the decimals: 0,35 kg would read as 0, 1,5 % as 2, and 99,6 % of a goal as 100.
  ['Unidades', 'texto', 10, (v) => v.unidades],
  ['Vendido', 'dinero', 15, (v) => pesosXlsx(v.vendidoCentavos)],
  ['Devoluciones', 'dinero', 15, (v) => pesosXlsx(v.devolucionesCentavos)],
  ['Neto', 'dinero', 15, (v) => pesosXlsx(v.netoCentavos)],
  ['Ticket promedio', 'dinero', 15, (v) => pesosXlsx(v.ticketPromedioCentavos)],
  ['Comisión (%)', 'texto', 12, (v) => v.comisionPorcentaje || null],
  ['Comisión', 'dinero', 14, (v) => (v.comisionPorcentaje ? pesosXlsx(v.comisionCentavos) : null)],
  ['Objetivo del mes', 'dinero', 16, (v) => pesosXlsx(v.objetivoCentavos) || null],
  ['Avance del objetivo (%)', 'texto', 14, avanceDe],
];

/**
 * The flags come from the database as 0 or 1, so they are compared with 1 before they leave as
 * booleans.
 */
interface Persona extends Omit<Meta, 'esDueno'> {
  esDueno: 0 | 1;
  activo: 0 | 1;
}

/**
 * Inactive users come too, since the report needs their names for what they sold; callers filter
 * them. A user without a row in usuario_metas gets 0 in both figures, which tieneMeta takes as
 * none.
 */
function leerPersonas(db: Base): Persona[] {
  return filas(
    db,
    sql`SELECT u.id AS usuarioId, u.nombre, u.es_dueno AS esDueno, u.activo,
               COALESCE(m.comision_porcentaje, 0) AS comisionPorcentaje,
               COALESCE(m.objetivo_centavos, 0) AS objetivoCentavos
        FROM usuarios u LEFT JOIN usuario_metas m ON m.usuario_id = u.id`,
  );
}

const tieneMeta = (p: Persona) => p.comisionPorcentaje !== 0 || p.objetivoCentavos !== 0;

const porNombre = (a: { nombre: string }, b: { nombre: string }) => a.nombre.localeCompare(b.nombre, LOCALE);

type Ventas = Pick<Vendedor, 'ventas' | 'unidades' | 'vendidoCentavos'>;

/** What came back in an exchange is added back to it: that is charged to whoever had sold it. */
async function vendidoPorPersona(db: Base, periodo: Periodo): Promise<Map<number, Ventas>> {
  // The inner query works out each sale, the outer one adds them up by person. In an exchange
  // where 10,000 goes out and 4,000 comes back, the total is 6,000, and subtracting the -4,000
  // gives 10,000 sold. A plain return of 4,000 comes to 0, so it doesn't count as a sale. TOTAL
  // gives 0 where SUM would give null, which would spoil the subtraction for sales without
  // returned lines.
  const personas = await sumarPorTramos<Ventas & { quien: number }>(
    db,
    periodo,
    (tramo) => sql`SELECT quien, COUNT(*) FILTER (WHERE vendido > 0) AS ventas, TOTAL(unidades) AS unidades,
                          TOTAL(vendido) FILTER (WHERE vendido > 0) AS vendidoCentavos
                   FROM (SELECT ${QUIEN_VENDIO} AS quien, TOTAL(i.cantidad) FILTER (WHERE i.cantidad > 0) AS unidades,
                                v.total_centavos - TOTAL(i.total_centavos) FILTER (WHERE i.cantidad < 0) AS vendido
                         FROM ventas v LEFT JOIN venta_items i ON i.venta_id = v.id
                         WHERE ${contadas(tramo)} GROUP BY v.fecha, v.id)
                   WHERE quien IS NOT NULL GROUP BY quien`,
    { por: (p) => p.quien, sumar: ['ventas', 'unidades', 'vendidoCentavos'] },
  );
  return new Map(personas.map(({ quien, ...ventas }) => [quien, ventas]));
}

async function devueltoPorPersona(db: Base, periodo: Periodo): Promise<Map<number, number>> {
  // The period is that of the return, but the charge goes to the seller of the original sale,
  // found through devuelve_item_id. Without a linked line it falls to whoever is on the return
  // itself. Returned lines are negative, so the sign is turned to give a positive amount.
  const personas = await sumarPorTramos<{ quien: number; centavos: number }>(
    db,
    periodo,
    (tramo) => sql`SELECT COALESCE(origen.vendedor_id, origen.usuario_id, ${QUIEN_VENDIO}) AS quien,
                          SUM(-i.total_centavos) AS centavos
                   FROM ${RENGLONES} LEFT JOIN venta_items vendido ON vendido.id = i.devuelve_item_id
                   LEFT JOIN ventas origen ON origen.id = vendido.venta_id
                   WHERE ${contadas(tramo)} AND i.cantidad < 0 GROUP BY quien HAVING quien IS NOT NULL`,
    { por: (p) => p.quien, sumar: ['centavos'] },
  );
  return new Map(personas.map((p) => [p.quien, p.centavos]));
}

/**
 * The defaults cover whoever has only one side: returns without sales, or sales without returns.
 * An id with no user row comes out as AUTOMÁTICO, inactive and without commission.
 */
function aVendedor(
  usuarioId: number,
  persona: Persona | undefined,
  { ventas, unidades, vendidoCentavos }: Ventas = { ventas: 0, unidades: 0, vendidoCentavos: 0 },
  devolucionesCentavos = 0,
): Vendedor {
  const { nombre = 'AUTOMÁTICO', activo = 0, comisionPorcentaje = 0, objetivoCentavos = 0 } = persona ?? {};
  // The commission is worked out on this net, so a return lowers it even when the sale was of an
  // earlier period: 100,000 sold and 20,000 returned leave 80,000 as its base.
  const netoCentavos = vendidoCentavos - devolucionesCentavos;
  return {
    usuarioId,
    nombre,
    activo: activo === 1,
    ventas,
    unidades: redondear(unidades),
    vendidoCentavos,
    devolucionesCentavos,
    netoCentavos,
    ticketPromedioCentavos: promedio(vendidoCentavos, ventas),
    comisionPorcentaje,
    comisionCentavos: comisionDe(netoCentavos, comisionPorcentaje),
    objetivoCentavos,
  };
}
