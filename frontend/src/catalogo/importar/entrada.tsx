/*
 * Gives the way into an import: a button for the list's bar that goes to `${base}/importar`, and
 * the screen itself behind a dynamic import, so that its code loads apart from this small module.
 */
import { IconFileImport } from '@tabler/icons-react';
import { useLocation } from 'wouter';
import { BotonDeLista } from '@/nucleo/componentes/Barra.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { IMPORTACIONES, type Que } from './que.ts';

export interface Props {
  que: Que;
  /** Of the screen that lists them, which shows `Importar` at `${base}/importar`. */
  base: string;
}

export const Importar = diferido(() => import('./Importar.tsx'));

export function BotonImportar({ que, base }: Props) {
  const [, ir] = useLocation();
  // The session is read on each render, before the early return, so the order of hooks never
  // changes.
  if (!IMPORTACIONES[que].puede(useSesion())) return null;
  return (
    <BotonDeLista icono={IconFileImport} onClick={() => ir(`${base}/importar`)}>
      Importar desde Excel
    </BotonDeLista>
  );
}
