/*
 * Builds the unit list and its spreadsheet from the filters of a request. The filters become SQL
 * conditions joined with AND, and the order is one of a fixed set, so no text from the request is
 * used as SQL. The ids are chosen first under the limit and the full records are then read through
 * `leerUnidades`. It also holds the conditions for units that need attention and for consignments
 * still to be settled.
 */
import { dentroDe, normalizarBusqueda, texto } from '#shared/formato.ts';
import {
  DIAS_DE_ANTICIPACION,
  ESTADOS_EN_STOCK,
  formatearDominio,
  LIMITE,
  NOMBRE_CONDICION,
  NOMBRE_ESTADO_UNIDAD,
  NOMBRE_MONEDA,
  NOMBRE_ORIGEN,
  nombreTipo,
  normalizarDominio,
} from '#shared/rodados.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, conjunto, lista, type Sql, sql, unir } from '../../../db/sql.ts';
import { type Columna, type HojaXlsx, pesosXlsx } from '../../archivos/planilla/index.ts';
import { contiene } from '../../nucleo/comparar.ts';
import { type Campos, idsDe } from '../../nucleo/entrada.ts';
import { cotizacionDolar, diasAvisoStock } from '../config.ts';
import { hojaConMonedas } from '../hoja.ts';
import { leerUnidades, SU_OPERACION, type Unidad } from './ficha.ts';

/** `filtro` is {q, tipo, estado, condicion, aviso, ids, orden, dir}. */
export function listarUnidades(db: Base, filtro: Campos, conCostos: boolean): Unidad[] {
  // Used twice on purpose: inside, it decides which units fit under the limit; outside, it sorts
  // them again, since `IN` keeps no order.
  const orden = ordenDe(db, filtro);
  // Chosen first: photos, expenses and operations are looked up only for those that are shown.
  const elegidas = sql`SELECT id FROM unidades u WHERE ${condicionesDe(db, filtro)}
                       ORDER BY ${orden} LIMIT ${LIMITE.unidades}`;
  return leerUnidades(db, sql`WHERE u.id IN (${elegidas}) ORDER BY ${orden}`, conCostos);
}

export function exportarUnidades(db: Base, filtro: Campos, conCostos: boolean): HojaXlsx[] {
  // The cost columns are left out altogether, headings included, for whoever doesn't see costs.
  const columnas = conCostos ? [...COLUMNAS, ...COLUMNAS_DE_COSTOS] : COLUMNAS;
  return [hojaConMonedas('Unidades', columnas, listarUnidades(db, filtro, conCostos))];
}

/** Whether the sale's price and the owner's expenses are those that `l` settled with them. */
export const AL_DIA = sql`
  (l.precio_operacion_centavos IS (SELECT precio_centavos FROM operaciones WHERE id = l.operacion_id)
   AND NOT EXISTS (
     SELECT 1 FROM unidad_gastos g
     WHERE g.unidad_id = l.unidad_id AND g.descuenta_dueno = 1
       AND g.activo <> (g.id IN (SELECT value FROM json_each(l.gasto_ids)))))`;

/**
 * Whether `u` is a consigned unit that was sold or went back, and something is still to be settled with its owner. Of one
 * that went back without expenses of theirs nothing ever was.
 */
export const SIN_LIQUIDAR = sql`
  u.origen = 'consignacion' AND u.estado IN ('vendida', 'entregada', 'devuelta')
  AND NOT COALESCE((
    SELECT ${AL_DIA} FROM consignacion_liquidaciones l
    WHERE l.unidad_id = u.id AND l.operacion_id IS ${SU_OPERACION} AND l.activo = 1 ORDER BY l.id DESC LIMIT 1),
    u.estado = 'devuelta' AND NOT EXISTS (
      SELECT 1 FROM unidad_gastos WHERE unidad_id = u.id AND descuenta_dueno = 1 AND activo = 1))`;

/**
 * Groups that a request can name in place of a single state.
 */
const POR_ESTADO = {
  stock: sql`u.estado IN (${lista(ESTADOS_EN_STOCK)})`,
  liquidar: SIN_LIQUIDAR,
  todas: sql`TRUE`,
};

/** Those that somebody should look at: the summary counts each kind, and the list shows it. */
export function unidadesConAviso(db: Base) {
  // Narrower than stock: a unit that is reserved or sold needs no push to sell it and no reminder
  // about its contract.
  const libre = sql`u.estado IN ('preparacion', 'disponible')`;
  const { verificacion, consignacion } = DIAS_DE_ANTICIPACION;
  // The limits include the day itself and also catch dates already past. A missing expiry compares
  // as NULL, so that unit isn't selected.
  return {
    sinVender: sql`${libre} AND u.ingreso <= ${dentroDe(-diasAvisoStock(db))}`,
    verificacion: sql`${POR_ESTADO.stock} AND u.papeles ->> '$.verificacion.vence' <= ${dentroDe(verificacion)}`,
    consignacion: sql`${libre} AND u.origen = 'consignacion' AND u.consig_vence <= ${dentroDe(consignacion)}`,
  };
}

function condicionesDe(db: Base, filtro: Campos): Sql {
  const avisos = unidadesConAviso(db);
  // With no state asked for, the list shows what is in stock.
  const estado = texto(filtro.estado) || 'stock';
  const tipo = texto(filtro.tipo);
  const q = texto(filtro.q).trim();
  // A state that isn't a group is compared as a value, so an unknown one finds nothing. An unknown
  // condition or notice is instead ignored, as `condicion=rota` is. An empty list of ids is still
  // a filter, unlike a missing one.
  return unir(
    [
      sql`u.activo = 1`,
      esClaveDe(POR_ESTADO, estado) ? POR_ESTADO[estado] : sql`u.estado = ${estado}`,
      ...(tipo ? [sql`u.tipo = ${tipo}`] : []),
      ...(esClaveDe(NOMBRE_CONDICION, filtro.condicion) ? [sql`u.condicion = ${filtro.condicion}`] : []),
      ...(esClaveDe(avisos, filtro.aviso) ? [avisos[filtro.aviso]] : []),
      ...(Array.isArray(filtro.ids) ? [sql`u.id IN ${conjunto(idsDe(filtro.ids))}`] : []),
      ...(q ? [buscando(q.slice(0, 200))] : []),
    ],
    ' AND ',
  );
}

/**
 * Matches by name or by what is engraved. For the name every word must appear, in any order, so
 * "marron gol 2015" finds a GOL of 2015 whose colour is MARRÓN.
 */
function buscando(q: string): Sql {
  // `concat_ws` skips NULLs, so a unit without version or colour can still be found by the rest.
  const nombre = sql`concat_ws(' ', u.marca, u.modelo, u.version, u.anio, u.color)`;
  const palabras = [...new Set(normalizarBusqueda(q).split(/\s+/))];
  const porNombre = sql`(${unir(
    palabras.map((palabra) => contiene(nombre, palabra)),
    ' AND ',
  )})`;
  const grabado = normalizarDominio(q);
  // Fewer than three characters would match too many plates and numbers: "ab" searches names only,
  // while "b 123" also finds the plate AB123CD by its middle.
  return grabado.length < 3
    ? porNombre
    : sql`(instr(concat_ws(' ', u.dominio, u.chasis, u.motor), ${grabado}) > 0 OR ${porNombre})`;
}

function ordenDe(db: Base, { orden, dir }: Campos): Sql {
  // Descending unless `asc` is asked for.
  const [sentido, contrario] = dir === 'asc' ? [sql`ASC`, sql`DESC`] : [sql`DESC`, sql`ASC`];
  // Most days in stock means the earliest entry, so `dias` sorts the date the other way round. For
  // the price, dollars are brought to pesos: 1000 cents at a quote of 1000 weigh 1000000 and fall
  // between 900000 and 2000000. Without a quote they count as they are. Units without year or
  // kilometres go last in both directions, and the id settles ties.
  const ordenes = {
    ingreso: sql`u.ingreso ${sentido}, u.id ${sentido}`,
    dias: sql`u.ingreso ${contrario}, u.id`,
    precio: sql`u.precio_centavos * IIF(u.moneda = 'USD', ${cotizacionDolar(db)?.valor ?? 1}, 1) ${sentido}, u.id`,
    anio: sql`u.anio ${sentido} NULLS LAST, u.id`,
    km: sql`u.km ${sentido} NULLS LAST, u.id`,
    marca: sql`${alfabetico(sql`u.marca`)} ${sentido}, ${alfabetico(sql`u.modelo`)} ${sentido}, u.id`,
  };
  const elegido = texto(orden) || 'ingreso';
  // The key is checked against the set, so a name such as `constructor` falls back to the newest
  // first and the direction is ignored.
  return esClaveDe(ordenes, elegido) ? ordenes[elegido] : sql`u.ingreso DESC, u.id DESC`;
}

/**
 * Each column is a heading, a kind of cell, a width and the function that reads its value.
 */
const COLUMNAS: readonly Columna<Unidad>[] = [
  ['Tipo', 'texto', 11, (u) => nombreTipo(u.tipo)],
  ['Marca', 'texto', 14, (u) => u.marca],
  ['Modelo', 'texto', 18, (u) => u.modelo],
  ['Versión', 'texto', 16, (u) => u.version],
  // Still a number in its cell, but without a thousands separator.
  ['Año', 'texto', 7, (u) => u.anio],
  ['Dominio', 'texto', 12, (u) => formatearDominio(u.dominio)],
  ['Chasis', 'texto', 20, (u) => u.chasis],
  ['Motor', 'texto', 16, (u) => u.motor],
  ['Color', 'texto', 12, (u) => u.color],
  ['Km', 'numero', 10, (u) => u.km],
  ['Condición', 'texto', 10, (u) => NOMBRE_CONDICION[u.condicion]],
  ['Origen', 'texto', 26, (u) => NOMBRE_ORIGEN[u.origen]],
  ['Estado', 'texto', 22, (u) => NOMBRE_ESTADO_UNIDAD[u.estado]],
  ['Ingresó', 'fecha', 12, (u) => u.ingreso],
  ['Días', 'numero', 7, (u) => u.diasEnStock],
  ['Moneda', 'texto', 9, (u) => NOMBRE_MONEDA[u.moneda]],
  ['Precio', 'dinero', 15, (u) => pesosXlsx(u.precioCentavos)],
];

/**
 * Added after the common columns. The total invested takes a missing figure as 0: a cost of 700
 * and expenses of 5 give 705.
 */
const COLUMNAS_DE_COSTOS: readonly Columna<Unidad>[] = [
  ['Costo', 'dinero', 15, (u) => pesosXlsx(u.costoCentavos)],
  ['Gastos', 'dinero', 13, (u) => pesosXlsx(u.gastosCentavos)],
  ['Invertido', 'dinero', 15, (u) => pesosXlsx((u.costoCentavos ?? 0) + (u.gastosCentavos ?? 0))],
  ['Precio mínimo', 'dinero', 15, (u) => pesosXlsx(u.precioMinimoCentavos)],
];
