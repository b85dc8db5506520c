import { type ComponentType, lazy } from 'react';
import type { PantallaDelMenu } from './menu.ts';

/** A screen is the folder named after its id, loaded when it is first needed. Without a folder it isn't offered. */
const CARGAS = new Map(
  Object.entries(import.meta.glob<{ default: ComponentType }>('../pantallas/*/Pantalla.tsx')).map(
    ([ruta, cargar]) => [ruta.split('/').at(-2), cargar],
  ),
);

export const COMPONENTES = new Map([...CARGAS].map(([id, cargar]) => [id, lazy(cargar)]));

export const construidas = (pantallas: readonly PantallaDelMenu[]) =>
  pantallas.filter((p) => CARGAS.has(p.id));

/** The id of the screen that an address belongs to. */
export const pantallaDe = (direccion: string) => direccion.split(/[/?]/)[1] ?? '';

/** So that the first F1 of the day doesn't wait for the till. */
export function precargar(id: string): void {
  CARGAS.get(id)?.().catch(() => {
    // Whoever opens the screen will be told.
  });
}
