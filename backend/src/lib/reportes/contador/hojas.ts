import { sumarPor } from '#shared/tablas.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../../archivos/planilla/index.ts';

/** One subject of the workbook: its rows of the summary, and its sheets. */
export interface Seccion {
  resumen: Renglon[];
  hojas: HojaXlsx[];
}

/** A number is money, in pesos: a count goes as text. A heading has no value. */
export type Renglon = readonly [concepto: string, valor?: string | number | null | undefined];

export const sumaXlsx = <T>(registros: readonly T[], centavos: (registro: T) => number) =>
  pesosXlsx(sumarPor(registros, centavos));

/** An amount, in centavos. The month's is their sum. */
export interface Importe<T> {
  titulo: string;
  ancho: number;
  centavos(registro: T): number;
}

export const importe = <T>(titulo: string, ancho: number, centavos: (registro: T) => number): Importe<T> => ({
  titulo,
  ancho,
  centavos,
});

export function hojaConTotal<T>(
  nombre: string,
  columnas: readonly (Columna<T> | Importe<T>)[],
  registros: readonly T[],
): HojaXlsx {
  const aColumna = (c: Columna<T> | Importe<T>): Columna<T> =>
    'centavos' in c ? [c.titulo, 'dinero', c.ancho, (registro) => pesosXlsx(c.centavos(registro))] : c;
  const hoja = armarHoja(nombre, columnas.map(aColumna), registros);
  if (registros.length === 0) return hoja;
  const totales = columnas.map((c) => ('centavos' in c ? sumaXlsx(registros, c.centavos) : null));
  return { ...hoja, filas: [...hoja.filas, ['Total del mes', ...totales.slice(1)]] };
}

export const siEstaVacia = (hoja: HojaXlsx, frase: string): HojaXlsx =>
  hoja.filas.length > 1 ? hoja : { ...hoja, filas: [...hoja.filas, [frase]] };
