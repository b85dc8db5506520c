/** Sealed files on their way to the online service and back. */
import type { Response } from 'undici';
import type { Config } from '../../../config.ts';
import {
  descartar,
  ESTADO_REEMPLAZADA,
  encabezadosIdentidad,
  pedirServicio,
} from '../../nucleo/servicioEnLinea.ts';

/** Why this PC uploads nothing: the owner recovered the shop elsewhere. */
export const REEMPLAZADA = 'Otra PC recuperó este comercio, y ahora las copias las sube ella';

const plazo = (segundos: number) => AbortSignal.timeout(segundos * 1000);

interface Bytes {
  metodo: 'POST' | 'PUT';
  largo: number;
  encabezados?: Readonly<Record<string, string>>;
  /** Called for each address that is tried. */
  leer(): Buffer | AsyncIterable<Buffer>;
}

export function enviarBytes(
  config: Config,
  camino: string,
  bytes: Bytes,
  segundos: number,
): Promise<Response> {
  return pedirServicio(config, camino, () => ({
    method: bytes.metodo,
    headers: {
      ...encabezadosIdentidad(config),
      ...bytes.encabezados,
      'content-type': 'application/octet-stream',
      'content-length': String(bytes.largo),
    },
    body: bytes.leer(),
    duplex: 'half',
    // Otherwise the client keeps all that it has sent, in case it must send it again.
    redirect: 'error',
    window: null,
    signal: plazo(segundos),
  }));
}

/** Whoever knows the finder may have the shop's sealed files. */
export function bajar(config: Config, camino: string, buscador: string, segundos: number): Promise<Response> {
  return pedirServicio(config, camino, () => ({
    headers: { 'x-tvl-buscador': buscador },
    signal: plazo(segundos),
  }));
}

/** For an answer whose status is all that counts. `al` ends the failure's sentence. */
export async function exigirExito(respuesta: Response, al = ''): Promise<void> {
  await descartar(respuesta);
  if (respuesta.status === ESTADO_REEMPLAZADA) throw new Error(REEMPLAZADA);
  if (!respuesta.ok) throw new Error(`El servicio respondió ${respuesta.status}${al}`);
}
