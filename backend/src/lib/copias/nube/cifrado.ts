/**
 * What the online service keeps and can't read. All of it is sealed with one random key, and that key with the
 * rescue code. Copies made years ago must open with this: no layout here may change.
 */
import { createCipheriv, createDecipheriv, createHash, createHmac, randomBytes, scrypt } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { open } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { createGunzip, createGzip } from 'node:zlib';
import { texto } from '#shared/formato.ts';
import {
  AAD_NOTA,
  AAD_SOBRE,
  ETIQUETA_BUSCADOR,
  ETIQUETA_CLAVE_ADJUNTOS,
  ETIQUETA_HUELLA_CLAVE,
  ETIQUETA_ID_ADJUNTO,
} from '../../../fabrica.ts';
import { leerJson } from '../../nucleo/ajustes.ts';
import { normalizarCodigo } from '../../nucleo/alfabeto.ts';
import { cifrar, descifrar, LARGO_IV } from '../../nucleo/cifrado.ts';
import { campos, numeroDe, textoONulo } from '../../nucleo/entrada.ts';

const CIFRADO = 'aes-256-gcm';
const LARGO_SELLO = 16;
export const LARGO_CLAVE = 32;

// --- The key's envelope --------------------------------------------------------------------------

/** All in hexadecimal. */
export interface Sobre {
  buscador: string;
  sal: string;
  sobre: string;
}

/** All that the service learns of the code: it finds the shop by it. */
export function buscadorDe(codigo: string): string {
  return createHash('sha256').update(ETIQUETA_BUSCADOR).update(normalizarCodigo(codigo)).digest('hex');
}

/** Tells one key from another, and nothing else of it. */
export function huellaDeClave(clave: Buffer): string {
  return createHmac('sha256', clave).update(ETIQUETA_HUELLA_CLAVE).digest('hex');
}

export async function armarSobre(clave: Buffer, codigo: string): Promise<Sobre> {
  const sal = randomBytes(16);
  const sobre = cifrar(await claveDelCodigo(codigo, sal), clave, AAD_SOBRE);
  return { buscador: buscadorDe(codigo), sal: sal.toString('hex'), sobre: sobre.toString('hex') };
}

/** The key; undefined for another code, and for anything that is no envelope as it was sealed. */
export async function abrirSobre(recibido: unknown, codigo: string): Promise<Buffer | undefined> {
  const { sal, sobre } = campos(recibido);
  if (!esHexadecimal(sal, 16) || !esHexadecimal(sobre, LARGO_IV + LARGO_SELLO + LARGO_CLAVE))
    return undefined;
  const delCodigo = await claveDelCodigo(codigo, Buffer.from(sal, 'hex'));
  try {
    return descifrar(delCodigo, Buffer.from(sobre, 'hex'), AAD_SOBRE);
  } catch {
    return undefined;
  }
}

export function esHexadecimal(valor: unknown, bytes: number): valor is string {
  return typeof valor === 'string' && valor.length === 2 * bytes && /^[0-9a-f]+$/.test(valor);
}

/** Slow on purpose, and so off the thread. */
function claveDelCodigo(codigo: string, sal: Buffer): Promise<Buffer> {
  const costo = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 2 ** 20 };
  return new Promise((listo, fallo) => {
    scrypt(normalizarCodigo(codigo), sal, LARGO_CLAVE, costo, (error, clave) =>
      error ? fallo(error) : listo(clave),
    );
  });
}

// --- The backup file: the magic, the IV, the packed database sealed, the tag ---------------------

const MAGIA = Buffer.from('TVL1');
const LARGO_CABECERA = MAGIA.length + LARGO_IV;

/** Each piece waits for a turn of the thread: with small ones, a busy till would slow it all down. */
const TROZO = 2 ** 20;

export async function cifrarArchivo(origen: string, destino: string, clave: Buffer): Promise<void> {
  const iv = randomBytes(LARGO_IV);
  const cifra = createCipheriv(CIFRADO, clave, iv);
  await pipeline(
    createReadStream(origen, { highWaterMark: TROZO }),
    createGzip({ level: 6, chunkSize: TROZO / 4 }),
    async function* (comprimido: AsyncIterable<Buffer>) {
      yield Buffer.concat([MAGIA, iv]);
      for await (const trozo of comprimido) yield cifra.update(trozo);
      yield Buffer.concat([cifra.final(), cifra.getAuthTag()]);
    },
    createWriteStream(destino),
  );
}

/** The tag is checked last: when this fails, whatever it wrote is worth nothing. */
export async function descifrarArchivo(origen: string, destino: string, clave: Buffer): Promise<void> {
  const { cabecera, sello, largo } = await leerExtremos(origen);
  if (!cabecera.subarray(0, MAGIA.length).equals(MAGIA)) throw new Error('No es una copia de Torvelo');
  const descifra = createDecipheriv(CIFRADO, clave, cabecera.subarray(MAGIA.length)).setAuthTag(sello);
  await pipeline(
    createReadStream(origen, { start: LARGO_CABECERA, end: largo - LARGO_SELLO - 1 }),
    descifra,
    createGunzip({ chunkSize: TROZO / 4 }),
    createWriteStream(destino),
  );
}

async function leerExtremos(ruta: string) {
  const archivo = await open(ruta);
  try {
    const { size: largo } = await archivo.stat();
    if (largo < LARGO_CABECERA + LARGO_SELLO) throw new Error('Copia incompleta');
    const leer = async (desde: number, cuanto: number) =>
      (await archivo.read(Buffer.alloc(cuanto), 0, cuanto, desde)).buffer;
    return {
      cabecera: await leer(0, LARGO_CABECERA),
      sello: await leer(largo - LARGO_SELLO, LARGO_SELLO),
      largo,
    };
  } finally {
    await archivo.close();
  }
}

// --- What is told of a backup before it is fetched -----------------------------------------------

export interface NotaDeCopia {
  /** The PC's name. */
  equipo: string | null;
  /** The number of its last sale. */
  ultimaVenta: number | null;
}

export const cifrarNota = (clave: Buffer, nota: NotaDeCopia) =>
  cifrar(clave, Buffer.from(JSON.stringify(nota)), AAD_NOTA).toString('hex');

/** Copies from before there were notes have none. */
export function descifrarNota(clave: Buffer, nota: unknown): NotaDeCopia {
  try {
    const datos = campos(leerJson(descifrar(clave, Buffer.from(texto(nota), 'hex'), AAD_NOTA).toString()));
    return { equipo: textoONulo(datos.equipo), ultimaVenta: numeroDe(datos.ultimaVenta) || null };
  } catch {
    return { equipo: null, ultimaVenta: null };
  }
}

// --- Photos and documents ------------------------------------------------------------------------

/** `nombre` is the file's own, "<huella>.<extension>", which the id doesn't give away. */
export function idDeAdjunto(clave: Buffer, nombre: string): string {
  return createHmac('sha256', clave).update(ETIQUETA_ID_ADJUNTO).update(nombre).digest('hex');
}

export const cifrarAdjunto = (clave: Buffer, id: string, datos: Buffer) =>
  cifrar(claveArchivos(clave), datos, id);

/** Fails for a blob that was changed, or stored under another id. */
export const descifrarAdjunto = (clave: Buffer, id: string, blob: Buffer) =>
  descifrar(claveArchivos(clave), blob, id);

function claveArchivos(clave: Buffer): Buffer {
  return createHash('sha256').update(ETIQUETA_CLAVE_ADJUNTOS).update(clave).digest();
}
