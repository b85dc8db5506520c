import { EN_VARIAS_COLUMNAS } from '#shared/compras.ts';
import { normalizarBusqueda, texto } from '#shared/formato.ts';
import { type Celda, FILAS_DE_TITULOS, type Fila } from '../../archivos/planilla/index.ts';
import { campos } from '../../nucleo/entrada.ts';
import { celdaVacia } from './celdas.ts';

/** Which column of somebody else's sheet holds what. */

/** From a column's index to its field. Only `EN_VARIAS_COLUMNAS` has more than one. */
export type Mapeo<Campo extends string> = Record<number, Campo | null>;

/**
 * For each field, the titles that people give it, already cleaned. "=debe" is one only as the whole title, and where no
 * other column has the field's name. Of fields that a title means alike, an earlier one is served first.
 */
export type Sinonimos<Campo extends string> = readonly (readonly [Campo, readonly string[], ...unknown[]])[];

export interface Encabezado<Campo extends string> {
  indice: number;
  titulo: string;
  campo: Campo | null;
}

// biome-ignore format: the words read better as a paragraph than one to a line
export const TITULOS_DE_BARRAS = ['codigo de barras', 'codigo de barra', 'cod de barras', 'cod de barra',
  'codigo barras', 'codigo barra', 'cod barras', 'cod barra', 'codbarra', 'barras', 'barra', 'ean', 'ean13', 'ean 13',
  'codigo ean', 'cod ean', 'barcode', 'gtin', 'upc'];

// biome-ignore format: the same
export const TITULOS_DE_DESCUENTO = ['descuento', 'desc %', 'bonificacion', 'bonif', 'dto', 'dto %', 'bonif %',
  'descuento %', 'desc', '% desc', '% descuento', '% bonif', '% bonificacion', '% dto', 'dto 1', 'dto1', 'dto 2', 'dto2',
  'dto 3', 'dto3'];

/** "Cód. de barras" is "cod de barras". */
export function limpiarEncabezado(celda: unknown, sobra = /[^a-z0-9]+/g): string {
  return normalizarBusqueda(celda).replace(sobra, ' ').trim();
}

/** "Cantidad por bulto" says how an article is packed, and not how many there are; "Saldo anterior" is no balance. */
const DICE_OTRA_COSA = /^(cant|unid|uds)\w* (por|x) |\b(anterior|ant|viej[oa])\b/;

const NUEVO = / ?\bnuev[oa]\b/;

/** Each title takes the field that it names; of several, the first one, or all that go on with it. */
export function repartirTitulos<Campo extends string>(
  titulos: readonly string[],
  sinonimos: Sinonimos<Campo>,
): Mapeo<Campo> {
  const mapeo: Mapeo<Campo> = Object.fromEntries(
    titulos.flatMap((titulo, indice) => (titulo ? [[indice, null]] : [])),
  );
  for (const [campo, indices] of columnasPosibles(titulos, sinonimos))
    for (const indice of campo === EN_VARIAS_COLUMNAS ? enSerie(titulos, indices) : indices.slice(0, 1))
      mapeo[indice] = campo;
  return mapeo;
}

/** "Dto 1 · Dto 2", or "Dto · Dto 2". Of other titles, the first one. */
function enSerie(titulos: readonly string[], indices: readonly number[]): number[] {
  const sinNumero = (indice = -1) => titulos[indice]?.replace(/(?<!\d) ?\d(?= ?%?$)/, '');
  const serie = indices.filter((indice) => sinNumero(indice) === sinNumero(indices[0]));
  return serie.some((indice) => sinNumero(indice) !== titulos[indice]) ? serie : indices.slice(0, 1);
}

/** For each field that the clean titles name, the columns that may hold it: of old prices and new ones, the new. */
export function columnasPosibles<Campo extends string>(
  titulos: readonly string[],
  sinonimos: Sinonimos<Campo>,
): Map<Campo, number[]> {
  const suyos = titulos.map((titulo) => titulo.replace(NUEVO, '').trim());
  const solos = suyos.map((titulo) => losQueNombra(titulo, sinonimos));
  const conNombre = sinonimos.flatMap(([campo, palabras]) =>
    suyos.some((titulo, i) => solos[i]?.includes(campo) && !palabras.includes(`=${titulo}`)) ? campo : [],
  );
  const dicen = suyos.map((titulo, i) => [i, losQueNombra(titulo, sinonimos, conNombre)] as const);
  const posibles = new Map<Campo, number[]>();
  // What may be several things is what the others leave.
  for (const [indice, campos] of dicen.toSorted(([, a], [, b]) => a.length - b.length)) {
    const campo = campos.find((libre) => !posibles.has(libre)) ?? campos[0];
    if (campo) posibles.set(campo, [...(posibles.get(campo) ?? []), indice]);
  }
  for (const [campo, indices] of posibles) {
    const nuevas = indices.filter((indice) => NUEVO.test(titulos[indice] ?? ''));
    if (nuevas.length > 0) posibles.set(campo, nuevas);
  }
  return posibles;
}

/**
 * The fields that a clean title names, or else those with whose longest word it begins: "Precio de compra con IVA" is no
 * selling price.
 */
function losQueNombra<Campo extends string>(
  titulo: string,
  sinonimos: Sinonimos<Campo>,
  conNombre: readonly Campo[] = [],
): Campo[] {
  const sigue = (palabra: string) => palabra.length > 3 && titulo.startsWith(palabra);
  const cuanto = sinonimos.map(([campo, palabras]) => {
    if (palabras.includes(`=${titulo}`)) return conNombre.includes(campo) ? 0 : Number.POSITIVE_INFINITY;
    if (palabras.includes(titulo)) return Number.POSITIVE_INFINITY;
    return DICE_OTRA_COSA.test(titulo) ? 0 : Math.max(0, ...palabras.filter(sigue).map((p) => p.length));
  });
  const mejor = Math.max(...cuanto);
  return sinonimos.flatMap(([campo], i) => (mejor > 0 && cuanto[i] === mejor ? campo : []));
}

export interface HojaConTitulos {
  filas: readonly Fila[];
  /** The last row of the titles. */
  filaEncabezado: number;
  titulos: readonly string[];
}

/**
 * The rows under the titles that say anything, each with its number. A report has its titles again on every page, in
 * one row or in two.
 */
export function* filasConDatos({
  filas,
  filaEncabezado,
}: HojaConTitulos): Generator<readonly [number, Fila]> {
  const titulos = filas.slice(Math.max(filaEncabezado - 1, 0), filaEncabezado + 1);
  const escritos = titulos.map((fila) => fila.map((celda) => texto(celda).trim()));
  const repite = (celdas: Fila) =>
    escritos.some((suyos) =>
      celdas.every((celda, i) => celdaVacia(celda) || texto(celda).trim() === suyos[i]),
    );
  for (let i = filaEncabezado + 1; i < filas.length; i++) {
    const celdas = filas[i];
    if (celdas && !repite(celdas)) yield [i + 1, celdas];
  }
}

export interface TitulosHallados<Campo extends string> extends Omit<HojaConTitulos, 'filas'> {
  mapeo: Mapeo<Campo>;
  /** How many fields they name. */
  aciertos: number;
}

/**
 * Among the first rows, the one that names the most fields; among equals, the upper one, with the row that goes on
 * with it. With none, the first row and no fields.
 */
export function hallarTitulos<Campo extends string>(
  filas: readonly Fila[],
  mapear: (titulos: readonly string[]) => Mapeo<Campo>,
): TitulosHallados<Campo> {
  const nombra = (titulo: string) => columnasDe(mapear([titulo])).length > 0;
  let mejor: TitulosHallados<Campo> | undefined;
  filas.slice(0, FILAS_DE_TITULOS).forEach((fila, i) => {
    const arriba = filas[i - 1];
    const probar = (titulos: string[], sigue = false) => {
      const mapeo = mapear(titulos);
      const aciertos = columnasDe(mapeo).length;
      const masQue = mejor ? mejor.aciertos - Number(sigue && mejor.filaEncabezado === i - 1) : -1;
      if (aciertos > masQue) mejor = { filaEncabezado: i, titulos, mapeo, aciertos };
    };
    probar(fila.map(tituloDe));
    if (arriba && sonPalabras(fila)) probar(enDosFilas(arriba, fila, nombra), sigueA(arriba, fila));
  });
  return mejor ?? { filaEncabezado: 0, titulos: [], mapeo: {}, aciertos: 0 };
}

const tituloDe = (celda: Celda | undefined) => texto(celda).slice(0, 100).trim();

/**
 * Under a merged "Precios" stand "Compra" and "Venta", or "Lista", "Neto" and the discount, which is no price. Under one
 * that names nothing, such as "Datos", or only says what all of them are about, each stands for itself.
 */
function enDosFilas(arriba: Fila, abajo: Fila, nombra: (titulo: string) => boolean): string[] {
  let grupo = '';
  return Array.from({ length: Math.max(arriba.length, abajo.length) }, (_, i) => {
    const [alto, bajo] = [tituloDe(arriba[i]), tituloDe(abajo[i])];
    grupo = alto.replace(/^precios\b/i, 'Precio') || (bajo && grupo);
    const junto = `${grupo} ${bajo}`.trim();
    const esDescuento = /^precio/i.test(grupo) && TITULOS_DE_DESCUENTO.includes(limpiarEncabezado(bajo));
    const valeSolo = bajo && (DE_QUE_SE_TRATA.test(grupo) || (nombra(bajo) && !nombra(junto)));
    return esDescuento || valeSolo ? bajo : junto;
  });
}

const DE_QUE_SE_TRATA = /^(art[ií]culo|producto|importe)s?$/i;

/** The first title reaches down past a row that only says more under those that are merged across. */
function sigueA(arriba: Fila, abajo: Fila): boolean {
  const [altos, bajos] = [arriba, abajo].map((fila) => fila.map(tituloDe));
  if (!altos || !bajos || bajos[altos.findIndex(Boolean)]) return false;
  return (
    bajos.some((bajo, i) => bajo && !altos[i]) &&
    bajos.every((bajo, i) => !bajo || !altos[i] || (!altos[i + 1] && bajos[i + 1]))
  );
}

/** Goods under the titles have figures; "30 días" is a title. */
const sonPalabras = (fila: Fila) =>
  !fila.some((celda) => /^[$\s]*-?\d[\d.,%\s-]*$/.test(texto(celda).slice(0, 20)));

/** A mapping from outside: a column keeps a field that is offered and that no earlier column took. */
export function validarMapeo<Campo extends string>(
  valor: unknown,
  columnas: number,
  sinonimos: Sinonimos<Campo>,
): Mapeo<Campo> {
  const pedido = campos(valor);
  const libres = new Map<unknown, Campo>(sinonimos.map(([campo]) => [campo, campo]));
  const mapeo: Mapeo<Campo> = {};
  for (let indice = 0; indice < columnas; indice++) {
    if (pedido[indice] === undefined) continue;
    mapeo[indice] = libres.get(pedido[indice]) ?? null;
    if (pedido[indice] !== EN_VARIAS_COLUMNAS) libres.delete(pedido[indice]);
  }
  return mapeo;
}

/** The mapped columns, from left to right. */
export function columnasDe<Campo extends string>(mapeo: Mapeo<Campo>): (readonly [Campo, number])[] {
  return Object.entries(mapeo).flatMap(([indice, campo]) =>
    campo ? [[campo, Number(indice)] as const] : [],
  );
}

export function encabezadosDe<Campo extends string>(
  titulos: readonly string[],
  mapeo: Mapeo<Campo>,
): Encabezado<Campo>[] {
  return titulos.map((titulo, indice) => ({ indice, titulo, campo: mapeo[indice] ?? null }));
}
