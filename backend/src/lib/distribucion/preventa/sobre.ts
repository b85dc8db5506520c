import { createCipheriv, createDecipheriv, createHmac, randomBytes } from 'node:crypto';
import {
  PREVENTA_ETIQUETA_CIFRAR,
  PREVENTA_ETIQUETA_PEDIDO,
  PREVENTA_ETIQUETA_PIN,
  preventaAadDatos,
  preventaAadPedido,
} from '#shared/preventa.ts';

/** All that passes through the online service is sealed with the link's key, which only this PC and the phone have. */

const LARGO_IV = 12;
const LARGO_MARCA = 16;

/** In base64: the IV, the ciphertext and its tag. */
export function cifrarCatalogo(clave: Buffer, vinculoId: number, registro: object): string {
  const iv = randomBytes(LARGO_IV);
  const cifra = createCipheriv('aes-256-gcm', derivar(clave, PREVENTA_ETIQUETA_CIFRAR), iv);
  cifra.setAAD(Buffer.from(preventaAadDatos(vinculoId)));
  const cifrado = [cifra.update(JSON.stringify(registro), 'utf8'), cifra.final()];
  return Buffer.concat([iv, ...cifrado, cifra.getAuthTag()]).toString('base64');
}

/** Fails on any damage. */
export function descifrarPedido(clave: Buffer, vinculoId: number, datos: string): unknown {
  const bytes = Buffer.from(datos, 'base64');
  const cifra = createDecipheriv(
    'aes-256-gcm',
    derivar(clave, PREVENTA_ETIQUETA_PEDIDO),
    bytes.subarray(0, LARGO_IV),
    {
      authTagLength: LARGO_MARCA,
    },
  );
  cifra.setAAD(Buffer.from(preventaAadPedido(vinculoId))).setAuthTag(bytes.subarray(-LARGO_MARCA));
  const abierto = [cifra.update(bytes.subarray(LARGO_IV, -LARGO_MARCA)), cifra.final()];
  return JSON.parse(Buffer.concat(abierto).toString('utf8'));
}

/** Lets the service check the PIN without learning it. */
export function verificadorPinPreventa(clave: Buffer, pin: string): string {
  return derivar(derivar(clave, PREVENTA_ETIQUETA_PIN), pin).toString('hex');
}

const derivar = (clave: Buffer, etiqueta: string) => createHmac('sha256', clave).update(etiqueta).digest();
