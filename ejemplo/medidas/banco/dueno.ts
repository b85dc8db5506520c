import { abrirZip } from '#servidor/lib/archivos/planilla/zip.ts';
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

/** Those after the titles, as far as the first piece of the first sheet goes: the whole may be hundreds of megabytes. */
async function primerasFilas(libro: Buffer): Promise<number> {
  const hoja = (await abrirZip(libro)).get('xl/worksheets/sheet1.xml');
  for await (const trozo of hoja?.() ?? []) return (trozo.match(/<row /g)?.length ?? 0) - 1;
  return 0;
}
