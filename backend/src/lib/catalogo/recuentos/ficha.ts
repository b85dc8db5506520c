import { haceDias, redondear } from '#shared/formato.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import { diferenciaDe, type LoContado } from '#shared/recuentos.ts';
import type { Base } from '../../../db/conexion.ts';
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
} from '../../../db/sql.ts';
import { type Campos, estaVacio, idDelCamino, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { crearRespiro, enTandas, leerPorTandas } from '../../nucleo/respiro.ts';
import { loApartado, loQueEstaAfuera } from '../afuera.ts';
import { esaCategoria } from '../catalogos.ts';
import { VARIANTE_DICHA } from '../codigos.ts';
import { SIN_DECIR } from '../stock.ts';
import { CODIGO } from '../variantes.ts';
import { vendidoSinSeguir } from '../vendido.ts';
import { cuantosCorrigio, loCorregido } from './diferencias.ts';
import { type Movido, movidoDespuesDeContar, NADA_MOVIDO } from './movido.ts';
import { contadoALaVez, type OtrosRecuentos } from './otros.ts';

/** Stock counts ("control de stock"): what is really on the shelves, and then the stock corrected to it. */

export interface Recuento {
  id: number;
  nombre: string;
  /** What is being counted; null: the whole shop. */
  categoriaId: number | null;
  estado: 'abierto' | 'aplicado' | 'descartado';
  creado: string;
  cerrado: string | null;
}

export interface ResumenRecuento extends Recuento {
  contados: number;
  /** How many articles have another stock; of a closed one, how many it corrected. */
  diferencias: number;
}

export interface ItemRecuento extends LoContado, Movido {
  varianteId: number;
  productoId: number;
  nombre: string;
  codigo: string | null;
  unidad: Unidad;
  /** In the shop, and no more in the stock: they wait for a customer who left a deposit. */
  apartados?: number;
  /** Since when it is being counted: told to whoever counts it, and not of thousands. */
  empezado?: string | null;
}

export interface DetalleRecuento extends ResumenRecuento {
  /** The counted ones, the last one first, and then some of those still to count. */
  items: ItemRecuento[];
  sinContar: number;
}

export function crearRecuento(db: Base, datos: Campos, autorId: number): ResumenRecuento {
  const categoriaId = estaVacio(datos.categoriaId) ? null : idDelCamino(datos.categoriaId);
  const sector =
    categoriaId === null
      ? 'Todo el local'
      : dato<string>(db, sql`SELECT nombre FROM categorias WHERE id = ${categoriaId}`);
  if (sector === undefined) throw noEncontrado(esaCategoria(db));
  const { id } = ejecutar(
    db,
    sql`INSERT INTO recuentos (nombre, categoria_id, creado, usuario_id)
        VALUES (${textoOpcional(datos.nombre, 60) ?? sector}, ${categoriaId}, ${new Date().toISOString()},
                ${autorId})`,
  );
  return { ...leerRecuento(db, id), contados: 0, diferencias: 0 };
}

const DIAS_A_LA_VISTA = 60;

/** The open ones, and what was closed lately. */
export async function listarRecuentos(db: Base): Promise<ResumenRecuento[]> {
  const recuentos = filas<Recuento>(
    db,
    sql`SELECT ${COLUMNAS_RECUENTO} FROM recuentos WHERE estado = 'abierto' OR cerrado >= ${haceDias(DIAS_A_LA_VISTA)}
        ORDER BY estado = 'abierto' DESC, id DESC LIMIT 50`,
  );
  const resumenes: ResumenRecuento[] = [];
  for (const recuento of recuentos) resumenes.push({ ...recuento, ...(await cuantosTiene(db, recuento)) });
  return resumenes;
}

async function cuantosTiene(db: Base, { id, estado }: Recuento) {
  const variantes = columna<number>(
    db,
    sql`SELECT variante_id FROM recuento_items WHERE recuento_id = ${id}`,
  );
  const contados = variantes.length;
  if (estado !== 'abierto') return { contados, diferencias: cuantosCorrigio(db, id) };
  let diferencias = 0;
  for await (const tanda of enTandas(variantes, 1000)) {
    const movidos = movidoDespuesDeContar(db, id, tanda);
    const { quietos, otros } = losQuietos(db, id, tanda, [...movidos.keys()]);
    diferencias += quietos + leerItems(db, id, otros).filter((i) => diferenciaDe(i) !== 0).length;
  }
  return { contados, diferencias };
}

/** How many of thousands have another stock, where nothing moved nor is out; the others are looked at one by one. */
function losQuietos(db: Base, id: number, varianteIds: readonly number[], movidos: readonly number[]) {
  const suyos = sql`
    FROM recuento_items i JOIN variantes v ON v.id = i.variante_id JOIN productos p ON p.id = v.producto_id
    WHERE i.recuento_id = ${id} AND i.variante_id IN ${conjunto(varianteIds)}`;
  const seMiran = sql`(i.afuera > 0 OR p.controla_stock = 0 OR v.id IN ${conjunto(movidos)})`;
  return {
    otros: columna<number>(db, sql`SELECT v.id ${suyos} AND ${seMiran}`),
    quietos:
      dato<number>(
        db,
        sql`SELECT COUNT(*) ${suyos} AND NOT ${seMiran} AND ABS(v.stock - i.contado) > ${TOLERANCIA}`,
      ) ?? 0,
  };
}

/** Half of the least quantity that is kept. */
const TOLERANCIA = 0.0005;

/** A whole shop's is read in turns while people go on counting, so its figures are taken from its own items. */
export async function detalleRecuento(db: Base, id: number): Promise<DetalleRecuento> {
  const recuento = leerRecuento(db, id);
  const ultimosPrimero = columna<number>(
    db,
    sql`SELECT variante_id FROM recuento_items WHERE recuento_id = ${id} ORDER BY actualizado DESC, rowid DESC`,
  );
  const corregidos = recuento.estado === 'abierto' ? undefined : await loCorregido(db, id);
  // What it set to 0 without a count belongs to what it found.
  const todos = new Set([...ultimosPrimero, ...(corregidos?.keys() ?? [])]);
  const leidos = await leerPorTandas([...todos], (ids) => leerItems(db, id, ids, corregidos));
  const respirar = crearRespiro();
  const contados = leidos.filter((i) => i.contado !== null);
  const items = corregidos ? leidos : contados;
  const { primeros, cuantos: sinContar } = losDemas(db, recuento, contados);
  await respirar();
  return {
    ...recuento,
    contados: contados.length,
    diferencias: items.filter((i) => diferenciaDe(i) !== 0).length,
    items: items.concat(corregidos ? primeros.filter((i) => !corregidos.has(i.varianteId)) : primeros),
    sinContar,
  };
}

export function otrosRecuentos(db: Base, id: number): OtrosRecuentos {
  const recuento = leerRecuento(db, id);
  return contadoALaVez(db, recuento, columna<number>(db, sql`SELECT v.id ${sinContar(recuento)}`));
}

function losDemas(db: Base, recuento: Recuento, contados: readonly ItemRecuento[]) {
  const faltan = sql`${delSector(recuento)} AND v.id NOT IN ${conjunto(contados.map((i) => i.varianteId))}`;
  const [afuera, apartados] = [loQueEstaAfuera(db), loApartado(db)];
  const primeros = filas<Omit<FilaItem, 'afuera'>>(
    db,
    sql`SELECT ${COLUMNAS_ITEM}, NULL AS contado ${faltan}
        ORDER BY ${ORDEN_DE_GONDOLA} LIMIT ${FALTAN_A_LA_VISTA}`,
  ).map((i) =>
    aItem(db, { ...i, afuera: afuera.get(i.varianteId) ?? 0, apartados: apartados.get(i.varianteId) }),
  );
  const sonTodos = primeros.length < FALTAN_A_LA_VISTA;
  return {
    primeros,
    cuantos: sonTodos ? primeros.length : (dato<number>(db, sql`SELECT COUNT(*) ${faltan}`) ?? 0),
  };
}

const FALTAN_A_LA_VISTA = 500;

/** The count, as long as it can still be changed. */
export function recuentoAbierto(db: Base, id: number): Recuento {
  const recuento = leerRecuento(db, id);
  if (recuento.estado !== 'abierto') throw new ErrorUsuario('Este control de stock ya está cerrado.');
  return recuento;
}

const COLUMNAS_RECUENTO = sql`id, nombre, categoria_id AS categoriaId, estado, creado, cerrado`;

function leerRecuento(db: Base, id: number): Recuento {
  const recuento = fila<Recuento>(db, sql`SELECT ${COLUMNAS_RECUENTO} FROM recuentos WHERE id = ${id}`);
  if (!recuento) throw noExiste();
  return recuento;
}

const noExiste = () => noEncontrado('ese control de stock');

const COLUMNAS_ITEM = sql`
  v.id AS varianteId, p.id AS productoId, p.nombre AS producto, v.talle, v.color, p.unidad, v.stock,
  p.controla_stock = 0 AND p.es_kit = 0 AND p.pack_variante_id IS NULL AS empieza,
  ${SIN_DECIR} AS sinDecir, ${CODIGO} AS codigo`;

interface FilaItem {
  varianteId: number;
  productoId: number;
  producto: string;
  talle: string | null;
  color: string | null;
  unidad: string;
  stock: number;
  empieza: 0 | 1;
  sinDecir: 0 | 1;
  codigo: string | null;
  contado: number | null;
  afuera: number;
  apartados?: number | undefined;
}

/** In that order. `corregidos` is what the count found, once it is closed. */
export function leerItems(
  db: Base,
  id: number,
  varianteIds: readonly number[],
  corregidos?: ReadonlyMap<number, number>,
): ItemRecuento[] {
  const movidos = corregidos ? undefined : movidoDespuesDeContar(db, id, varianteIds);
  const apartados = corregidos ? undefined : loApartado(db);
  return filas<FilaItem>(
    db,
    sql`SELECT ${COLUMNAS_ITEM}, i.contado, COALESCE(i.afuera, 0) AS afuera
        FROM json_each(${JSON.stringify(varianteIds)}) buscada
        CROSS JOIN variantes v ON v.id = buscada.value JOIN productos p ON p.id = v.producto_id
        LEFT JOIN recuento_items i ON i.recuento_id = ${id} AND i.variante_id = v.id
        ORDER BY buscada.key`,
  ).map((i) => ({
    ...aItem(db, { ...i, apartados: apartados?.get(i.varianteId) }, movidos?.get(i.varianteId)),
    ...(corregidos && { corregido: corregidos.get(i.varianteId) ?? 0 }),
  }));
}

function aItem(db: Base, i: FilaItem, movido = NADA_MOVIDO): ItemRecuento {
  return {
    varianteId: i.varianteId,
    productoId: i.productoId,
    nombre: etiquetaVariante(i.producto, i.talle, i.color),
    codigo: i.codigo,
    unidad: unidadDe(i.unidad),
    sistema: redondear(i.stock),
    contado: i.contado,
    afuera: i.afuera,
    ...(i.apartados && { apartados: i.apartados }),
    ...(i.empieza && { empieza: true }),
    ...(i.sinDecir &&
      i.afuera > 0 && { sinDecir: { vendidos: i.empieza ? vendidoSinSeguir(db, i.varianteId) : 0 } }),
    ...movido,
  };
}

/**
 * What has stock that can be counted, or may have: of what was loaded at the till nobody has decided it yet. What stands
 * without a size, where the product has them, only while there is some.
 */
export const SE_CUENTA = sql`
  v.activo = 1 AND p.activo = 1
  AND (p.controla_stock = 1 OR (p.para_completar = 1 AND p.es_kit = 0 AND p.pack_variante_id IS NULL))
  AND (v.stock <> 0 OR ${VARIANTE_DICHA} = v.id)`;

export const ORDEN_DE_GONDOLA = sql`${alfabetico(sql`p.nombre`)}, v.talle, v.color, v.id`;

/** The articles that a count is about. CROSS JOIN: by way of the products, whose index has them in order. */
export function delSector({ categoriaId }: Recuento): Sql {
  const categoria = categoriaId === null ? sql`` : sql`AND p.categoria_id = ${categoriaId}`;
  return sql`FROM productos p CROSS JOIN variantes v ON v.producto_id = p.id WHERE ${SE_CUENTA} ${categoria}`;
}

export function sinContar(recuento: Recuento): Sql {
  return sql`${delSector(recuento)}
    AND v.id NOT IN (SELECT variante_id FROM recuento_items WHERE recuento_id = ${recuento.id})`;
}
