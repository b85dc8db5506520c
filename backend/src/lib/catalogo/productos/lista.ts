import { dentroDe, haceDias } from '#shared/formato.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, columna, conjunto, dato, Sql, sql, unir } from '../../../db/sql.ts';
import { enteroEntre } from '../../nucleo/entrada.ts';
import { crearRespiro } from '../../nucleo/respiro.ts';
import { buscarProductos, prepararBusqueda } from '../busqueda.ts';
import { margenMinimo } from '../margenMinimo.ts';
import { vencenHasta } from '../vencimientos.ts';
import { noVendidos } from '../vendido.ts';
import { ACTIVO_POR_CATEGORIA, leerResumenes, type ResumenProducto, STOCK } from './ficha.ts';
import { conTipoAPerdida, menorPrecioPorTipo } from './porTipo.ts';
import { rollosConRetazo } from './rollo.ts';

export interface FiltroProductos {
  q?: string;
  categoriaId?: number;
  pocoStock?: boolean;
  /** Also what has expired already, while any of it may be left. */
  vencenPronto?: boolean;
  /** The price changed after the label was printed. */
  etiquetasViejas?: boolean;
  sinVentas?: boolean;
  sinVentasDias?: number;
  margenBajo?: boolean;
  sinPrecio?: boolean;
  paraCompletar?: boolean;
  fraccionados?: boolean;
  retazos?: boolean;
  /** One of `ORDENES`; by name when it is another. */
  orden?: string;
  dir?: string;
  limite?: unknown;
  desde?: unknown;
}

export interface ListaProductos {
  productos: ResumenProducto[];
  /** How many match, on all the pages. */
  total: number;
  /** The ids of those on this page that a search only guessed from a typing error, if there are any. */
  parecidos?: number[];
  /** In the whole catalogue, whatever the filter. A search doesn't count them. */
  sinPrecio?: number;
  paraCompletar?: number;
}

/** Finds the page by what the filter and the order need, and reads the rest for the products on it alone. */
export async function listarProductos(db: Base, filtro: FiltroProductos = {}): Promise<ListaProductos> {
  const limite = enteroEntre(filtro.limite, 1, 500, 100);
  const desde = enteroEntre(filtro.desde, 0, Number.MAX_SAFE_INTEGER, 0);
  const condiciones = await leerCondiciones(db, filtro);
  if (filtro.q?.trim()) {
    await prepararBusqueda(db);
    const hallados = buscarProductos(db, filtro.q, 500);
    const ids = filtrar(db, hallados.ids, condiciones, filtro);
    const pagina = ids.slice(desde, desde + limite);
    const parecidos = pagina.filter((id) => hallados.parecidos.includes(id));
    return {
      productos: leerPagina(db, pagina, filtro),
      total: ids.length,
      ...(parecidos.length > 0 && { parecidos }),
    };
  }
  const activo = filtro.orden === 'categoria' ? ACTIVO_POR_CATEGORIA : ACTIVO;
  const pagina = columna<number>(
    db,
    sql`${elegir(sql`p.id`, condiciones, activo)} ORDER BY ${leerOrden(filtro)} LIMIT ${limite} OFFSET ${desde}`,
  );
  return {
    productos: leerPagina(db, pagina, filtro),
    // A first page that isn't full has them all.
    total: desde === 0 && pagina.length < limite ? pagina.length : contar(db, condiciones),
    sinPrecio: contar(db, [SIN_PRECIO]),
    paraCompletar: contarParaCompletar(db),
  };
}

/** One that earns enough of everybody but a type of customer shows why it is among those that earn little. */
function leerPagina(db: Base, ids: readonly number[], { margenBajo }: FiltroProductos): ResumenProducto[] {
  const productos = leerResumenes(db, ids);
  if (!margenBajo) return productos;
  const menores = menorPrecioPorTipo(db, ids);
  return productos.map((p) => ({ ...p, menorPorTipo: menores.get(p.id) }));
}

/** The last 500 that were switched off, the latest first. */
export function listarBorrados(db: Base): ResumenProducto[] {
  const ids = sql`SELECT id FROM productos WHERE activo = 0 ORDER BY actualizado DESC, id DESC LIMIT 500`;
  return leerResumenes(db, columna<number>(db, ids));
}

/** How many are at or under their minimum, and those with the least stock. It goes through the catalogue once. */
export async function paraReponer(db: Base, limite: number): Promise<ListaProductos> {
  const bajos = sql`p.id IN ${conjunto(await losQue(db, POCO_STOCK))}`;
  const ids = columna<number>(
    db,
    sql`${elegir(sql`p.id`, [bajos])} ORDER BY ${leerOrden({ orden: 'stock' })}`,
  );
  return { productos: leerResumenes(db, ids.slice(0, limite)), total: ids.length };
}

export async function contarSinVentas(db: Base): Promise<number> {
  return contar(db, [await sinVentas(db)]);
}

export function contarParaCompletar(db: Base): number {
  return contar(db, [PARA_COMPLETAR]);
}

export function contarMargenBajo(db: Base): number {
  return contar(db, [margenBajo(db)]);
}

// --- Which ones ----------------------------------------------------------------------------------

const POCO_STOCK = sql`p.controla_stock = 1 AND p.stock_minimo > 0 AND ${STOCK} <= p.stock_minimo`;
/** The product that labour is sold as needs none: each work order says its own. */
const SIN_PRECIO = sql`p.precio_centavos <= 0 AND p.id IS NOT (
  SELECT producto_id FROM variantes WHERE id = (SELECT valor FROM ajustes WHERE clave = 'producto_mano_obra'))`;
const PARA_COMPLETAR = sql`p.para_completar = 1`;

async function leerCondiciones(db: Base, f: FiltroProductos): Promise<Sql[]> {
  return [
    f.categoriaId && sql`p.categoria_id = ${f.categoriaId}`,
    f.pocoStock && POCO_STOCK,
    f.vencenPronto && sql`p.id IN ${conjunto(await vencenHasta(db, dentroDe(7)))}`,
    f.etiquetasViejas && sql`p.precio_actualizado > p.etiqueta_impresa`,
    f.sinVentas && (await sinVentas(db, f.sinVentasDias)),
    f.margenBajo && margenBajo(db),
    f.sinPrecio && SIN_PRECIO,
    f.paraCompletar && PARA_COMPLETAR,
    f.fraccionados && sql`p.unidad <> 'u'`,
    f.retazos && sql`p.id IN ${conjunto(rollosConRetazo(db))}`,
  ].filter((condicion) => condicion instanceof Sql);
}

/** In stock, and not sold in the last `dias` days. What came into the catalogue since then has had no time to. */
async function sinVentas(db: Base, dias?: number): Promise<Sql> {
  const desde = haceDias(enteroEntre(dias, 1, 730, 30));
  const conTiempo = await losQue(db, sql`p.controla_stock = 1 AND p.creado <= ${desde}`);
  return sql`p.id IN ${conjunto(await noVendidos(db, desde, conTiempo))} AND ${STOCK} > 0`;
}

function margenBajo(db: Base): Sql {
  return sql`(${conTipoAPerdida(db)} OR (p.precio_centavos > 0 AND p.costo_centavos > 0
    AND (p.precio_centavos - p.costo_centavos) * 100.0 / p.precio_centavos < ${margenMinimo(db)}))`;
}

const POR_TURNO = 2000;

/** In turns: a report's own connection has none of the catalogue in memory, and reading it whole would hold a scan. */
async function losQue(db: Base, condicion: Sql): Promise<number[]> {
  const respirar = crearRespiro();
  const ultimo = dato<number>(db, sql`SELECT MAX(id) FROM productos`) ?? 0;
  const ids: number[] = [];
  for (let visto = 0; visto < ultimo; visto += POR_TURNO) {
    const tramo = sql`p.id > ${visto} AND p.id <= ${visto + POR_TURNO}`;
    ids.push(...columna<number>(db, elegir(sql`p.id`, [tramo, condicion])));
    await respirar();
  }
  return ids;
}

const ACTIVO = sql`p.activo = 1`;

function elegir(que: Sql, condiciones: readonly Sql[], activo = ACTIVO): Sql {
  return sql`SELECT ${que} FROM productos p WHERE ${unir([activo, ...condiciones], ' AND ')}`;
}

function contar(db: Base, condiciones: readonly Sql[]): number {
  return dato<number>(db, elegir(sql`COUNT(*)`, condiciones)) ?? 0;
}

/** The best matches first, unless the filter names an order. */
function filtrar(
  db: Base,
  encontrados: number[],
  condiciones: readonly Sql[],
  filtro: FiltroProductos,
): number[] {
  const coinciden = columna<number>(
    db,
    sql`${elegir(sql`p.id`, [sql`p.id IN ${conjunto(encontrados)}`, ...condiciones])} ORDER BY ${leerOrden(filtro)}`,
  );
  if (filtro.orden) return coinciden;
  const cuales = new Set(coinciden);
  return encontrados.filter((id) => cuales.has(id));
}

// --- In which order ------------------------------------------------------------------------------

const CATEGORIA = sql`(SELECT ${alfabetico(sql`nombre`)} FROM categorias WHERE id = p.categoria_id)`;

const ORDENES = {
  nombre: (sentido: Sql) => sql`${alfabetico(sql`p.nombre`)} ${sentido}`,
  categoria: (sentido: Sql) => sql`
    ${CATEGORIA} COLLATE NOCASE ${sentido} NULLS LAST, ${alfabetico(sql`p.nombre`)}`,
  stock: (sentido: Sql) => sql`p.controla_stock DESC, ${STOCK} ${sentido}, ${alfabetico(sql`p.nombre`)}`,
  precio: (sentido: Sql) => sql`p.precio_centavos ${sentido}, ${alfabetico(sql`p.nombre`)}`,
  ganancia: (sentido: Sql) => sql`
    p.precio_centavos <= 0 OR p.costo_centavos <= 0,
    (p.precio_centavos - p.costo_centavos) * 1.0 / p.precio_centavos ${sentido}, ${alfabetico(sql`p.nombre`)}`,
};

function leerOrden({ orden, dir }: FiltroProductos): Sql {
  const ordenar = ORDENES[esClaveDe(ORDENES, orden) ? orden : 'nombre'];
  // The id tells apart what is equal in all the rest: no product is on two pages, or on none.
  return sql`${ordenar(dir === 'desc' ? sql`DESC` : sql`ASC`)}, p.id`;
}
