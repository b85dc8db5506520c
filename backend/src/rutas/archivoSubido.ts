import { texto } from '#shared/formato.ts';
import type { Campos } from '../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../lib/nucleo/errores.ts';

/** A file that travels inside a body, as base64 beside its name. `siFalta` is the refusal without it. */
export function archivoSubido({ archivo, nombre }: Campos, siFalta: string): [bytes: Buffer, nombre: string] {
  controlarSubido({ archivo, nombre }, siFalta);
  return [Buffer.from(texto(archivo), 'base64'), texto(nombre)];
}

/** The same for a body that is handed on whole. */
export function controlarSubido(datos: Campos, siFalta: string): Campos {
  if (!texto(datos.archivo) || !texto(datos.nombre)) throw new ErrorUsuario(siFalta);
  return datos;
}
