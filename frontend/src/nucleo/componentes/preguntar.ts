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

/** Whoever left isn't going to answer. */
export const soltarPregunta = () => pendiente.leer()?.responder(false);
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
