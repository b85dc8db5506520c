import type { Socket } from 'node:net';

/** Of each PC. A register has some ten at once, each for a moment. */
const MAXIMO = 32;
/** As long as a register waits for its longest request. */
const PLAZO_MS = 120_000;

/** The connections that haven't shown yet that a register opened them. Anybody on the shop's network can open some. */
export class Extranos {
  readonly #plazos = new Map<Socket, NodeJS.Timeout>();

  /** One too many takes the place of that PC's oldest: whoever opens thousands cuts off nobody else. */
  recibir(socket: Socket): void {
    const { remoteAddress } = socket;
    const suyas = [...this.#plazos.keys()].filter((otra) => otra.remoteAddress === remoteAddress);
    for (const sobra of suyas.slice(0, 1 - MAXIMO)) {
      this.reconocer(sobra);
      sobra.destroy();
    }
    this.#plazos.set(
      socket,
      setTimeout(() => socket.destroy(), PLAZO_MS),
    );
    socket.once('close', () => this.reconocer(socket));
  }

  reconocer(socket: Socket): void {
    clearTimeout(this.#plazos.get(socket));
    this.#plazos.delete(socket);
  }
}
