import { texto } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import { enteroDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

/** How this wing reads the ids and quantities of a request. */

/** Of a choice that may be nobody: whatever isn't above 0 is. */
export function idElegido(valor: unknown): number | null {
  const id = enteroDe(valor);
  return id > 0 ? id : null;
}

export function idsElegidos(valor: unknown): number[] {
  return Array.isArray(valor) ? valor.map(enteroDe).filter((id) => id > 0) : [];
}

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
