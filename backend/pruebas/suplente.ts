/** A stand-in for the online service, with or without a test around it. */
import { createServer, type IncomingHttpHeaders, type RequestListener } from 'node:http';
import { buffer } from 'node:stream/consumers';

export interface Llamada {
  metodo: string;
  camino: string;
  encabezados: IncomingHttpHeaders;
  // biome-ignore lint/suspicious/noExplicitAny: tests look into requests freely; what is missing fails the test.
  cuerpo: any;
  /** The body as it came, JSON or not. */
  bytes: Buffer;
}

/** A status with its JSON or its bytes; or no answer, a connection cut before it, or one cut in its middle. */
export type Contestacion = { estado?: number; cuerpo?: unknown } | 'silencio' | 'corte' | 'a medias';

/** What a wifi's portal answers to anything. */
export const PORTAL = { cuerpo: Buffer.from('<html>Aceptá las condiciones</html>') };

export function abrirSuplente(contestar: (llamada: Llamada) => Contestacion | Promise<Contestacion>) {
  return escuchar(async (p, res) => {
    const bytes = await buffer(p).catch(() => undefined);
    if (!bytes) return;
    const esJson = bytes.length > 0 && p.headers['content-type'] !== 'application/octet-stream';
    const llamada: Llamada = {
      metodo: p.method ?? '',
      camino: p.url ?? '',
      encabezados: p.headers,
      cuerpo: esJson ? JSON.parse(bytes.toString()) : '',
      bytes,
    };
    const contestacion = await contestar(llamada);
    if (contestacion === 'silencio') return;
    if (contestacion === 'corte') {
      p.socket.resetAndDestroy();
      return;
    }
    if (contestacion === 'a medias') {
      res.writeHead(200, { 'content-length': 100 });
      res.write('{', () => p.socket.end());
      return;
    }
    res.writeHead(contestacion.estado ?? 200, { 'content-type': 'application/json' });
    const { cuerpo = {} } = contestacion;
    res.end(Buffer.isBuffer(cuerpo) ? cuerpo : JSON.stringify(cuerpo));
  });
}

export type Intervenir = (
  llamada: Llamada,
  pasar: () => ReturnType<typeof reenviar>,
) => Contestacion | undefined | Promise<Contestacion | undefined>;

export async function reenviar(url: string, { metodo, camino, encabezados, bytes }: Llamada) {
  const respuesta = await fetch(url + camino, {
    method: metodo,
    headers: Object.entries(encabezados).flatMap(([nombre, valor]) =>
      /^(x-tvl-|content-type)/.test(nombre) ? [[nombre, String(valor)]] : [],
    ),
    body: bytes.length > 0 ? new Uint8Array(bytes) : undefined,
  });
  return { estado: respuesta.status, cuerpo: Buffer.from(await respuesta.arrayBuffer()) };
}

export async function escuchar(atender: RequestListener) {
  const http = createServer(atender);
  await new Promise<void>((listo) => http.listen(0, '127.0.0.1', listo));
  const direccion = http.address();
  if (typeof direccion !== 'object' || !direccion) throw new Error('El servidor de prueba no escucha');
  return {
    url: `http://127.0.0.1:${direccion.port}`,
    cerrar: () =>
      new Promise<void>((listo) => {
        http.close(() => listo());
        http.closeAllConnections();
      }),
  };
}

/** The next call is answered by the service at once, and its answer reaches the shop only when it is let go. */
export function retener(servicio: { intervenir?: Intervenir }) {
  let soltar = () => {};
  const llego = new Promise<void>((avisar) => {
    servicio.intervenir = async (_, pasar) => {
      servicio.intervenir = () => undefined;
      const respuesta = await pasar();
      await new Promise<void>((listo) => {
        soltar = listo;
        avisar();
      });
      return respuesta;
    };
  });
  return { llego, soltar: () => soltar() };
}
