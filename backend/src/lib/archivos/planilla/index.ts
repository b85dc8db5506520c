/** Spreadsheets, both ways: the workbooks people download and the files they upload. */
import { leerCsv } from './csv.ts';
import type { Fila } from './grilla.ts';
import { abrirLibro, type Hoja, leerXlsx } from './leerXlsx.ts';
import { archivoVacio, formatoViejo, ilegible, noEsTexto, tipoDesconocido } from './rechazos.ts';
import type { ContarTitulos } from './titulos.ts';

export { armarHoja, articulosXlsx, type Columna, filaDe, hojaDeFilas, hojaLarga } from './armarHoja.ts';
export { crearLibro, crearXlsx, type HojaXlsx, pesosXlsx, serieExcel } from './crearXlsx.ts';
export type { FilasEmpacadas } from './filasEmpacadas.ts';
export type { Celda, Fila } from './grilla.ts';
export { type ContarTitulos, FILAS_DE_TITULOS } from './titulos.ts';
export { type Hoja, leerCsv, leerXlsx };

/** An uploaded file: the lines of a CSV, or the first sheet of a workbook that has titles. */
export interface Planilla {
  filas: readonly Fila[];
  /** All the sheets with rows, the one that was read first; none when there was nothing to choose. */
  hojas: readonly Hoja[];
}

export async function abrirPlanilla(
  bytes: Buffer,
  nombre: string,
  contarTitulos?: ContarTitulos,
): Promise<Planilla> {
  const extension = /\.[^.]*$/.exec(nombre.toLowerCase())?.[0];
  const hay = contenidoDe(bytes);
  if (extension === '.xls') throw formatoViejo();
  if (extension === '.csv' || extension === '.txt') {
    if (hay) throw noEsTexto(hay);
    return { filas: await leerCsv(bytes, contarTitulos), hojas: [] };
  }
  if (extension !== '.xlsx' && hay !== 'un libro de Excel') throw tipoDesconocido();
  if (hay !== 'un libro de Excel') throw ilegible(hay ?? 'texto');
  const hojas = await abrirLibro(bytes, contarTitulos);
  return { filas: (await hojas[0]?.leer()) ?? [], hojas: hojas.length > 1 ? hojas : [] };
}

/** Its rows alone. */
export const leerPlanilla = async (bytes: Buffer, nombre: string): Promise<readonly Fila[]> =>
  (await abrirPlanilla(bytes, nombre)).filas;

const FIRMAS = [
  ['PK', 'un libro de Excel'],
  ['\xd0\xcf\x11\xe0', 'un formato viejo de Excel, o uno con contraseña'],
  ['%PDF', 'un PDF'],
  ['\xff\xd8\xff', 'una foto'],
  ['\x89PNG', 'una foto'],
] as const;

/** What a file holds, whatever its name says; nothing for a text. */
function contenidoDe(bytes: Buffer): (typeof FIRMAS)[number][1] | undefined {
  if (bytes.length < 100 && bytes.toString().trim() === '') throw archivoVacio();
  const comienzo = bytes.toString('latin1', 0, 4);
  return FIRMAS.find(([firma]) => comienzo.startsWith(firma))?.[1];
}
