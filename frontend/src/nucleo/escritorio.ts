import type { Escritorio } from '#shared/escritorio.ts';

declare global {
  interface Window {
    tvlEscritorio?: Escritorio;
  }
}

/** The bridge to the PC. A plain browser has none. */
export const escritorio = window.tvlEscritorio;

export async function copiarTexto(texto: string): Promise<void> {
  if (!(await escritorio?.copiarTexto(texto))) await navigator.clipboard.writeText(texto);
}
