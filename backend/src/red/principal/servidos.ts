import { appendFileSync, existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { registro } from '../../lib/nucleo/registro.ts';
import { MEMORIA_MS, Vistos } from '../cifrado.ts';

/**
 * The replay guard, with a memory that outlives the process: after a restart an envelope is still within its margin.
 * Each change is a line in a file, which takes the place of the one before when that one's lines have all expired.
 * A file, since the database goes back with a restore.
 */
export class SobresServidos {
  readonly #vistos = new Vistos();
  readonly #actual: string;
  readonly #anterior: string;
  #desde = Date.now();

  constructor(carpeta: string) {
    this.#actual = join(carpeta, 'red-sobres.txt');
    this.#anterior = join(carpeta, 'red-sobres-anteriores.txt');
    for (const archivo of [this.#anterior, this.#actual].filter(existsSync)) {
      for (const id of readFileSync(archivo, 'utf8').split('\n')) this.#vistos.nuevo(id);
    }
  }

  nuevo(id: string): boolean {
    return this.#vistos.nuevo(id);
  }

  /** Before the change is made. */
  recordar(id: string): void {
    try {
      // The break goes first: a line that was cut short must not swallow this one.
      appendFileSync(this.#actual, `\n${id}`);
      if (Date.now() - this.#desde <= MEMORIA_MS) return;
      renameSync(this.#actual, this.#anterior);
      this.#desde = Date.now();
    } catch (error) {
      // No sale is refused for this. If the disk is full, the change itself will say so.
      registro.aviso('No se pudo anotar un pedido de una caja', error);
    }
  }
}
