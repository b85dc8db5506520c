import { cuantos, haceDias, redondear, texto } from '#shared/formato.ts';
import { cuantoLeyo, etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import {
  afueraDe,
  diferenciaDe,
  type LoContado,
  loQueHay,
  movidoDespues,
  quizasYaEstaba,
} from '#shared/recuentos.ts';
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
import { type Control, type Deshacedor, enPieDespuesDe, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  decimalDe,
  estaVacio,
  idDe,
  idDelCamino,
  idsDe,
  listaDe,
  loEscrito,
  numeroDe,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { crearRespiro, enTandas, leerPorTandas } from '../nucleo/respiro.ts';
import { loQueEstaAfuera } from './afuera.ts';
import { esaCategoria } from './catalogos.ts';
import { VARIANTE_DICHA } from './codigos.ts';
import { contadoALaVez, contadoEn, type OtrosRecuentos } from './contadoALaVez.ts';
import { controlarStockPropio, decirCuantosHay, deshacerSeguidos, llevaSuStock } from './cuantosHay.ts';
import {
  entroDesde,
  type Movido,
  movidoDespuesDeContar,
  NADA_MOVIDO,
  vistoDespues,
} from './movidoDespues.ts';
import { queDice } from './productos/leerCodigo.ts';
import { cuantosCorrigio, loCorregido } from './recuentosCerrados.ts';
import { dondeEstaAhora } from './salidas.ts';
import {
  type Causa,
  cantidad,
  controlarStockMaximo,
  type Dicho,
  decirStock,
  desdecir,
  dichoDespues,
  explicar,
  leerDichos,
  leerStock,
  moverStock,
  referenciaRecuento,
  SIN_DECIR,
  seDijo,
} from './stock.ts';
import { CODIGO, nombreVariante, precioDeVariante } from './variantes.ts';
import { anotarLoVendidoDesde } from './vendido.ts';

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
  /** Since when it is being counted: told to whoever counts it, and not of thousands. */
  empezado?: string | null;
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
  const afuera = loQueEstaAfuera(db);
  const primeros = filas<Omit<FilaItem, 'afuera'>>(
    db,
    sql`SELECT ${COLUMNAS_ITEM}, NULL AS contado ${faltan}
        ORDER BY ${ORDEN_DE_GONDOLA} LIMIT ${FALTAN_A_LA_VISTA}`,
  ).map((i) => aItem({ ...i, afuera: afuera.get(i.varianteId) ?? 0 }));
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
}

/** In that order. `corregidos` is what the count found, once it is closed. */
function leerItems(
  db: Base,
  id: number,
  varianteIds: readonly number[],
  corregidos?: ReadonlyMap<number, number>,
): ItemRecuento[] {
  const movidos = corregidos ? undefined : movidoDespuesDeContar(db, id, varianteIds);
  return filas<FilaItem>(
    db,
    sql`SELECT ${COLUMNAS_ITEM}, i.contado, COALESCE(i.afuera, 0) AS afuera
        FROM json_each(${JSON.stringify(varianteIds)}) buscada
        CROSS JOIN variantes v ON v.id = buscada.value JOIN productos p ON p.id = v.producto_id
        LEFT JOIN recuento_items i ON i.recuento_id = ${id} AND i.variante_id = v.id
        ORDER BY buscada.key`,
  ).map((i) => ({
    ...aItem(i, movidos?.get(i.varianteId)),
    ...(corregidos && { corregido: corregidos.get(i.varianteId) ?? 0 }),
  }));
}

function aItem(i: FilaItem, movido = NADA_MOVIDO): ItemRecuento {
  return {
    varianteId: i.varianteId,
    productoId: i.productoId,
    nombre: etiquetaVariante(i.producto, i.talle, i.color),
    codigo: i.codigo,
    unidad: unidadDe(i.unidad),
    sistema: redondear(i.stock),
    contado: i.contado,
    afuera: i.afuera,
    ...(i.empieza && { empieza: true }),
    ...(i.sinDecir && i.afuera > 0 && { sinDecir: true }),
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

function sinContar(recuento: Recuento): Sql {
  return sql`${delSector(recuento)}
    AND v.id NOT IN (SELECT variante_id FROM recuento_items WHERE recuento_id = ${recuento.id})`;
}

// --- Counting ------------------------------------------------------------------------------------

/** One pass of the reader adds 1, or what a scale's label weighs; in the mode `fijar` the quantity replaces what was counted. */
export function contar(db: Base, id: number, datos: Campos): ItemRecuento {
  return transaccion(db, () => {
    recuentoAbierto(db, id);
    const { varianteId, cantidad } =
      datos.varianteId == null
        ? leerPasada(db, texto(datos.codigo).trim())
        : { varianteId: idDelCamino(datos.varianteId) };
    anotarContado(db, id, varianteId, datos, cantidad);
    return leerItem(db, id, varianteId);
  });
}

/**
 * In a count that is open, inside the caller's transaction. `datos` is {cantidad, modo, sigue, empezado}: what is added
 * to a count, or with `sigue` stands for it, goes on from its first pass, and what moved since then concerns it all.
 */
export function anotarContado(
  db: Base,
  id: number,
  varianteId: number,
  datos: Campos,
  deUnaPasada = 1,
): void {
  controlarStockPropio(db, varianteId);
  const fijar = datos.modo === 'fijar';
  const cuanto = !fijar && estaVacio(datos.cantidad) ? deUnaPasada : leerContado(datos.cantidad);
  if (Number.isNaN(cuanto)) throw new ErrorUsuario(REVISAR_CONTADO);
  const sigue = !fijar || datos.sigue === true;
  const llevaba = sigue ? yaContado(db, id, varianteId) : undefined;
  // Somebody else counted it since, and closed that: it starts anew.
  const antes = llevaba?.vistoDespues ? undefined : llevaba;
  const contado = redondear(cuanto + (fijar ? 0 : (antes?.contado ?? 0)));
  controlarStockMaximo(contado, REVISAR_CONTADO);
  if (!llevaba) seguirlo(db, id, varianteId);
  const { empezado, desde, afuera } = antes ?? alContar(db, varianteId, datos.empezado);
  // It is typed later: nobody followed what keeps no stock until then.
  if (!llevaba && empezado && !estaVacio(datos.empezado) && !llevaSuStock(db, varianteId)) {
    anotarLoVendidoDesde(db, varianteId, empezado);
  }
  // Replaced and not updated: the new row is the newest one even within a millisecond.
  ejecutar(
    db,
    sql`REPLACE INTO recuento_items (recuento_id, variante_id, contado, actualizado, empezado, desde, afuera)
        VALUES (${id}, ${varianteId}, ${contado}, ${new Date().toISOString()}, ${empezado}, ${desde}, ${afuera})`,
  );
}

/** From here on its stock is followed, also of what keeps none. */
function seguirlo(db: Base, id: number, varianteId: number): void {
  ejecutar(
    db,
    sql`INSERT OR IGNORE INTO recuento_items (recuento_id, variante_id, contado, actualizado)
        VALUES (${id}, ${varianteId}, 0, '')`,
  );
}

interface AlContar {
  empezado: string | null;
  /** The last line of the stock's ledger. */
  desde: number | null | Sql;
  afuera: number;
}

/** How things stand while it is counted, or stood at the instant `dicho`. */
function alContar(db: Base, varianteId: number, dicho: unknown): AlContar {
  const ahora = Date.now();
  const instante = estaVacio(dicho) ? ahora : Math.min(Date.parse(texto(dicho)) || ahora, ahora);
  const empezado = new Date(instante).toISOString();
  const anteriores =
    instante < ahora ? sql`WHERE variante_id = ${varianteId} AND fecha < ${empezado}` : sql``;
  return {
    empezado,
    desde: sql`(SELECT COALESCE(MAX(id), 0) FROM movimientos_stock ${anteriores})`,
    afuera: loQueEstaAfuera(db, empezado).get(varianteId) ?? 0,
  };
}

export const REVISAR_CONTADO = 'Revisá la cantidad.';

/** At one go. */
const MAXIMO_CONTADO = 1_000_000;

/** A counted quantity; NaN when it is none. An empty field is nobody's count, and least of all zero. */
export function leerContado(valor: unknown): number {
  const contado = decimalDe(loEscrito(valor));
  return contado >= 0 && contado <= MAXIMO_CONTADO ? contado : Number.NaN;
}

function leerPasada(db: Base, codigo: string): { varianteId: number; cantidad?: number } {
  if (!codigo) throw new ErrorUsuario('Pasá el lector o elegí el {producto}.');
  const dicho = queDice(db, codigo);
  if (!dicho) {
    throw new ErrorUsuario(
      `No encontramos el código ${codigo}.`,
      'Buscalo por el nombre o cargalo como {producto} nuevo.',
      404,
    );
  }
  const { varianteId, balanza } = dicho;
  if (varianteId === null) {
    throw new ErrorUsuario(`El código ${codigo} es de varios talles o colores.`, 'Elegí cuál contaste.');
  }
  const { unidad } = nombreVariante(db, varianteId);
  return { varianteId, cantidad: cuantoLeyo(balanza, unidad, precioDeVariante(db, varianteId) ?? 0) };
}

function yaContado(db: Base, id: number, varianteId: number) {
  return fila<AlContar & { contado: number; desde: number | null; vistoDespues: 0 | 1 }>(
    db,
    sql`SELECT contado, empezado, desde, afuera, ${vistoDespues(sql`i.variante_id`, sql`i.empezado`)} AS vistoDespues
        FROM recuento_items i
        WHERE recuento_id = ${id} AND variante_id = ${varianteId}`,
  );
}

function leerItem(db: Base, id: number, varianteId: number): ItemRecuento {
  const [item] = leerItems(db, id, [varianteId]);
  if (!item) throw noEncontrado('ese {producto}');
  return { ...item, empezado: yaContado(db, id, varianteId)?.empezado ?? null };
}

export function quitarContado(db: Base, id: number, varianteId: number): void {
  recuentoAbierto(db, id);
  ejecutar(db, sql`DELETE FROM recuento_items WHERE recuento_id = ${id} AND variante_id = ${varianteId}`);
}

// --- Closing -------------------------------------------------------------------------------------

interface Correccion extends Dicho {
  /** The system has another stock, or none. */
  corrige: boolean;
  /** So many stood beside what other counts have. */
  seSuman?: number;
  /** Somebody looked later, and knows better. */
  superado?: boolean;
}

/**
 * Sets the stock to what was counted, whatever was sold in between unless `conMovido` takes it into account, with
 * `dudas` as [{varianteId, dudoso, yaEstaba}] for what may have been counted already. What the counts `enOtroLugar` found
 * comes on top; `sinContarEnCero` also empties what nobody found.
 */
export function aplicarRecuento(
  db: Base,
  id: number,
  { sinContarEnCero, conMovido, dudas, enOtroLugar }: Campos,
  autorId: number,
): { ajustados: number } {
  return transaccion(db, () => {
    const recuento = recuentoAbierto(db, id);
    const correcciones = [
      ...loQueContaron(db, id, conMovido === true && listaDe(dudas), idsDe(enOtroLugar)),
      ...(sinContarEnCero === true ? loQueNadieEncontro(db, recuento, conMovido === true) : []),
    ];
    if (correcciones.length === 0) {
      throw new ErrorUsuario(
        'Todavía no contaste nada.',
        'Pasá el lector por cada {producto} o escribí la cantidad.',
      );
    }
    const causa: Causa = {
      tipo: 'recuento',
      motivo: `Recuento: ${recuento.nombre}`,
      usuarioId: autorId,
      referencia: referenciaRecuento(id),
      perdida: true,
    };
    const ajustados = correcciones.filter((c) => c.corrige).length;
    const mudados = correcciones.filter((c) => dondeEstaAhora(db, c.varianteId, 1).length > 0);
    const enSuLugar = correcciones.filter((c) => !mudados.includes(c) && !c.superado);
    const sumados = sumarALosOtros(db, enSuLugar, idsDe(enOtroLugar), autorId);
    const { seguidos } = decirCuantosHay(db, enSuLugar, causa);
    // As many more, or less, where they are by now: what else is there was counted by itself.
    for (const { varianteId, real, instante } of mudados) {
      const delta = redondear(real - leerStock(db, varianteId));
      if (delta !== 0) moverStock(db, varianteId, delta, causa);
      decirStock(db, { varianteId, real: leerStock(db, varianteId), instante }, causa);
    }
    cerrar(db, id, 'aplicado');
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'recuento',
      entidadId: id,
      descripcion: `Aplicó el control de stock "${recuento.nombre}": ${resultado(ajustados)}`,
      antes: { recuentoId: id, seguidos, sumados },
    });
    return { ajustados };
  });
}

function resultado(ajustados: number): string {
  if (ajustados === 0) return 'todo coincidía';
  return `corrigió el stock de ${cuantos(ajustados, '{producto}')}`;
}

function loQueContaron(
  db: Base,
  id: number,
  dudas: readonly Campos[] | false,
  enOtroLugar: readonly number[],
): Correccion[] {
  const items = new Map(
    filas<{ varianteId: number; empezado: string | null; superado: 0 | 1 }>(
      db,
      sql`SELECT variante_id AS varianteId, empezado, ${vistoDespues(sql`i.variante_id`, sql`i.empezado`)} AS superado
          FROM recuento_items i WHERE recuento_id = ${id} ORDER BY variante_id`,
    ).map((i) => [i.varianteId, i]),
  );
  const respuestas = new Map((dudas || []).map((duda) => [duda.varianteId, duda]));
  const seSuman = new Set(
    columna<number>(
      db,
      sql`SELECT i.variante_id FROM recuentos r JOIN recuento_items i ON i.recuento_id = r.id
          WHERE r.id IN ${conjunto(enOtroLugar)} AND r.estado = 'aplicado'`,
    ),
  );
  return leerItems(db, id, [...items.keys()]).map((item) => {
    const despues = dudas && movidoDespues(item, yaEstaba(item, respuestas.get(item.varianteId)));
    const contado = dudas ? loQueHay(item, despues || 0) : redondear((item.contado ?? 0) + afueraDe(item));
    const seSuma = seSuman.has(item.varianteId) ? (item.contado ?? 0) : undefined;
    const real = seSuma === undefined ? contado : redondear(item.sistema + seSuma);
    const corrige = item.empieza === true || redondear(real - item.sistema) !== 0;
    // While counting, halves may add up; what becomes stock is sold whole.
    if (corrige) cantidad(real, item.unidad, `la cantidad de ${item.nombre}`, true);
    const { empezado, superado } = items.get(item.varianteId) ?? {};
    return {
      ...{ varianteId: item.varianteId, real, corrige, instante: empezado ?? undefined },
      ...(seSuma && { seSuman: seSuma }),
      superado: superado === 1 && dudas !== false && seSuma === undefined,
    };
  });
}

interface Sumado {
  varianteId: number;
  /** The count that has it beside its own. */
  referencia: string;
  cantidad: number;
}

/** What stood in another place was never missing where somebody else had counted: those who missed most have it first. */
function sumarALosOtros(
  db: Base,
  correcciones: readonly Correccion[],
  otros: readonly number[],
  usuarioId: number,
): Sumado[] {
  const suyas = conjunto(otros.map(referenciaRecuento));
  return correcciones.flatMap(({ varianteId, seSuman: quedan = 0 }) => {
    const dichos = leerDichos(db, sql`d.variante_id = ${varianteId} AND d.referencia IN ${suyas}`);
    return dichos
      .toSorted((a, b) => a.neto - b.neto)
      .flatMap((dicho, i) => {
        const cantidad = i === dichos.length - 1 ? quedan : Math.min(quedan, Math.max(0, -dicho.neto));
        if (cantidad === 0) return [];
        quedan = redondear(quedan - cantidad);
        explicar(db, dicho, -cantidad, usuarioId);
        return [{ varianteId, referencia: dicho.referencia, cantidad }];
      });
  });
}

/** Only whoever counted knows, and more may have been entered since they were asked. */
function yaEstaba(item: ItemRecuento, respuesta: Campos | undefined): boolean {
  if (item.dudoso && (respuesta ? respuesta.dudoso !== item.dudoso : quizasYaEstaba(item))) {
    throw new ErrorUsuario(
      `Después de contar ${item.nombre} se anotaron cambios en su stock.`,
      'Decí si ya estaban cuando lo contaste.',
      409,
    );
  }
  return respuesta?.yaEstaba === true;
}

/**
 * What is in an order or on a truck nobody could find, and what came in while people counted they may have passed by.
 * What another count has, or had when it was closed since this one began, isn't missing, nor what was said otherwise.
 */
function loQueNadieEncontro(db: Base, recuento: Recuento, conMovido: boolean): Correccion[] {
  const deOtros = contadoEn(
    db,
    recuento.id,
    sql`(otro.estado = 'abierto' OR otro.estado = 'aplicado' AND otro.cerrado >= ${recuento.creado})`,
  );
  const nadie = sql`${sinContar(recuento)} AND p.controla_stock = 1 AND v.stock <> 0
    AND v.id NOT IN ${conjunto(deOtros.map((c) => c.varianteId))}
    ${conMovido ? sql`AND NOT ${seDijo(sql`v.id`, sql`d.instante >= ${recuento.creado}`)}` : sql``}`;
  const afuera = loQueEstaAfuera(db);
  const entro = conMovido ? entroDesde(db, recuento.creado, nadie) : undefined;
  return filas<{ varianteId: number; stock: number }>(
    db,
    sql`SELECT v.id AS varianteId, v.stock ${nadie} ORDER BY v.id`,
  ).flatMap(({ varianteId, stock }) => {
    const real = loQueHay({
      contado: Math.max(0, entro?.get(varianteId) ?? 0),
      sistema: stock,
      movido: 0,
      afuera: afuera.get(varianteId) ?? 0,
    });
    return real === stock ? [] : [{ varianteId, real, corrige: true, sinVer: true }];
  });
}

/** Whoever found more in another place went by what this one had found: closed anew, it would be there twice. */
export const siNadieSeSumo: Control = (db, { id, entidadId }) => {
  const otro = dato<string>(
    db,
    sql`SELECT (SELECT nombre FROM recuentos WHERE id = entidad_id) FROM ${enPieDespuesDe(id, 'recuento')}
          AND EXISTS (SELECT 1 FROM json_each(antes, '$.sumados') sumado
                      WHERE sumado.value ->> 'referencia' = ${referenciaRecuento(Number(entidadId))})`,
  );
  if (otro === undefined) return;
  throw new ErrorUsuario(`Lo que encontró "${otro}" se sumó a este control.`, `Deshacé primero "${otro}".`);
};

export const deshacerRecuento: Deshacedor = (db, { antes, fecha }, quien) => {
  const { recuentoId, seguidos, sumados } = campos(antes);
  const id = Number(recuentoId);
  const motivo = 'Deshacer recuento';
  desdecir(db, referenciaRecuento(id), { motivo, usuarioId: quien, ocurrio: fecha });
  for (const { varianteId, referencia, cantidad } of listaDe(sumados)) {
    const [dicho] = leerDichos(
      db,
      sql`d.variante_id = ${idDe(varianteId)} AND d.referencia = ${texto(referencia)}`,
    );
    if (!dicho) continue;
    const despues = dichoDespues(db, dicho.varianteId, fecha);
    explicar(db, dicho, numeroDe(cantidad), quien);
    if (despues) explicar(db, despues, -numeroDe(cantidad), quien);
  }
  ejecutar(db, sql`UPDATE recuentos SET estado = 'abierto', cerrado = NULL WHERE id = ${id}`);
  const siguen = deshacerSeguidos(db, seguidos, motivo, quien).length;
  return siguen > 0 ? `${siguen} siguen llevando stock porque se contaron después` : undefined;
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
