import type { Socket } from 'node:net';
import type { Request, RequestHandler } from 'express';
import { Rechazo } from './entrada.ts';

/** What the calls under way hold in memory. Each body has its limit, but anybody can open many and finish none. */

const MB = 1024 * 1024;
const EN_TOTAL = 256 * MB;
export const POR_DIRECCION = 64 * MB;
/** A call of up to this size is never turned away, so that charges and orders go on. */
const LIVIANA = 64 * 1024;

const porLlamada = new WeakMap<Request, number>();
const porDireccion = new Map<string, number>();
let enTotal = 0;

/** The call holds as many bytes from now until its answer has left. */
export function ocupar(p: Request, bytes: number): void {
  const antes = porLlamada.get(p) ?? 0;
  const mas = bytes - antes;
  if (bytes <= LIVIANA || mas <= 0) return;
  const { ip = '', res } = p;
  // An answer whose caller has left would never tell of its end.
  const enCurso = res && !p.socket.destroyed;
  if (!enCurso || enTotal + mas > EN_TOTAL || (porDireccion.get(ip) ?? 0) + mas > POR_DIRECCION) {
    throw new Rechazo(503, 'El servicio está muy ocupado. Probá de nuevo en un rato.');
  }
  if (antes === 0) res.once('close', () => sumar(ip, -(porLlamada.get(p) ?? 0)));
  porLlamada.set(p, bytes);
  sumar(ip, mas);
}

const conEspera = new WeakSet<Socket>();

/** A connection has one call under way and at most one waiting: hundreds fit in one write, each asking for megabytes. */
export const porTurno: RequestHandler = ({ socket }, res, seguir) => {
  if (res.socket) seguir();
  else if (conEspera.has(socket)) socket.destroy();
  else {
    conEspera.add(socket);
    res.once('socket', () => {
      conEspera.delete(socket);
      setImmediate(seguir);
    });
  }
};

function sumar(direccion: string, bytes: number): void {
  enTotal += bytes;
  const suyos = (porDireccion.get(direccion) ?? 0) + bytes;
  if (suyos > 0) porDireccion.set(direccion, suyos);
  else porDireccion.delete(direccion);
}
