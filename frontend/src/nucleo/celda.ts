import { useSyncExternalStore } from 'react';

/** A value that lives outside any component: plain code sets it, and whoever shows it follows. */
export interface Celda<T> {
  leer(): T;
  poner(valor: T): void;
  /** Gives the way to stop listening. */
  escuchar(oyente: () => void): () => void;
}

export function celda<T>(inicial: T): Celda<T> {
  let actual = inicial;
  const oyentes = new Set<() => void>();
  return {
    leer: () => actual,
    poner(valor) {
      if (Object.is(valor, actual)) return;
      actual = valor;
      for (const oyente of oyentes) oyente();
    },
    escuchar(oyente) {
      oyentes.add(oyente);
      return () => oyentes.delete(oyente);
    },
  };
}

/** A value kept in this window's storage. `esValido` turns away what another version left there. */
export function celdaGuardada<T>(
  clave: string,
  inicial: T,
  esValido: (leido: unknown) => leido is T,
): Celda<T> {
  const leido: unknown = JSON.parse(sessionStorage.getItem(clave) ?? 'null');
  const guardada = celda(esValido(leido) ? leido : inicial);
  guardada.escuchar(() => sessionStorage.setItem(clave, JSON.stringify(guardada.leer())));
  return guardada;
}

export function useCelda<T>({ escuchar, leer }: Celda<T>): T {
  return useSyncExternalStore(escuchar, leer);
}

/** As `useState`, for what is still being written and must outlive its screen. */
export function useEnCurso<T extends object>(enCurso: Celda<T>) {
  const poner = (cambio: T | ((antes: T) => T)) =>
    enCurso.poner(typeof cambio === 'function' ? cambio(enCurso.leer()) : cambio);
  return [useCelda(enCurso), poner] as const;
}
