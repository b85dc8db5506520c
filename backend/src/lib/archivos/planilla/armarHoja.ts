import type { HojaXlsx } from './crearXlsx.ts';
import { FilasEmpacadas } from './filasEmpacadas.ts';
import type { Celda, Fila } from './grilla.ts';

/** A column of a list, as a table gives it. */
export type Columna<T> = readonly [
  titulo: string,
  formato: NonNullable<HojaXlsx['formatos']>[number],
  ancho: number,
  valor: (registro: T) => string | number | null | undefined,
];

/** The sheet of a list: a row of titles, then one for each record. */
export function armarHoja<T>(
  nombre: string,
  columnas: readonly Columna<T>[],
  registros: readonly T[],
): HojaXlsx {
  return hojaDeFilas(
    nombre,
    columnas,
    registros.map((registro) => filaDe(columnas, registro)),
  );
}

/** The same of rows made one by one, for a list that is read in turns and too long to be kept as records. */
export function hojaDeFilas<T>(
  nombre: string,
  columnas: readonly Columna<T>[],
  filas: readonly Fila[],
): HojaXlsx {
  return {
    nombre,
    filas: [columnas.map(([titulo]) => titulo), ...filas],
    formatos: columnas.map(([, formato]) => formato),
    anchos: columnas.map(([, , ancho]) => ancho),
  };
}

/** What a spreadsheet holds in one sheet. */
const CABEN = 1_048_576;

/** The same for a list that grows with the years, added as it is read. What doesn't fit in a sheet goes on in the next. */
export function hojaLarga<T>(nombre: string, columnas: readonly Columna<T>[], caben = CABEN) {
  const { filas: titulos, ...resto } = armarHoja(nombre, columnas, []);
  let ultima = new FilasEmpacadas(titulos);
  const todas = [ultima];

  function agregarFilas(filas: readonly Fila[]): void {
    const entran = caben - ultima.length;
    if (entran > 0) ultima.agregar(filas.slice(0, entran));
    if (filas.length <= entran) return;
    todas.push((ultima = new FilasEmpacadas(titulos)));
    agregarFilas(filas.slice(entran));
  }

  return {
    agregarFilas,
    agregar: (registros: readonly T[]) =>
      agregarFilas(registros.map((registro) => filaDe(columnas, registro))),
    hojas: (): HojaXlsx<FilasEmpacadas>[] =>
      todas.map((filas, i) => ({ ...resto, nombre: i === 0 ? nombre : `${nombre} ${i + 1}`, filas })),
  };
}

export const filaDe = <T>(columnas: readonly Columna<T>[], registro: T): Celda[] =>
  columnas.map(([, , , valor]) => valor(registro) ?? null);

/** Several articles in one cell: "1.5 × Tela, 2 × Botón". */
export function articulosXlsx(articulos: readonly { cantidad: number; nombre: string }[]): string | null {
  return articulos.map((a) => `${a.cantidad} × ${a.nombre}`).join(', ') || null;
}
