import { normalizarBusqueda, texto } from '#shared/formato.ts';
import type { Celda, Fila } from '../../archivos/planilla/index.ts';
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

/** The row that names the most fields; among equals, the upper one. With none, the first row and no fields. */
export function mejorEncabezado<Campo extends string>(
  candidatas: readonly Fila[],
  mapear: (fila: Fila) => Mapeo<Campo>,
): { filaEncabezado: number; mapeo: Mapeo<Campo>; aciertos: number } {
  let mejor = { filaEncabezado: 0, mapeo: {}, aciertos: 0 };
  candidatas.forEach((fila, filaEncabezado) => {
    const mapeo = mapear(fila);
    const aciertos = columnasDe(mapeo).length;
    if (aciertos > mejor.aciertos) mejor = { filaEncabezado, mapeo, aciertos };
  });
  return mejor;
}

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

/** A spreadsheet turns a barcode into a number; people write it with blanks. */
export function codigoDeCelda(celda: Celda | undefined): string {
  return typeof celda === 'number' ? String(Math.round(celda)) : texto(celda).replace(/\s/g, '');
}
