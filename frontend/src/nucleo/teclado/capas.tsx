import { createContext, type ReactNode, use, useLayoutEffect, useRef, useState } from 'react';

/** The page is layer 0; each dialog or panel lies over those that opened before it. */
const CapaActual = createContext(0);
const abiertas = new Set([0]);
let ultima = 0;
let cambio = 0;

export const capaDeArriba = () => Math.max(...abiertas);

/** While it is there, the keys are those of what it holds. */
export function Capa({ children }: { children: ReactNode }) {
  const [capa] = useState(() => ++ultima);
  useLayoutEffect(() => {
    abiertas.add(capa);
    cambio = performance.now();
    return () => {
      abiertas.delete(capa);
      cambio = performance.now();
    };
  }, [capa]);
  return <CapaActual value={capa}>{children}</CapaActual>;
}

export interface Oyente<T> {
  capa: number;
  oir: T;
  desde: number;
}

/** Since when it is on show with nothing over it, for one of the uppermost layer. */
export const aLaVistaDesde = ({ desde }: Oyente<unknown>) => Math.max(desde, cambio);

/** Keeps the component's latest `oir` among the listeners, the newest first, for as long as it is on show. */
export function useOyente<T>(oyentes: Oyente<T>[], oir: T): void {
  const capa = use(CapaActual);
  const oyente = useRef({ capa, oir, desde: 0 }).current;
  useLayoutEffect(() => {
    oyente.oir = oir;
  });
  useLayoutEffect(() => {
    oyente.desde = performance.now();
    oyentes.unshift(oyente);
    return () => void oyentes.splice(oyentes.indexOf(oyente), 1);
  }, [oyentes, oyente]);
}
