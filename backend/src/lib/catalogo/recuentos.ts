import { cuantos, haceDias, redondear, texto } from '#shared/formato.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import { afueraDe, diferenciaDe, type LoContado, loQueHay } from '#shared/recuentos.ts';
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
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  decimalDe,
  estaVacio,
  idDelCamino,
  listaDe,
  loEscrito,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { crearRespiro, enTandas, leerPorTandas } from '../nucleo/respiro.ts';
import { loQueEstaAfuera } from './afuera.ts';
import { esaCategoria } from './catalogos.ts';
import {
  activarPerdidas,
  type Causa,
  cantidad,
  controlarStockMaximo,
  fijarStock,
  moverStock,
} from './stock.ts';
import { CODIGO } from './variantes.ts';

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
  /** How many of them have another stock. */
  diferencias: number;
}

export interface ItemRecuento extends LoContado {
  varianteId: number;
  productoId: number;
  nombre: string;
  codigo: string | null;
  unidad: Unidad;
}

export interface DetalleRecuento extends ResumenRecuento {
  /** The counted ones, the last one first, and then some of those still to count. */
  items: ItemRecuento[];
  sinContar: number;
}

// --- Opening and looking -------------------------------------------------------------------------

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
  for (const recuento of recuentos) resumenes.push({ ...recuento, ...(await cuantosTiene(db, recuento.id)) });
  return resumenes;
}

async function cuantosTiene(db: Base, id: number) {
  const variantes = columna<number>(
    db,
    sql`SELECT variante_id FROM recuento_items WHERE recuento_id = ${id}`,
  );
  let diferencias = 0;
  for await (const tanda of enTandas(variantes, 1000)) {
    diferencias +=
      dato<number>(
        db,
        sql`SELECT COUNT(*) FROM recuento_items i JOIN variantes v ON v.id = i.variante_id
            WHERE i.recuento_id = ${id} AND i.variante_id IN ${conjunto(tanda)}
              AND v.stock - i.contado - ${MOVIDO} NOT BETWEEN -${TOLERANCIA} AND i.afuera + ${TOLERANCIA}`,
      ) ?? 0;
  }
  return { contados: variantes.length, diferencias };
}

/** A whole shop's is read in turns while people go on counting, so its figures are taken from its own items. */
export async function detalleRecuento(db: Base, id: number): Promise<DetalleRecuento> {
  const recuento = leerRecuento(db, id);
  const ultimosPrimero = columna<number>(
    db,
    sql`SELECT variante_id FROM recuento_items WHERE recuento_id = ${id} ORDER BY actualizado DESC, rowid DESC`,
  );
  const contados = await leerPorTandas(ultimosPrimero, (ids) => leerItems(db, id, ids));
  const respirar = crearRespiro();
  const { primeros, cuantos: sinContar } = losDemas(db, recuento, contados);
  await respirar();
  return {
    ...recuento,
    contados: contados.length,
    diferencias: contados.filter((i) => diferenciaDe(i) !== 0).length,
    items: contados.concat(primeros),
    sinContar,
  };
}

function losDemas(db: Base, recuento: Recuento, contados: readonly ItemRecuento[]) {
  const faltan = sql`${delSector(recuento)} AND v.id NOT IN ${conjunto(contados.map((i) => i.varianteId))}`;
  const afuera = loQueEstaAfuera(db);
  const primeros = filas<Omit<FilaItem, 'afuera'>>(
    db,
    sql`SELECT ${COLUMNAS_ITEM}, NULL AS contado, 0 AS movido ${faltan} ORDER BY ${ORDEN_DE_GONDOLA} LIMIT ${FALTAN_A_LA_VISTA}`,
  ).map((i) => aItem({ ...i, afuera: afuera.get(i.varianteId) ?? 0 }));
  const sonTodos = primeros.length < FALTAN_A_LA_VISTA;
  return {
    primeros,
    cuantos: sonTodos ? primeros.length : (dato<number>(db, sql`SELECT COUNT(*) ${faltan}`) ?? 0),
  };
}

const FALTAN_A_LA_VISTA = 500;

/** Half of the least quantity that is kept. */
const TOLERANCIA = 0.0005;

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

/**
 * What moved the item `i` after it was counted, by the ledger's order; the day only spares reading all of it. What
 * another count or somebody's correction did is no movement of goods.
 */
const MOVIDO = sql`(
  SELECT TOTAL(cantidad) FROM movimientos_stock
  WHERE variante_id = i.variante_id AND fecha >= i.actualizado AND id > i.desde AND +tipo NOT IN ('recuento', 'ajuste')
    AND (SELECT estado FROM recuentos WHERE id = i.recuento_id) = 'abierto')`;

const COLUMNAS_ITEM = sql`
  v.id AS varianteId, p.id AS productoId, p.nombre AS producto, v.talle, v.color, p.unidad, v.stock, ${CODIGO} AS codigo`;

interface FilaItem {
  varianteId: number;
  productoId: number;
  producto: string;
  talle: string | null;
  color: string | null;
  unidad: string;
  stock: number;
  codigo: string | null;
  contado: number | null;
  movido: number;
  afuera: number;
}

/** Those of the variants that the count has, in that order. */
function leerItems(db: Base, id: number, varianteIds: readonly number[]): ItemRecuento[] {
  return filas<FilaItem>(
    db,
    sql`SELECT ${COLUMNAS_ITEM}, i.contado, ${MOVIDO} AS movido, i.afuera
        FROM json_each(${JSON.stringify(varianteIds)}) buscada
        CROSS JOIN recuento_items i ON i.recuento_id = ${id} AND i.variante_id = buscada.value
        JOIN variantes v ON v.id = i.variante_id JOIN productos p ON p.id = v.producto_id
        ORDER BY buscada.key`,
  ).map(aItem);
}

function aItem(i: FilaItem): ItemRecuento {
  return {
    varianteId: i.varianteId,
    productoId: i.productoId,
    nombre: etiquetaVariante(i.producto, i.talle, i.color),
    codigo: i.codigo,
    unidad: unidadDe(i.unidad),
    sistema: redondear(i.stock),
    contado: i.contado,
    movido: redondear(i.movido),
    afuera: i.afuera,
  };
}

/** What has stock that can be counted. */
export const SE_CUENTA = sql`v.activo = 1 AND p.activo = 1 AND p.controla_stock = 1`;

export const ORDEN_DE_GONDOLA = sql`${alfabetico(sql`p.nombre`)}, v.talle, v.color, v.id`;

/** The articles that a count is about. CROSS JOIN: by way of the products, whose index has them in order. */
export function delSector({ categoriaId }: Recuento): Sql {
  const categoria = categoriaId === null ? sql`` : sql`AND p.categoria_id = ${categoriaId}`;
  return sql`FROM productos p CROSS JOIN variantes v ON v.producto_id = p.id WHERE ${SE_CUENTA} ${categoria}`;
}

function sinContar(recuento: Recuento): Sql {
  return sql`${delSector(recuento)}
    AND v.id NOT IN (SELECT variante_id FROM recuento_items WHERE recuento_id = ${recuento.id})`;
}

// --- Counting ------------------------------------------------------------------------------------

/** One pass of the reader adds 1; in the mode `fijar` the quantity replaces what was counted. */
export function contar(db: Base, id: number, datos: Campos): ItemRecuento {
  return transaccion(db, () => {
    recuentoAbierto(db, id);
    const varianteId =
      datos.varianteId == null
        ? varianteDelCodigo(db, texto(datos.codigo).trim())
        : idDelCamino(datos.varianteId);
    anotarContado(db, id, varianteId, datos);
    return leerItem(db, id, varianteId);
  });
}

/** In a count that is open, inside the caller's transaction. `datos` is {cantidad, modo}. */
export function anotarContado(db: Base, id: number, varianteId: number, datos: Campos): void {
  controlarStockPropio(db, varianteId);
  const fijar = datos.modo === 'fijar';
  const cuanto = !fijar && estaVacio(datos.cantidad) ? 1 : leerContado(datos.cantidad);
  if (Number.isNaN(cuanto)) throw new ErrorUsuario(REVISAR_CONTADO);
  const contado = redondear(cuanto + (fijar ? 0 : (yaContado(db, id, varianteId) ?? 0)));
  controlarStockMaximo(contado, REVISAR_CONTADO);
  // Replaced and not updated: the new row is the newest one even within a millisecond.
  ejecutar(
    db,
    sql`REPLACE INTO recuento_items (recuento_id, variante_id, contado, actualizado, desde, afuera)
        VALUES (${id}, ${varianteId}, ${contado}, ${new Date().toISOString()},
                (SELECT COALESCE(MAX(id), 0) FROM movimientos_stock),
                ${loQueEstaAfuera(db).get(varianteId) ?? 0})`,
  );
}

export const REVISAR_CONTADO = 'Revisá la cantidad.';

/** At one go. */
const MAXIMO_CONTADO = 1_000_000;

/** A counted quantity; NaN when it is none. An empty field is nobody's count, and least of all zero. */
export function leerContado(valor: unknown): number {
  const contado = decimalDe(loEscrito(valor));
  return contado >= 0 && contado <= MAXIMO_CONTADO ? contado : Number.NaN;
}

function varianteDelCodigo(db: Base, codigo: string): number {
  if (!codigo) throw new ErrorUsuario('Pasá el lector o elegí el {producto}.');
  const varianteId = dato<number>(
    db,
    sql`SELECT v.id FROM codigos c JOIN variantes v ON v.id = c.variante_id
        WHERE c.codigo = ${codigo} AND c.activo = 1 AND v.activo = 1`,
  );
  if (varianteId === undefined) {
    throw new ErrorUsuario(
      `No encontramos el código ${codigo}.`,
      'Buscalo por el nombre o cargalo como {producto} nuevo.',
      404,
    );
  }
  return varianteId;
}

/** A case counted as such would end as stock that nobody can sell, and what is inside it as missing. */
function controlarStockPropio(db: Base, varianteId: number): void {
  const producto = fila<{ nombre: string; contiene: 0 | 1 }>(
    db,
    sql`SELECT p.nombre, p.es_kit = 1 OR p.pack_variante_id IS NOT NULL AS contiene
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  if (!producto) throw noEncontrado('ese {producto}');
  if (producto.contiene) {
    throw new ErrorUsuario(`${producto.nombre} no tiene stock propio.`, 'Contá los {productos} que trae.');
  }
}

function yaContado(db: Base, id: number, varianteId: number): number | undefined {
  return dato<number>(
    db,
    sql`SELECT contado FROM recuento_items WHERE recuento_id = ${id} AND variante_id = ${varianteId}`,
  );
}

function leerItem(db: Base, id: number, varianteId: number): ItemRecuento {
  const [item] = leerItems(db, id, [varianteId]);
  if (!item) throw noEncontrado('ese {producto}');
  return item;
}

export function quitarContado(db: Base, id: number, varianteId: number): void {
  recuentoAbierto(db, id);
  ejecutar(db, sql`DELETE FROM recuento_items WHERE recuento_id = ${id} AND variante_id = ${varianteId}`);
}

// --- Closing -------------------------------------------------------------------------------------

interface Correccion {
  varianteId: number;
  real: number;
}

/**
 * Sets the stock to what was counted, whatever was sold in between unless `conMovido` takes it into account;
 * `sinContarEnCero` also empties what nobody found.
 */
export function aplicarRecuento(
  db: Base,
  id: number,
  { sinContarEnCero, conMovido }: Campos,
  autorId: number,
): { ajustados: number } {
  return transaccion(db, () => {
    const recuento = recuentoAbierto(db, id);
    const correcciones = [
      ...diferenciasContadas(db, id, conMovido === true),
      ...(sinContarEnCero === true ? loQueNadieEncontro(db, recuento) : []),
    ];
    if (correcciones.length === 0 && !dato(db, sql`SELECT 1 FROM recuento_items WHERE recuento_id = ${id}`)) {
      throw new ErrorUsuario(
        'Todavía no contaste nada.',
        'Pasá el lector por cada {producto} o escribí la cantidad.',
      );
    }
    const causa: Causa = {
      tipo: 'recuento',
      motivo: `Recuento: ${recuento.nombre}`,
      usuarioId: autorId,
      referencia: referencia(id),
      perdida: true,
    };
    const deltas = correcciones.flatMap(({ varianteId, real }) => {
      const movido = fijarStock(db, varianteId, real, causa);
      return movido ? [{ varianteId, delta: movido.delta }] : [];
    });
    cerrar(db, id, 'aplicado');
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'recuento',
      entidadId: id,
      descripcion: `Aplicó el control de stock "${recuento.nombre}": ${resultado(deltas.length)}`,
      antes: { recuentoId: id, deltas },
    });
    return { ajustados: deltas.length };
  });
}

const referencia = (id: number) => `recuento:${id}` as const;

function resultado(ajustados: number): string {
  if (ajustados === 0) return 'todo coincidía';
  return `corrigió el stock de ${cuantos(ajustados, '{producto}')}`;
}

function diferenciasContadas(db: Base, id: number, conMovido: boolean): Correccion[] {
  const varianteIds = columna<number>(
    db,
    sql`SELECT variante_id FROM recuento_items WHERE recuento_id = ${id} ORDER BY variante_id`,
  );
  return leerItems(db, id, varianteIds).flatMap((item) => {
    const real = loQueHay(item, conMovido);
    if (redondear(real - item.sistema) === 0) return [];
    // While counting, halves may add up; what becomes stock is sold whole.
    cantidad(real, item.unidad, `la cantidad de ${item.nombre}`, true);
    return [{ varianteId: item.varianteId, real }];
  });
}

/** What is in an order or on a truck nobody could find. */
function loQueNadieEncontro(db: Base, recuento: Recuento): Correccion[] {
  const afuera = loQueEstaAfuera(db);
  return filas<{ varianteId: number; stock: number }>(
    db,
    sql`SELECT v.id AS varianteId, v.stock ${sinContar(recuento)} AND v.stock <> 0 ORDER BY v.id`,
  ).flatMap(({ varianteId, stock }) => {
    const real = afueraDe({ contado: 0, sistema: stock, movido: 0, afuera: afuera.get(varianteId) ?? 0 });
    return real === stock ? [] : [{ varianteId, real }];
  });
}

export const deshacerRecuento: Deshacedor = (db, { antes }, quien) => {
  const { recuentoId, deltas } = campos(antes);
  const id = Number(recuentoId);
  const motivo = 'Deshacer recuento';
  const causa: Causa = { tipo: 'recuento', motivo, usuarioId: quien, referencia: referencia(id) };
  for (const { varianteId, delta } of listaDe(deltas)) {
    moverStock(db, Number(varianteId), -Number(delta), causa);
  }
  activarPerdidas(db, sql`referencia = ${referencia(id)}`, false);
  ejecutar(db, sql`UPDATE recuentos SET estado = 'abierto', cerrado = NULL WHERE id = ${id}`);
  return undefined;
};

export function descartarRecuento(db: Base, id: number): void {
  recuentoAbierto(db, id);
  cerrar(db, id, 'descartado');
}

function cerrar(db: Base, id: number, estado: Recuento['estado']): void {
  ejecutar(
    db,
    sql`UPDATE recuentos SET estado = ${estado}, cerrado = ${new Date().toISOString()} WHERE id = ${id}`,
  );
}

// --- What counts found, month by month -----------------------------------------------------------

export interface DiferenciaMensual {
  /** 2026-03 */
  mes: string;
  faltantes: number;
  sobrantes: number;
  costoFaltantesCentavos: number;
  costoSobrantesCentavos: number;
  recuentos: number;
}

/** This month and the 11 before it, the latest first. */
export async function diferenciasPorMes(db: Base): Promise<DiferenciaMensual[]> {
  const hoy = new Date();
  const desde = new Date(hoy.getFullYear(), hoy.getMonth() - 11, 1).toISOString();
  const aplicados = filas<{ id: number; mes: string }>(
    db,
    sql`SELECT id, STRFTIME('%Y-%m', cerrado, 'localtime') AS mes
        FROM recuentos WHERE estado = 'aplicado' AND cerrado >= ${desde} ORDER BY mes DESC`,
  );
  const netos = await netosDe(db, aplicados);
  return [...new Set(aplicados.map((r) => r.mes))].flatMap((mes) => {
    const delMes = aplicados
      .filter((r) => r.mes === mes)
      .map((r) => [...(netos.get(referencia(r.id))?.values() ?? [])]);
    const recuentos = delMes.filter((suyos) => suyos.length > 0).length;
    if (recuentos === 0) return [];
    const [faltan, sobran] = [sumarNetos(delMes, -1), sumarNetos(delMes, 1)];
    return {
      mes,
      faltantes: faltan.cantidad,
      sobrantes: sobran.cantidad,
      costoFaltantesCentavos: faltan.centavos,
      costoSobrantesCentavos: sobran.centavos,
      recuentos,
    };
  });
}

interface Neto {
  cantidad: number;
  costo: number;
}

interface MovimientoDeRecuento extends Neto {
  id: number;
  fecha: string;
  de: string;
  varianteId: number;
}

/** By reference and variant. By its net, a count that was undone and applied again stands for its last result. */
async function netosDe(
  db: Base,
  recuentos: readonly { id: number }[],
): Promise<Map<string, Map<number, Neto>>> {
  const netos = new Map<string, Map<number, Neto>>(recuentos.map(({ id }) => [referencia(id), new Map()]));
  // Not what is undone or applied meanwhile: half of it would be read.
  const tope = dato<number | null>(db, sql`SELECT MAX(id) FROM movimientos_stock`) ?? 0;
  const respirar = crearRespiro();
  let ultimo: { fecha: string; id: number } | undefined = { fecha: '', id: 0 };
  while (ultimo) {
    const tanda: MovimientoDeRecuento[] = filas(
      db,
      sql`SELECT m.id, m.fecha, m.referencia AS de, v.id AS varianteId, m.cantidad, p.costo_centavos AS costo
          FROM movimientos_stock m JOIN variantes v ON v.id = m.variante_id JOIN productos p ON p.id = v.producto_id
          WHERE m.tipo = 'recuento' AND (m.fecha, m.id) > (${ultimo.fecha}, ${ultimo.id}) AND m.id <= ${tope}
          ORDER BY m.fecha, m.id LIMIT 500`,
    );
    for (const { de, varianteId, cantidad, costo } of tanda) {
      const suyos = netos.get(de);
      suyos?.set(varianteId, { cantidad: cantidad + (suyos.get(varianteId)?.cantidad ?? 0), costo });
    }
    ultimo = tanda.at(-1);
    await respirar();
  }
  return netos;
}

/** What was missing (-1), or what was left over (1). */
function sumarNetos(deCadaRecuento: readonly (readonly Neto[])[], signo: -1 | 1) {
  // In thousandths, so that thousands of weights add up exactly.
  let milesimas = 0;
  let valor = 0;
  for (const netos of deCadaRecuento) {
    for (const { cantidad, costo } of netos) {
      const suyas = Math.max(Math.round(cantidad * signo * 1000), 0);
      milesimas += suyas;
      valor += suyas * costo;
    }
  }
  return { cantidad: milesimas / 1000, centavos: Math.round(valor / 1000) };
}
