import { escribirNumero } from '#shared/formato.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { textoDeCelda } from './celdas.ts';
import {
  columnasDe,
  filasConDatos,
  type HojaConTitulos,
  limpiarEncabezado,
  losQueEncajan,
  type Mapeo,
  type Sinonimos,
} from './columnas.ts';

/** "Debe · Haber · Saldo": which one is what a customer owes, only the person knows. */

/** A field that one column has, and others would fit by their titles. */
export interface Disputa {
  campo: string;
  /** From left to right, the one that has it among them. */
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
  const titulos = hoja.titulos.map(limpiar);
  const disputas: Disputa[] = [];
  for (const [campo, suya] of columnasDe(mapeo)) {
    const suCampo = sinonimos.filter(([id]) => id === campo);
    const indices = titulos.flatMap((titulo, i) =>
      titulo && (i === suya || !mapeo[i]) && losQueEncajan(titulo, suCampo, sinonimos).length > 0 ? [i] : [],
    );
    // Whoever chose a column of another title knows which one it is.
    if (indices.length < 2 || !indices.includes(suya)) continue;
    const muestras = yield* dondeDifieren(hoja, suya, indices);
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

function* dondeDifieren(hoja: HojaConTitulos, suya: number, indices: readonly number[]): Trabajo<string[][]> {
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
