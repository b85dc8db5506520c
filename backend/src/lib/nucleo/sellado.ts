import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto';

/** The credentials in the settings are of use on this installation alone: a copy of the database doesn't give them away. */

const PREFIJO = 'sellado:';
const LARGO_IV = 12;
const LARGO_MARCA = 16;

/** Each has a key of its own. The labels can never change. */
const ETIQUETAS = {
  clave: 'torvelo/arca/clave/1',
  acceso: 'torvelo/arca/acceso/1',
  vinculo: 'torvelo/preventa/vinculo/1',
} as const;
type Uso = keyof typeof ETIQUETAS;

export function sellar(secreto: string | undefined, uso: Uso, texto: string): string {
  if (!secreto) throw new Error('Sin el secreto de la instalación no se guardan credenciales');
  const iv = randomBytes(LARGO_IV);
  const cifra = createCipheriv('aes-256-gcm', llave(secreto, uso), iv);
  const cifrado = Buffer.concat([cifra.update(texto, 'utf8'), cifra.final()]);
  return PREFIJO + Buffer.concat([iv, cifra.getAuthTag(), cifrado]).toString('base64');
}

/** What was stored in clear is given as it is. null for what is missing, or was sealed on another PC. */
export function abrirSellado(secreto: string | undefined, uso: Uso, guardado: unknown): string | null {
  if (typeof guardado !== 'string') return null;
  if (!guardado.startsWith(PREFIJO)) return guardado || null;
  if (!secreto) return null;
  const bytes = Buffer.from(guardado.slice(PREFIJO.length), 'base64');
  try {
    const cifra = createDecipheriv('aes-256-gcm', llave(secreto, uso), bytes.subarray(0, LARGO_IV), {
      authTagLength: LARGO_MARCA,
    });
    cifra.setAuthTag(bytes.subarray(LARGO_IV, LARGO_IV + LARGO_MARCA));
    return Buffer.concat([cifra.update(bytes.subarray(LARGO_IV + LARGO_MARCA)), cifra.final()]).toString(
      'utf8',
    );
  } catch {
    // The shop must go on selling: it is asked for a new certificate, logs in again or links the phone anew.
    return null;
  }
}

function llave(secreto: string, uso: Uso): Buffer {
  return Buffer.from(hkdfSync('sha256', secreto, '', ETIQUETAS[uso], 32));
}
