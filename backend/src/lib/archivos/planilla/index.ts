/** Spreadsheets, both ways: the workbooks people download and the files they upload. */
import { leerCsv } from './csv.ts';
import type { Fila } from './grilla.ts';
import { leerXlsx } from './leerXlsx.ts';
import { formatoViejo, tipoDesconocido } from './rechazos.ts';

export { armarHoja, articulosXlsx, type Columna, filaDe, hojaDeFilas } from './armarHoja.ts';
export { crearLibro, crearXlsx, type HojaXlsx, pesosXlsx, serieExcel } from './crearXlsx.ts';
export { FilasEmpacadas } from './filasEmpacadas.ts';
export type { Celda, Fila } from './grilla.ts';
export { leerCsv, leerXlsx };

/** The rows of an uploaded file: the lines of a CSV, or the first sheet of a workbook. */
export async function leerPlanilla(bytes: Buffer, nombre: string): Promise<Fila[]> {
  const extension = /\.[^.]*$/.exec(nombre.toLowerCase())?.[0];
  if (extension === '.xls') throw formatoViejo();
  if (extension === '.csv' || extension === '.txt') return leerCsv(bytes);
  if (extension === '.xlsx' || bytes.toString('latin1', 0, 2) === 'PK') return leerXlsx(bytes);
  throw tipoDesconocido();
}
