import type { Express } from 'express';
import { Client } from 'undici';
import { expect, onTestFinished } from 'vitest';
import { armarApi } from '#servidor/api.ts';
import { dejarDeEscuchar, escuchar, puertoDe } from '#servidor/escuchar.ts';
import { Sesiones } from '#servidor/lib/nucleo/sesiones.ts';
import type { Rubro } from '#shared/rubros.ts';
import { comercioDePrueba } from './servidor.ts';
import { type Uno, unaDeCada } from './simulacion/elegir.ts';

/** What the API answers and what each route reads, for tests that treat all routes alike. */

export interface Ruta {
  metodo: string;
  camino: string;
}

/** As the HTTP library keeps them, which its types don't tell. */
interface Capa {
  rawPath?: string;
  route?: { path: string; stack: { method: string }[] };
  handle: { stack?: Capa[] };
}

export function rutasDe(app: Express): Ruta[] {
  const andar = (capas: readonly Capa[], base: string): Ruta[] =>
    capas.flatMap(({ rawPath = '', route, handle }) => {
      const camino = base + (route?.path ?? rawPath).replace(/\/$/, '');
      if (!route) return andar(handle.stack ?? [], camino);
      const metodos = new Set(route.stack.map(({ method }) => method.toUpperCase()));
      return Array.from(metodos, (metodo) => ({ metodo, camino }));
    });
  return andar(app.router.stack as unknown as Capa[], '');
}

/** The fields that were read, each with those inside it. A list's elements are the field "[]". */
export type Leidos = Map<string, Leidos>;

/** The same data, which note what is read of them. */
export function espiar(datos: unknown, leidos: Leidos): unknown {
  if (typeof datos !== 'object' || datos === null) return datos;
  return new Proxy(datos, {
    get(objeto, clave, espia) {
      const valor: unknown = Reflect.get(objeto, clave);
      if (typeof valor === 'function') return valor.bind(espia);
      if (typeof clave === 'symbol' || (Array.isArray(objeto) && clave === 'length')) return valor;
      const campo = Array.isArray(objeto) ? '[]' : clave;
      if (!leidos.has(campo)) leidos.set(campo, new Map());
      return espiar(valor, leidos.get(campo) ?? new Map());
    },
  });
}

const DISPARATES: readonly unknown[] = [
  ...[null, true, '', ' ', '0', '-1', 'NaN', '1e999', '2026-13-45', '+275760-09-13'],
  ...['constructor', '__proto__', '%', "' OR 1=1 --", '\0\n', '\ud800', 'x'.repeat(5000), '🙂'.repeat(300)],
  ...[0, -1, 1.5, 5e-324, 1e15, 2 ** 53 + 2, 1e21, Number.MAX_VALUE],
  ...[[], {}, [null], [[]], [{}], [1, 1], { a: { b: [1] } }, { toString: 1 }],
];

/** Some of what a route reads, between sensible and absurd. */
export function disparate(uno: Uno, leidos: Leidos, sensatos: readonly unknown[]): unknown {
  if (leidos.size === 0 || unaDeCada(uno, 7)) return uno(unaDeCada(uno, 2) ? sensatos : DISPARATES);
  const elemento = leidos.get('[]');
  if (elemento) return uno([[], [0], [0, 0]]).map(() => disparate(uno, elemento, sensatos));
  const campos = [...leidos].filter(() => !unaDeCada(uno, 4));
  return Object.fromEntries(campos.map(([campo, dentro]) => [campo, disparate(uno, dentro, sensatos)]));
}

/** Between them they have every feature. */
export const RUBROS: readonly Rubro[] = [
  'ropa',
  'ferreteria',
  'taller',
  'lavadero',
  'distribuidora',
  'rodados',
  'petshop',
  'bicicleteria',
];

/** A business of that type, whose every route can be asked. */
export async function conTodas(rubro: Rubro) {
  const comercio = await comercioDePrueba(rubro);
  const { db, config } = comercio;
  const leidos = new Map<string, { cuerpo: Leidos; query: Leidos }>();
  const leidosDe = ({ metodo, camino }: Ruta) => {
    const ruta = `${metodo} ${camino}`;
    const suyos = leidos.get(ruta) ?? { cuerpo: new Map(), query: new Map() };
    leidos.set(ruta, suyos);
    return suyos;
  };
  let pedida: Ruta = { metodo: '', camino: '' };
  const app = armarApi(db, config, new Sesiones(db, config.secreto), (r) => {
    r.express.use((p, _res, seguir) => {
      const { cuerpo, query } = leidosDe(pedida);
      p.body = espiar(p.body, cuerpo);
      Object.defineProperty(p, 'query', { value: espiar(p.query, query) });
      seguir();
    });
  });
  const http = await escuchar(app, 0, '127.0.0.1');
  // Tens of thousands of requests: the usual client would take longer over them than the service.
  const cliente = new Client(`http://127.0.0.1:${puertoDe(http)}`);
  onTestFinished(async () => {
    await cliente.close();
    await dejarDeEscuchar(http);
  });

  async function pedir(
    ruta: Ruta,
    token: string,
    camino = ruta.camino.replace(/:\w+/g, '1'),
    cuerpo?: unknown,
  ) {
    pedida = ruta;
    const { statusCode, body } = await cliente.request({
      path: camino,
      method: ruta.metodo,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: ruta.metodo === 'GET' ? undefined : JSON.stringify(cuerpo ?? {}),
    });
    await body.dump();
    return statusCode;
  }
  // Whoever signs out gets no further.
  const rutas = rutasDe(app).filter(({ camino }) => camino !== '/api/salir');
  expect(rutas.length).toBeGreaterThan(500);
  return { ...comercio, rutas, leidosDe, pedir };
}
