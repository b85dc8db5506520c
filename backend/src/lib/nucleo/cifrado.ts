import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { crearRespiro } from './respiro.ts';

/**
 * The envelope of whatever is sealed: IV, tag, ciphertext. `extra` isn't in it, and must be the same to open it.
 * Credentials and copies that were stored years ago must open with this: its layout can never change.
 */

export const LARGO_IV = 12;
const CABECERA = LARGO_IV + 16;

export function cifrar(clave: Buffer, contenido: Buffer, extra: string): Buffer {
  const { cifra, cabecera } = empezarSobre(clave, extra);
  const cifrado = cifra.update(contenido);
  return Buffer.concat([cabecera(), cifrado]);
}

/** The same envelope in pieces, sealed as they arrive: a whole database at one go would hold the till. */
export async function cifrarDeAPartes(
  clave: Buffer,
  partes: AsyncIterable<Buffer> | Iterable<Buffer>,
  extra: string,
): Promise<Buffer[]> {
  const { cifra, cabecera } = empezarSobre(clave, extra);
  const respirar = crearRespiro();
  const cifradas: Buffer[] = [];
  for await (const parte of partes) {
    cifradas.push(cifra.update(parte));
    await respirar();
  }
  return [cabecera(), ...cifradas];
}

/** Fails, and gives nothing, unless every byte is as it was sealed with that key and `extra`. */
export function descifrar(clave: Buffer, datos: Buffer, extra: string): Buffer {
  const cifra = abrirSobre(clave, datos, extra);
  const contenido = cifra.update(datos.subarray(CABECERA));
  cifra.final();
  return contenido;
}

const TRAMO = 64 * 1024;

/** The same in turns, for an envelope that may hold a whole database: the content takes the place of its ciphertext. */
export async function descifrarDeAPartes(clave: Buffer, datos: Buffer, extra: string): Promise<Buffer> {
  const cifra = abrirSobre(clave, datos, extra);
  const respirar = crearRespiro();
  const contenido = datos.subarray(CABECERA);
  for (let i = 0; i < contenido.length; i += TRAMO) {
    cifra.update(contenido.subarray(i, i + TRAMO)).copy(contenido, i);
    await respirar();
  }
  cifra.final();
  return contenido;
}

function empezarSobre(clave: Buffer, extra: string) {
  const iv = randomBytes(LARGO_IV);
  const cifra = createCipheriv('aes-256-gcm', clave, iv).setAAD(Buffer.from(extra));
  const cabecera = () => {
    cifra.final();
    return Buffer.concat([iv, cifra.getAuthTag()]);
  };
  return { cifra, cabecera };
}

function abrirSobre(clave: Buffer, datos: Buffer, extra: string) {
  if (datos.length < CABECERA) throw new Error('Datos cifrados incompletos');
  return createDecipheriv('aes-256-gcm', clave, datos.subarray(0, LARGO_IV))
    .setAAD(Buffer.from(extra))
    .setAuthTag(datos.subarray(LARGO_IV, CABECERA));
}
