import type { Campos } from '../../lib/nucleo/entrada.ts';

const RECORDADAS = 100;

/** What became of the latest sales that went to the main PC, by their id: the copy is too old to know of them. */
export class UltimasVentas {
  readonly #cobradas = new Map<string, Campos>();
  /** Their answer got lost, and the copy couldn't make them either. Only the main PC can tell. */
  readonly enDuda = new Set<string>();

  cobrada(id: string): Campos | undefined {
    return this.#cobradas.get(id);
  }

  /** The main PC has answered, with the sale or with a refusal. */
  anotar(id: string, venta: Campos | undefined): void {
    this.enDuda.delete(id);
    if (!venta) return;
    this.#cobradas.set(id, venta);
    const [primera = ''] = this.#cobradas.keys();
    if (this.#cobradas.size > RECORDADAS) this.#cobradas.delete(primera);
  }
}
