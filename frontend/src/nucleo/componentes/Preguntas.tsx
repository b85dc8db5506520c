import { Text } from '@mantine/core';
import { useCelda } from '@/nucleo/celda.ts';
import { Dialogo } from './Dialogo.tsx';
import { pendiente } from './preguntar.ts';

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
