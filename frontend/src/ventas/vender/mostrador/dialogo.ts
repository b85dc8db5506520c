import type { ComponentType } from 'react';
import { celda } from '@/nucleo/celda.ts';
import { enOrden, hayTarea } from './cola.ts';

export interface Cerrable {
  alCerrar(): void;
}

/** The dialog that the cashier opened. Unlike a question it holds nothing up: scans go on landing behind it. */
export const dialogo = celda<ComponentType<Cerrable> | null>(null);

/** `sirve` tells whether it has something to work on, once the sale that was being charged is gone. */
export function abrir(Dialogo: ComponentType<Cerrable>, sirve = () => true): void {
  // Until then it would seem to be about that one.
  if (hayTarea('cobro')) enOrden(() => sirve() && dialogo.poner(Dialogo));
  else dialogo.poner(Dialogo);
}

export const cerrar = () => dialogo.poner(null);
