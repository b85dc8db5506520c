import { aCentavos, leerNumero } from '#shared/formato.ts';

/** What was typed as an amount, in centavos. Bare digits are a sale's number: an amount has its "$", a dot or a comma. */
export function importeBuscado(escrito: string): number | undefined {
  const pesos = /[$.,]/.test(escrito) ? leerNumero(escrito.trim().replace(/[.,]$/, '')) : Number.NaN;
  return pesos > 0 ? aCentavos(pesos) : undefined;
}
