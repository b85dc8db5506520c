import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import { vieneEntero } from '#shared/cuerpos.ts';

/**
 * Every server of the service listens alike: what one takes, the next must take too. 0 is any free port. Only a program
 * on this PC may send a body in pieces (`enPartes`).
 */
export async function escuchar(
  atender: RequestListener,
  puerto: number,
  host: string,
  { enPartes = false } = {},
): Promise<Server> {
  // The labels of 2000 articles are asked for by their ids, in the address.
  const http = createServer({ maxHeaderSize: 64 * 1024 }, (p, res) => {
    if (vieneEntero(p.headers) || (enPartes && !('content-encoding' in p.headers))) atender(p, res);
    else res.writeHead(415, { connection: 'close' }).end();
  });
  // A bulk write can outlast the usual 5 seconds: the scan that waited behind it would find its connection cut.
  http.keepAliveTimeout = 120_000;
  await once(http.listen(puerto, host), 'listening');
  return http;
}

export function puertoDe(http: Server): number {
  const direccion = http.address();
  return typeof direccion === 'object' && direccion ? direccion.port : 0;
}

export function dejarDeEscuchar(http: Server): Promise<void> {
  return new Promise((listo) => {
    http.close(() => listo());
    http.closeAllConnections();
  });
}
