/** Sealed data, with the browser's own cryptography: AES-256-GCM under keys derived from the link's. */

const utf8 = (texto: string) => new TextEncoder().encode(texto);

const enHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');

export const alAzar = (bytes: number) => enHex(crypto.getRandomValues(new Uint8Array(bytes)));

const HMAC = { name: 'HMAC', hash: 'SHA-256' };
const LARGO_IV = 12;

/** The key of a link's fragment, as one that can be used and stored but never read back. Nothing when it is cut. */
export async function leerClave(escrita: string | null): Promise<CryptoKey | undefined> {
  if (!escrita || !/^[\w-]{43}$/.test(escrita)) return undefined;
  const bytes = Uint8Array.from(atob(escrita.replaceAll('-', '+').replaceAll('_', '/')), (letra) =>
    letra.charCodeAt(0),
  );
  return crypto.subtle.importKey('raw', bytes, HMAC, false, ['sign']);
}

/** What stands for the PIN before the service. */
export async function verificadorDe(clave: CryptoKey, etiqueta: string, pin: string): Promise<string> {
  const delPin = await crypto.subtle.importKey('raw', await firmar(clave, etiqueta), HMAC, false, ['sign']);
  return enHex(new Uint8Array(await firmar(delPin, pin)));
}

export async function huellaDe(texto: string): Promise<string> {
  return enHex(new Uint8Array(await crypto.subtle.digest('SHA-256', utf8(texto))));
}

/** Only the shop can have sealed what opens, so it is what the shop's types say. */
export async function abrir<Datos>(
  clave: CryptoKey,
  etiqueta: string,
  aad: string,
  sellado: ArrayBuffer,
): Promise<Datos> {
  const abierto = await crypto.subtle.decrypt(
    { name: 'AES-GCM', iv: sellado.slice(0, LARGO_IV), additionalData: utf8(aad) },
    await derivar(clave, etiqueta),
    sellado.slice(LARGO_IV),
  );
  return JSON.parse(new TextDecoder().decode(abierto));
}

/** In base64: the IV, the ciphertext and its tag. */
export async function sellar(
  clave: CryptoKey,
  etiqueta: string,
  aad: string,
  registro: object,
): Promise<string> {
  const iv = crypto.getRandomValues(new Uint8Array(LARGO_IV));
  const cifrado = await crypto.subtle.encrypt(
    { name: 'AES-GCM', iv, additionalData: utf8(aad) },
    await derivar(clave, etiqueta),
    utf8(JSON.stringify(registro)),
  );
  return btoa(Array.from([...iv, ...new Uint8Array(cifrado)], (byte) => String.fromCharCode(byte)).join(''));
}

const firmar = (clave: CryptoKey, texto: string) => crypto.subtle.sign('HMAC', clave, utf8(texto));

async function derivar(clave: CryptoKey, etiqueta: string): Promise<CryptoKey> {
  return crypto.subtle.importKey('raw', await firmar(clave, etiqueta), 'AES-GCM', false, [
    'encrypt',
    'decrypt',
  ]);
}
