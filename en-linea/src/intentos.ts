import { Rechazo } from './entrada.ts';

const ESPERA_MS = 15 * 60_000;

/** Keeps anybody from guessing at rescue codes: an address that misses too often waits, right or wrong. */
export class Intentos {
  /** By address, in the order in which they last missed. */
  readonly #fallos = new Map<string, { cuantos: number; hasta: number }>();
  readonly #maximo: number;

  constructor(maximo: number) {
    this.#maximo = maximo;
  }

  probar<T>(direccion: string, buscar: () => T | undefined): T | undefined {
    this.#olvidarViejos();
    const cuantos = this.#fallos.get(direccion)?.cuantos ?? 0;
    if (cuantos >= this.#maximo) throw new Rechazo(429, 'Hubo demasiados intentos. Esperá 15 minutos.');
    const hallado = buscar();
    if (hallado === undefined) {
      this.#fallos.delete(direccion);
      this.#fallos.set(direccion, { cuantos: cuantos + 1, hasta: Date.now() + ESPERA_MS });
    }
    return hallado;
  }

  #olvidarViejos(): void {
    for (const [direccion, { hasta }] of this.#fallos) {
      if (hasta > Date.now()) return;
      this.#fallos.delete(direccion);
    }
  }
}
