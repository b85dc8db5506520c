import { type ErrorRequestHandler, type Request, type RequestHandler, Router } from 'express';
import { juntar } from '#shared/cuerpos.ts';
import { type Campos, campos } from '#shared/tablas.ts';
import type { Base } from './base.ts';
import { ocupar } from './carga.ts';
import type { Subida } from './copias.ts';
import { demasiadoGrande, noExiste, Rechazo } from './entrada.ts';
import { exigirACargo, type Instalacion, identificar } from './identidad.ts';

/** How a call comes in and its answer goes out. */

const METODOS = ['get', 'post', 'put', 'delete', 'all'] as const;

/** By method and path, in the order in which they are tried. */
export type Rutas = Record<`${(typeof METODOS)[number]} /${string}`, RequestHandler>;

export function armarRouter(rutas: Rutas): Router {
  const router = Router();
  for (const [ruta, atender] of Object.entries(rutas)) {
    for (const metodo of METODOS) {
      if (ruta.startsWith(`${metodo} `)) router[metodo](ruta.slice(metodo.length + 1), atender);
    }
  }
  return router;
}

/** Enough for any call that carries no sealed data and no document. */
export const CUERPO_CHICO = 512 * 1024;

/** What the operation gives is the answer: bytes as they are, anything else as JSON. */
export function contestar(operacion: (p: Request) => unknown): RequestHandler {
  return async (p, res) => {
    const respuesta = await operacion(p);
    const sonBytes = Buffer.isBuffer(respuesta);
    const cuerpo = sonBytes ? respuesta : JSON.stringify(respuesta ?? { ok: true });
    ocupar(p, cuerpo.length);
    res.type(sonBytes ? 'bin' : 'json').send(cuerpo);
  };
}

/** `datos` holds the body's fields and, over them, those of the path. */
type Operacion = (quien: Instalacion, datos: Campos, p: Request) => unknown;

/** The ways in which a shop's PC calls. All but the last are for the one that is in charge of its shop. */
export function llamadasDePc(db: Base) {
  function aCargo(quien: Instalacion): Instalacion {
    exigirACargo(db, quien);
    return quien;
  }
  const porEncabezados = (p: Request) =>
    aCargo(identificar(db, p.get('x-tvl-instalacion'), p.get('x-tvl-prueba')));
  const conFirma = (operacion: Operacion, limite?: number) =>
    contestar(async (p) => {
      const datos = await leerJson(p, limite);
      return operacion(identificar(db, datos.instalacion, datos.prueba), datos, p);
    });
  return {
    /** It says who it is in the headers, before its body is read. */
    dePc: (operacion: Operacion, limite?: number) =>
      contestar(async (p) =>
        operacion(porEncabezados(p), { ...(await leerJson(p, limite)), ...p.params }, p),
      ),
    /** It says so in the body. */
    firmada: (operacion: Operacion, limite?: number) =>
      conFirma((quien, datos, p) => operacion(aCargo(quien), datos, p), limite),
    /** Its body is a file, and the headers say what there is to say about it. */
    conArchivo: (operacion: (quien: Instalacion, subida: Subida, datos: Campos) => unknown) =>
      contestar((p) => {
        const datos = { ...p.params, nota: p.get('x-tvl-nota'), lista: p.get('x-tvl-lista') };
        return operacion(porEncabezados(p), leerSubida(p), datos);
      }),
    /** What a PC that was replaced may say too: that it takes the shop over, and what went wrong there. */
    deCualquiera: conFirma,
  };
}

/** No body counts as an empty object. */
export async function leerJson(p: Request, limite?: number): Promise<Campos> {
  const cuerpo = await leerCuerpo(p, limite);
  if (tieneDemasiadosValores(cuerpo)) throw demasiadoGrande();
  try {
    return campos(JSON.parse(cuerpo.toString() || '{}'));
  } catch {
    throw new Rechazo(400, 'Llegaron datos incompletos.');
  }
}

/** Twice the longest list that any call takes. */
const VALORES_MAX = 100_000;

const [COMILLAS, BARRA, COMA, CORCHETE, LLAVE] = Buffer.from('"\\,[{');

/** A large body is a few long texts. Parsing one of millions of values would take a gigabyte, and stop everybody. */
function tieneDemasiadosValores(json: Buffer): boolean {
  let valores = 0;
  let enTexto = false;
  for (let i = 0; i < json.length; i++) {
    const signo = json[i];
    if (signo === BARRA) i++;
    else if (signo === COMILLAS) enTexto = !enTexto;
    else if (!enTexto && (signo === COMA || signo === CORCHETE || signo === LLAVE)) valores++;
  }
  return valores > VALORES_MAX;
}

export async function leerCuerpo(p: Request, limite = CUERPO_CHICO): Promise<Buffer> {
  const { buffer, length } = await juntar(p.iterator({ destroyOnReturn: false }), (largo) => {
    if (largo > limite) throw demasiadoGrande();
    ocupar(p, largo);
  });
  return Buffer.from(buffer, 0, length);
}

/** Node holds the body to the length that it declares: less is a broken upload. */
function leerSubida(p: Request): Subida {
  const bytes = Number(p.get('content-length'));
  if (Number.isNaN(bytes)) throw new Rechazo(411, 'Falta decir cuánto ocupa el archivo.');
  if (bytes === 0) throw new Rechazo(400, 'El archivo está vacío.');
  return { contenido: p, bytes };
}

/** A file of a folder, streamed. */
export function entregar(carpeta: string, cual: (p: Request) => string): RequestHandler {
  return (p, res, seguir) =>
    res.sendFile(cual(p), { root: carpeta, cacheControl: false }, (error) => {
      if (error) seguir(campos(error).status === 404 ? noExiste('ese archivo') : error);
    });
}

export const contestarError: ErrorRequestHandler = (error: unknown, p, res, _seguir) => {
  // The caller left, or has half an answer already.
  if (p.socket.destroyed || res.headersSent) {
    res.destroy();
    return;
  }
  const { estado, message, extra } = comoRechazo(error, p);
  const enviar = () =>
    res
      .status(estado)
      .type('json')
      .json({ error: message, ...extra });
  // A caller that is still writing doesn't hear the answer.
  if (p.complete) enviar();
  else p.resume().once('end', enviar);
};

function comoRechazo(error: unknown, p: Request): Rechazo {
  if (error instanceof Rechazo) return error;
  const { status } = campos(error);
  // Express's own: an address that can't be decoded, a range that a file doesn't have.
  if (typeof status === 'number' && status >= 400 && status < 500) {
    return new Rechazo(status, 'No se entiende lo que se pidió.');
  }
  console.error(`${new Date().toISOString()} Falló ${p.method} ${p.route?.path ?? ''}`, error);
  // Callers keep what they brought, and try again.
  return new Rechazo(503, 'El servicio no pudo atender en este momento.');
}
