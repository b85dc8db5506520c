import { createHash, createHmac } from 'node:crypto';
import { Agent, buildConnector, fetch, type RequestInit, type Response } from 'undici';
import { esRegistro } from '#shared/tablas.ts';
import type { Config } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { ETIQUETA_NUMERO, ETIQUETA_PRUEBA } from '../../fabrica.ts';
import { leerJson } from './ajustes.ts';
import { ALFABETO, enGrupos } from './alfabeto.ts';
import { type Campos, campos } from './entrada.ts';

type Direcciones = Pick<Config, 'urlServicio' | 'urlsServicioRespaldo'>;

// --- Who may use the service ---------------------------------------------------------------------

const registradas = new WeakMap<Base, Config>();

/** Only the main PC registers. Without an address there is no service, and nothing is registered. */
export function registrarServicio(db: Base, config: Config): void {
  if (config.urlServicio) registradas.set(db, config);
}

export function configServicio(db: Base): Config | undefined {
  return registradas.get(db);
}

export function servicioDisponible(db: Base): boolean {
  return registradas.has(db);
}

// --- Calling it ----------------------------------------------------------------------------------

const HORAS_PREFERIDA = 6;

/** The address that answered last, once one other than the main address has. */
const preferidas = new WeakMap<Direcciones, { direccion: string; hasta: number }>();

/** In the order to try them. The first is also the base of the links to the service's pages. */
export function direccionesServicio(config: Direcciones): string[] {
  const preferida = preferidas.get(config);
  const primera = preferida && preferida.hasta > Date.now() ? preferida.direccion : null;
  const todas = new Set([primera, config.urlServicio, ...config.urlsServicioRespaldo]);
  return [...todas].filter((direccion): direccion is string => Boolean(direccion));
}

/**
 * The service's answer, whatever its status. `armar` builds the request anew for each address, so that each
 * has its own body and time-out. `sinConexion` recognises the failures that aren't ours.
 */
export async function pedirServicio(
  config: Direcciones,
  camino: string,
  armar: () => RequestInit,
): Promise<Response> {
  let fallo = new ErrorConexion('Esta PC no tiene configurado el servicio');
  for (const direccion of direccionesServicio(config)) {
    try {
      const respuesta = await fetch(new URL(camino, direccion), { ...armar(), dispatcher: cliente });
      recordarDireccion(config, direccion);
      return respuesta;
    } catch (error) {
      // The service may have done what it was asked, and a charge must not be made twice.
      if (!inalcanzable(error)) throw sinRespuesta(error);
      fallo = new ErrorConexion('No hay conexión con el servicio de Torvelo', { cause: error });
    }
  }
  throw fallo;
}

export interface Contestacion {
  /** A success, and no wifi portal's page: its body is a JSON object, or empty. */
  ok: boolean;
  estado: number;
  /** Empty when the answer is no JSON object. */
  cuerpo: Campos;
}

/** What the service answers to a PC whose shop another one has taken over. */
export const ESTADO_REEMPLAZADA = 423;

/** Why an answer is of no use. */
export function falloDe({ estado }: Contestacion): string {
  if (estado === ESTADO_REEMPLAZADA) return 'Otra PC recuperó este comercio';
  return estado < 300 ? 'El servicio respondió algo que no se entiende' : `El servicio respondió ${estado}`;
}

/** A call in this installation's name, with JSON both ways. */
export async function llamarAlServicio(
  config: Direcciones & Pick<Config, 'secreto'>,
  metodo: 'GET' | 'POST' | 'DELETE',
  camino: string,
  datos?: object,
  segundos = 30,
): Promise<Contestacion> {
  const { ok, estado, escrito } = await conversar(config, metodo, camino, datos, segundos);
  const cuerpo = leerJson(escrito);
  return { ok: ok && (esRegistro(cuerpo) || escrito.trim() === ''), estado, cuerpo: campos(cuerpo) };
}

/** The same with the answer as it was written. */
export async function conversar(
  config: Direcciones & Pick<Config, 'secreto'>,
  metodo: 'GET' | 'POST' | 'DELETE',
  camino: string,
  datos: object | undefined,
  segundos: number,
) {
  const respuesta = await pedirServicio(config, camino, () => ({
    method: metodo,
    headers: { 'content-type': 'application/json', ...encabezadosIdentidad(config) },
    body: JSON.stringify(datos),
    signal: AbortSignal.timeout(segundos * 1000),
  }));
  const escrito = await respuesta.text().catch((error) => {
    throw sinRespuesta(error);
  });
  return { ok: respuesta.ok, estado: respuesta.status, escrito };
}

/** JSON for the calls that carry the identity, if any, in their body. Gives the answer unread. */
export function enviarJson(
  config: Direcciones,
  camino: string,
  datos: object,
  segundos: number,
): Promise<Response> {
  const body = JSON.stringify(datos);
  return pedirServicio(config, camino, () => ({
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body,
    signal: AbortSignal.timeout(segundos * 1000),
  }));
}

/** An unread answer holds its connection. One that was cut short is rid of already. */
export async function descartar(respuesta: Response): Promise<void> {
  await respuesta.body?.cancel().catch(() => {});
}

const sinRespuesta = (error: unknown) =>
  sinConexion(error) ? new ErrorConexion('El servicio de Torvelo no respondió', { cause: error }) : error;

// A reset connection looks the same before and after the request left: only who connects can tell.
const fallosAlConectar = new WeakSet<Error>();
const conectar = buildConnector({});

const cliente = new Agent({
  // A long reading takes minutes. Only the time-out of `armar` counts.
  headersTimeout: 0,
  bodyTimeout: 0,
  connect: (adonde, listo) =>
    conectar(adonde, (...resultado) => {
      if (resultado[0]) fallosAlConectar.add(resultado[0]);
      listo(...resultado);
    }),
});

function recordarDireccion(config: Direcciones, direccion: string): void {
  if (direccion === config.urlServicio && !preferidas.has(config)) return;
  preferidas.set(config, { direccion, hasta: Date.now() + HORAS_PREFERIDA * 3_600_000 });
}

class ErrorConexion extends Error {
  override readonly name = 'ErrorConexion';
}

/** Whether a call, or reading its answer, failed on the way: nobody there, no answer in time, or one cut short. */
export function sinConexion(error: unknown): boolean {
  if (error instanceof ErrorConexion) return true;
  if (error instanceof TypeError) return error.cause !== undefined; // A wrong argument of ours has no cause.
  return error instanceof Error && error.name === 'TimeoutError';
}

/** Whether a call that failed surely reached no address. */
export function nuncaSalio(error: unknown): boolean {
  return error instanceof ErrorConexion && (error.cause === undefined || inalcanzable(error.cause));
}

/** Whether the request never left: no such address, nobody there, or no secure channel. */
function inalcanzable(error: unknown): boolean {
  if (!(error instanceof TypeError)) return false;
  if ('code' in error && error.code === 'ERR_INVALID_URL') return true;
  return error.cause instanceof Error && fallosAlConectar.has(error.cause);
}

// --- Who calls -----------------------------------------------------------------------------------

/** Short enough to read out to support: ABCDE-FGHJK. */
export function numeroInstalacion(secreto: string): string {
  const resumen = createHash('sha256').update(`${ETIQUETA_NUMERO}${secreto}`).digest();
  const simbolos = Array.from(resumen.subarray(0, 10), (byte) => ALFABETO[byte % ALFABETO.length]);
  return enGrupos(simbolos.join(''), 5);
}

/** Shows the service that the caller holds the secret behind the number. */
export function pruebaInstalacion(secreto: string): string {
  return createHmac('sha256', secreto).update(ETIQUETA_PRUEBA).digest('hex');
}

/** The identity as fields of a JSON body. */
export function identidad({ secreto }: Pick<Config, 'secreto'>) {
  return { instalacion: numeroInstalacion(secreto), prueba: pruebaInstalacion(secreto) };
}

/** The identity as headers, for the calls that don't carry it in their body. */
export function encabezadosIdentidad({ secreto }: Pick<Config, 'secreto'>) {
  return { 'x-tvl-instalacion': numeroInstalacion(secreto), 'x-tvl-prueba': pruebaInstalacion(secreto) };
}
