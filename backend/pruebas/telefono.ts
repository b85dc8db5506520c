/** Phones that have nothing but a link, perhaps a PIN, and the pages' own cryptography. */
import type { webcrypto } from 'node:crypto';
import { abrir, alAzar, leerClave, verificadorDe } from '#en-linea/paginas/comun/sello.ts';
import { CALCO_ETIQUETA_CIFRAR, calcoAad, type DatosCalco } from '#shared/calco.ts';
import {
  CELULAR_ETIQUETA_CIFRAR,
  CELULAR_ETIQUETA_PIN,
  celularAad,
  type ResumenCelular,
} from '#shared/celular.ts';

declare global {
  /** The pages' own sealing runs here on Node's WebCrypto, whose types have no global of this name. */
  interface CryptoKey extends webcrypto.CryptoKey {}
}

/** Its calls fail with the service's refusal. */
export async function telefonoVinculado(link: string, pin: string, etiquetaPin: string) {
  const { api, fragmento, clave } = await leerEnlace(link);
  const id = Number(fragmento.get('v'));
  const headers = {
    'x-tvl-codigo': fragmento.get('c') ?? '',
    'x-tvl-pase': alAzar(32),
    'x-tvl-verificador': await verificadorDe(clave, etiquetaPin, pin),
  };

  async function llamar(que: string, datos: object = {}) {
    const respuesta = await fetch(`${api}/telefonos/${id}/${que}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(datos),
    });
    if (!respuesta.ok) throw new Error(await respuesta.text());
    return respuesta.arrayBuffer();
  }

  return { id, clave, llamar };
}

/** One that looks at the business. */
export async function celularDe(link: string, pin: string) {
  const { id, clave, llamar } = await telefonoVinculado(link, pin, CELULAR_ETIQUETA_PIN);
  return {
    id,
    link,
    resumen: async () =>
      abrir<ResumenCelular>(clave, CELULAR_ETIQUETA_CIFRAR, celularAad(id), await llamar('datos')),
  };
}

/** What somebody who scans a decal gets; null when it has no page. */
export async function escanearCalco(link: string): Promise<DatosCalco | null> {
  const { api, fragmento, clave } = await leerEnlace(link);
  const id = fragmento.get('c') ?? '';
  const respuesta = await fetch(`${api}/calcos/${id}`);
  const sellada = await respuesta.arrayBuffer();
  return respuesta.status === 404 ? null : abrir(clave, CALCO_ETIQUETA_CIFRAR, calcoAad(id), sellada);
}

async function leerEnlace(link: string) {
  const { origin, hash } = new URL(link);
  const fragmento = new URLSearchParams(hash.slice(1));
  const clave = await leerClave(fragmento.get('k'));
  if (!clave) throw new Error('El enlace no trae la clave');
  return { api: `${origin}/api/v1`, fragmento, clave };
}
