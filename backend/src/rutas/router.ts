import { type Request, type RequestHandler, type Response, Router as RouterExpress } from 'express';
import { type DESDE_LA_RED, type PUESTO_DEL_PEDIDO, tomarUltimoCambio } from '../lib/nucleo/peticion.ts';
import { crearRespiro } from '../lib/nucleo/respiro.ts';
import { sobreLosMismosDatos } from '../lib/nucleo/restaurando.ts';
import type { Usuario } from '../lib/nucleo/usuarios.ts';

/** A request as the routes see it: whatever came from outside is unknown until somebody has read it. */
export interface Peticion extends Omit<Request, 'body' | 'query'> {
  body: unknown;
  query: Readonly<Record<string, unknown>>;
  /** Set by `autenticar`. */
  sesion?: { usuario: Usuario; token: string };
  [PUESTO_DEL_PEDIDO]?: number;
  [DESDE_LA_RED]?: true;
}

/** Refuses by throwing; otherwise the request goes on. */
export type Guardia = (p: Peticion) => void;

/** A guard for everything that comes after it. */
export function etapa(guardia: Guardia): RequestHandler {
  return (p, _res, seguir) => {
    guardia(p);
    seguir();
  };
}

/** The guards of a route and then its operation, whose result is the answer. */
type Pasos = readonly ((p: Peticion) => unknown)[];

type Ruta = (camino: string, ...pasos: Pasos) => void;

export interface Router {
  get: Ruta;
  post: Ruta;
  put: Ruta;
  patch: Ruta;
  delete: Ruta;
  /** Mounts another router, behind a guard if one is given. */
  usar(camino: string, ...montaje: [Router] | [Guardia, Router]): void;
  readonly express: RouterExpress;
}

export function Router(): Router {
  const express = RouterExpress();

  const ruta =
    (metodo: 'get' | 'post' | 'put' | 'patch' | 'delete'): Ruta =>
    (camino, ...pasos) => {
      express[metodo](camino, (p, res) =>
        sobreLosMismosDatos(async () => {
          let respuesta: unknown;
          for (const paso of pasos) respuesta = await paso(p);
          await responder(res, respuesta);
        }),
      );
    };

  return {
    get: ruta('get'),
    post: ruta('post'),
    put: ruta('put'),
    patch: ruta('patch'),
    delete: ruta('delete'),
    usar(camino, ...montaje) {
      if (montaje.length === 1) {
        express.use(camino, montaje[0].express);
        return;
      }
      const [guardia, router] = montaje;
      express.use(camino, etapa(guardia), router.express);
    },
    express,
  };
}

/** An answer that is more than a JSON body with status 200. */
export class Respuesta {
  readonly enviar: (res: Response) => void | Promise<void>;

  constructor(enviar: (res: Response) => void | Promise<void>) {
    this.enviar = enviar;
  }
}

export const creado = (cuerpo: unknown) => new Respuesta((res) => enviarJson(res, 201, cuerpo));

const POR_TANDA = 500;

/** An answer that is a list so long that writing it as JSON at one go would hold the till. */
export function listaLarga(lista: readonly unknown[], antes = '', despues = ''): Respuesta {
  return new Respuesta(async (res) => {
    const respirar = crearRespiro();
    res.type('json').write(`${antes}[`);
    for (let i = 0; i < lista.length; i += POR_TANDA) {
      res.write((i > 0 ? ',' : '') + JSON.stringify(lista.slice(i, i + POR_TANDA)).slice(1, -1));
      await respirar();
    }
    res.end(`]${despues}`);
  });
}

/** The same for an object that holds such a list under `clave`. */
export function conListaLarga<Clave extends string>(
  clave: Clave,
  { [clave]: lista, ...resto }: Record<Clave, readonly unknown[]>,
): Respuesta {
  return listaLarga(lista, JSON.stringify({ ...resto, [clave]: [] }).slice(0, -'[]}'.length), '}');
}

/** The last step of a route whose operation gives nothing back. */
export const hecho = () => ({ ok: true });

async function responder(res: Response, respuesta: unknown): Promise<void> {
  if (respuesta instanceof Respuesta) await respuesta.enviar(res);
  else enviarJson(res, 200, respuesta);
}

// The screen offers to undo the change that `Tvl-Cambio` names.
function enviarJson(res: Response, estado: number, cuerpo: unknown): void {
  const cambio = tomarUltimoCambio();
  if (cambio !== undefined) res.setHeader('Tvl-Cambio', String(cambio));
  res.status(estado).json(cuerpo ?? null);
}
