import { normalizarEspacios } from '#shared/formato.ts';

/** The reading service's answer is outside input: a field of the wrong type is one that it didn't send. */

export function textoLeido(valor: unknown): string | null {
  return (typeof valor === 'string' && normalizarEspacios(valor)) || null;
}

export function numeroLeido(valor: unknown): number | null {
  return typeof valor === 'number' && Number.isFinite(valor) ? valor : null;
}
