import type { ReactNode } from 'react';
import { token } from '@/nucleo/api/cliente.ts';
import { celda } from '@/nucleo/celda.ts';

export interface Pregunta {
  /** "¿Anular el vale?" */
  titulo: string;
  /** What will happen. */
  texto: string;
  /** The verb: "Anular", never "Sí". */
  boton: string;
  peligro?: boolean;
}

/** What `Preguntas` shows. */
export const pendiente = celda<(Pregunta & { responder(si: boolean): void }) | null>(null);

/** The same, of those that take a dialog of their own: the first, while the others wait. */
export const dialogos = celda<readonly { numero: number; dialogo: ReactNode; soltar(): void }[]>([]);

/** Whoever left isn't going to answer. */
export function soltarPregunta(): void {
  pendiente.leer()?.responder(false);
  for (const { soltar } of dialogos.leer()) soltar();
}
token.escuchar(soltarPregunta);

/** Only before what can't be undone. */
export function confirmar(pregunta: Pregunta): Promise<boolean> {
  soltarPregunta();
  return new Promise((listo) => {
    pendiente.poner({
      ...pregunta,
      responder(si) {
        pendiente.poner(null);
        listo(si);
      },
    });
  });
}

let preguntados = 0;

/** Undefined when the dialog was closed. */
export function preguntar<T>(dibujar: (responder: (respuesta?: T) => void) => ReactNode) {
  return new Promise<T | undefined>((listo) => {
    const numero = ++preguntados;
    const responder = (respuesta?: T) => {
      dialogos.poner(dialogos.leer().filter((otro) => otro.numero !== numero));
      listo(respuesta);
    };
    const dialogo = dibujar(responder);
    dialogos.poner([...dialogos.leer(), { numero, dialogo, soltar: responder }]);
  });
}
