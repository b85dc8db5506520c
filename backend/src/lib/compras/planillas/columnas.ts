import { vaEnVariasColumnas } from '#shared/compras.ts';
import { normalizarBusqueda, texto } from '#shared/formato.ts';
import { type Celda, FILAS_DE_TITULOS, type Fila } from '../../archivos/planilla/index.ts';
import { campos } from '../../nucleo/entrada.ts';
import { celdaVacia } from './celdas.ts';
import { esDeTotales, segunValores, valoresDe } from './contenido.ts';

/** Which column of somebody else's sheet holds what. */

/** From a column's index to its field. Only those that `vaEnVariasColumnas` tells have more than one. */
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

/** For codes that don't prove it by themselves. */
export const TITULOS_DE_BARRAS = ['codigo barra', 'cod barra', 'codbar', 'barra', 'ean', 'ean13'];

/** Beside amounts that may be in dollars. */
export const MONEDA = ['moneda', 'mon', 'divisa'];

/** "Cód. de barras" is "cod barras", and "P.V.P." is "pvp". The percent sign tells "Desc %" from "Desc.". */
export function limpiarEncabezado(celda: unknown): string {
  const conSiglas = normalizarBusqueda(celda).replace(/\b([a-z])\. ?(?=[a-z](\.|\s|$))/g, '$1');
  return conSiglas.replace(/[^a-z0-9%]+((de|al) )?/g, ' ').trim();
}

/**
 * "Cantidad por bulto" says how an article is packed, and not how many there are; "Saldo anterior" is no balance, and
 * "Costo U$S" no amount in pesos.
 */
const DICE_OTRA_COSA = /^(cant|unid|uds)\w* (por|x) |\b(anterior|ant|viej[oa]|u [sd]|us|usd|dolar(es)?)\b/;

/** "Precio x 100 gr": what is weighed has its price by the kilo. */
export const ES_DE_100_GRAMOS = /\b100 ?(g|gr|grs|gramos)\b/i;

/** Enough to know a column by. */
const FILAS_MIRADAS = 200;

/**
 * For each field, the columns that may hold it: what their cells prove, and what their titles say of the rest. A new
 * price goes before the old one, a title that only means this before one that may, and what has no value yet goes last.
 */
export function columnasPosibles<Campo extends string>(
  hoja: HojaConTitulos,
  sinonimos: Sinonimos<Campo>,
): Map<Campo, number[]> {
  const filas = hoja.filas.slice(0, hoja.filaEncabezado + 1 + FILAS_MIRADAS);
  const primeras = Array.from(filasConDatos({ ...hoja, filas }), ([, f]) => f).filter((f) => !esDeTotales(f));
  const todos = sinonimos.map(([campo]) => campo);
  const columnas = hoja.titulos.map((escrito, indice) => {
    const limpio = limpiarEncabezado(escrito);
    const titulo = limpio.replace(/ ?\bnuev[oa]\b/, '').trim();
    const valores = valoresDe(primeras, indice);
    const vacia = valores.length === 0 && primeras.length > 0;
    const turno = vacia ? 4 : ES_DE_100_GRAMOS.test(limpio) ? 2 : titulo === limpio ? 0 : -2;
    const quizas = sinonimos.flatMap(([campo, palabras]) => (palabras.includes(`=${titulo}`) ? campo : []));
    const nombrados = [...quizas, ...losQueNombra(titulo, sinonimos, quizas)];
    const campos = segunValores(valores, nombrados, todos);
    return campos.map((campo) => ({ indice, campo, turno: turno + Number(quizas.includes(campo)) }));
  });
  const turnos = new Map<Campo, number>();
  const posibles = new Map<Campo, number[]>();
  for (const dichos of columnas.toSorted(([a], [b]) => (a?.turno ?? 0) - (b?.turno ?? 0))) {
    const dicho = dichos.find(
      ({ campo, turno }) => (turnos.get(campo) ?? turno) === turno || vaEnVariasColumnas(campo),
    );
    if (!dicho) continue;
    turnos.set(dicho.campo, dicho.turno);
    posibles.set(dicho.campo, [...(posibles.get(dicho.campo) ?? []), dicho.indice]);
  }
  hoja.corregir?.(posibles, primeras);
  return posibles;
}

/** The fields with whose longest word a clean title begins: "Precio de compra con IVA" is no selling price. */
function losQueNombra<Campo extends string>(
  titulo: string,
  sinonimos: Sinonimos<Campo>,
  quizas: readonly Campo[],
): Campo[] {
  const sigue = (palabra: string) =>
    palabra === titulo || (palabra.length > 3 && titulo.startsWith(palabra) && !DICE_OTRA_COSA.test(titulo));
  const cuanto = sinonimos.map(([campo, palabras]) =>
    quizas.includes(campo) ? 0 : Math.max(0, ...palabras.filter(sigue).map((palabra) => palabra.length)),
  );
  const mejor = Math.max(1, ...cuanto);
  return sinonimos.flatMap(([campo], i) => (cuanto[i] === mejor ? campo : []));
}

export interface HojaConTitulos {
  filas: readonly Fila[];
  /** The last row of the titles. */
  filaEncabezado: number;
  titulos: readonly string[];
  /** What the cells of its own kind of sheet prove besides. */
  corregir?: ((posibles: Map<string, number[]>, filas: readonly Fila[]) => void) | undefined;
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

/**
 * Among the first rows, the one that names the most fields, one of `imprescindibles` among them; of equals, the upper
 * one, with the row that goes on with it. With none, the first row.
 */
export function hallarTitulos<Campo extends string>(
  filas: readonly Fila[],
  sinonimos: Sinonimos<Campo>,
  imprescindibles?: readonly Campo[],
): HojaConTitulos & { aciertos: number } {
  const contar = (titulos: readonly string[]) => {
    const nombrados = columnasPosibles({ filas: [], filaEncabezado: 0, titulos }, sinonimos);
    return !imprescindibles || imprescindibles.some((campo) => nombrados.has(campo)) ? nombrados.size : 0;
  };
  const nombra = (titulo: string) => contar([titulo]) > 0;
  let mejor = { filas, filaEncabezado: 0, titulos: filas[0]?.map(tituloDe) ?? [], aciertos: 0 };
  filas.slice(0, FILAS_DE_TITULOS).forEach((fila, i) => {
    const arriba = filas[i - 1];
    const probar = (titulos: string[], sigue = false) => {
      const aciertos = contar(titulos);
      if (aciertos > mejor.aciertos - Number(sigue && mejor.filaEncabezado === i - 1))
        mejor = { filas, filaEncabezado: i, titulos, aciertos };
    };
    probar(fila.map(tituloDe));
    if (!arriba || fila.some(esCifra)) return;
    // A word over figures is a title, also where the one above it is merged across.
    const debajo = filas.slice(i + 1, i + 4);
    const sigue = fila.some(
      (celda, j) => tituloDe(celda) && !tituloDe(arriba[j]) && debajo.some((datos) => esCifra(datos[j])),
    );
    probar(enDosFilas(arriba, fila, nombra), sigue);
  });
  return mejor;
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
    const esDescuento = /^precio/i.test(grupo) && /^(% ?)?(desc|dto|bonif)/i.test(bajo);
    const valeSolo = bajo && (DE_QUE_SE_TRATA.test(grupo) || (nombra(bajo) && !nombra(junto)));
    return esDescuento || valeSolo ? bajo : junto;
  });
}

const DE_QUE_SE_TRATA = /^(art[ií]culo|producto|importe)s?$/i;

/** "30 días" is none. */
const esCifra = (celda: unknown) => /^[$\s]*-?\d[\d.,%\s-]*$/.test(texto(celda).slice(0, 20));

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
    if (!vaEnVariasColumnas(pedido[indice])) libres.delete(pedido[indice]);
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
