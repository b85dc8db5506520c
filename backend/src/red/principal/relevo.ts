/**
 * A register's request is opened here, enters the API through a server on the loopback interface as any screen's
 * does, and its answer goes back sealed.
 */
import { randomBytes } from 'node:crypto';
import {
  Agent,
  type IncomingMessage,
  METHODS,
  type RequestListener,
  request,
  type Server,
  type ServerResponse,
} from 'node:http';
import type { Socket } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { juntar } from '#shared/cuerpos.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { fila, sql } from '../../db/sql.ts';
import { dejarDeEscuchar, escuchar, puertoDe } from '../../escuchar.ts';
import { leerJson } from '../../lib/nucleo/ajustes.ts';
import { campos, idDe, textoONulo } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { DESDE_LA_RED, PUESTO_DEL_PEDIDO } from '../../lib/nucleo/peticion.ts';
import { registro } from '../../lib/nucleo/registro.ts';
import { estaRestaurando } from '../../lib/nucleo/restaurando.ts';
import { notarCajaOida, olvidarCajasOidas } from '../../lib/ventas/mostrador.ts';
import {
  armarRespuesta,
  cifrarDeAPartes,
  claveDeCifrado,
  descifrarDeAPartes,
  elegirEncabezados,
  extraDePeticion,
  extraDeRespuesta,
  idDeSobre,
  MARGEN_HORA_MS,
  type PedidoDeCaja,
  RUTA_CIFRADA,
} from '../cifrado.ts';
import {
  ACTUALIZA_LA_CAJA,
  CAJA_ANTERIOR,
  ENCABEZADO_HORA,
  ENCABEZADO_PUESTO,
  ENCABEZADOS_PEDIDO,
  ENCABEZADOS_RESPUESTA,
  MAXIMO_PEDIDO,
  RUTAS,
  TIPO_CIFRADO,
} from '../protocolo.ts';
import { Extranos } from './extranos.ts';
import { guardarContacto } from './puestos.ts';
import { SobresServidos } from './servidos.ts';

const LOCAL = '127.0.0.1';
const TIPO_JSON = 'application/json; charset=utf-8';
const ENCABEZADO_INTERNO = 'tvl-interno';
const ENCABEZADO_INTERNO_PUESTO = 'tvl-interno-puesto';
const ESPERA_INTERNA_MS = 150_000;
const ANOTAR_CADA_MS = 30_000;
const SE_OYE_MS = 90_000;
/** What a stranger may send: a code, a name and a key. */
const MAXIMO_EN_CLARO = 1024;
/** Of all the bodies that are arriving at one moment. */
const MAXIMO_JUNTOS = 2 * MAXIMO_PEDIDO;

export const noExiste = () => new ErrorUsuario('No existe.', undefined, 404);

export const cajaAnterior = () => new ErrorUsuario(CAJA_ANTERIOR, ACTUALIZA_LA_CAJA, 426);

/** The same for every bad envelope: whoever forges one learns nothing. */
const desconocida = () => new ErrorUsuario('Esta caja no está conectada a la PC principal.', undefined, 401);

const SIN_CONFIRMAR = armarRespuesta(
  423,
  { 'content-type': TIPO_JSON },
  Buffer.from(
    JSON.stringify({
      error: {
        mensaje: 'Falta confirmar esta caja en la PC principal.',
        comoSeguir:
          'En la PC principal, en Configuración → Varias cajas, revisá que el código sea el mismo y tocá "Sí, conectar".',
      },
      sinConfirmar: true,
    }),
  ),
);

export class Relevo {
  readonly #db: Base;
  readonly #carpeta: string;
  /** Proves to the loopback server that a request comes from here, and not from another program of this PC. */
  readonly #tokenInterno = randomBytes(32).toString('hex');
  /** When each register was last noted. */
  readonly #contactos = new Map<number, number>();
  /** The bodies that are being read, and how much of each has come. */
  readonly #llegando = new Map<IncomingMessage, number>();
  #juntos = 0;
  readonly #extranos = new Extranos();
  readonly #agente = new Agent({ keepAlive: true });
  #vistos: SobresServidos | undefined;
  #app: RequestListener | undefined;
  #interno: Server | undefined;

  constructor(db: Base, carpeta: string) {
    this.#db = db;
    this.#carpeta = carpeta;
  }

  usarAplicacion(app: RequestListener): void {
    this.#app = app;
  }

  async abrir(): Promise<void> {
    this.#vistos ??= new SobresServidos(this.#carpeta);
    this.#interno = await escuchar((p, res) => this.#atenderInterno(p, res), 0, LOCAL);
    // Its one client is this object: a connection closed for being idle could only cut a request.
    this.#interno.keepAliveTimeout = 0;
  }

  async cerrar(): Promise<void> {
    const interno = this.#interno;
    this.#interno = undefined;
    this.#agente.destroy();
    if (interno) await dejarDeEscuchar(interno);
  }

  seOye(puesto: number): boolean {
    return Date.now() - (this.#contactos.get(puesto) ?? 0) < SE_OYE_MS;
  }

  /** For when the data are others: their registers may have the same numbers. */
  olvidarContactos(): void {
    this.#contactos.clear();
    olvidarCajasOidas(this.#db);
  }

  recibirConexion(socket: Socket): void {
    this.#extranos.recibir(socket);
  }

  /** Whatever arrives from the shop's network. Never fails. */
  async atender(p: IncomingMessage, res: ServerResponse): Promise<void> {
    try {
      if (!this.#app || !p.url?.startsWith('/api/')) throw noExiste();
      const es = (metodo: string, ruta: string) => p.method === metodo && p.url === ruta;
      const enClaro = es('GET', RUTAS.hola) || es('POST', RUTAS.emparejar);
      if (enClaro && Number(p.headers['content-length'] ?? 0) <= MAXIMO_EN_CLARO) this.#app(marcar(p), res);
      else if (es('POST', RUTA_CIFRADA)) await this.#atenderCifrado(p, res);
      else throw cajaAnterior();
    } catch (error) {
      // The register left, or the network was closed: there is nobody to answer.
      if (!res.socket || res.socket.destroyed) return;
      if (error instanceof ErrorUsuario) return responderEnClaro(res, error);
      registro.error('No se pudo atender un pedido de una caja', error);
      responderEnClaro(res, new ErrorUsuario('La PC principal no pudo atender el pedido.', undefined, 500));
    }
  }

  async #atenderCifrado(p: IncomingMessage, res: ServerResponse): Promise<void> {
    const puesto = idDe(p.headers[ENCABEZADO_PUESTO]);
    const hora = Number(p.headers[ENCABEZADO_HORA]);
    // Of a stranger nothing is read. While a body arrives its register may be removed, and its hour pass.
    this.#reconocer(puesto, hora);
    const sobre = await this.#leerSobre(p);
    const { clave, confirmado, pedido } = await this.#abrirSobre(puesto, hora, sobre);
    this.#extranos.reconocer(p.socket);
    // Earlier versions asked for the whole copy like this. In clear, they show it as what is wrong with them.
    if (pedido.m === 'GET' && pedido.r === RUTAS.copia) throw cajaAnterior();
    if (confirmado) this.#anotarContacto(puesto, p.socket.remoteAddress);
    const respuesta = confirmado ? this.#pedirInterno(puesto, pedido, res) : [SIN_CONFIRMAR];
    const partes = await cifrarDeAPartes(clave, respuesta, extraDeRespuesta(puesto, hora));
    res.writeHead(200, { 'content-type': TIPO_CIFRADO, 'content-length': sumarPor(partes, (a) => a.length) });
    await pipeline(partes, res);
  }

  #reconocer(puesto: number, hora: number): { clave: string; confirmado: 0 | 1 } {
    if (!(puesto > 0 && Math.abs(Date.now() - hora) <= MARGEN_HORA_MS)) throw desconocida();
    const caja = fila<{ clave: string; confirmado: 0 | 1 }>(
      this.#db,
      sql`SELECT clave, confirmado FROM puestos WHERE id = ${puesto} AND activo = 1`,
    );
    if (!caja) throw desconocida();
    return caja;
  }

  async #leerSobre(p: IncomingMessage): Promise<Buffer> {
    try {
      const { buffer, length } = await juntar(p, (largo) => {
        this.#juntos += largo - (this.#llegando.get(p) ?? 0);
        this.#llegando.set(p, largo);
        if (largo > MAXIMO_PEDIDO) p.destroy();
        else if (this.#juntos > MAXIMO_JUNTOS) this.#cortarElMayor();
      });
      return Buffer.from(buffer, 0, length);
    } finally {
      this.#juntos -= this.#llegando.get(p) ?? 0;
      this.#llegando.delete(p);
    }
  }

  /** Whoever fills the memory under a register's id stops no sale, which is small. */
  #cortarElMayor(): void {
    const [mayor] = [...this.#llegando].sort(([, a], [, b]) => b - a);
    mayor?.[0].destroy();
  }

  async #abrirSobre(puesto: number, hora: number, sobre: Buffer) {
    const caja = this.#reconocer(puesto, hora);
    const clave = claveDeCifrado(caja.clave);
    const contenido = await descifrarDeAPartes(clave, sobre, extraDePeticion(puesto, hora)).catch(() => null);
    const pedido = contenido && leerPedido(leerJson(contenido.toString()));
    const id = idDeSobre(puesto, sobre);
    if (!pedido || !this.#vistos?.nuevo(id)) throw desconocida();
    if (pedido.m !== 'GET') this.#vistos.recordar(id);
    return { clave, confirmado: caja.confirmado === 1, pedido };
  }

  #anotarContacto(puesto: number, direccion: string | undefined): void {
    notarCajaOida(this.#db, puesto);
    const ahora = Date.now();
    if (Math.abs(ahora - (this.#contactos.get(puesto) ?? 0)) < ANOTAR_CADA_MS) return;
    if (estaRestaurando(this.#db)) return;
    this.#contactos.set(puesto, ahora);
    try {
      guardarContacto(this.#db, puesto, direccion);
    } catch (error) {
      // With a full disk the register may still read, and must hear from the API why it can't write.
      registro.aviso('No se pudo anotar el contacto de una caja', error);
    }
  }

  /** The API's answer as a frame, in the pieces in which it comes. Reading ends when the register hangs up. */
  async *#pedirInterno(
    puesto: number,
    { m, r, h, c }: PedidoDeCaja,
    res: ServerResponse,
  ): AsyncGenerator<Buffer> {
    if (!this.#interno) throw new Error('La red del local está cerrada');
    const peticion = request({
      host: LOCAL,
      port: puertoDe(this.#interno),
      agent: this.#agente,
      method: m,
      path: r,
      headers: {
        ...h,
        ...(c !== null && { 'content-length': Buffer.byteLength(c) }),
        [ENCABEZADO_INTERNO]: this.#tokenInterno,
        [ENCABEZADO_INTERNO_PUESTO]: puesto,
      },
    });
    const limite = setTimeout(() => peticion.destroy(new Error('Tardó demasiado')), ESPERA_INTERNA_MS);
    const colgar = () => peticion.destroy(new Error('La caja colgó'));
    if (m === 'GET') res.once('close', colgar);
    try {
      const respuesta = await new Promise<IncomingMessage>((listo, fallo) => {
        peticion.on('response', listo).on('error', fallo).end(c);
      });
      const encabezados = elegirEncabezados(respuesta.headers, ENCABEZADOS_RESPUESTA);
      yield armarRespuesta(respuesta.statusCode ?? 500, encabezados, Buffer.alloc(0));
      yield* respuesta;
    } finally {
      clearTimeout(limite);
      res.off('close', colgar);
    }
  }

  #atenderInterno(p: IncomingMessage, res: ServerResponse): void {
    const { [ENCABEZADO_INTERNO]: token, [ENCABEZADO_INTERNO_PUESTO]: quien, ...encabezados } = p.headers;
    const puesto = idDe(quien);
    if (token !== this.#tokenInterno || Number.isNaN(puesto) || !this.#app) {
      res.writeHead(404).end();
      return;
    }
    this.#app(marcar(Object.assign(p, { headers: encabezados, [PUESTO_DEL_PEDIDO]: puesto })), res);
  }
}

function marcar(p: IncomingMessage): IncomingMessage {
  p.headers.host = LOCAL;
  return Object.assign(p, { [DESDE_LA_RED]: true });
}

/** Nothing for what can't be put as an HTTP request to the API. */
function leerPedido(valor: unknown): PedidoDeCaja | undefined {
  const { m: metodo, r, h: encabezados, c } = campos(valor);
  const m = (textoONulo(metodo) || 'GET').toUpperCase();
  const h = elegirEncabezados(encabezados, ENCABEZADOS_PEDIDO);
  if (typeof r !== 'string' || !/^\/api\/[!-~]*$/.test(r) || r === RUTA_CIFRADA) return undefined;
  if (!METHODS.includes(m) || m === 'CONNECT') return undefined;
  if (Object.values(h).some((texto) => /[^\t -~\x80-\xff]/.test(texto))) return undefined;
  return { m, r, h, c: textoONulo(c) };
}

function responderEnClaro(res: ServerResponse, { estado, message: mensaje, comoSeguir }: ErrorUsuario): void {
  // Kept open: whoever is still sending wouldn't hear it through a connection that was cut.
  res
    .writeHead(estado, { 'content-type': TIPO_JSON, connection: 'keep-alive' })
    .end(JSON.stringify({ error: { mensaje, comoSeguir } }));
}
