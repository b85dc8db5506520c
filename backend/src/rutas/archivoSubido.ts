import { setImmediate } from 'node:timers/promises';
import { texto } from '#shared/formato.ts';
import type { Campos } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';

/** A file that travels inside a body, as base64 beside its name. `siFalta` is the refusal without it. */
export async function archivoSubido(
  datos: Campos,
  siFalta: string,
): Promise<[bytes: Buffer, nombre: string]> {
  const { archivo, nombre } = controlarSubido(datos, siFalta);
  // Parsing a body of megabytes was a turn's work already. Other requests are read only between the first and the second.
  await setImmediate();
  await setImmediate();
  return [Buffer.from(texto(archivo), 'base64'), texto(nombre)];
}

/** The same refusal, for a body that is handed on whole. */
export function controlarSubido(datos: Campos, siFalta: string): Campos {
  if (!texto(datos.archivo) || !texto(datos.nombre)) throw new ErrorUsuario(siFalta);
  return datos;
}
