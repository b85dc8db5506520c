import { normalizarBusqueda, texto } from '#shared/formato.ts';
import { type Celda, FILAS_DE_TITULOS, type Fila } from '../../archivos/planilla/index.ts';
import { campos } from '../../nucleo/entrada.ts';

/** Which column of somebody else's sheet holds what. */

/** From a column's index to its field. No field has two columns. */
export type Mapeo<Campo extends string> = Record<number, Campo | null>;

/** For each field, the titles that people give it, already cleaned. An earlier field is served first. */
export type Sinonimos<Campo extends string> = readonly (readonly [Campo, readonly string[], ...unknown[]])[];

export interface Encabezado<Campo extends string> {
  indice: number;
  titulo: string;
  campo: Campo | null;
}

/** "Cód. de barras" is "cod de barras". */
export function limpiarEncabezado(celda: unknown, sobra = /[^a-z0-9]+/g): string {
  return normalizarBusqueda(celda).replace(sobra, ' ').trim();
}

/** From left to right, each title takes a free field that it names, or else one with whose word it begins. */
export function repartirTitulos<Campo extends string>(
  titulos: readonly string[],
  sinonimos: Sinonimos<Campo>,
): Mapeo<Campo> {
  const mapeo: Mapeo<Campo> = {};
  let libres = sinonimos;
  titulos.forEach((titulo, indice) => {
    if (!titulo) return;
    const suyo =
      libres.find(([, palabras]) => palabras.includes(titulo)) ??
      libres.find(([, palabras]) =>
        palabras.some((palabra) => palabra.length > 3 && titulo.startsWith(palabra)),
      );
    mapeo[indice] = suyo?.[0] ?? null;
    libres = libres.filter((otro) => otro !== suyo);
  });
  return mapeo;
}

export interface TitulosHallados<Campo extends string> {
  /** The last row of the titles. */
  filaEncabezado: number;
  titulos: string[];
  mapeo: Mapeo<Campo>;
  /** How many fields they name. */
  aciertos: number;
}

/**
 * Among the first rows, the one that names the most fields; among equals, the upper one. With none, the first row and
 * no fields.
 */
export function hallarTitulos<Campo extends string>(
  filas: readonly Fila[],
  mapear: (titulos: readonly string[]) => Mapeo<Campo>,
): TitulosHallados<Campo> {
  let mejor: TitulosHallados<Campo> | undefined;
  filas.slice(0, FILAS_DE_TITULOS).forEach((fila, i) => {
    const arriba = filas[i - 1];
    const candidatos = [
      fila.map(tituloDe),
      ...(arriba && sonPalabras(fila) ? [enDosFilas(arriba, fila)] : []),
    ];
    for (const titulos of candidatos) {
      const mapeo = mapear(titulos);
      const aciertos = columnasDe(mapeo).length;
      if (!mejor || aciertos > mejor.aciertos) mejor = { filaEncabezado: i, titulos, mapeo, aciertos };
    }
  });
  return mejor ?? { filaEncabezado: 0, titulos: [], mapeo: {}, aciertos: 0 };
}

const tituloDe = (celda: Celda | undefined) => texto(celda).slice(0, 100).trim();

/** Under a merged "Precio" stand "Compra" and "Venta". */
function enDosFilas(arriba: Fila, abajo: Fila): string[] {
  let grupo = '';
  return Array.from({ length: Math.max(arriba.length, abajo.length) }, (_, i) => {
    const [alto, bajo] = [tituloDe(arriba[i]), tituloDe(abajo[i])];
    grupo = alto || (bajo && grupo);
    return `${grupo} ${bajo}`.trim();
  });
}

/** Goods under the titles have figures. */
const sonPalabras = (fila: Fila) => !fila.some((celda) => /^[$\s]*-?\d/.test(texto(celda).slice(0, 20)));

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
    libres.delete(pedido[indice]);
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
