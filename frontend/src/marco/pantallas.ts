import type { ComponentType } from 'react';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import type { PantallaDelMenu } from './menu.ts';

/** A screen is the folder named after its id, loaded when it is first needed. Without a folder it isn't offered. */
export const COMPONENTES = new Map(
  Object.entries(
    import.meta.glob<{ default: ComponentType }>(['../*/Pantalla.tsx', '../*/*/Pantalla.tsx']),
  ).map(([ruta, traer]) => [ruta.split('/').at(-2), diferido(traer)]),
);

export const construidas = (pantallas: readonly PantallaDelMenu[]) =>
  pantallas.filter((p) => COMPONENTES.has(p.id));
