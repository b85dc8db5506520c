/*
 * Turns a request for a discount into a list of lowered prices with calcular, which
 * vistaLiquidacion shows and aplicarLiquidacion stores and applies. A row in liquidaciones holds
 * the clearance and liquidacion_precios its products; a null fin and a null quitado mean that they
 * are still in force. Prices move in rebajar and restaurar, which hand them to escribirPrecios.
 * Clearances past their last day are ended by terminarVencidas, both on a timer and before running
 * ones are looked up. Starting, adding, removing and ending are logged with registrar, and the
 * undo functions at the end work from the antes kept there.
 */
import {
  cuantos,
  dentroDe,
  esDia,
  fechaLocalISO,
  formatearDia,
  haceDias,
  leerNumero,
  redondear,
} from '#shared/formato.ts';
import { esRebaja, MAXIMO_TRAMOS, precioRebajado, REDONDEOS_LIQUIDACION } from '#shared/liquidacion.ts';
import type { Redondeo } from '#shared/redondeos.ts';
import type { Base } from '../../db/conexion.ts';
import {
  alfabetico,
  columna,
  conjunto,
  dato,
  ejecutar,
  fila,
  filas,
  type Sql,
  sql,
  transaccion,
} from '../../db/sql.ts';
import { leerJson } from '../nucleo/ajustes.ts';
import { type Deshacedor, enPieDespuesDe, registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, estaVacio, idDe, listaDe, numeroDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { programarPeriodico } from '../nucleo/periodico.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';
import { leerRubro } from '../nucleo/rubro.ts';
import { escribirPrecios } from './productos/precios.ts';
import { tiposDe } from './stock.ts';

/**
 * A clearance lowers the sale price of many products at once and puts the former prices back when it ends.
 * A price changed by hand meanwhile is the shopkeeper's: every step moves a product only while it still costs
 * what the clearance left.
 */

type TipoLiquidacion = 'antiguedad' | 'elegidos';

/** What came in `dias` days ago or earlier gets the discount, up to the next tier. */
export interface Tramo {
  /**
   * Inclusive lower bound in whole days: with 30 here, a product of exactly 30 days is in.
   */
  dias: number;
  porcentaje: number;
}

export interface Liquidacion {
  id: number;
  nombre: string;
  tipo: TipoLiquidacion;
  inicio: string;
  /** Its last day. */
  vence: string | null;
  /**
   * An ISO instant, unlike vence, which is a local calendar day. Null while the clearance runs,
   * and that null is what the queries go by.
   */
  fin: string | null;
  tramos: Tramo[];
  /**
   * Products taken out are not counted, though their rows stay in the table.
   */
  cantidad: number;
  /** How many products have a price put by hand since; 0 once it ended. */
  cambiadosAMano: number;
}

// --- Reading -------------------------------------------------------------------------------------

export function liquidacionesActivas(db: Base): Liquidacion[] {
  // Must come before the query, or a clearance whose last day has passed would still be listed as
  // running.
  terminarVencidas(db);
  return leerLiquidaciones(db, sql`SELECT id FROM liquidaciones WHERE fin IS NULL`);
}

/** The till would go on selling at the lowered prices, and nobody could end it any more. */
export function controlarSinLiquidaciones(db: Base): void {
  // With several running, the message names the one with the lowest id, since leerLiquidaciones
  // sorts by id.
  const [enCurso] = liquidacionesActivas(db);
  if (!enCurso) return;
  throw new ErrorUsuario(
    `La liquidación "${enCurso.nombre}" está en curso.`,
    'Terminala primero en Liquidación, así los {productos} vuelven a su precio.',
  );
}

/** The last 20, newest first. */
export function liquidacionesTerminadas(db: Base): Liquidacion[] {
  // The inner ORDER BY only picks which 20 ids get in; leerLiquidaciones sorts them again from
  // lowest to highest, so the reverse is what puts the newest first.
  return leerLiquidaciones(
    db,
    sql`SELECT id FROM liquidaciones WHERE fin IS NOT NULL ORDER BY id DESC LIMIT 20`,
  ).reverse();
}

/** What their last day ended since yesterday, or a clock that was ahead, before it came. */
export function terminadasSolas(db: Base): { cambioId: number; nombre: string; vence: string }[] {
  // A null usuario_id on the log row is the mark that terminar leaves when no person ended the
  // clearance. Ends that were undone are left out through deshecha_por.
  return filas(
    db,
    sql`SELECT a.id AS cambioId, l.nombre, l.vence
        FROM liquidaciones l JOIN auditoria a ON a.entidad = 'liquidacion_fin' AND a.entidad_id = l.id
        WHERE a.usuario_id IS NULL AND a.deshecha_por IS NULL
          AND (l.vence >= ${dentroDe(0)} OR l.fin BETWEEN ${haceDias(2)} AND ${haceDias(0)})`,
  );
}

/**
 * The id goes in as a one-element IN list. Ended clearances are found too; callers that need a
 * running one go through liquidacionEnCurso.
 */
export function obtenerLiquidacion(db: Base, id: number): Liquidacion {
  const [liquidacion] = leerLiquidaciones(db, sql`${id}`);
  if (!liquidacion) throw noEncontrado('esa liquidación');
  return liquidacion;
}

/**
 * `ids` is whatever fits inside IN (...), a subquery or a single id. Products are joined only
 * while fin is null, so for an ended clearance the price comparison is null and the filter counts
 * 0. With three products left at 800 and one of them now costing 900, cantidad is 3 and
 * cambiadosAMano is 1. One without products still comes back, with 0, thanks to the left joins.
 */
function leerLiquidaciones(db: Base, ids: Sql): Liquidacion[] {
  return filas<Omit<Liquidacion, 'tramos'> & { tramos: string }>(
    db,
    sql`SELECT l.id, l.nombre, l.tipo, l.inicio, l.vence, l.fin, l.tramos, COUNT(lp.producto_id) AS cantidad,
               COUNT(*) FILTER (WHERE p.precio_centavos <> lp.precio_liquidacion) AS cambiadosAMano
        FROM liquidaciones l
        LEFT JOIN liquidacion_precios lp ON lp.liquidacion_id = l.id AND lp.quitado IS NULL
        LEFT JOIN productos p ON p.id = lp.producto_id AND l.fin IS NULL
        WHERE l.id IN (${ids}) GROUP BY l.id ORDER BY l.id`,
  ).map((l) => ({ ...l, tramos: leerTramos(leerJson(l.tramos)) }));
}

export interface ArticuloLiquidacion {
  productoId: number;
  nombre: string;
  antes: number;
  liquidacion: number;
  actual: number;
  porcentaje: number;
}

/** Those that it has when this is called, by name. */
export function articulosLiquidacion(db: Base, id: number): Promise<ArticuloLiquidacion[]> {
  const suyos = sql`
    FROM liquidacion_precios lp JOIN productos p ON p.id = lp.producto_id WHERE lp.liquidacion_id = ${id}`;
  // The ids are fixed here and the details read in batches afterwards. The batch query doesn't
  // look at quitado again, so a product taken out between two batches stays in the answer.
  const ids = columna<number>(db, sql`SELECT p.id ${suyos} AND lp.quitado IS NULL ${POR_NOMBRE}`);
  return leerPorTandas(ids, (tanda) =>
    filas<ArticuloLiquidacion>(
      db,
      sql`SELECT p.id AS productoId, p.nombre, lp.precio_anterior AS antes, lp.precio_liquidacion AS liquidacion,
                 p.precio_centavos AS actual, lp.porcentaje
          ${suyos} AND lp.producto_id IN ${conjunto(tanda)} ${POR_NOMBRE}`,
    ),
  );
}

/**
 * Needs the products table under the alias p. The id at the end gives products with the same name
 * a fixed order.
 */
const POR_NOMBRE = sql`ORDER BY ${alfabetico(sql`p.nombre`)}, p.id`;

// --- What a request would take -------------------------------------------------------------------

export interface VistaLiquidacion {
  tramos: (Tramo & { cantidad: number })[];
  cantidad: number;
  /** Old enough, but already in another clearance. */
  enOtra: number;
  /** The oldest 50. */
  ejemplos: Omit<Rebaja, 'tramo'>[];
}

export async function vistaLiquidacion(db: Base, datos: Campos): Promise<VistaLiquidacion> {
  // By age there may be many products, so they are read in batches before the calculation. For a
  // hand-made list calcular reads the few it needs by itself.
  const leidos = datos.tipo === 'elegidos' ? undefined : await conStockSinFrenar(db, datos.categoriaId);
  const { tramos, lista, enOtra } = calcular(db, datos, new Date(), leidos);
  // Counts by object identity: porAntiguedad puts the very tier object from `tramos` in each
  // entry. Copying the tiers on the way would make every count 0.
  return {
    tramos: tramos.map((tramo) => ({ ...tramo, cantidad: lista.filter((r) => r.tramo === tramo).length })),
    cantidad: lista.length,
    enOtra,
    ejemplos: lista
      .toSorted((a, b) => b.dias - a.dias)
      .slice(0, 50)
      .map(({ tramo: _, ...ejemplo }) => ejemplo),
  };
}

/** A product with its price now and in the clearance. */
export interface Rebaja {
  id: number;
  nombre: string;
  /** Since its goods last came in; 0 for one chosen by hand, whose age nobody looks at. */
  dias: number;
  /**
   * In centavos, like despues, as it comes from precio_centavos.
   */
  antes: number;
  despues: number;
  porcentaje: number;
  /**
   * The tier that it fell in; null for one chosen by hand, which has its own percentage.
   */
  tramo: Tramo | null;
}

interface Calculo {
  tipo: TipoLiquidacion;
  tramos: Tramo[];
  redondeo: Redondeo;
  lista: Rebaja[];
  enOtra: number;
}

/**
 * `datos` is {tipo, redondeo} with {tramos, categoriaId} by age, or {productos: [{productoId, porcentaje}]} by hand.
 * `leidos` is what there is to clear, from whoever has read it in turns.
 */
export function calcular(
  db: Base,
  datos: Campos,
  ahora: Date,
  leidos?: readonly ProductoConStock[],
): Calculo {
  const redondeo = leerRedondeo(datos.redondeo);
  if (datos.tipo === 'elegidos') {
    const lista = elegidos(db, leerElegidos(datos.productos), redondeo, ahora);
    return { tipo: 'elegidos', tramos: [], redondeo, lista, enOtra: 0 };
  }
  const tramos = limpiarTramos(datos.tramos);
  // Kept ahead of conStock because ending an overdue clearance rewrites prices. Whoever passes
  // `leidos` must have ended them before reading, as conStockSinFrenar does.
  const enCurso = productosEnCurso(db, ahora);
  const productos = leidos ?? conStock(db, deCategoria(datos.categoriaId));
  return {
    tipo: 'antiguedad',
    tramos,
    redondeo,
    ...porAntiguedad(productos, enCurso, tramos, redondeo, ahora),
  };
}

/**
 * Expects the tiers sorted by days, lowest first, as limpiarTramos leaves them. With tiers of 30
 * days at 10 % and 90 days at 20 %, a product of 95 days gets 20 %, one of 60 gets 10 % and one of
 * 10 is left out.
 */
function porAntiguedad(
  productos: readonly ProductoConStock[],
  enCurso: ReadonlyMap<number, string>,
  tramos: readonly Tramo[],
  redondeo: Redondeo,
  ahora: Date,
): Pick<Calculo, 'lista' | 'enOtra'> {
  const lista: Rebaja[] = [];
  let enOtra = 0;
  for (const { id, nombre, antes, entrada } of productos) {
    // Only full days count: 29 days and 23 hours give 29, which doesn't reach a tier of 30. An
    // arrival dated in the future gives a negative number and matches no tier, since those start
    // at 0 or more.
    const dias = Math.floor((ahora.getTime() - Date.parse(entrada)) / DIA_MS);
    const tramo = tramos.findLast((t) => t.dias <= dias);
    if (!tramo) continue;
    // Checked after the tier, so that enOtra counts just the products that would have entered if
    // they were free.
    if (enCurso.has(id)) {
      enOtra++;
      continue;
    }
    const { porcentaje } = tramo;
    const despues = precioRebajado(antes, porcentaje, redondeo);
    // Rounding can eat up a small discount; a product whose price would not go down is dropped
    // without counting anywhere.
    if (despues < antes) lista.push({ id, nombre, dias, antes, despues, porcentaje, tramo });
  }
  return { lista, enOtra };
}

/**
 * Age is time elapsed in blocks of 24 hours, not a count of calendar days.
 */
const DIA_MS = 86_400_000;

interface ProductoConPrecio {
  id: number;
  nombre: string;
  antes: number;
}

interface ProductoConStock extends ProductoConPrecio {
  /** The instant when its goods last came in. */
  entrada: string;
}

/**
 * An empty category means no filter, hence the TRUE, which keeps the AND around it valid.
 */
const deCategoria = (id: unknown) => (id ? sql`p.categoria_id = ${idDe(id)}` : sql`TRUE`);

function conStockSinFrenar(db: Base, categoriaId: unknown): Promise<ProductoConStock[]> {
  // Has to precede the reading of prices. If a product of 1000 were still at 800 from an overdue
  // clearance, 800 would be taken as its former price and the new discount would go on top of it.
  terminarVencidas(db);
  // A loose first selection, cheap to run in one go. The conditions on stock and price are applied
  // by conStock to each batch, which also checks activo again in case it changed in between.
  const ids = columna<number>(
    db,
    sql`SELECT p.id FROM productos p WHERE p.activo = 1 AND ${deCategoria(categoriaId)} ${POR_NOMBRE}`,
  );
  return leerPorTandas(ids, (tanda) => conStock(db, sql`p.id IN ${conjunto(tanda)}`));
}

/** What there is to clear among the products `p` that meet `cuales`. */
function conStock(db: Base, cuales: Sql): ProductoConStock[] {
  // The date is the latest positive arrival among all the variants, so restocking one size makes
  // the whole product recent. Without arrivals the creation date stands in. Inactive variants
  // still count for the date but not for the stock; with no active variant the sum is null, which
  // is not above 0, and the product is out.
  return filas(
    db,
    sql`SELECT p.id, p.nombre, p.precio_centavos AS antes,
               COALESCE(MAX((SELECT MAX(m.fecha) FROM movimientos_stock m
                             WHERE m.variante_id = v.id AND m.cantidad > 0
                               AND m.tipo IN ${tiposDe('entrada')})), p.creado) AS entrada
        FROM productos p JOIN variantes v ON v.producto_id = p.id
        WHERE p.activo = 1 AND p.controla_stock = 1 AND p.precio_centavos > 0 AND ${cuales}
        GROUP BY p.id HAVING SUM(v.stock) FILTER (WHERE v.activo = 1) > 0 ${POR_NOMBRE}`,
  );
}

function elegidos(
  db: Base,
  porcentajes: ReadonlyMap<number, number>,
  redondeo: Redondeo,
  ahora: Date,
): Rebaja[] {
  // Goes before the query on products, so that the prices read below are no longer those of an
  // overdue clearance.
  const enCurso = productosEnCurso(db, ahora);
  const productos = filas<ProductoConPrecio>(
    db,
    sql`SELECT id, nombre, precio_centavos AS antes FROM productos
        WHERE activo = 1 AND id IN ${conjunto([...porcentajes.keys()])} ORDER BY ${alfabetico(sql`nombre`)}, id`,
  );
  // The keys of a map are unique, so fewer rows than keys means that some id doesn't exist or is
  // inactive. The whole request fails then, rather than going on with the rest.
  if (productos.length < porcentajes.size) throw noEncontrado('uno de los {productos}');
  return productos
    .map((producto) => {
      const liquidacion = enCurso.get(producto.id);
      if (liquidacion !== undefined) {
        throw new ErrorUsuario(
          `${producto.nombre} ya está en la liquidación "${liquidacion}".`,
          'Un {producto} puede estar en una sola liquidación a la vez. Sacalo de la otra o de esta lista.',
        );
      }
      // The query returns only ids that are keys of the map; the 0 is there for the type.
      const porcentaje = porcentajes.get(producto.id) ?? 0;
      const despues = precioRebajado(producto.antes, porcentaje, redondeo);
      // Stock and age play no part in a hand-made list. Products whose price would not go down are
      // filtered out silently, and the callers raise the error if none remains.
      return { ...producto, dias: 0, despues, porcentaje, tramo: null };
    })
    .filter(({ antes, despues }) => despues < antes);
}

/**
 * The name of the running clearance of each product that is in one. Asked before the prices are read, since it
 * ends the clearances whose last day has passed.
 */
function productosEnCurso(db: Base, ahora = new Date()): ReadonlyMap<number, string> {
  terminarVencidas(db, ahora);
  // CROSS JOIN goes from the few running clearances to their rows, not through the rows of all there ever were.
  const ocupados = filas<{ id: number; nombre: string }>(
    db,
    sql`SELECT lp.producto_id AS id, l.nombre
        FROM liquidaciones l CROSS JOIN liquidacion_precios lp ON lp.liquidacion_id = l.id
        WHERE l.fin IS NULL AND lp.quitado IS NULL`,
  );
  return new Map(ocupados.map(({ id, nombre }) => [id, nombre]));
}

function leerRedondeo(valor: unknown): Redondeo {
  // An unknown or absent rounding is not an error: it counts as no rounding.
  return REDONDEOS_LIQUIDACION.find((redondeo) => redondeo === valor) ?? 'nada';
}

function limpiarTramos(valor: unknown): Tramo[] {
  // The order matters twice: porAntiguedad takes the last tier reached, and the cut at the end
  // keeps the first ones.
  const tramos = leerTramos(valor).toSorted((a, b) => a.dias - b.dias);
  // leerTramos has already dropped the unsound tiers, so a list made up of bad ones ends here as
  // well.
  if (tramos.length === 0) {
    throw new ErrorUsuario('Cargá al menos un tramo.', 'Por ejemplo: más de 90 días, 20 % menos.');
  }
  // With two tiers on the same days one would win just by its place in the list, so neither is
  // chosen.
  if (new Set(tramos.map((t) => t.dias)).size < tramos.length) {
    throw new ErrorUsuario(
      'Hay dos tramos con los mismos días.',
      'Cada tramo tiene que empezar en una cantidad de días distinta.',
    );
  }
  // Beyond the maximum, the tiers with the most days are the ones lost.
  return tramos.slice(0, MAXIMO_TRAMOS);
}

/** The sound ones of a list. */
function leerTramos(valor: unknown): Tramo[] {
  // Serves both requests and the JSON stored in the table, and drops bad entries instead of
  // throwing. Rounding comes before the filter, so limits and later the duplicates are judged on
  // the rounded values.
  return listaDe(valor)
    .map((tramo) => ({
      dias: redondear(leerNumero(tramo.dias), 0),
      porcentaje: redondear(leerNumero(tramo.porcentaje), 1),
    }))
    .filter(({ dias, porcentaje }) => dias >= 0 && esRebaja(porcentaje));
}

/** The percentage of each product; of one that is listed twice, the last. */
function leerElegidos(valor: unknown): ReadonlyMap<number, number> {
  const pares = listaDe(valor).map(({ productoId, porcentaje }): [number, number] => [
    idDe(productoId),
    redondear(leerNumero(porcentaje), 1),
  ]);
  if (pares.length === 0) throw new ErrorUsuario('Elegí los {productos} que van a la liquidación.');
  // Unlike a bad tier, a bad percentage here rejects the whole list. It also does so when a later
  // entry for the same product would have replaced it.
  if (!pares.every(([, porcentaje]) => esRebaja(porcentaje))) {
    throw new ErrorUsuario('Revisá los porcentajes.', 'Entre 1 % y 89 %.');
  }
  return new Map(pares);
}

// --- Changes -------------------------------------------------------------------------------------

/** `datos` also has {nombre, vence}. */
export function aplicarLiquidacion(db: Base, datos: Campos, autorId: number): Liquidacion {
  // Prices are read and lowered in one transaction, so the former price stored is the one the
  // product really had. The calculation is done afresh, and may differ from a preview seen
  // earlier.
  return transaccion(db, () => {
    // One instant serves for the ages, the start and the check of the last day, so they can't
    // disagree around midnight.
    const ahora = new Date();
    const { tipo, tramos, redondeo, lista } = calcular(db, datos, ahora);
    if (lista.length === 0) {
      throw tipo === 'elegidos'
        ? ningunoBaja()
        : new ErrorUsuario(
            'No hay {productos} con stock que entren en esos tramos.',
            'Probá con menos días, con {todasCategorias}, o elegí los {productos} a mano.',
          );
    }
    const nombre = textoOpcional(datos.nombre, 60) ?? 'Liquidación';
    const vence = leerVence(datos.vence, ahora);
    const { id } = ejecutar(
      db,
      sql`INSERT INTO liquidaciones (nombre, tipo, tramos, redondeo, inicio, vence, usuario_id)
          VALUES (${nombre}, ${tipo}, ${JSON.stringify(tramos)}, ${redondeo}, ${ahora.toISOString()}, ${vence},
                  ${autorId})`,
    );
    sumar(db, id, lista);
    const hasta = vence ? ` hasta el ${formatearDia(vence)}` : '';
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'liquidacion',
      entidadId: id,
      descripcion: `Empezó la liquidación "${nombre}": bajó el precio de ${articulos(lista.length)}${hasta}`,
      antes: { liquidacionId: id },
    });
    return obtenerLiquidacion(db, id);
  });
}

function leerVence(valor: unknown, ahora: Date): string | null {
  if (estaVacio(valor)) return null;
  if (!esDia(valor)) throw new ErrorUsuario('Revisá la fecha de fin.');
  // Both are ISO days, which sort as text. Today is accepted because terminarVencidas ends a
  // clearance only once vence is before today: it runs through its whole last day.
  if (valor < fechaLocalISO(ahora)) {
    throw new ErrorUsuario('La fecha de fin ya pasó.', 'Elegí hoy o un día que venga.');
  }
  return valor;
}

/** `datos` is {productos, redondeo}. */
export function agregarALiquidacion(db: Base, id: number, datos: Campos, autorId: number): Liquidacion {
  // Done outside the transaction on purpose of order: if this clearance is itself overdue,
  // liquidacionEnCurso throws below, and an ending made inside would be rolled back with it.
  terminarVencidas(db);
  return transaccion(db, () => {
    const { nombre } = liquidacionEnCurso(db, id);
    const { productos, redondeo } = datos;
    // The type is set here and one in the request is ignored, so that also a clearance by age
    // grows by hand-picked products. One that is already in this clearance is refused by elegidos
    // like one in another.
    const { lista } = calcular(db, { tipo: 'elegidos', productos, redondeo }, new Date());
    if (lista.length === 0) throw ningunoBaja();
    sumar(db, id, lista);
    // The ids are logged because the undo must take out these products and no others that the
    // clearance has.
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'liquidacion_suma',
      entidadId: id,
      descripcion: `Sumó ${articulos(lista.length)} a la liquidación "${nombre}"`,
      antes: { liquidacionId: id, productos: lista.map((r) => r.id) },
    });
    return obtenerLiquidacion(db, id);
  });
}

export function quitarDeLiquidacion(db: Base, id: number, productoId: number, autorId: number): Liquidacion {
  terminarVencidas(db);
  return transaccion(db, () => {
    const { nombre } = liquidacionEnCurso(db, id);
    // The three conditions are read now for the log: if the product is added again later, sumar
    // overwrites them in the row, and the undo would have nowhere else to find them.
    const producto = fila<{ nombre: string; condiciones: string }>(
      db,
      sql`SELECT p.nombre, json_array(lp.precio_anterior, lp.precio_liquidacion, lp.porcentaje) AS condiciones
          FROM liquidacion_precios lp JOIN productos p ON p.id = lp.producto_id
          WHERE lp.liquidacion_id = ${id} AND lp.producto_id = ${productoId} AND lp.quitado IS NULL`,
    );
    if (!producto) throw noEncontrado('ese {producto} en la liquidación');
    // When the product has a price put by hand it leaves the clearance but keeps that price, and
    // its id comes back in saltados.
    const { saltados } = restaurar(db, id, () => sacar(db, id, [productoId]), [productoId]);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'liquidacion_quita',
      entidadId: id,
      descripcion: `Sacó ${producto.nombre} de la liquidación "${nombre}"`,
      antes: {
        liquidacionId: id,
        productoId,
        condiciones: leerJson(producto.condiciones),
        ...siHay(saltados),
      },
    });
    return obtenerLiquidacion(db, id);
  });
}

export interface FinLiquidacion {
  restaurados: number;
  /** Those that keep a price put by hand. */
  saltados: number;
}

/** Without an id, the only one there is. */
export function terminarLiquidacion(db: Base, id: number | null, autorId: number): FinLiquidacion {
  const activas = liquidacionesActivas(db);
  // `otra` can only be set when no id was given and at least two are running; then the person has
  // to choose. An id that is not among the running ones gives an empty list, be it ended or
  // unknown.
  const [liquidacion, otra] = id === null ? activas : activas.filter((l) => l.id === id);
  if (!liquidacion) {
    throw new ErrorUsuario(id === null ? 'No hay ninguna liquidación en curso.' : YA_TERMINO);
  }
  if (otra) throw new ErrorUsuario('Elegí cuál liquidación terminar.');
  return transaccion(db, () => terminar(db, liquidacion, autorId));
}

/** The till must not go on selling at the lowered prices because nobody looked at the clearance. */
export function programarLiquidaciones(db: Base): () => void {
  // A round with nothing overdue costs a single query, as terminarVencidas returns before opening
  // a transaction.
  return programarPeriodico(
    db,
    { nombre: 'el fin de las liquidaciones', primeraMs: 1000, cadaMs: 60_000 },
    () => terminarVencidas(db),
  );
}

/** Ends by themselves those whose last day has passed. */
function terminarVencidas(db: Base, ahora = new Date()): void {
  // Comparing a null vence gives null, so a clearance without a last day is not picked and runs
  // until somebody ends it.
  const vencidas = filas<Pick<Liquidacion, 'id' | 'nombre'>>(
    db,
    sql`SELECT id, nombre FROM liquidaciones WHERE fin IS NULL AND vence < ${fechaLocalISO(ahora)} ORDER BY id`,
  );
  if (vencidas.length === 0) return;
  // All the overdue ones go in one transaction: if ending one fails, none is ended and the next
  // call tries them again.
  transaccion(db, () => {
    for (const liquidacion of vencidas) terminar(db, liquidacion, null);
  });
}

/**
 * A null `autorId` means that the last day ended it. That null reaches the log, where
 * terminadasSolas looks for it. The caller provides the transaction that keeps prices, fin and log
 * together.
 */
function terminar(
  db: Base,
  { id, nombre }: Pick<Liquidacion, 'id' | 'nombre'>,
  autorId: number | null,
): FinLiquidacion {
  const { restaurados, saltados } = restaurar(db, id, () => cerrar(db, id));
  const comoTermino = autorId === null ? 'Terminó sola (llegó su fecha de fin)' : 'Terminó';
  const aMano = saltados.length > 0 ? ` (${saltados.length} ${QUEDARON_A_MANO})` : '';
  registrar(db, {
    usuarioId: autorId,
    accion: 'modificar',
    entidad: 'liquidacion_fin',
    entidadId: id,
    descripcion: `${comoTermino} la liquidación "${nombre}": ${articulos(restaurados)} volvieron a su precio${aMano}`,
    antes: { liquidacionId: id, ...siHay(saltados) },
  });
  return { restaurados, saltados: saltados.length };
}

function liquidacionEnCurso(db: Base, id: number): Liquidacion {
  const liquidacion = obtenerLiquidacion(db, id);
  if (liquidacion.fin !== null) throw new ErrorUsuario(YA_TERMINO);
  return liquidacion;
}

const YA_TERMINO = 'Esa liquidación ya terminó.';
const QUEDARON_A_MANO = 'quedaron con el precio que se les puso a mano';

const ningunoBaja = () => new ErrorUsuario('Ningún {producto} baja de precio con esos porcentajes.');

const articulos = (cantidad: number) => cuantos(cantidad, '{producto}');

/** The log remembers whose price was somebody's, so that the undo leaves it alone too. */
const siHay = (saltados: readonly number[]) => (saltados.length > 0 ? { saltados } : {});

// --- The rows and the prices, inside the caller's transaction ------------------------------------

/** A product that was taken out comes back with the price it has now. */
function sumar(db: Base, id: number, lista: readonly Rebaja[]): void {
  // A product taken out earlier still has its row, so a plain insert would clash with it. The
  // conflict branch replaces its prices and percentage and clears quitado, which makes it a member
  // again.
  for (const { id: productoId, antes, despues, porcentaje } of lista) {
    ejecutar(
      db,
      sql`INSERT INTO liquidacion_precios
            (liquidacion_id, producto_id, precio_anterior, precio_liquidacion, porcentaje)
          VALUES (${id}, ${productoId}, ${antes}, ${despues}, ${porcentaje})
          ON CONFLICT (liquidacion_id, producto_id) DO UPDATE
          SET precio_anterior = excluded.precio_anterior, precio_liquidacion = excluded.precio_liquidacion,
              porcentaje = excluded.porcentaje, quitado = NULL`,
    );
  }
  // Must follow the inserts, since rebajar finds its products through those rows.
  rebajar(db, id, sql`producto_id IN ${conjunto(lista.map((r) => r.id))}`);
}

/**
 * Marks the rows instead of deleting them, so that an undo can bring them back. Rows already
 * marked keep their first date.
 */
function sacar(db: Base, id: number, productos: readonly number[]): void {
  ejecutar(
    db,
    sql`UPDATE liquidacion_precios SET quitado = ${new Date().toISOString()}
        WHERE liquidacion_id = ${id} AND quitado IS NULL AND producto_id IN ${conjunto(productos)}`,
  );
}

/**
 * Only closes the clearance; the prices are up to restaurar, which receives this as `salir`.
 */
function cerrar(db: Base, id: number): void {
  ejecutar(db, sql`UPDATE liquidaciones SET fin = ${new Date().toISOString()} WHERE id = ${id}`);
}

/** Ends it for all its products or for some, as `salir` does, and puts their former prices back. */
function restaurar(
  db: Base,
  id: number,
  salir: () => void,
  productos?: readonly number[],
): { restaurados: number; saltados: number[] } {
  const cuales = productos ? sql`producto_id IN ${conjunto(productos)}` : sql`TRUE`;
  // Read before salir(), which may set quitado and so hide these rows from the query. For a
  // product that went from 1000 to 800, a current price of 800 goes back to 1000, while 900 counts
  // as put by hand and stays.
  const suyos = filas<{ productoId: number; normal: number; aMano: 0 | 1 }>(
    db,
    sql`SELECT producto_id AS productoId, precio_anterior AS normal, precio_centavos <> precio_liquidacion AS aMano
        FROM liquidacion_precios JOIN productos ON productos.id = producto_id
        WHERE liquidacion_id = ${id} AND quitado IS NULL AND ${cuales}`,
  );
  salir();
  const vuelven = suyos.filter((p) => !p.aMano);
  escribirPrecios(db, new Map(vuelven.map(({ productoId, normal }) => [productoId, { normal }])));
  return {
    restaurados: vuelven.length,
    saltados: suyos.filter((p) => p.aMano).map((p) => p.productoId),
  };
}

/** Lowers what those of its products cost now. */
function rebajar(db: Base, id: number, cuales: Sql): void {
  // The current price is handed over as the normal one, so this is meant for products at their
  // full price. On one still lowered, the reduced price would pass for the normal one.
  const precios = filas<{ productoId: number; normal: number }>(
    db,
    sql`SELECT producto_id AS productoId, precio_centavos AS normal
        FROM liquidacion_precios JOIN productos ON productos.id = producto_id
        WHERE liquidacion_id = ${id} AND quitado IS NULL AND ${cuales}`,
  );
  escribirPrecios(
    db,
    new Map(precios.map(({ productoId, normal }) => [productoId, { normal, rebajado: true }])),
  );
}

// --- Undoing -------------------------------------------------------------------------------------

export const deshacerLiquidacion: Deshacedor = (db, { antes }) => {
  // Undoing the start amounts to ending the clearance: prices go back and the rows remain. If it
  // has already ended there is nothing to give back, and the text returned says so.
  const { id } = leerAntes(antes);
  if (yaTermino(db, id)) return YA_HABIA_TERMINADO;
  const { saltados } = restaurar(db, id, () => cerrar(db, id));
  return saltados.length > 0 ? `${saltados.length} ${QUEDARON_A_MANO}` : undefined;
};

export const deshacerFinLiquidacion: Deshacedor = (db, { id: cambioId, antes }) => {
  const { id, saltados } = leerAntes(antes);
  if (leerRubro(db) && !funcionesActivas(db).has('temporadas')) {
    throw new ErrorUsuario(
      'No se puede deshacer: ya no usás las liquidaciones.',
      'Volvé a prenderlas en Configuración, en Funciones.',
    );
  }
  // This clearance is still closed at this point, so any of its products found here belongs to a
  // different one. A single match stops the whole undo, as a product may be in just one.
  const enCurso = productosEnCurso(db);
  const otra = columna<number>(
    db,
    sql`SELECT producto_id FROM liquidacion_precios WHERE liquidacion_id = ${id} AND quitado IS NULL`,
  ).find((productoId) => enCurso.has(productoId));
  if (otra !== undefined) {
    throw new ErrorUsuario(
      'No se puede deshacer: algunos {productos} ya están en otra liquidación.',
      `Por ejemplo, en "${enCurso.get(otra)}".`,
    );
  }
  // Somebody who undoes both the start and the end doesn't expect the low prices back.
  const sinComienzo = dato(
    db,
    sql`SELECT 1 FROM auditoria
        WHERE entidad = 'liquidacion' AND entidad_id = ${id} AND deshecha_por IS NOT NULL`,
  );
  if (sinComienzo) {
    throw new ErrorUsuario('No se puede deshacer: el comienzo de esa liquidación ya se deshizo.');
  }
  // A last day already past is cleared, because otherwise the next terminarVencidas would end the
  // clearance again at once. One that is today or later is kept.
  const hoy = dentroDe(0);
  ejecutar(
    db,
    sql`UPDATE liquidaciones SET fin = NULL, vence = IIF(vence < ${hoy}, NULL, vence) WHERE id = ${id}`,
  );
  // Two groups stay at their price: those that had one put by hand when the clearance ended, and
  // those changed by hand after it. They are members again all the same.
  rebajar(
    db,
    id,
    sql`producto_id NOT IN ${conjunto(saltados)} AND producto_id NOT IN (${puestosAManoDesde(cambioId)})`,
  );
  return undefined;
};

export const deshacerSumaLiquidacion: Deshacedor = (db, { antes }) => {
  const { id, productos } = leerAntes(antes);
  // Asked before anything is moved: once the clearance ended, the rows are just marked as out, and
  // restaurar must not touch prices a second time.
  const termino = yaTermino(db, id);
  const salir = () => sacar(db, id, productos);
  if (termino) salir();
  else restaurar(db, id, salir, productos);
  return termino ? YA_HABIA_TERMINADO : undefined;
};

export const deshacerQuitaLiquidacion: Deshacedor = (db, { id: cambioId, antes }) => {
  const { id, productoId, saltados, condiciones } = leerAntes(antes);
  if (yaTermino(db, id)) throw new ErrorUsuario('No se puede deshacer: esa liquidación ya terminó.');
  // Covers this clearance too: if the product was added to it again in the meantime, the undo is
  // refused.
  if (productosEnCurso(db).has(productoId)) {
    throw new ErrorUsuario('No se puede deshacer: el {producto} ya está en otra liquidación.');
  }
  // It may have been in at another percentage since.
  const [anterior = null, liquidacion = null, porcentaje = null] = condiciones;
  // Clears quitado first, since rebajar skips rows that have it set. A log entry without
  // conditions leaves the three values null, and COALESCE then keeps what the row has.
  ejecutar(
    db,
    sql`UPDATE liquidacion_precios
        SET quitado = NULL, precio_anterior = COALESCE(${anterior}, precio_anterior),
            precio_liquidacion = COALESCE(${liquidacion}, precio_liquidacion),
            porcentaje = COALESCE(${porcentaje}, porcentaje)
        WHERE liquidacion_id = ${id} AND producto_id = ${productoId}`,
  );
  // A product that left with a price put by hand returns with it. Otherwise it is lowered, unless
  // somebody changed its price after it was taken out.
  if (saltados.length === 0) {
    rebajar(db, id, sql`producto_id = ${productoId} AND producto_id NOT IN (${puestosAManoDesde(cambioId)})`);
  }
  return undefined;
};

/** Whose price somebody put by hand after that change, and wants as it is. */
const puestosAManoDesde = (cambioId: number) => sql`
  SELECT entidad_id FROM ${enPieDespuesDe(cambioId, 'producto')}
  AND antes ->> 'precio_centavos' <> despues ->> 'precio_centavos'`;

const YA_HABIA_TERMINADO = 'ya había terminado';

/** An ended clearance has given its prices back, and whatever costs the same now does so for another reason. */
function yaTermino(db: Base, id: number): boolean {
  // An overdue clearance is ended here first, so the undo functions see it as ended even if the
  // timer has not got to it yet.
  terminarVencidas(db);
  return obtenerLiquidacion(db, id).fin !== null;
}

/**
 * One reader for the log entries of all four kinds of change, each of which fills in only some of
 * the fields. Lists that are absent come out empty, so the undo functions can use them without
 * checking.
 */
function leerAntes(antes: unknown) {
  const { liquidacionId, productoId, productos, saltados, condiciones } = campos(antes);
  const ids = (valor: unknown) => (Array.isArray(valor) ? valor.map(idDe) : []);
  return {
    id: idDe(liquidacionId),
    productoId: idDe(productoId),
    productos: ids(productos),
    saltados: ids(saltados),
    condiciones: Array.isArray(condiciones) ? condiciones.map(numeroDe) : [],
  };
}
