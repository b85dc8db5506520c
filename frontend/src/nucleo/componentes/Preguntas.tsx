import { Text } from '@mantine/core';
import { token } from '@/nucleo/api/cliente.ts';
import { celda, useCelda } from '@/nucleo/celda.ts';
import { Dialogo } from './Dialogo.tsx';

export interface Pregunta {
  /** "¿Anular el vale?" */
  titulo: string;
  /** What will happen. */
  texto: string;
  /** The verb: "Anular", never "Sí". */
  boton: string;
  peligro?: boolean;
}

const pendiente = celda<(Pregunta & { responder(si: boolean): void }) | null>(null);
token.escuchar(() => pendiente.leer()?.responder(false));

/** Only before what can't be undone. */
export function confirmar(pregunta: Pregunta): Promise<boolean> {
  pendiente.leer()?.responder(false);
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

/** Leaves a form: at once if nothing was entered in it, and otherwise only once it is clear that it will be lost. */
export async function salir(entraAlgo: boolean, alCerrar: () => void): Promise<void> {
  if (!entraAlgo || (await confirmar(SALIR_SIN_GUARDAR))) alCerrar();
}

const SALIR_SIN_GUARDAR: Pregunta = {
  titulo: '¿Salir sin guardar?',
  texto: 'Se pierde lo que cargaste.',
  boton: 'Salir sin guardar',
  peligro: true,
};

export function Preguntas() {
  const pregunta = useCelda(pendiente);
  if (!pregunta) return null;
  const { titulo, texto, boton, peligro, responder } = pregunta;
  return (
    <Dialogo
      titulo={titulo}
      alCerrar={() => responder(false)}
      enviar={{ texto: boton, peligro, hacer: () => responder(true) }}
    >
      <Text size="sm">{texto}</Text>
    </Dialogo>
  );
}
