import { useSyncExternalStore } from 'react';

/** Where the person stands lies in the browser's history: the phone's own "back" works, and a reload stays there. */

export interface Lugar {
  vista: string;
  /** Whom or what it is about. */
  de?: number | string;
}

const INICIO = { vista: 'inicio', hondura: 0 };

let actual: Lugar & { hondura: number } = history.state ?? INICIO;
const oyentes = new Set<() => void>();

addEventListener('popstate', avisar);

export function useLugar(): Lugar {
  return useSyncExternalStore(escuchar, () => actual);
}

export function ir(vista: string, de?: Lugar['de']): void {
  history.pushState({ vista, de, hondura: actual.hondura + 1 }, '');
  avisar();
  scrollTo(0, 0);
}

/** Like `ir`, in place of where the person stands. */
export function pasarA(vista: string, de?: Lugar['de']): void {
  history.replaceState({ vista, de, hondura: actual.hondura }, '');
  avisar();
  scrollTo(0, 0);
}

export function volver(pasos = 1): void {
  if (actual.hondura > 0) history.go(-Math.min(pasos, actual.hondura));
  else pasarA(INICIO.vista);
}

export const volverAlInicio = () => volver(Number.POSITIVE_INFINITY);

function avisar(): void {
  actual = history.state ?? INICIO;
  for (const oyente of oyentes) oyente();
}

function escuchar(oyente: () => void) {
  oyentes.add(oyente);
  return () => oyentes.delete(oyente);
}
