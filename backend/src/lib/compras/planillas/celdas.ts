import { normalizarBusqueda, normalizarEspacios, texto } from '#shared/formato.ts';
import { leerUnidad } from '#shared/productos.ts';
import type { Celda, Fila } from '../../archivos/planilla/index.ts';
import { palabras } from '../../catalogo/parecido.ts';

/** What people and old programs write into a cell. */

export const celdaVacia = (celda: unknown) => texto(celda).trim() === '';

/** Cut before anything is made of it: thousands of cells may share one very long text. */
export const textoDeCelda = (celda: unknown, largo: number): string =>
  normalizarEspacios(texto(celda).slice(0, 4 * largo)).slice(0, largo);

/** As a message quotes it. */
export const citar = (celda: unknown) => `"${textoDeCelda(celda, 40)}"`;

/** A spreadsheet turns a barcode into a number; people write it with blanks, and some programs as 7790070012345.0. */
export function codigoDeCelda(celda: Celda | undefined): string {
  if (typeof celda === 'number') return String(Math.round(celda));
  return texto(celda)
    .slice(0, 200)
    .replace(/\s/g, '')
    .replace(/^(\d{8,})[.,]0+$/, '$1');
}

const NADA =
  /^([-–—_.*?/\s]+|[sn]\/[a-z]|ningun[oa]?|no aplica|null|#.*|sin (datos?|definir|asignar|especificar))$/;

/** "-", "S/D", "N/A": whoever wrote it meant none. */
export const diceNada = (escrito: string) =>
  /^([ns#]|\W)/i.test(escrito) && NADA.test(normalizarBusqueda(escrito.slice(0, 60)));

/** "Caño PVC", and "110" in a column of its own, where others say how it is sold: "UN". */
export function conMedida(nombre: string, celda: unknown): string {
  const medida = textoDeCelda(celda, 40);
  const dicha = diceNada(medida) || leerUnidad(medida) || diceTodo(nombre, medida);
  return dicha ? nombre : `${nombre} ${medida}`.trim();
}

/** "Yerba Playadito 500g" says "PLAYADITO" and "500 g" already. */
function diceTodo(nombre: string, medida: string): boolean {
  const suyas = palabras(nombre);
  return palabras(medida).every((palabra) => suyas.includes(palabra));
}

/** "USD", "U$S 12", "Dólares": costs, prices and debts are kept in pesos. */
export const enDolares = (celda: unknown) => /^\W*(u[$sd]|d[oó]l)/i.test(texto(celda).slice(0, 40));

/** A report has subtotals. Their group may stand where others have their name, and the word in any other column. */
export const esSubtotal = (celdas: Fila) =>
  celdas.some((celda) => typeof celda === 'string' && /^\s*sub[ -]?total/i.test(celda));

/** It ends in its totals, which are nobody's name and nobody's code. */
export const esTotal = (escrito?: string | null) =>
  /^total(es)?(\s*general(es)?)?\W*$/i.test(escrito?.slice(0, 60) ?? '');

export const ES_TOTAL = 'Es un total de la planilla.';

/** "Total Quartz" is an oil, and "Total bebidas" a sum: of a name that the shop doesn't have, only the person knows. */
export const quizasTotal = (escrito?: string | null) => /^total/i.test(escrito ?? '');
