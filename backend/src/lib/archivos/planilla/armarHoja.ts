import type { HojaXlsx } from './crearXlsx.ts';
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

export const filaDe = <T>(columnas: readonly Columna<T>[], registro: T): Celda[] =>
  columnas.map(([, , , valor]) => valor(registro) ?? null);

/** Several articles in one cell: "1.5 × Tela, 2 × Botón". */
export function articulosXlsx(articulos: readonly { cantidad: number; nombre: string }[]): string | null {
  return articulos.map((a) => `${a.cantidad} × ${a.nombre}`).join(', ') || null;
}
