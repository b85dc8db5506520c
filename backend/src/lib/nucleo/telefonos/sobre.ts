import { createCipheriv, createDecipheriv, createHash, createHmac, randomBytes } from 'node:crypto';
import type { Config } from '../../../config.ts';
import { direccionesServicio } from '../servicioEnLinea.ts';

/**
 * All that reaches a phone through the online service is sealed with a key that only this PC and that phone have.
 * `etiqueta` derives from it the key of one purpose, and `aad` ties the text to its link or its decal.
 */

const LARGO_IV = 12;
const LARGO_MARCA = 16;

/** In base64: the IV, the ciphertext and its tag. */
export function cifrar(clave: Buffer, etiqueta: string, aad: string, contenido: object): string {
  const iv = randomBytes(LARGO_IV);
  const cifra = createCipheriv('aes-256-gcm', derivar(clave, etiqueta), iv).setAAD(Buffer.from(aad));
  const cifrado = [cifra.update(JSON.stringify(contenido), 'utf8'), cifra.final()];
  return Buffer.concat([iv, ...cifrado, cifra.getAuthTag()]).toString('base64');
}

/** Fails on any damage. */
export function descifrar(clave: Buffer, etiqueta: string, aad: string, datos: string): unknown {
  const bytes = Buffer.from(datos, 'base64');
  const cifra = createDecipheriv('aes-256-gcm', derivar(clave, etiqueta), bytes.subarray(0, LARGO_IV), {
    authTagLength: LARGO_MARCA,
  });
  cifra.setAAD(Buffer.from(aad)).setAuthTag(bytes.subarray(-LARGO_MARCA));
  const abierto = [cifra.update(bytes.subarray(LARGO_IV, -LARGO_MARCA)), cifra.final()];
  return JSON.parse(Buffer.concat(abierto).toString('utf8'));
}

/** Lets the service check the PIN without learning it. */
export function verificadorPin(clave: Buffer, etiqueta: string, pin: string): string {
  return derivar(derivar(clave, etiqueta), pin).toString('hex');
}

/** The same for the same content, whenever it was put together. */
export function hashDeContenido(contenido: { generado: string }): string {
  return createHash('sha256')
    .update(JSON.stringify({ ...contenido, generado: undefined }))
    .digest('hex');
}

/** The address of one of the service's pages. The key stands in the fragment, which a browser never sends. */
export function enlaceA(
  config: Config,
  pagina: string,
  partes: Record<string, string>,
  clave: Buffer,
): string {
  const [base = ''] = direccionesServicio(config);
  const fragmento = new URLSearchParams({ ...partes, k: clave.toString('base64url') });
  return `${base.replace(/\/+$/, '')}${pagina}#${fragmento}`;
}

const derivar = (clave: Buffer, etiqueta: string) => createHmac('sha256', clave).update(etiqueta).digest();
