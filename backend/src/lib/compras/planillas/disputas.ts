import { vaEnVariasColumnas } from '#shared/compras.ts';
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
import { columnasDelNombre } from './nombres.ts';

/** "Precio contado · Precio tarjeta": which one the shop sells at, only the person knows. */

/** A field that several columns would fit by their titles. */
export interface Disputa {
  campo: string;
  /** With what each says in the same rows. One of them has the field, or none yet. */
  columnas: { indice: number; titulo: string; muestra: string[] }[];
}

const FILAS_DE_MUESTRA = 3;

/** Only of columns that say different things. */
export function* hallarDisputas<Campo extends string>(
  hoja: HojaConTitulos,
  mapeo: Mapeo<Campo>,
  sinonimos: Sinonimos<Campo>,
): Trabajo<Disputa[]> {
  const disputas: Disputa[] = [];
  const elegidas = new Map(columnasDe(mapeo));
  for (const [campo, posibles] of columnasPosibles(hoja, sinonimos)) {
    const suya = elegidas.get(campo) ?? posibles.find((indice) => !mapeo[indice]) ?? -1;
    const columnas: Disputa['columnas'] = posibles
      .filter((indice) => indice === suya || !mapeo[indice])
      .map((indice) => ({ indice, titulo: hoja.titulos[indice] ?? '', muestra: [] }));
    // Whoever chose a column of another title knows which one it is.
    if (columnas.length < 2 || !posibles.includes(suya)) continue;
    for (const [, celdas] of filasConDatos(hoja)) {
      yield;
      const dicho = (indice: number) => textoDeCelda(celdas[indice], 20);
      if (!columnas.some(({ indice }) => dicho(indice) && dicho(indice) !== dicho(suya))) continue;
      for (const { indice, muestra } of columnas) {
        const celda = celdas[indice];
        muestra.push(typeof celda === 'number' ? escribirNumero(celda, 2, false) : dicho(indice));
      }
      if (columnas[0]?.muestra.length === FILAS_DE_MUESTRA) break;
    }
    if (columnas[0]?.muestra.length) disputas.push({ campo, columnas });
  }
  return disputas;
}

/**
 * The mapping to begin with: each field takes the first column that may hold it, or all that go on with it. What the
 * shop sells at, buys at or is owed is nothing to guess: an amount that may come from columns of several titles comes
 * from none until the person says which.
 */
export function* repartirColumnas<Campo extends string>(
  hoja: HojaConTitulos,
  sinonimos: Sinonimos<Campo>,
  esCifra: (campo: string, campos: ReadonlySet<unknown>) => boolean,
): Trabajo<Mapeo<Campo>> {
  const mapeo: Mapeo<Campo> = {};
  const sinNumero = (indice = -1) =>
    limpiarEncabezado(hoja.titulos[indice]).replace(/(?<!\d) ?\d(?= ?%?$)/, '');
  for (const [campo, [primera, ...otras]] of columnasPosibles(hoja, sinonimos)) {
    // "Dto 1 · Dto 2", or "Dto · Dto 2".
    const siguen = otras.filter((otra) => sinNumero(otra) === sinNumero(primera));
    for (const indice of [primera ?? -1, ...(vaEnVariasColumnas(campo) ? siguen : [])]) mapeo[indice] = campo;
  }
  const campos = new Set(Object.values(mapeo));
  for (const { campo, columnas } of yield* hallarDisputas(hoja, mapeo, sinonimos)) {
    const titulos = new Set(columnas.map(({ titulo }) => titulo));
    if (esCifra(campo, campos) && titulos.size > 1) for (const { indice } of columnas) delete mapeo[indice];
  }
  const [deMedida] = sinonimos.find(([campo]) => campo === 'medida') ?? [];
  if (deMedida) for (const indice of yield* columnasDelNombre(hoja, mapeo)) mapeo[indice] = deMedida;
  return mapeo;
}
