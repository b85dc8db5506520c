import { createContext, type ReactNode, use, useLayoutEffect, useRef, useState } from 'react';
import { ahora, cambioLoQueSeVe } from './gesto.ts';

/** The page is layer 0; each dialog or panel lies over those that opened before it. */
const CapaActual = createContext(0);
const abiertas = new Set([0]);
let ultima = 0;

export const capaDeArriba = () => Math.max(...abiertas);

/** While it is there, the keys are those of what it holds. */
export function Capa({ children }: { children: ReactNode }) {
  const [capa] = useState(() => ++ultima);
  useLayoutEffect(() => {
    abiertas.add(capa);
    cambioLoQueSeVe();
    return () => {
      abiertas.delete(capa);
      cambioLoQueSeVe();
    };
  }, [capa]);
  return <CapaActual value={capa}>{children}</CapaActual>;
}

export interface Oyente<T> {
  capa: number;
  oir: T;
  desde: number;
}

/** Keeps the component's latest `oir` among the listeners, the newest first, for as long as it is on show. */
export function useOyente<T>(oyentes: Oyente<T>[], oir: T): void {
  const capa = use(CapaActual);
  const oyente = useRef({ capa, oir, desde: 0 }).current;
  useLayoutEffect(() => {
    oyente.oir = oir;
  });
  useLayoutEffect(() => {
    oyente.desde = ahora();
    oyentes.unshift(oyente);
    return () => void oyentes.splice(oyentes.indexOf(oyente), 1);
  }, [oyentes, oyente]);
}
