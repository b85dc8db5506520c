import { fromBufferPromise } from 'yauzl';
import { campos } from '#servidor/lib/nucleo/entrada.ts';
import type { Dueno } from '../ala.ts';
import { type Acceso, pedir } from './http.ts';

export function duenoPorHttp(id: number, acceso: Acceso): Dueno {
  const hacer = async (camino: string, datos: unknown, campo?: string) => {
    const trozos = await pedir(acceso, camino, datos);
    return () => contar(Buffer.concat(trozos), campo);
  };
  return { id, get: (camino, campo) => hacer(camino, undefined, campo), post: hacer };
}

async function contar(respuesta: Buffer, campo?: string): Promise<number> {
  if (respuesta.toString('latin1', 0, 2) === 'PK') return primerasFilas(respuesta);
  const cuerpo: unknown = JSON.parse(respuesta.toString());
  const valor = (campo?.split('.') ?? []).reduce((dentro, clave) => campos(dentro)[clave], cuerpo);
  return Array.isArray(valor) || typeof valor === 'string' ? valor.length : Number(valor);
}

/**
 * Those after the titles, as far as the first piece of the first sheet goes: the whole may be hundreds of megabytes, more
 * than an import takes.
 */
async function primerasFilas(libro: Buffer): Promise<number> {
  const zip = await fromBufferPromise(libro);
  for await (const entrada of zip.eachEntry()) {
    if (entrada.fileName !== 'xl/worksheets/sheet1.xml') continue;
    for await (const trozo of await zip.openReadStreamPromise(entrada))
      return (String(trozo).match(/<row /g)?.length ?? 0) - 1;
  }
  return 0;
}
