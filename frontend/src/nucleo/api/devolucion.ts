import { celda } from '@/nucleo/celda.ts';
import { token } from './cliente.ts';

interface Devolucion {
  cobroId: number;
  /** Why it can't simply be undone. */
  motivo: string;
}

/** What somebody wanted to undo, and is offered to give back instead. */
export const devolucion = celda<Devolucion | null>(null);
token.escuchar(() => devolucion.poner(null));
