import type { ReactNode } from 'react';
import { api, ErrorApi, type Parametros } from '@/nucleo/api/cliente.ts';
import { insistir } from '@/nucleo/api/insistir.ts';
import { celda } from '@/nucleo/celda.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import type { Borrador } from '../cuentas/borrador.ts';
import { cambiar } from './estado.ts';

/**
 * Everything that touches the sale waits its turn here: scans, keys, questions and the charge itself. So what the
 * cashier did happens in the order in which they did it, however slow the service is and whatever dialog is open.
 */

interface Tarea {
  hacer(): unknown;
  /** "entrada" brings something to charge: a scan, a paper, what comes back, a sale that was on hold. */
  tipo?: 'entrada' | 'cobro';
}

/** The first one is being done. */
export const tareas = celda<readonly Tarea[]>([]);

export function enOrden(hacer: Tarea['hacer'], tipo?: Tarea['tipo']): void {
  tareas.poner([...tareas.leer(), { hacer, tipo }]);
  if (tareas.leer().length === 1) atender();
}

export const editar = (cambio: (b: Borrador) => Borrador) => enOrden(() => cambiar(cambio));

export const hayTarea = (tipo: Tarea['tipo']) => tareas.leer().some((tarea) => tarea.tipo === tipo);

async function atender(): Promise<void> {
  for (let tarea = tareas.leer()[0]; tarea; tarea = tareas.leer()[0]) {
    try {
      await tarea.hacer();
    } catch (error) {
      avisarFalla(error);
    }
    tareas.poner(tareas.leer().slice(1));
  }
}

export interface Respuesta<T> {
  alResponder(respuesta: T): void;
  alCerrar(): void;
}

interface Pregunta {
  /** How many there have been. */
  numero: number;
  dialogo?: ReactNode;
  /** Takes it back, if it gives way to a scan. */
  ceder?(): void;
  /** Who types ahead has its answer in mind. */
  seSabe?: boolean;
}

export const pregunta = celda<Pregunta>({ numero: 0 });

/** Holds the queue until the dialog is answered; undefined when it was closed. */
export function preguntar<T>(
  dibujar: (respuesta: Respuesta<T>) => ReactNode,
  { cede = false, seSabe = false } = {},
) {
  return new Promise<T | undefined>((listo) => {
    const numero = pregunta.leer().numero + 1;
    const alResponder = (respuesta?: T) => {
      if (pregunta.leer().numero === numero) pregunta.poner({ numero });
      listo(respuesta);
    };
    const alCerrar = () => alResponder();
    pregunta.poner({
      numero,
      dialogo: dibujar({ alResponder, alCerrar }),
      ceder: cede ? alCerrar : undefined,
      seSabe,
    });
  });
}

export const leer = <T>(camino: string, parametros?: Parametros) =>
  insistir(() => api.get<T>(camino, parametros));

/** For a `catch`: what isn't there is an answer, not a failure. */
export function siNoEsta(error: unknown): undefined {
  if (!(error instanceof ErrorApi && error.estado === 404)) throw error;
}
