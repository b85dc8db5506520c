import { demasiadoGrande } from './rechazos.ts';

export type Celda = string | number | null;
/** The cells from column A on. */
export type Fila = readonly Celda[];

// The format's own limits, and one for the whole: a file of a few bytes can name far corners,
// and every cell before them takes memory.
const MAXIMO_FILAS = 1_048_576;
const MAXIMO_COLUMNAS = 16_384;
export const MAXIMO_CELDAS = 5_000_000;
// Thousands of cells can name one shared text, and whoever reads them makes something of each.
const MAXIMO_SIGNOS = 128 * 1024 * 1024;

const VACIA: Fila = [];

/** The rows of a sheet while it is read; what the file skips is empty. */
export class Grilla {
  readonly filas: Fila[] = [];
  private fila: Celda[] = [];
  private celdas = 0;
  private signos = 0;

  abrirFila(indice = this.filas.length): void {
    if (indice >= MAXIMO_FILAS) throw demasiadoGrande();
    while (this.filas.length < indice) this.filas.push(VACIA);
    this.fila = [];
    this.filas[indice] = this.fila;
  }

  /** The column after the last one of the open row. */
  get siguiente(): number {
    return this.fila.length;
  }

  poner(valor: Celda, columna = this.siguiente): void {
    this.celdas += Math.max(columna + 1 - this.fila.length, 0);
    if (typeof valor === 'string') this.signos += valor.length;
    if (columna >= MAXIMO_COLUMNAS || this.celdas > MAXIMO_CELDAS || this.signos > MAXIMO_SIGNOS)
      throw demasiadoGrande();
    while (this.fila.length < columna) this.fila.push(null);
    this.fila[columna] = valor;
  }

  /**
   * The rows, less the empty ones at the end: some programs describe them down to the last possible one, for their
   * height or colour alone, and others save every line that somebody ever touched.
   */
  terminar(): Fila[] {
    while (this.filas.at(-1)?.every(estaVacia)) this.filas.pop();
    return this.filas;
  }
}

const estaVacia = (celda: Celda) => celda === null || (typeof celda === 'string' && celda.trim() === '');
