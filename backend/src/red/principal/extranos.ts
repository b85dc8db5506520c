import type { Socket } from 'node:net';
import { agruparPor } from '#shared/tablas.ts';

const MAXIMO = 200;
/** As long as a register waits for its longest request. */
const PLAZO_MS = 120_000;

/** The connections that haven't shown yet that a register opened them. Anybody on the shop's network can open some. */
export class Extranos {
  readonly #plazos = new Map<Socket, NodeJS.Timeout>();

  recibir(socket: Socket): void {
    this.#plazos.set(
      socket,
      setTimeout(() => socket.destroy(), PLAZO_MS),
    );
    socket.once('close', () => this.reconocer(socket));
    if (this.#plazos.size > MAXIMO) this.#cortarUna();
  }

  reconocer(socket: Socket): void {
    clearTimeout(this.#plazos.get(socket));
    this.#plazos.delete(socket);
  }

  /** The oldest of the PC that has the most: whoever opens thousands cuts off nobody else. */
  #cortarUna(): void {
    const deCadaPc = agruparPor(this.#plazos.keys(), ({ remoteAddress }) => remoteAddress);
    const [[primera] = []] = [...deCadaPc.values()].sort((a, b) => b.length - a.length);
    if (!primera) return;
    this.reconocer(primera);
    primera.destroy();
  }
}
