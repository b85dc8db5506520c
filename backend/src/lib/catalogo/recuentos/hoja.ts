/*
 * Turns an open count into a numbered paper sheet, reads lines from its photo back into articles,
 * and puts the lines somebody confirmed into the count. The numbers kept in recuento_hoja tie the
 * steps together: printing gives them out, and a read line is looked up by its number first, then
 * by code, remembered writing and name. Reading only proposes articles; quantities reach the count
 * through cargarLeido alone. That step also stores in recuento_equivalencias what a writing meant,
 * which later readings consult. The functions that print, read a photo and load each ask for an
 * open count before they do their work.
 */
import { leerNumero, normalizarBusqueda, redondear, texto } from '#shared/formato.ts';
import { HOJA_RECUENTO_MAXIMO } from '#shared/limites.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, dato, ejecutar, fila, filas, sql, transaccion } from '../../../db/sql.ts';
import { pedirLectura } from '../../archivos/lectura.ts';
import { type Campos, campos, decimalDe, idDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { crearRespiro, type Respiro } from '../../nucleo/respiro.ts';
import { VARIANTE_DICHA } from '../codigos.ts';
import { PARECIDO_MINIMO, parecido, parecidoEntre, prepararTexto, type TextoPreparado } from '../parecido.ts';
import { queDice } from '../productos/leerCodigo.ts';
import { controlarStockMaximo } from '../stock.ts';
import { CODIGO } from '../variantes.ts';
import { anotarContado, leerContado, REVISAR_CONTADO } from './contar.ts';
import { delSector, ORDEN_DE_GONDOLA, type Recuento, recuentoAbierto, SE_CUENTA } from './ficha.ts';

/** Counting on paper: the sheet that is printed, and its photo read back into the count. */

// --- The sheet -----------------------------------------------------------------------------------

export interface HojaRecuento {
  nombre: string;
  creado: string;
  renglones: { numero: number; varianteId: number; nombre: string; codigo: string | null; unidad: Unidad }[];
}

/** Printed again, every article keeps its number: half of the shop may be counted on the first print. */
export function hojaRecuento(db: Base, id: number): HojaRecuento {
  // Checking that the count is open and giving out numbers share one transaction: a closed count
  // gets no numbers, and an insert that fails leaves no sheet numbered by half.
  const recuento = transaccion(db, () => {
    const abierto = recuentoAbierto(db, id);
    numerarNuevos(db, abierto);
    return abierto;
  });
  // Rows come from the numbers given out, not from the sector. An article that was deactivated
  // keeps its row but isn't printed, so the sheet may jump from 1 to 3.
  const renglones = filas<
    FilaNombre & { numero: number; varianteId: number; unidad: string; codigo: string | null }
  >(
    db,
    sql`SELECT h.numero, v.id AS varianteId, p.nombre AS producto, v.talle, v.color, p.unidad, ${CODIGO} AS codigo
        FROM recuento_hoja h JOIN variantes v ON v.id = h.variante_id JOIN productos p ON p.id = v.producto_id
        WHERE h.recuento_id = ${id} AND v.activo = 1 AND p.activo = 1 ORDER BY h.numero`,
  );
  if (renglones.length === 0) {
    throw new ErrorUsuario('En este sector no hay {productos} que controlen stock.');
  }
  return {
    nombre: recuento.nombre,
    creado: recuento.creado,
    renglones: renglones.map(({ numero, varianteId, codigo, unidad, ...nombre }) => ({
      numero,
      varianteId,
      nombre: nombreDe(nombre),
      codigo,
      unidad: unidadDe(unidad),
    })),
  };
}

interface FilaNombre {
  producto: string;
  talle: string | null;
  color: string | null;
}

/**
 * The printed sheet, the matching and the suggestions all build the name here, so a written line
 * is compared with the same words that were printed.
 */
const nombreDe = ({ producto, talle, color }: FilaNombre) => etiquetaVariante(producto, talle, color);

function numerarNuevos(db: Base, recuento: Recuento): void {
  const { id } = recuento;
  // MAX over no rows is NULL, so a count without a sheet starts from 0 and its first number is 1.
  const ultimo =
    dato<number | null>(db, sql`SELECT MAX(numero) FROM recuento_hoja WHERE recuento_id = ${id}`) ?? 0;
  // Shelf order rules only among the new articles, which go after the last number given. Math.max
  // matters because SQLite takes a negative LIMIT as no limit at all: with a maximum of 500, a
  // last number of 498 leaves room for 2, and one of 500 or more for none.
  const nuevos = columna<number>(
    db,
    sql`SELECT v.id ${delSector(recuento)}
          AND v.id NOT IN (SELECT variante_id FROM recuento_hoja WHERE recuento_id = ${id})
        ORDER BY ${ORDEN_DE_GONDOLA} LIMIT ${Math.max(0, HOJA_RECUENTO_MAXIMO - ultimo)}`,
  );
  // The index starts at 0: after a last number of 40, the first new article gets 41.
  for (const [i, varianteId] of nuevos.entries()) {
    ejecutar(
      db,
      sql`INSERT INTO recuento_hoja (recuento_id, numero, variante_id)
          VALUES (${id}, ${ultimo + i + 1}, ${varianteId})`,
    );
  }
}

// --- Its photo -----------------------------------------------------------------------------------

/** How a written line was recognised. */
type Como = 'numero' | 'codigo' | 'recordado' | 'nombre';

export interface ArticuloLeido {
  varianteId: number;
  nombre: string;
  unidad: Unidad;
  sistema: number;
  /**
   * null while the open count has nothing of this article, which is not the same as a counted 0.
   */
  contado: number | null;
}

export interface RenglonLeido {
  /** Its place in the reading, from 1. */
  fila: number;
  numero: number | null;
  texto: string;
  /** null when nobody could read it. */
  cantidad: number | null;
  /**
   * When this is null, the suggestions may offer candidates; once an article is recognised they
   * stay empty.
   */
  articulo: Reconocido | null;
  sugerencias: ArticuloLeido[];
}

export interface LecturaRecuento {
  archivo: string;
  /**
   * Handed on from the reader's answer as it came, without looking into it.
   */
  cupo: unknown;
  renglones: RenglonLeido[];
}

/** `datos` is what `pedirLectura` sends. The count itself doesn't change. */
export async function leerFotoRecuento(db: Base, id: number, datos: Campos): Promise<LecturaRecuento> {
  if (!texto(datos.archivo) || !texto(datos.nombre)) throw new ErrorUsuario('Elegí la foto o el PDF.');
  // Asked before the reading is requested, so a closed count fails without sending the photo.
  recuentoAbierto(db, id);
  const { cuerpo, nombre } = await pedirLectura(db, 'recuento', datos, 'Cargá lo contado a mano');
  const { renglones, cupo } = cuerpo;
  if (!Array.isArray(renglones) || renglones.length === 0) {
    throw new ErrorUsuario(
      'No encontramos cantidades anotadas.',
      'Revisá que la foto se lea bien y probá de nuevo.',
    );
  }
  return { archivo: nombre, cupo, renglones: await resolverRecuento(db, id, renglones) };
}

/** Finds the article of each line {numero, descripcion, codigo, cantidad}, or those it may be. */
export async function resolverRecuento(
  db: Base,
  recuentoId: number,
  leidos: readonly unknown[],
): Promise<RenglonLeido[]> {
  // The loop pauses after each line, and the count may change meanwhile. Stock and counted
  // quantity are therefore read anew for every line; only the names are kept.
  const respirar = crearRespiro();
  const renglones: RenglonLeido[] = [];
  let nombres: Nombres | undefined;
  for (const leido of leidos) {
    const { codigo, ...renglon } = leerRenglon(leido);
    const deLaHoja = articuloDeLaHoja(db, recuentoId, renglon.numero);
    let articulo = reconocer(db, recuentoId, renglon.texto, codigo, deLaHoja);
    let sugerencias: ArticuloLeido[] = [];
    if (!articulo && renglon.texto) {
      // Taking all names apart is costly, so it waits for the first line with text that nothing
      // else recognised, and serves the lines after it.
      nombres ??= await prepararNombres(db, respirar);
      const exacto = nombres.exactos.get(normalizarBusqueda(renglon.texto));
      articulo = conComo(leerArticulo(db, recuentoId, exacto), 'nombre');
      if (!articulo) sugerencias = sugerir(db, recuentoId, nombres, renglon.texto, deLaHoja);
    }
    // Unrecognised lines are pushed too, so the numbering follows the reading without gaps.
    renglones.push({ fila: renglones.length + 1, ...renglon, articulo: articulo ?? null, sugerencias });
    await respirar();
  }
  return renglones;
}

function leerRenglon(leido: unknown) {
  const { numero, descripcion, codigo, cantidad } = campos(leido);
  const contado = leerContado(leerNumero(cantidad));
  // A number that gives no id and a quantity that gives NaN become null. Spaces go out of the
  // code, so "779 123" is looked up as "779123".
  return {
    numero: idDe(numero) || null,
    texto: texto(descripcion).trim(),
    codigo: texto(codigo).replace(/\s/g, ''),
    cantidad: Number.isNaN(contado) ? null : contado,
  };
}

type Reconocido = ArticuloLeido & { como: Como };

/**
 * Lets undefined through, so that the callers can chain attempts with ??.
 */
const conComo = (articulo: ArticuloLeido | undefined, como: Como): Reconocido | undefined =>
  articulo && { ...articulo, como };

/** What is surest comes first: the printed number, the code, what the same writing meant before. */
function reconocer(
  db: Base,
  recuentoId: number,
  escrito: string,
  codigo: string,
  deLaHoja: ArticuloLeido | undefined,
): Reconocido | undefined {
  // The number alone isn't enough: a 12 misread as 17 would otherwise count another article. If
  // the text disagrees, the article of the number may still come back as a suggestion.
  if (deLaHoja && nombra(escrito, deLaHoja.nombre)) return conComo(deLaHoja, 'numero');
  // A code may be known without pointing to one variant. Its null becomes undefined, since the
  // default value in leerArticulo only replaces undefined.
  const delCodigo = queDice(db, codigo)?.varianteId ?? undefined;
  const recordada = dato<number>(
    db,
    sql`SELECT variante_id FROM recuento_equivalencias WHERE texto = ${claveDeLoEscrito(escrito)}`,
  );
  // Each attempt must lead to an article that is still counted; a code whose article no longer is
  // gives way to the remembered writing.
  return (
    conComo(leerArticulo(db, recuentoId, delCodigo), 'codigo') ??
    conComo(leerArticulo(db, recuentoId, recordada), 'recordado')
  );
}

/** A number may be misread: whatever is written beside it must not speak of another article. */
function nombra(escrito: string, nombre: string): boolean {
  // Similarity forgives misspelling, and inclusion accepts a shortened name, such as "yerba" for
  // "Yerba suave 1 kg". Text that normalises to nothing is included in any name, so a number with
  // nothing beside it passes.
  return (
    parecido(escrito, nombre) >= PARECIDO_MINIMO ||
    normalizarBusqueda(nombre).includes(normalizarBusqueda(escrito))
  );
}

/**
 * Reading and saving must build the key alike, also in the cut at 160 characters, or a long
 * writing would be stored and never found.
 */
const claveDeLoEscrito = (escrito: unknown) => normalizarBusqueda(escrito).trim().slice(0, 160);

function articuloDeLaHoja(db: Base, recuentoId: number, numero: number | null): ArticuloLeido | undefined {
  // Without a number the comparison is with NULL, which matches no row in SQL.
  const varianteId = dato<number>(
    db,
    sql`SELECT variante_id FROM recuento_hoja WHERE recuento_id = ${recuentoId} AND numero = ${numero}`,
  );
  return leerArticulo(db, recuentoId, varianteId);
}

/** Undefined too for what is no longer counted. */
function leerArticulo(db: Base, recuentoId: number, varianteId = 0): ArticuloLeido | undefined {
  // The LEFT JOIN keeps articles that this count doesn't have yet, with contado null. A missing id
  // arrives as 0 and finds nothing, as ids are positive.
  const articulo = fila<FilaNombre & { unidad: string; stock: number; contado: number | null }>(
    db,
    sql`SELECT p.nombre AS producto, v.talle, v.color, p.unidad, v.stock, i.contado
        FROM variantes v
        JOIN productos p ON p.id = v.producto_id
        LEFT JOIN recuento_items i ON i.recuento_id = ${recuentoId} AND i.variante_id = v.id
        WHERE v.id = ${varianteId} AND ${SE_CUENTA}`,
  );
  return (
    articulo && {
      varianteId,
      nombre: nombreDe(articulo),
      unidad: unidadDe(articulo.unidad),
      sistema: redondear(articulo.stock),
      contado: articulo.contado,
    }
  );
}

/** The names of the whole shop, taken apart once for all the lines. */
interface Nombres {
  /** Those that say the size, where there are several. */
  exactos: ReadonlyMap<string, number>;
  todos: readonly { varianteId: number; nombre: string; preparado: TextoPreparado }[];
}

const ARTICULOS_POR_TURNO = 250;

async function prepararNombres(db: Base, respirar: Respiro): Promise<Nombres> {
  const exactos = new Map<string, number>();
  const todos: Nombres['todos'][number][] = [];
  // Pages by id, starting after the last one read, so nothing repeats or is skipped if articles
  // change during a pause. 600 articles take pages of 250, 250 and 100, and a fourth, empty one
  // ends the loop.
  for (;;) {
    // CROSS JOIN: starting from the products, each turn would read them all.
    const tanda = filas<FilaNombre & { varianteId: number; dicha: 0 | 1 | null }>(
      db,
      sql`SELECT v.id AS varianteId, p.nombre AS producto, v.talle, v.color, ${VARIANTE_DICHA} = v.id AS dicha
          FROM variantes v CROSS JOIN productos p ON p.id = v.producto_id
          WHERE v.id > ${todos.at(-1)?.varianteId ?? 0} AND ${SE_CUENTA}
          ORDER BY v.id LIMIT ${ARTICULOS_POR_TURNO}`,
    );
    if (tanda.length === 0) return { exactos, todos };
    for (const { varianteId, dicha, ...suNombre } of tanda) {
      const nombre = normalizarBusqueda(nombreDe(suNombre));
      // When two articles share a normalised name, the lowest id keeps it, because pages come in
      // id order.
      if (dicha && !exactos.has(nombre)) exactos.set(nombre, varianteId);
      todos.push({ varianteId, nombre, preparado: prepararTexto(nombre) });
    }
    await respirar();
  }
}

const MAXIMO_SUGERENCIAS = 4;

function sugerir(
  db: Base,
  recuentoId: number,
  nombres: Nombres,
  escrito: string,
  deLaHoja: ArticuloLeido | undefined,
): ArticuloLeido[] {
  const buscado = prepararTexto(escrito);
  let mejores: { varianteId: number; nombre: string; puntos: number }[] = [];
  for (const { varianteId, nombre, preparado } of nombres.todos) {
    const puntos = parecidoEntre(buscado, preparado);
    // Until there are four candidates the bar is the general minimum; from then on it is the score
    // of the fourth. An equal score still enters, and the name decides who stays.
    if (puntos < (mejores[MAXIMO_SUGERENCIAS - 1]?.puntos ?? PARECIDO_MINIMO)) continue;
    mejores = [...mejores, { varianteId, nombre, puntos }]
      .sort((a, b) => b.puntos - a.puntos || (a.nombre < b.nombre ? -1 : 1))
      .slice(0, MAXIMO_SUGERENCIAS);
  }
  // A candidate that stopped being counted since the names were prepared drops out here.
  const sugerencias = mejores.flatMap(({ varianteId }) => leerArticulo(db, recuentoId, varianteId) ?? []);
  // The article of the printed number is offered even if its name doesn't resemble the text. It
  // goes first and may push out the fourth.
  if (!deLaHoja || sugerencias.some((s) => s.varianteId === deLaHoja.varianteId)) return sugerencias;
  return [deLaHoja, ...sugerencias].slice(0, MAXIMO_SUGERENCIAS);
}

// --- What the person confirmed -------------------------------------------------------------------

const MAXIMO_RENGLONES_CARGA = 5000;

/**
 * Puts read lines {varianteId, cantidad, texto, recordar} into the count, which were written at the instant `empezado`.
 * Those of one article are added up, and replace what the count had of it.
 */
export function cargarLeido(
  db: Base,
  recuentoId: number,
  { renglones, empezado }: Campos,
): { cargados: number } {
  return transaccion(db, () => {
    recuentoAbierto(db, recuentoId);
    const totales = new Map<number, number>();
    const recordados = new Map<string, number>();
    // Anything but a list counts as empty, and ends in the error below.
    for (const renglon of Array.isArray(renglones) ? renglones.slice(0, MAXIMO_RENGLONES_CARGA) : []) {
      const { varianteId, cantidad, texto: escrito, recordar } = campos(renglon);
      const id = idDe(varianteId);
      controlarStockMaximo(decimalDe(cantidad), REVISAR_CONTADO);
      const contado = leerContado(cantidad);
      // A line without article or usable quantity is skipped whole, so its writing isn't
      // remembered either.
      if (!(id > 0) || Number.isNaN(contado)) continue;
      // Lines of 6 and 4 for one article give 10. Rounding at each sum keeps decimal residue out
      // of the total.
      totales.set(id, redondear((totales.get(id) ?? 0) + contado));
      const clave = claveDeLoEscrito(escrito);
      // Only a literal true is consent to remember. If one writing appears twice with different
      // articles, the last line wins.
      if (recordar === true && clave) recordados.set(clave, id);
    }
    if (totales.size === 0) {
      throw new ErrorUsuario(
        'No hay nada para cargar.',
        'Elegí el {producto} y la cantidad de cada renglón.',
      );
    }
    for (const [varianteId, cantidad] of totales) {
      // Setting instead of adding lets the same sheet be loaded twice without doubling. That is
      // why lines are summed first: set one by one, 6 and 4 would end as 4.
      anotarContado(db, recuentoId, varianteId, { cantidad, modo: 'fijar', empezado });
    }
    for (const [clave, varianteId] of recordados) {
      // A writing confirmed for another article replaces its old meaning. The row names no count,
      // so it serves the next ones as well.
      ejecutar(
        db,
        sql`REPLACE INTO recuento_equivalencias (texto, variante_id, actualizado)
            VALUES (${clave}, ${varianteId}, ${new Date().toISOString()})`,
      );
    }
    // Counts articles, not lines.
    return { cargados: totales.size };
  });
}
