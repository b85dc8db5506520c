import { escribirNumero } from '#shared/formato.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { textoDeCelda } from './celdas.ts';
import {
  columnasDe,
  columnasPosibles,
  filasConDatos,
  type HojaConTitulos,
  limpiarEncabezado,
  type Mapeo,
  type Sinonimos,
} from './columnas.ts';

/** "Precio contado · Precio tarjeta": which one the shop sells at, only the person knows. */

/** A field that several columns would fit by their titles. */
export interface Disputa {
  campo: string;
  /** From left to right. One of them has it, or none yet. */
  columnas: {
    indice: number;
    titulo: string;
    /** What each says in the same rows. */
    muestra: string[];
  }[];
}

const FILAS_DE_MUESTRA = 3;

/** Only of columns that say different things. `limpiar` is how the titles were read. */
export function* hallarDisputas<Campo extends string>(
  hoja: HojaConTitulos,
  mapeo: Mapeo<Campo>,
  sinonimos: Sinonimos<Campo>,
  limpiar: (titulo: string) => string = limpiarEncabezado,
): Trabajo<Disputa[]> {
  const disputas: Disputa[] = [];
  const elegidas = new Map(columnasDe(mapeo));
  const titulos = hoja.titulos.map((titulo) => limpiar(titulo));
  for (const [campo, posibles] of columnasPosibles(titulos, sinonimos)) {
    const suya = elegidas.get(campo);
    // Whoever chose a column of another title knows which one it is.
    if (suya !== undefined && !posibles.includes(suya)) continue;
    const indices = posibles.filter((indice) => indice === suya || !mapeo[indice]);
    if (indices.length < 2) continue;
    const muestras = yield* dondeDifieren(hoja, suya ?? indices[0], indices);
    if (muestras.length === 0) continue;
    disputas.push({
      campo,
      columnas: indices.map((indice, i) => ({
        indice,
        titulo: hoja.titulos[indice] ?? '',
        muestra: muestras.map((muestra) => muestra[i] ?? ''),
      })),
    });
  }
  return disputas;
}

/**
 * The mapping to begin with. What the shop sells at, buys at or is owed is nothing to guess: an amount that may come
 * from columns of several titles comes from none until the person says which.
 */
export function* sinAdivinar<Campo extends string>(
  hoja: HojaConTitulos,
  mapeo: Mapeo<Campo>,
  sinonimos: Sinonimos<Campo>,
  esCifra: (campo: string) => boolean,
  limpiar?: (titulo: string) => string,
): Trabajo<Mapeo<Campo>> {
  const sinDecir = { ...mapeo };
  for (const { campo, columnas } of yield* hallarDisputas(hoja, mapeo, sinonimos, limpiar)) {
    const titulos = new Set(columnas.map(({ titulo }) => titulo));
    if (esCifra(campo) && titulos.size > 1) for (const { indice } of columnas) delete sinDecir[indice];
  }
  return sinDecir;
}

function* dondeDifieren(
  hoja: HojaConTitulos,
  suya: number | undefined = -1,
  indices: readonly number[],
): Trabajo<string[][]> {
  const muestras: string[][] = [];
  for (const [, celdas] of filasConDatos(hoja)) {
    yield;
    const dicho = (indice: number) => textoDeCelda(celdas[indice], 20);
    const suyo = dicho(suya);
    if (!indices.some((indice) => dicho(indice) && dicho(indice) !== suyo)) continue;
    muestras.push(
      indices.map((indice) => {
        const celda = celdas[indice];
        return typeof celda === 'number' ? escribirNumero(celda, 2, false) : dicho(indice);
      }),
    );
    if (muestras.length === FILAS_DE_MUESTRA) break;
  }
  return muestras;
}
