import { texto } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

/** How this wing checks and writes quantities. */

export function controlarUnidades(
  { nombre, unidad }: { nombre: string; unidad: Unidad },
  cantidad: number,
): void {
  if (unidad === 'u' && !Number.isInteger(cantidad)) {
    throw new ErrorUsuario(`${nombre} se vende por unidad.`, 'Escribí una cantidad sin decimales.');
  }
}

/** 1,25 and 1200: a quantity inside a sentence. */
export function conComa(cantidad: number): string {
  return texto(cantidad).replace('.', ',');
}
