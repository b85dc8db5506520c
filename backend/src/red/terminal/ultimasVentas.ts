import type { Campos } from '../../lib/nucleo/entrada.ts';

const RECORDADAS = 100;

/** The latest sales that the main PC booked, by their id: the copy is too old to know of them. */
export class UltimasVentas {
  readonly #cobradas = new Map<string, Campos>();

  cobrada(id: string): Campos | undefined {
    return this.#cobradas.get(id);
  }

  anotar(id: string, venta: Campos): void {
    this.#cobradas.set(id, venta);
    const [primera = ''] = this.#cobradas.keys();
    if (this.#cobradas.size > RECORDADAS) this.#cobradas.delete(primera);
  }
}
