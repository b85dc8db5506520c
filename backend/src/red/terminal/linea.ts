/** Talking to the main PC. Whatever isn't its sealed answer is thrown: nothing in clear can pass for one. */

import { type IncomingMessage, type OutgoingHttpHeaders, request } from 'node:http';
import { juntar } from '#shared/cuerpos.ts';
import { texto } from '#shared/formato.ts';
import { leerJson } from '../../lib/nucleo/ajustes.ts';
import { type Campos, campos } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { crearRespiro } from '../../lib/nucleo/respiro.ts';
import { ENCABEZADO_RESTAURADA, ENCABEZADO_RESTAURANDO } from '../../middleware/restaurando.ts';
import {
  cifrar,
  claveDeCifrado,
  descifrarDeAPartes,
  elegirEncabezados,
  extraDePeticion,
  extraDeRespuesta,
  leerRespuesta,
  MARGEN_HORA_MS,
  type PedidoDeCaja,
  type RespuestaDeLaPrincipal,
  RUTA_CIFRADA,
} from '../cifrado.ts';
import {
  ACTUALIZA_LA_CAJA,
  CAJA_ANTERIOR,
  ENCABEZADO_HORA,
  ENCABEZADO_PUESTO,
  ENCABEZADO_VERSION,
  TIPO_CIFRADO,
} from '../protocolo.ts';
import type { Destino, Enlace } from './enlace.ts';

/** The main PC is out of reach. */
export class ErrorDeRed extends Error {
  override readonly name = 'ErrorDeRed';
  /** false: it surely did nothing of what was asked. */
  readonly pudoLlegar: boolean;

  constructor(mensaje: string, pudoLlegar: boolean, causa?: unknown) {
    super(mensaje, { cause: causa });
    this.pudoLlegar = pudoLlegar;
  }
}

export class ErrorDeHora extends ErrorDeRed {
  constructor() {
    super('La hora de esta PC no coincide con la de la PC principal. Corregí la fecha y la hora.', false);
  }
}

/** The relay doesn't serve this register. Anybody on the network could have said so: only the status is taken. */
export class Negativa extends ErrorUsuario {}

export interface Consulta {
  /** JSON text. */
  cuerpo?: string | undefined;
  token?: string | undefined;
  idVenta?: string | undefined;
  /** The last restore that the screen knows of. */
  restaurada?: string | undefined;
  /** Of the copy, when checking. */
  version?: string | null;
  espera: number;
  senal?: AbortSignal;
}

let ultimaHora = 0;

/** An answer is tied to its request by the time alone, so no two may share one. A clock that was set back is followed. */
function horaUnica(): number {
  const ahora = Date.now();
  ultimaHora = ahora > ultimaHora || ultimaHora - ahora > 1000 ? ahora : ultimaHora + 1;
  return ultimaHora;
}

export async function pedirCifrado(
  enlace: Enlace,
  metodo: string,
  ruta: string,
  { cuerpo, token, idVenta, restaurada, version, espera, senal }: Consulta,
): Promise<RespuestaDeLaPrincipal> {
  const hora = horaUnica();
  const clave = claveDeCifrado(enlace.clave);
  const h = elegirEncabezados({
    'content-type': cuerpo && 'application/json',
    authorization: token ? `Bearer ${token}` : undefined,
    'tvl-id-venta': idVenta,
    [ENCABEZADO_RESTAURADA]: restaurada,
    [ENCABEZADO_VERSION]: version,
  });
  const pedido: PedidoDeCaja = { m: metodo, r: ruta, h, c: cuerpo ?? null };
  const { res, bytes } = await llamar(enlace, RUTA_CIFRADA, {
    encabezados: {
      'content-type': TIPO_CIFRADO,
      [ENCABEZADO_PUESTO]: enlace.puestoId,
      [ENCABEZADO_HORA]: hora,
    },
    cuerpo: cifrar(clave, Buffer.from(JSON.stringify(pedido)), extraDePeticion(enlace.puestoId, hora)),
    espera,
    senal,
  });
  if (res.statusCode !== 200 || !res.headers['content-type']?.includes('octet-stream'))
    throw enClaro(res, hora);

  const respuesta = await descifrarDeAPartes(clave, bytes, extraDeRespuesta(enlace.puestoId, hora))
    .then(leerRespuesta)
    .catch((cause) => {
      throw new Error('La respuesta de la PC principal no se pudo descifrar', { cause });
    });
  if (respuesta.estado === 503 && ENCABEZADO_RESTAURANDO in respuesta.encabezados) {
    throw new ErrorDeRed('La PC principal está restaurando una copia', false);
  }
  return respuesta;
}

/** For the greeting and the pairing. Gives the JSON that came, whatever its status, or nothing. */
export async function pedirEnClaro(
  destino: Destino,
  ruta: string,
  espera: number,
  datos?: object,
): Promise<unknown> {
  const cuerpo = datos && Buffer.from(JSON.stringify(datos));
  const encabezados = datos ? { 'content-type': 'application/json' } : {};
  try {
    const { bytes } = await llamar(destino, ruta, { encabezados, cuerpo, espera });
    return leerJson(bytes.toString());
  } catch (error) {
    if (error instanceof ErrorDeRed) return undefined;
    throw error;
  }
}

export const salioBien = ({ estado }: RespuestaDeLaPrincipal) => estado >= 200 && estado < 300;

export const esJson = ({ encabezados }: RespuestaDeLaPrincipal) =>
  encabezados['content-type']?.startsWith('application/json') === true;

export const datosDe = ({ cuerpo }: RespuestaDeLaPrincipal): Campos => campos(leerJson(cuerpo.toString()));

/** The words of a refusal; empty when it has none. */
export const motivoDe = (respuesta: RespuestaDeLaPrincipal) =>
  texto(campos(datosDe(respuesta).error).mensaje);

export const ACTUALIZA_LA_PRINCIPAL =
  'Actualizá la PC principal: cerrá Torvelo y abrilo de nuevo con internet.';
export const PRINCIPAL_ANTERIOR = 'La PC principal tiene una versión anterior de Torvelo.';
export const CAJA_QUITADA = 'Esta caja no está conectada a la PC principal.';

/** `Date` counts whole seconds, and may be one behind. */
const IMPRECISION_MS = 2000;

function enClaro({ statusCode, headers }: IncomingMessage, hora: number): Error {
  switch (statusCode) {
    case 401:
      return Math.abs(Date.parse(headers.date ?? '') - hora) > MARGEN_HORA_MS - IMPRECISION_MS
        ? new ErrorDeHora()
        : new Negativa(CAJA_QUITADA, undefined, 401);
    case 404:
      return new Negativa(PRINCIPAL_ANTERIOR, ACTUALIZA_LA_PRINCIPAL, 426);
    case 426:
      return new Negativa(CAJA_ANTERIOR, ACTUALIZA_LA_CAJA, 426);
    default:
      return new ErrorDeRed(`La PC principal contestó ${statusCode} sin cifrar`, true);
  }
}

interface Llamada {
  encabezados: OutgoingHttpHeaders;
  cuerpo: Buffer | undefined;
  /** From the last byte that came. */
  espera: number;
  senal?: AbortSignal | undefined;
}

/**
 * Each call opens a connection of its own. One that was kept fails in the same way whether or not the request got
 * through; one that never opened proves that it didn't.
 */
function llamar(
  { direccion, puerto }: Destino,
  ruta: string,
  { encabezados, cuerpo, espera, senal }: Llamada,
): Promise<{ res: IncomingMessage; bytes: Buffer }> {
  return new Promise((listo, fallo) => {
    let abierta = false;
    const peticion = request({
      host: direccion,
      port: puerto,
      family: 4,
      path: ruta,
      method: cuerpo ? 'POST' : 'GET',
      headers: encabezados,
      agent: false,
      signal: senal,
    });
    const cortar = (causa: unknown) => {
      clearTimeout(reloj);
      peticion.destroy();
      fallo(new ErrorDeRed('La PC principal no responde', abierta, causa));
    };
    const reloj = setTimeout(cortar, espera, new Error('Tardó demasiado'));
    peticion.on('socket', (socket) => socket.once('connect', () => (abierta = true)));
    peticion.on('error', cortar);
    peticion.on('response', (res) => {
      recibir(res, () => reloj.refresh()).then((bytes) => {
        clearTimeout(reloj);
        listo({ res, bytes });
      }, cortar);
    });
    peticion.end(cuerpo);
  });
}

/** Anybody may announce any length: beyond this, room is made only for what does come. */
const LARGO_CREIBLE = 2 ** 30;

/** It may be a large file: it is held once, and read in turns. */
async function recibir(res: IncomingMessage, alLlegar: () => void): Promise<Buffer> {
  const respirar = crearRespiro();
  const cabida = Math.min(Number(res.headers['content-length'] ?? 0), LARGO_CREIBLE);
  const seguir = () => {
    alLlegar();
    return respirar();
  };
  const { buffer, length } = await juntar(res, seguir, cabida);
  return Buffer.from(buffer, 0, length);
}
