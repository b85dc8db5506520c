import type { Moneda } from '#shared/rodados.ts';
import { armarHoja, type Columna, type HojaXlsx } from '../archivos/planilla/index.ts';

/** The sheet of a list in which each row's money shows its own currency. */
export function hojaConMonedas<T extends { moneda: Moneda }>(
  nombre: string,
  columnas: readonly Columna<T>[],
  registros: readonly T[],
): HojaXlsx {
  return { ...armarHoja(nombre, columnas, registros), monedas: registros.map((r) => r.moneda) };
}
