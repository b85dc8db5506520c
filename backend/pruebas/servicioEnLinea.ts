import { createServer, type IncomingHttpHeaders, type RequestListener } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { onTestFinished } from 'vitest';
import { type Config, leerConfig } from '#en-linea/src/config.ts';
import { iniciarServicio } from '#en-linea/src/servicio.ts';
import { carpetaDePrueba } from './carpeta.ts';

/**
 * The project's own online service, for a test that needs one that behaves. It closes with the test;
 * the same `carpeta` and `puerto` start it again.
 */
export async function servicioEnLineaReal(opciones: Partial<Config> = {}) {
  const carpeta = opciones.carpeta ?? carpetaDePrueba();
  const servicio = await iniciarServicio({ ...leerConfig({ TVL_DATOS: carpeta }), puerto: 0, ...opciones });
  onTestFinished(servicio.cerrar);
  return { ...servicio, carpeta, puerto: Number(new URL(servicio.url).port) };
}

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

/** A stand-in for the online service, for what the real one never does. It remembers its calls. */
export async function servicioEnLineaDePrueba(
  contestar: (llamada: Llamada) => Contestacion | Promise<Contestacion> = () => ({}),
) {
  const llamadas: Llamada[] = [];
  const { url, cerrar } = await escuchar(async (p, res) => {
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
    llamadas.push(llamada);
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
  onTestFinished(cerrar);
  return { url, llamadas };
}

/**
 * The real service behind a stand-in. What `intervenir` answers takes the place of the service's answer, which `pasar`
 * gets; when it answers nothing, the call goes through.
 */
export async function servicioEnLineaIntervenido(opciones?: Partial<Config>) {
  const real = await servicioEnLineaReal(opciones);
  const { url, llamadas } = await servicioEnLineaDePrueba(async (llamada) => {
    const pasar = () => reenviar(real.url, llamada);
    // A shop may still be calling when its test ends and the real service closes.
    return (await servicio.intervenir(llamada, pasar)) ?? pasar().catch(() => 'corte' as const);
  });
  const servicio: { url: string; llamadas: Llamada[]; intervenir: Intervenir } = {
    url,
    llamadas,
    intervenir: () => undefined,
  };
  return servicio;
}

export type Intervenir = (
  llamada: Llamada,
  pasar: () => ReturnType<typeof reenviar>,
) => Contestacion | undefined | Promise<Contestacion | undefined>;

async function reenviar(url: string, { metodo, camino, encabezados, bytes }: Llamada) {
  const respuesta = await fetch(url + camino, {
    method: metodo,
    headers: Object.entries(encabezados).flatMap(([nombre, valor]) =>
      /^(x-tvl-|content-type)/.test(nombre) ? [[nombre, String(valor)]] : [],
    ),
    body: bytes.length > 0 ? new Uint8Array(bytes) : undefined,
  });
  return { estado: respuesta.status, cuerpo: Buffer.from(await respuesta.arrayBuffer()) };
}

/** An address where nobody listens. */
export async function direccionMuerta(): Promise<string> {
  const { url, cerrar } = await escuchar(() => {});
  await cerrar();
  return url;
}

async function escuchar(atender: RequestListener) {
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
