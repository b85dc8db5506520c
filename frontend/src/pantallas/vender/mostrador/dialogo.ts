import type { ComponentType } from 'react';
import { celda } from '@/celda.ts';
import { hayTarea } from './cola.ts';

export interface Cerrable {
  alCerrar(): void;
}

/** The dialog that the cashier opened. Unlike a question it holds nothing up: scans go on landing behind it. */
export const dialogo = celda<ComponentType<Cerrable> | null>(null);

export function abrir(Dialogo: ComponentType<Cerrable>): void {
  // It would change the sale that comes after the one being charged.
  if (!hayTarea('cobro')) dialogo.poner(Dialogo);
}

export const cerrar = () => dialogo.poner(null);
