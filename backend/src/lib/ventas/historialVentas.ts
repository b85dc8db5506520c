/*
 * Turns a query into a filter and answers it with a page of sales and their totals, or with the
 * sheets of a workbook. A search by dates alone, in date order, is answered from the sums kept for
 * each day; any other goes through `hallar`, which reads the sales in stretches, adds them up and
 * merges their first ones into one order. Both ways yield ids, which `leerVentas` then loads
 * together with payments, lines and invoice, for `resumir` or the columns to shape. An export does
 * all its reading inside `enUnMomento`. A search reads live tables between pauses, so it carries
 * along the state in which it counted each sale.
 */
import { nombreDeTipo, numeroComprobante } from '#shared/arca.ts';
import {
  esDia,
  finDia,
  formatearCuantos,
  formatearNumero,
  inicioDia,
  normalizarBusqueda,
  texto,
} from '#shared/formato.ts';
import { VENTAS_EXPORTADAS } from '#shared/limites.ts';
import { entero, NOMBRE_MEDIO_CAJA } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, fila, filas, filasDeCada, type Sql, sql, unir } from '../../db/sql.ts';
import {
  type Columna,
  type FilasEmpacadas,
  type HojaXlsx,
  hojaLarga,
  pesosXlsx,
} from '../archivos/planilla/index.ts';
import { contiene } from '../nucleo/comparar.ts';
import { distintos } from '../nucleo/distintos.ts';
import { type Campos, idDe, numeroDe } from '../nucleo/entrada.ts';
import { enUnMomento } from '../nucleo/momento.ts';
import { crearRespiro, enTandas, type Periodo, SIEMPRE, tramosDeVentas } from '../nucleo/respiro.ts';
import { vocabularioDe } from '../nucleo/rubro.ts';
import { PROVISORIA, type Venta } from './ficha.ts';
import { entre, IMPORTE, QUIEN_VENDIO } from './sumas.ts';
import { vecinosDe } from './vecinos.ts';

/** Finding any sale ever made, and taking what was found to a spreadsheet. */

const POR_PAGINA = 50;
/**
 * How many ids `conLasPalabras` puts into one condition. It bounds the work of a single query
 * between two pauses.
 */
const VENTAS_POR_TANDA = 1000;

/**
 * The limits of an export. Without `filas`, how many rows a sheet takes is left to `hojaLarga`;
 * the tests pass small limits to see it split.
 */
const CABEN: { ventas: number; filas?: number } = { ventas: VENTAS_EXPORTADAS };

/**
 * The words of the query, in plural. The column `estado` holds the singular, and `condiciones`
 * translates.
 */
const ESTADOS = ['cerradas', 'anuladas'] as const;
/** `falta`: of those without an invoice, the ones that were to have one. */
const FACTURAS = ['con', 'sin', 'falta'] as const;
/**
 * Each of these needs its entry in `CLAVES`.
 */
const ORDENES = ['fecha', 'numero', 'cliente', 'total'] as const;
/**
 * Anything but `asc`, a missing value included, sorts from last to first.
 */
const SENTIDOS = ['asc', 'desc'] as const;

interface FiltroHistorialVentas {
  /** A sale's number, or words of the names of its customer and its articles, in any order. */
  q?: string | undefined;
  /** Business days; both count. */
  desde?: string | undefined;
  /**
   * With either end missing, the period is open on that side.
   */
  hasta?: string | undefined;
  /**
   * One payment of this kind is enough: a sale paid in cash and by debit is found by both.
   */
  medio?: string | undefined;
  /** Who sold: the salesperson, else the cashier. */
  usuarioId?: number | undefined;
  clienteId?: number | undefined;
  estado?: (typeof ESTADOS)[number] | undefined;
  factura?: (typeof FACTURAS)[number] | undefined;
  /**
   * Both limits are included, and are compared with `IMPORTE`, the amount that is also shown and
   * added up.
   */
  minimoCentavos?: number | undefined;
  maximoCentavos?: number | undefined;
  /**
   * Counted from 1, which a missing value stands for. An export doesn't look at it.
   */
  pagina?: number | undefined;
  orden?: (typeof ORDENES)[number] | undefined;
  dir?: (typeof SENTIDOS)[number] | undefined;
}

/** What doesn't fit is left out: the search widens, and never fails. */
export function filtroDesdeQuery(query: Campos): FiltroHistorialVentas {
  // Gives the number if it is above `piso`, else undefined. NaN fails the comparison, and infinity
  // the check that follows. Page 1 gives undefined too, which means the same page, and 34999.6
  // centavos become 35000.
  const mayorQue = (piso: number, valor: unknown, redondeo: (numero: number) => number) => {
    const numero = numeroDe(valor);
    return numero > piso && Number.isFinite(numero) ? redondeo(numero) : undefined;
  };
  // What is empty or invalid has to end as undefined, not as '' or 0: `soloPorFecha` takes any
  // other value for a condition, and the search would lose its quick way.
  return {
    q: texto(query.q).slice(0, 80) || undefined,
    desde: esDia(query.desde) ? query.desde : undefined,
    hasta: esDia(query.hasta) ? query.hasta : undefined,
    medio: texto(query.medio) || undefined,
    usuarioId: idDe(query.usuarioId) || undefined,
    clienteId: idDe(query.clienteId) || undefined,
    estado: ESTADOS.find((v) => v === query.estado),
    factura: FACTURAS.find((v) => v === query.factura),
    minimoCentavos: mayorQue(0, query.minimoCentavos, Math.round),
    maximoCentavos: mayorQue(0, query.maximoCentavos, Math.round),
    pagina: mayorQue(1, query.pagina, Math.floor),
    orden: ORDENES.find((v) => v === query.orden),
    dir: SENTIDOS.find((v) => v === query.dir),
  };
}

export interface PaginaVentas {
  ventas: VentaHallada[];
  /** These three are of all that was found, not of the page. */
  total: number;
  /**
   * Already included in `total`.
   */
  anuladas: number;
  /** Without the annulled ones. */
  totalCentavos: number;
  porPagina: number;
}

export interface VentaHallada
  extends Pick<
    Venta,
    | 'id'
    | 'numero'
    | 'fecha'
    | 'cliente'
    | 'estado'
    | 'totalCentavos'
    | 'facturar'
    | 'sinConexion'
    | 'provisoria'
  > {
  /** Who sold. */
  usuario: string;
  /**
   * Each means of payment once, in the order of the payments.
   */
  medios: string[];
  /** The first four: "Yerba x 3, Azúcar". */
  articulos: string;
  /**
   * Counts articles, not lines: yerba, azúcar and yerba again are 2. It tells how many there are
   * beyond the four that are named.
   */
  cantidadArticulos: number;
  /**
   * Null when the sale has no current invoice. One that was rejected is still shown, with its
   * state.
   */
  comprobante: FacturaDeVenta | null;
  faltaFactura: boolean;
}

/**
 * `nombre` has the number only once the invoice has one: "Factura B 0003-00001234", but just
 * "Factura C" before that.
 */
interface FacturaDeVenta {
  id: number;
  nombre: string;
  estado: string;
}

export async function buscarVentas(db: Base, filtro: FiltroHistorialVentas = {}): Promise<PaginaVentas> {
  // A page number of thirty digits would pass what a number can hold exactly. The cap leaves room
  // for `saltadas + POR_PAGINA` to stay exact, and such a page comes out empty.
  const saltadas = Math.min(((filtro.pagina ?? 1) - 1) * POR_PAGINA, Number.MAX_SAFE_INTEGER - POR_PAGINA);
  if (soloPorFecha(filtro)) return leerPorFecha(db, filtro, saltadas);
  // The page by id, with the state in which each sale was counted. A Map keeps the order of
  // insertion, so its keys are already in the order of the page.
  const estados = new Map<number, Venta['estado']>();
  // Page 3 needs the first 150, although it keeps just the last 50 of them: which sales come
  // before the page is known only after merging the stretches.
  const totales = await hallar(db, filtro, saltadas + POR_PAGINA, ({ id, estado }, lugar) => {
    if (lugar >= saltadas) estados.set(id, estado);
  });
  // One that was annulled a moment ago shows as the totals counted it.
  const ventas = leerVentas(db, [...estados.keys()]).map((v) => ({
    ...v,
    estado: estados.get(v.id) ?? v.estado,
  }));
  // `totales` come from the same pass that chose the page, so the two agree even if a sale was
  // made meanwhile.
  return { ventas: ventas.map(resumir), ...totales, porPagina: POR_PAGINA };
}

/** All sales, or all of some days, by date: what the screen opens with. */
const soloPorFecha = ({ orden = 'fecha', dir, desde, hasta, pagina, ...demas }: FiltroHistorialVentas) =>
  orden === 'fecha' && Object.values(demas).every((valor) => valor === undefined);

/** The sums of each day are kept, and lead to the page: it takes as long however many sales there are. */
function leerPorFecha(db: Base, filtro: FiltroHistorialVentas, saltadas: number): PaginaVentas {
  // '~' sorts after any digit, so without `hasta` no day is left out.
  const { desde = '', hasta = '~', dir } = filtro;
  const sentido = dir === 'asc' ? sql`ASC` : sql`DESC`;
  const esosDias = sql`ventas_por_dia WHERE dia BETWEEN ${desde} AND ${hasta}`;
  // A day may have one row for each state, hence the filters here and the grouping by day further
  // down. A sum over no rows is NULL, which COALESCE turns into 0.
  const totales = fila<Totales>(
    db,
    sql`SELECT COALESCE(SUM(ventas), 0) AS total,
               COALESCE(SUM(ventas) FILTER (WHERE estado = 'anulada'), 0) AS anuladas,
               COALESCE(SUM(importe_centavos) FILTER (WHERE estado <> 'anulada'), 0) AS totalCentavos
        FROM ${esosDias}`,
  );
  // An aggregate without GROUP BY gives one row even for an empty table. The check is there for
  // the type.
  if (!totales) throw new Error('Una suma siempre da una fila');
  // Of a later page, the day on which it begins, and how many sales come before that day.
  const { dia, antes = 0 } =
    (saltadas > 0 &&
      fila<{ dia: string; antes: number }>(
        db,
        sql`SELECT dia, hasta - ventas AS antes
            FROM (SELECT dia, SUM(ventas) AS ventas, SUM(SUM(ventas)) OVER (ORDER BY dia ${sentido}) AS hasta
                  FROM ${esosDias} GROUP BY dia)
            WHERE hasta > ${saltadas} ORDER BY hasta LIMIT 1`,
      )) ||
    {};
  // Moves the end of the period where the order begins to the day found: `hasta` when descending,
  // `desde` when ascending. On the first page, or past the last one, there is no such day and the
  // filter's own period stays.
  const desdeEse = periodoDe(dia ? { ...filtro, [dir === 'asc' ? 'desde' : 'hasta']: dia } : filtro);
  // The offset counts from that day. If the newest days have 80 and 60 sales, page 3 skips 100:
  // the running sums are 80 and 140, so it begins on the second day with `antes` at 80, and only
  // 20 rows have to be stepped over. The id breaks ties, in the same direction, so that pages
  // neither repeat nor lose a sale.
  const ids = columna<number>(
    db,
    sql`SELECT v.id FROM ventas v WHERE ${entre(sql`v.fecha`, desdeEse)}
        ORDER BY v.fecha ${sentido}, v.id ${sentido} LIMIT ${POR_PAGINA} OFFSET ${saltadas - antes}`,
  );
  return { ventas: leerVentas(db, ids).map(resumir), ...totales, porPagina: POR_PAGINA };
}

/** The sheets of the sales and of their lines. Read in batches, so that the till goes on selling meanwhile. */
export function exportarVentas(
  db: Base,
  filtro: FiltroHistorialVentas,
  conGanancia: boolean,
  caben = CABEN,
): Promise<HojaXlsx<FilasEmpacadas>[]> {
  const { Producto, Productos } = vocabularioDe(db);
  // Cost and profit come in only when asked for; otherwise their columns don't exist at all,
  // titles included.
  const columnas = [...columnasArticulo(Producto), ...(conGanancia ? COLUMNAS_GANANCIA : []), COLUMNA_ESTADO];
  // Both sheets grow batch by batch, and each goes on in another one when it reaches
  // `caben.filas`.
  const deVentas = hojaLarga('Ventas', COLUMNAS_VENTA, caben.filas);
  const deArticulos = hojaLarga(`${Productos} vendidos`, columnas, caben.filas);
  // Every read in here has to go through `momento` and not `db`. Otherwise a sale annulled between
  // two batches would show a state that the filter had ruled out.
  return enUnMomento(db, async (momento) => {
    const ids: number[] = [];
    // Finds the ids first, up to what fits, while `total` counts all that match.
    const { total } = await hallar(momento, filtro, caben.ventas, ({ id }) => ids.push(id));
    // Added before any sale, so the notice stands right under the titles: with 3 found and room
    // for 2, it says that 1 is missing.
    if (total > ids.length) deVentas.agregarFilas([[loQueFalta(total, ids.length)]]);
    // One hundred sales at a time are loaded with their lines and packed, so their objects needn't
    // all be in memory together.
    for await (const tanda of enTandas(ids, 100)) {
      const ventas = leerVentas(momento, tanda);
      deVentas.agregar(ventas);
      // Each line carries its sale, from which the columns take number, date and state.
      deArticulos.agregar(
        ventas.flatMap((venta) => venta.renglones.map((renglon) => ({ venta, ...renglon }))),
      );
    }
    return [...deVentas.hojas(), ...deArticulos.hojas()];
  });
}

const loQueFalta = (total: number, hay: number) =>
  `Faltan ${formatearCuantos(total - hay, 'venta')}: acá entran ${formatearNumero(hay)}. Para tenerlas todas, exportá por fechas.`;

type Totales = Pick<PaginaVentas, 'total' | 'anuladas' | 'totalCentavos'>;

/**
 * `clave` is the value that the sales are sorted by: text for date and customer, a number for the
 * rest. Within one search it is of one kind.
 */
interface Hallada extends Pick<Venta, 'id' | 'estado'> {
  clave: string | number;
}

/** Goes through the sales in turns, each of them once: adds up all that match, and hands over the first ones in order. */
async function hallar(
  db: Base,
  filtro: FiltroHistorialVentas,
  cuantas: number,
  recibir: (hallada: Hallada, lugar: number) => void,
): Promise<Totales> {
  // Words are looked up by name, in all the years, unless `desde` bounds the period or the filter
  // leads to few sales anyway. In those cases they are checked sale by sale, within `donde`.
  const porNombres = filtro.q?.trim() && !filtro.desde && !sonPocas(filtro);
  // When the words choose the ids, `q` is taken out of the conditions, since those ids already
  // have them all.
  const { donde, clave, sentido } = condiciones(db, porNombres ? { ...filtro, q: undefined } : filtro);
  // Has to order exactly as the ORDER BY below, ties by id included, or the merge would mix up
  // lists that are each well sorted. Swapping the arguments reverses both the key and the id.
  const enOrden = filtro.dir === 'asc' ? comparar : (a: Hallada, b: Hallada) => comparar(b, a);
  const totales = { total: 0, anuladas: 0, totalCentavos: 0 };
  const series: Iterable<Hallada>[] = [];
  // The first ones may all lie in a single stretch, so each gives up to `cuantas`. MATERIALIZED
  // has the matches worked out once, for the totals and for the list.
  for await (const esas of porNombres ? conLasPalabras(db, filtro) : tramosDe(db, filtro)) {
    // What was asked may have to be looked for in every sale, so the totals and the first ones share one pass.
    const tramo = fila<Totales & { primeras: string }>(
      db,
      sql`WITH halladas AS MATERIALIZED (
            SELECT v.id, v.estado, ${IMPORTE} AS importe, ${clave} AS clave
            FROM ventas v WHERE ${esas} AND ${donde})
          SELECT COUNT(*) AS total, COUNT(*) FILTER (WHERE estado = 'anulada') AS anuladas,
                 COALESCE(SUM(IIF(estado = 'anulada', 0, importe)), 0) AS totalCentavos,
                 (SELECT json_array(json_group_array(id), json_group_array(estado), json_group_array(clave))
                  FROM (SELECT * FROM halladas ORDER BY clave ${sentido}, id ${sentido} LIMIT ${cuantas})) AS primeras
          FROM halladas`,
    );
    if (!tramo) throw new Error('Una suma siempre da una fila');
    // The stretches don't overlap, so their counts simply add up.
    totales.total += tramo.total;
    totales.anuladas += tramo.anuladas;
    totales.totalCentavos += tramo.totalCentavos;
    series.push(unaPorUna(JSON.parse(tramo.primeras)));
  }
  // From here on the totals are complete, and what is left is to put the lists together.
  const respirar = crearRespiro();
  let lugar = 0;
  for (const hallada of intercalar(series, enOrden)) {
    recibir(hallada, lugar++);
    // Comes after handing one over, so `cuantas` has to be at least 1. Leaving here saves merging
    // the rest, as the generators work only when asked for the next one.
    if (lugar === cuantas) break;
    if (lugar % 1000 === 0) await respirar();
  }
  return totales;
}

/** They wait as three lists: a hundred thousand objects would give the garbage collector a long turn. */
function* unaPorUna([ids, estados, claves]: [
  number[],
  Hallada['estado'][],
  Hallada['clave'][],
]): Generator<Hallada> {
  // The three lists come from the same rows and are equally long. The fallbacks are there for the
  // type checker.
  for (const [i, id] of ids.entries()) yield { id, estado: estados[i] ?? 'cerrada', clave: claves[i] ?? '' };
}

/** Lists that are each in order, as one. Unlike a sort, it can be left and taken up again at any point. */
function* intercalar<T>(series: readonly Iterable<T>[], enOrden: (a: T, b: T) => number): Generator<T> {
  // A single list is passed on as it is, and none gives nothing. More are halved until one is
  // left, so each sale goes through few comparisons even with many stretches.
  if (series.length <= 1) return yield* series[0] ?? [];
  const mitad = Math.floor(series.length / 2);
  const otras = intercalar(series.slice(mitad), enOrden);
  // `otra` is the next one of the second half, already taken but not yet handed over.
  let otra = otras.next();
  // Before each of the first half go those of the second that precede it. With 1, 4 and 2, 3, 5: 1
  // comes out, then 2 and 3 before 4, and 5 is left for the last loop.
  for (const una of intercalar(series.slice(0, mitad), enOrden)) {
    for (; !otra.done && enOrden(otra.value, una) < 0; otra = otras.next()) yield otra.value;
    yield una;
  }
  for (; !otra.done; otra = otras.next()) yield otra.value;
}

/**
 * Ties go by id, which no two sales share, so the order is total. Strings are compared by code
 * unit, which suits ISO dates and hexadecimal text.
 */
const comparar = (a: Hallada, b: Hallada) => (a.clave === b.clave ? a.id - b.id : a.clave < b.clave ? -1 : 1);

/** A number, a customer or a missing invoice leads straight to its few sales. */
const sonPocas = ({ clienteId, factura, q }: FiltroHistorialVentas) =>
  Boolean(clienteId) || factura === 'falta' || numeroBuscado(q) !== undefined;

/**
 * Gives conditions on the date that together cover the period, one for each query of `hallar`.
 * When an index leads to few sales there is nothing to gain from cutting it up, and one condition
 * covers it all.
 */
async function* tramosDe(db: Base, filtro: FiltroHistorialVentas): AsyncGenerator<Sql> {
  const periodo = periodoDe(filtro);
  if (sonPocas(filtro)) return yield entre(sql`v.fecha`, periodo);
  for await (const tramo of tramosDeVentas(db, periodo)) yield entre(sql`v.fecha`, tramo);
}

/**
 * What `porTexto` would find in all the years, from the names that there are: they are few, and an index leads from each
 * to its sales.
 */
async function* conLasPalabras(db: Base, filtro: FiltroHistorialVentas): AsyncGenerator<Sql> {
  const palabras = palabrasDe(filtro.q);
  // Each customer name on the sales once, so that a word is compared with the names and not with
  // every sale.
  const clientes = await distintos(db, sql`ventas`, sql`cliente`);
  // How many of the words each sale has, up to the first that it lacks.
  const tiene = new Uint8Array(1 + (dato<number>(db, sql`SELECT MAX(id) FROM ventas`) ?? 0));
  const respirar = crearRespiro();
  // A sale goes up to i + 1 only if it had all the words before, and only once per word, however
  // many of its lines have it. For "yerba queso", sale 1 stays at 1 for want of queso, and sale 2
  // at 0 for want of yerba. An id newer than the array reads as undefined and is passed over.
  for (const [i, palabra] of palabras.entries()) {
    for (const consultas of lasQueNombran(db, palabra, clientes)) {
      await respirar();
      for (const ventas of consultas) {
        for (const id of columna<number>(db, ventas)) if (tiene[id] === i) tiene[id] = i + 1;
        await respirar();
      }
    }
  }
  // The words were looked up without regard to dates, so the period is applied here.
  const enElPeriodo = entre(sql`v.fecha`, periodoDe(filtro));
  let tanda: number[] = [];
  for (let id = 1; id < tiene.length; id++) {
    if (tiene[id] === palabras.length) tanda.push(id);
    // Goes on gathering until the batch is full or the ids run out. The last batch may be empty,
    // and then matches nothing. Batches go by id and not by the order asked for, which is why
    // `hallar` has to merge them.
    if (tanda.length < VENTAS_POR_TANDA && id < tiene.length - 1) continue;
    yield sql`v.id IN ${conjunto(tanda)} AND ${enElPeriodo}`;
    tanda = [];
    await respirar();
  }
}

/** One query for each article that was sold, and each customer who bought, under a name with that word. */
function* lasQueNombran(db: Base, palabra: string, clientes: readonly string[]): Generator<Sql[]> {
  // Zero when nothing has been sold; the loop then makes one round, which finds no article.
  const ultima = dato<number>(db, sql`SELECT MAX(variante_id) FROM nombres_vendidos`) ?? 0;
  // By ranges of 2000 ids, handing over after each one so that the caller can pause.
  for (let desde = 0; desde <= ultima; desde += 2000) {
    // `siempre` is 1 if every name the article was sold under has the word, and HAVING drops those
    // with none. For yerba that was later sold as "Mate cocido", the word "yerba" gives `siempre`
    // 0 and the list ["Yerba"].
    const articulos = filas<{ varianteId: number; siempre: 0 | 1; nombres: string }>(
      db,
      sql`SELECT variante_id AS varianteId, MIN(va) AS siempre, json_group_array(nombre) FILTER (WHERE va) AS nombres
          FROM (SELECT variante_id, nombre, ${contiene(sql`nombre`, palabra)} AS va FROM nombres_vendidos
                WHERE variante_id >= ${desde} AND variante_id < ${desde + 2000})
          GROUP BY variante_id HAVING MAX(va)`,
    );
    // If every name fits, the article's id is enough. Otherwise the name on the line has to be one
    // of those that do, or sales under the other name would be found too.
    yield articulos.map(({ varianteId, siempre, nombres }) => {
      const suyas = sql`SELECT venta_id FROM venta_items WHERE variante_id = ${varianteId}`;
      return siempre ? suyas : sql`${suyas} AND nombre IN (SELECT value FROM json_each(${nombres}))`;
    });
  }
  // The names go back to SQLite as a list so that `contiene` judges them just as it does articles.
  yield columna<string>(
    db,
    sql`SELECT value FROM json_each(${JSON.stringify(clientes)}) WHERE ${contiene(sql`value`, palabra)}`,
  ).map((cliente) => sql`SELECT id FROM ventas WHERE cliente = ${cliente}`);
}

/**
 * Turns business days into the instants that `v.fecha` is compared with: a sale at 02:30 UTC on 1
 * April still belongs to 31 March.
 */
const periodoDe = ({ desde, hasta }: FiltroHistorialVentas): Periodo => ({
  desde: desde ? inicioDia(desde) : SIEMPRE.desde,
  hasta: hasta ? finDia(hasta) : SIEMPRE.hasta,
});

/** The end of a query for the current invoice `c` of a sale `v`. */
const suFactura = (db: Base) =>
  sql`FROM comprobantes c WHERE c.venta_id = v.id AND ${vecinosDe(db).facturacion.FACTURA_VIGENTE}`;

/**
 * A condition on `v`, which serves both as a filter and as a column of 0 or 1.
 */
const leFaltaFactura = (db: Base) => vecinosDe(db).facturacion.SIN_FACTURA;

/**
 * `hallar` sorts by these in SQL and merges by the same values in JavaScript, so each has to
 * compare alike in both.
 */
const CLAVES = {
  fecha: sql`v.fecha`,
  numero: sql`v.numero`,
  // As its bytes, which SQLite and JavaScript put in the same order.
  cliente: sql`hex(v.cliente)`,
  total: IMPORTE,
} as const;

/** Which sales `v` of the period, and in what order. */
function condiciones(db: Base, filtro: FiltroHistorialVentas): { donde: Sql; clave: Sql; sentido: Sql } {
  const { medio, usuarioId, clienteId, estado, factura, minimoCentavos, maximoCentavos } = filtro;
  const q = filtro.q?.trim();
  // A filter that wasn't given leaves undefined, '' or 0 here, and those are dropped below, as
  // only the pieces of SQL are objects. `1 = 1` keeps the WHERE valid when nothing else is left.
  // The limits are compared with undefined, so that a 0 still counts.
  const todas = [
    sql`1 = 1`,
    usuarioId && sql`${QUIEN_VENDIO} = ${usuarioId}`,
    clienteId && sql`v.cliente_id = ${clienteId}`,
    estado && sql`v.estado = ${estado === 'anuladas' ? 'anulada' : 'cerrada'}`,
    minimoCentavos !== undefined && sql`${IMPORTE} >= ${minimoCentavos}`,
    maximoCentavos !== undefined && sql`${IMPORTE} <= ${maximoCentavos}`,
    medio && sql`EXISTS (SELECT 1 FROM venta_pagos p WHERE p.venta_id = v.id AND p.medio = ${medio})`,
    factura === 'falta'
      ? leFaltaFactura(db)
      : factura && sql`EXISTS (SELECT 1 ${suFactura(db)}) = ${factura === 'con' ? 1 : 0}`,
    q && porTexto(q),
  ];
  return {
    donde: unir(
      todas.filter((condicion) => typeof condicion === 'object'),
      ' AND ',
    ),
    clave: CLAVES[filtro.orden ?? 'fecha'],
    sentido: filtro.dir === 'asc' ? sql`ASC` : sql`DESC`,
  };
}

/**
 * The digits of "2", "n 2" or "N.º 2", and undefined for anything else. More than nine digits are
 * no sale number and are searched as text.
 */
const numeroBuscado = (q = '') => /^(?:n\.?\s*[º°]?\s*)?(\d{1,9})$/i.exec(q.trim())?.[1];

/**
 * A number is compared with the sale's own number and with no name. Otherwise each word has to be
 * somewhere in the sale, though not all in the same place: "azúcar jose yerba" takes one from the
 * customer and two from different lines.
 */
function porTexto(q: string): Sql {
  const numero = numeroBuscado(q);
  if (numero) return sql`v.numero = ${Number(numero)}`;
  return unir(palabrasDe(q).map(tieneLaPalabra), ' AND ');
}

/**
 * Drops % and _, which are wildcards in SQL's LIKE: "ye%r_ba" looks for "yerba", while "y_rba"
 * becomes "yrba" and finds nothing.
 */
const palabrasDe = (q = '') => normalizarBusqueda(q.trim()).replace(/[%_]/g, '').split(/\s+/);

/**
 * The same rule that `lasQueNombran` follows from the names. If one changes, so must the other, or
 * adding a `desde` would change which sales a word finds.
 */
const tieneLaPalabra = (palabra: string) =>
  sql`(${contiene(sql`v.cliente`, palabra)}
    OR EXISTS (SELECT 1 FROM venta_items i WHERE i.venta_id = v.id AND ${contiene(sql`i.nombre`, palabra)}))`;

interface FilaVenta
  extends Pick<VentaHallada, 'id' | 'numero' | 'fecha' | 'usuario' | 'cliente' | 'estado' | 'totalCentavos'> {
  /**
   * SQLite has no booleans, so this comes as 0 or 1 and `resumir` converts it.
   */
  facturar: 0 | 1;
  /**
   * Zero for a sale made with connection. `PROVISORIA` is one more value besides 1, and the sale's
   * number isn't final while it lasts.
   */
  sinConexion: 0 | 1 | typeof PROVISORIA;
  faltaFactura: 0 | 1;
  motivo: string | null;
  subtotal: number;
  /**
   * The promotions and the discount of the sale, added up.
   */
  descuentos: number;
  recargo: number;
  /**
   * Packed into one text so that a single subquery brings all of it. `aComprobante` takes it
   * apart.
   */
  factura: string | null;
}

interface Renglon {
  varianteId: number;
  nombre: string;
  unidad: string;
  /**
   * Can have decimals: 2.5 for an article sold by the kilo.
   */
  cantidad: number;
  precio: number;
  descuento: number;
  total: number;
  /**
   * As it was recorded on the line when sold, in centavos per unit.
   */
  costoUnitario: number;
}

interface VentaLeida extends FilaVenta {
  medios: string[];
  renglones: Renglon[];
}

/** In the order of `ids`. */
function leerVentas(db: Base, ids: readonly number[]): VentaLeida[] {
  // Payments and lines are read once for the whole batch and grouped by sale, instead of with two
  // queries for each.
  const pagos = filasDeCada<{ medio: string }>(
    db,
    sql`SELECT venta_id AS de, medio FROM venta_pagos WHERE venta_id IN ${conjunto(ids)} ORDER BY id`,
  );
  const renglones = filasDeCada<Renglon>(
    db,
    sql`SELECT venta_id AS de, variante_id AS varianteId, nombre, unidad, cantidad,
               precio_unitario_centavos AS precio, descuento_centavos AS descuento, total_centavos AS total,
               costo_unitario_centavos AS costoUnitario
        FROM venta_items WHERE venta_id IN ${conjunto(ids)} ORDER BY id`,
  );
  // json_each gives each id its position as key, and sorting by it keeps the order asked for,
  // which IN would not. A sale without a known seller still appears, thanks to the LEFT JOIN. In
  // the invoice, concat_ws skips NULLs, so a missing number goes as 0: otherwise the state would
  // move into its place.
  return filas<FilaVenta>(
    db,
    sql`SELECT v.id, v.numero, v.fecha, COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario, v.cliente, v.estado,
               ${IMPORTE} AS totalCentavos, v.facturar, v.anulada_motivo AS motivo, v.subtotal_centavos AS subtotal,
               v.promo_centavos + v.descuento_centavos AS descuentos, v.recargo_centavos AS recargo,
               v.sin_conexion AS sinConexion,
               (SELECT concat_ws('|', c.id, c.tipo, c.punto_venta, COALESCE(c.numero, 0), c.estado)
                ${suFactura(db)} ORDER BY c.id DESC LIMIT 1) AS factura,
               (${leFaltaFactura(db)}) AS faltaFactura
        FROM json_each(${JSON.stringify(ids)}) pedida
        JOIN ventas v ON v.id = pedida.value
        LEFT JOIN usuarios u ON u.id = ${QUIEN_VENDIO}
        ORDER BY pedida.key`,
  ).map((venta) => ({
    ...venta,
    medios: [...new Set(pagos.get(venta.id)?.map((pago) => pago.medio))],
    renglones: renglones.get(venta.id) ?? [],
  }));
}

function resumir(venta: VentaLeida): VentaHallada {
  const { id, numero, fecha, usuario, cliente, estado, totalCentavos, medios, factura } = venta;
  // Named in full before cutting to four, as the count needs them all.
  const articulos = nombrarArticulos(venta.renglones);
  return {
    id,
    numero,
    fecha,
    usuario,
    cliente,
    estado,
    totalCentavos,
    medios,
    articulos: articulos.slice(0, 4).join(', '),
    cantidadArticulos: articulos.length,
    facturar: venta.facturar === 1,
    sinConexion: venta.sinConexion !== 0,
    provisoria: venta.sinConexion === PROVISORIA,
    comprobante: factura ? aComprobante(factura) : null,
    faltaFactura: venta.faltaFactura === 1,
  };
}

/** An article that was passed twice is named once. */
function nombrarArticulos(renglones: readonly Renglon[]): string[] {
  const articulos = new Map<string, Renglon>();
  for (const renglon of renglones) {
    // The name is part of the key, since one article may have been sold under two names.
    const clave = `${renglon.varianteId} ${renglon.nombre}`;
    // Setting a key again keeps its first place in the Map, so 2 yerba, 1 azúcar and 1 yerba give
    // "Yerba x 3, Azúcar".
    articulos.set(clave, { ...renglon, cantidad: renglon.cantidad + (articulos.get(clave)?.cantidad ?? 0) });
  }
  // Only units are counted in the text: one alone, or 2.5 kg of cheese, is shown by its name.
  return [...articulos.values()].map(({ nombre, unidad, cantidad }) =>
    unidad === 'u' && cantidad > 1 ? `${nombre} x ${entero(cantidad)}` : nombre,
  );
}

/** From "id|type|point of sale|number, or 0|state". */
function aComprobante(compacto: string): FacturaDeVenta {
  const [id, tipo, puntoVenta, numero, estado = ''] = compacto.split('|');
  const clase = nombreDeTipo(Number(tipo));
  // A 0 means that it has no number yet, so the kind stands alone.
  const nombre = Number(numero) ? `${clase} ${numeroComprobante(Number(puntoVenta), Number(numero))}` : clase;
  return { id: Number(id), nombre, estado };
}

/** The number that the main PC will give it isn't known yet. */
const numeroDefinitivo = ({ sinConexion, numero }: FilaVenta) => (sinConexion === PROVISORIA ? null : numero);

const nombreEstado = ({ estado }: FilaVenta) => (estado === 'anulada' ? 'Anulada' : 'Cobrada');

/**
 * The sheet has no column for the invoice's state, so one that isn't authorised says so beside its
 * name. Without an invoice the cell is empty.
 */
function nombreFactura({ factura }: FilaVenta): string | null {
  if (!factura) return null;
  const { nombre, estado } = aComprobante(factura);
  return estado === 'autorizado' ? nombre : `${nombre} (sin autorizar)`;
}

/**
 * Titles and cells go in this order in every row. A means of payment without a known name shows as
 * it is stored, and a sale without payments leaves the cell empty. The reason for annulling
 * follows the state: "Anulada: Se arrepintió".
 */
const COLUMNAS_VENTA: readonly Columna<VentaLeida>[] = [
  ['N.º', 'numero', 10, numeroDefinitivo],
  ['Fecha', 'fechaHora', 17, (v) => v.fecha],
  ['Cliente', 'texto', 28, (v) => v.cliente],
  ['Vendió', 'texto', 20, (v) => v.usuario],
  ['Medio de pago', 'texto', 22, (v) => v.medios.map((m) => NOMBRE_MEDIO_CAJA[m] ?? m).join(' + ') || null],
  ['Estado', 'texto', 18, (v) => (v.motivo ? `${nombreEstado(v)}: ${v.motivo}` : nombreEstado(v))],
  ['Factura', 'texto', 30, nombreFactura],
  ['Subtotal', 'dinero', 14, (v) => pesosXlsx(v.subtotal)],
  ['Descuentos', 'dinero', 14, (v) => pesosXlsx(v.descuentos)],
  ['Recargo', 'dinero', 12, (v) => pesosXlsx(v.recargo)],
  ['Total', 'dinero', 14, (v) => pesosXlsx(v.totalCentavos)],
];

/**
 * A line sees its sale through `venta`, as `exportarVentas` joins them.
 */
type ColumnaArticulo = Columna<Renglon & { venta: FilaVenta }>;

/**
 * The title of the article's column comes from the shop's vocabulary, so the list is made for each
 * export.
 */
const columnasArticulo = (producto: string): readonly ColumnaArticulo[] => [
  ['N.º de venta', 'numero', 12, (r) => numeroDefinitivo(r.venta)],
  ['Fecha', 'fechaHora', 17, (r) => r.venta.fecha],
  [producto, 'texto', 40, (r) => r.nombre],
  ['Cantidad', 'texto', 10, (r) => r.cantidad],
  ['Unidad', 'texto', 9, (r) => (r.unidad === 'u' ? 'unidad' : r.unidad)],
  ['Precio', 'dinero', 13, (r) => pesosXlsx(r.precio)],
  ['Descuento', 'dinero', 12, (r) => pesosXlsx(r.descuento)],
  ['Total', 'dinero', 13, (r) => pesosXlsx(r.total)],
];

/**
 * Rounded to whole centavos, as a quantity with decimals can leave a fraction: 40_001 x 2.5 is
 * 100_002.5 and counts as 100_003.
 */
const costoDe = ({ costoUnitario, cantidad }: Renglon) => entero(costoUnitario * cantidad);

/**
 * The profit takes away the cost already rounded, so that in every row cost and profit add up
 * exactly to the total: 1000.03 + 1499.97 = 2500.
 */
const COLUMNAS_GANANCIA: readonly ColumnaArticulo[] = [
  ['Costo', 'dinero', 13, (r) => pesosXlsx(costoDe(r))],
  ['Ganancia', 'dinero', 13, (r) => pesosXlsx(r.total - costoDe(r))],
];

/**
 * Kept apart because it goes last, after cost and profit when those are there. It gives the state
 * without the reason, which is on the sheet of sales.
 */
const COLUMNA_ESTADO: ColumnaArticulo = ['Estado', 'texto', 11, (r) => nombreEstado(r.venta)];
