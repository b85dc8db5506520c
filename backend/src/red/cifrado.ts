/**
 * What the main PC and its registers share to talk in secret: the envelope, the keys, and what travels inside.
 * The paths, headers and bodies that they agree on are in `protocolo.ts`.
 */
import {
  createHash,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  type KeyObject,
} from 'node:crypto';
import { LARGO_IV } from '../lib/nucleo/cifrado.ts';
import { campos } from '../lib/nucleo/entrada.ts';

/** The one path on which sealed requests travel. */
export const RUTA_CIFRADA = '/api/puestos/cifrado';

/** How far a request's time may be from the main PC's clock, either way. */
export const MARGEN_HORA_MS = 5 * 60_000;

/** Every PC of a network must use the same ones: they can never change. */
const ETIQUETAS = {
  red: 'torvelo/red/1',
  trafico: 'trafico',
  emparejar: 'torvelo/red/emparejar/1',
  claveDeCaja: 'clave-de-caja',
  verificacion: 'torvelo/red/verificacion/1|',
} as const;

// --- The envelope --------------------------------------------------------------------------------

export { cifrar, cifrarDeAPartes, descifrar, descifrarDeAPartes } from '../lib/nucleo/cifrado.ts';

/** An answer opens only for the request that it belongs to, and neither can pass for the other. */
export const extraDePeticion = (puestoId: number, hora: number) => `${puestoId}|${hora}|pedido`;
export const extraDeRespuesta = (puestoId: number, hora: number) => `${puestoId}|${hora}|respuesta`;
export const EXTRA_DE_EMPAREJAR = 'emparejar';

// --- The keys ------------------------------------------------------------------------------------

export function derivar(secreto: Buffer, sal: string, info: string): Buffer {
  return Buffer.from(hkdfSync('sha256', secreto, sal, info, 32));
}

/** What seals a register's traffic. `claveCaja` is its key as it is stored: 64 hexadecimal digits. */
export function claveDeCifrado(claveCaja: string): Buffer {
  return derivar(Buffer.from(claveCaja, 'hex'), ETIQUETAS.red, ETIQUETAS.trafico);
}

/** For one pairing, and never stored. */
export function nuevoPar(): { privada: KeyObject; publica: string } {
  const { privateKey, publicKey } = generateKeyPairSync('x25519');
  return {
    privada: privateKey,
    publica: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
  };
}

/** What wraps a new register's key. Both sides reach it; whoever only listens, or lacks the code, doesn't. */
export function claveDeEmparejar(privada: KeyObject, publicaDelOtro: string, codigo: string): Buffer {
  const publicKey = createPublicKey({
    key: Buffer.from(publicaDelOtro, 'base64'),
    type: 'spki',
    format: 'der',
  });
  const compartido = diffieHellman({ privateKey: privada, publicKey });
  return derivar(compartido, `${ETIQUETAS.emparejar}|${codigo}`, ETIQUETAS.claveDeCaja);
}

/** Both PCs show it. A key that somebody swapped on the way gives another one. */
export function codigoVerificacion(publicaA: string, publicaB: string): string {
  const resumen = createHash('sha256')
    .update(ETIQUETAS.verificacion + [publicaA, publicaB].sort().join('|'))
    .digest();
  return seisCifras(resumen.readUInt32BE(0) % 1_000_000);
}

export const seisCifras = (numero: number) => String(numero).padStart(6, '0');

// --- What travels inside -------------------------------------------------------------------------

/** By their lower-case names. */
type Encabezados = Record<string, string>;

/** A register's request, which is sealed as JSON. */
export interface PedidoDeCaja {
  /** The method; GET when empty. */
  m: string;
  /** The path with its query. It begins with "/api/". */
  r: string;
  h: Encabezados;
  /** The body, as JSON text. */
  c: string | null;
}

export interface RespuestaDeLaPrincipal {
  estado: number;
  encabezados: Encabezados;
  cuerpo: Buffer;
}

/** The length of the status and headers, those as JSON, and the body byte for byte. */
export function armarRespuesta(estado: number, encabezados: Encabezados, cuerpo: Buffer): Buffer {
  const meta = Buffer.from(JSON.stringify({ s: estado, h: encabezados }));
  const largo = Buffer.alloc(4);
  largo.writeUInt32BE(meta.length);
  return Buffer.concat([largo, meta, cuerpo]);
}

export function leerRespuesta(datos: Buffer): RespuestaDeLaPrincipal {
  const fin = 4 + datos.readUInt32BE(0);
  const { s, h } = campos(JSON.parse(datos.toString('utf8', 4, fin)));
  if (typeof s !== 'number') throw new Error('La respuesta no tiene estado');
  return { estado: s, encabezados: elegirEncabezados(h), cuerpo: datos.subarray(fin) };
}

/** Those of `nombres`, or else all, that have one text for a value. */
export function elegirEncabezados(de: unknown, nombres?: readonly string[]): Encabezados {
  const todos = campos(de);
  const elegidos: Encabezados = {};
  for (const nombre of nombres ?? Object.keys(todos)) {
    const valor = todos[nombre];
    if (typeof valor === 'string') elegidos[nombre] = valor;
  }
  return elegidos;
}

// --- Each envelope once --------------------------------------------------------------------------

/** An envelope dated at one end of the margin is good until the other. */
export const MEMORIA_MS = 2 * MARGEN_HORA_MS;
const PURGAR_DESDE = 5000;

export const idDeSobre = (puestoId: number, sobre: Buffer) =>
  `${puestoId}|${sobre.toString('hex', 0, LARGO_IV)}`;

export class Vistos {
  /** In the order in which they came, which is that in which they expire. */
  readonly #vencen = new Map<string, number>();

  /** true the first time that an id is offered. */
  nuevo(id: string, ahora = Date.now()): boolean {
    if (this.#vencen.size > PURGAR_DESDE) this.#purgar(ahora);
    if (this.#vencen.has(id)) return false;
    this.#vencen.set(id, ahora + MEMORIA_MS);
    return true;
  }

  #purgar(ahora: number): void {
    for (const [id, vence] of this.#vencen) {
      if (vence >= ahora) return;
      this.#vencen.delete(id);
    }
  }
}
