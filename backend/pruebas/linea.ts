/** The cable between a register and its main PC, which a test can make fail in every way that a real one does. */

import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders, type IncomingMessage, request } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { dejarDeEscuchar, escuchar } from '#servidor/escuchar.ts';
import {
  armarRespuesta,
  cifrar,
  claveDeCifrado,
  descifrar,
  extraDePeticion,
  extraDeRespuesta,
  type PedidoDeCaja,
  RUTA_CIFRADA,
} from '#servidor/red/cifrado.ts';

const NUNCA = 600_000;

/** A register's waits on such a line: it takes every new copy, and a busy machine never passes for a cut. */
export const SIN_APURO = {
  entreCopias: 0,
  ping: NUNCA,
  reenvio: NUNCA,
  sesion: NUNCA,
  ventaPendiente: NUNCA,
  alRevisar: NUNCA,
};

interface Contestacion {
  estado: number;
  encabezados: IncomingHttpHeaders;
  cuerpo: Buffer;
}

/** One request on its way. */
export interface Paso {
  /** Takes it to the main PC, and brings the answer. */
  pasar(): Promise<Contestacion>;
  /** An answer that only the main PC could have sealed. */
  sellar(estado: number, cuerpo: Buffer | object): Contestacion;
}

/** What the register gets. By failing, it cuts the connection. */
export type Falla = (paso: Paso) => Contestacion | Promise<Contestacion>;

/** Takes the request, and neither passes it on nor ever answers. */
export const calla: Falla = () => new Promise(() => {});

/** The main PC does what it was asked, and the register never hears. */
export const pierde: Falla = async ({ pasar }) => {
  await pasar();
  throw new Error('La respuesta se perdió');
};

/** The main PC gets the envelope twice; the register, its first answer. */
export const repite: Falla = async ({ pasar }) => {
  const primera = await pasar();
  await pasar();
  return primera;
};

/** Somebody without the key answers in the main PC's place. */
export const enClaro =
  (estado: number, cuerpo: object = {}, encabezados: IncomingHttpHeaders = {}): Falla =>
  () => ({
    estado,
    encabezados: { 'content-type': 'application/json', ...encabezados },
    cuerpo: Buffer.from(JSON.stringify(cuerpo)),
  });

export interface Linea {
  puerto: number;
  /** Every sealed request that set out, as it reads once opened. */
  pedidos: PedidoDeCaja[];
  /** Connections are refused, and those that were open are cut. */
  cortar(): Promise<void>;
  /** For the requests on that path, or else all; so many times, or else until `reponer`. */
  fallar(falla: Falla, cuales?: { ruta?: string; veces?: number }): void;
  /** Ends a cut. */
  conectar(): Promise<void>;
  /** Ends a cut and every failure. */
  reponer(): Promise<void>;
}

/** `principal` gives its port of the moment, and `clave` the register's key once it has one. It closes with `cortar`. */
export async function tenderLinea(principal: () => number, clave: () => string): Promise<Linea> {
  const pedidos: PedidoDeCaja[] = [];
  let fallas: { falla: Falla; ruta: string | undefined; veces: number }[] = [];

  async function llevar(peticion: IncomingMessage): Promise<Contestacion> {
    const sobre = await buffer(peticion);
    const de = [Number(peticion.headers['tvl-puesto']), Number(peticion.headers['tvl-hora'])] as const;
    let ruta = peticion.url;
    if (ruta === RUTA_CIFRADA) {
      const pedido = JSON.parse(descifrar(claveDeCifrado(clave()), sobre, extraDePeticion(...de)).toString());
      pedidos.push(pedido);
      ruta = pedido.r;
    }
    const pasar = () => pedir(principal(), peticion, sobre);
    const suya = fallas.find((f) => f.veces > 0 && (f.ruta ?? ruta) === ruta);
    if (!suya) return pasar();
    suya.veces--;
    return suya.falla({
      pasar,
      sellar(estado, cuerpo) {
        const bytes = Buffer.isBuffer(cuerpo) ? cuerpo : Buffer.from(JSON.stringify(cuerpo));
        const trama = armarRespuesta(estado, { 'content-type': 'application/json' }, bytes);
        return {
          estado: 200,
          encabezados: { 'content-type': 'application/octet-stream' },
          cuerpo: cifrar(claveDeCifrado(clave()), trama, extraDeRespuesta(...de)),
        };
      },
    });
  }

  const servidor = createServer((peticion, res) => {
    llevar(peticion).then(
      ({ estado, encabezados, cuerpo }) => res.writeHead(estado, encabezados).end(cuerpo),
      () => res.destroy(),
    );
  });
  const puerto = await puertoFijo();
  async function conectar(): Promise<void> {
    if (!servidor.listening) await once(servidor.listen(puerto, '127.0.0.1'), 'listening');
  }
  await conectar();

  return {
    puerto,
    pedidos,
    async cortar() {
      if (servidor.listening) await dejarDeEscuchar(servidor);
    },
    fallar(falla, { ruta, veces = Number.POSITIVE_INFINITY } = {}) {
      fallas.unshift({ falla, ruta, veces });
    },
    conectar,
    reponer() {
      fallas = [];
      return conectar();
    },
  };
}

/** A free port below those that the system hands out: nobody gets it while whoever listens on it is away. */
export async function puertoFijo(): Promise<number> {
  const puerto = randomInt(10_000, 32_000);
  const prueba = await escuchar(() => {}, puerto, '127.0.0.1').catch(() => undefined);
  if (!prueba) return puertoFijo();
  await dejarDeEscuchar(prueba);
  return puerto;
}

async function pedir(port: number, { method, url, headers }: IncomingMessage, cuerpo: Buffer) {
  // To the client, port 0 is port 80.
  if (!port) throw new Error('La red del local está cerrada');
  const res = await new Promise<IncomingMessage>((listo, fallo) => {
    request({ host: '127.0.0.1', port, method, path: url, headers, agent: false }, listo)
      .on('error', fallo)
      .end(cuerpo);
  });
  return { estado: res.statusCode ?? 500, encabezados: res.headers, cuerpo: await buffer(res) };
}
