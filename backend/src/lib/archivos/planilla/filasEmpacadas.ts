import { type Medida, medir } from './anchos.ts';
import type { Fila } from './grilla.ts';

/**
 * The rows of a very long sheet, kept as bytes until they are written. As hundreds of thousands of arrays, the
 * garbage collector would stop the till to go through them.
 */
export class FilasEmpacadas implements Iterable<Fila> {
  length = 0;
  /** Of each column. */
  readonly medidas: Medida[] = [];
  readonly #paquetes: Buffer[] = [];

  constructor(filas: readonly Fila[]) {
    this.agregar(filas);
  }

  agregar(filas: readonly Fila[]): void {
    this.length += filas.length;
    medir(filas, this.medidas);
    this.#paquetes.push(Buffer.from(JSON.stringify(filas)));
  }

  *[Symbol.iterator](): Iterator<Fila> {
    for (const paquete of this.#paquetes) yield* JSON.parse(paquete.toString());
  }
}
