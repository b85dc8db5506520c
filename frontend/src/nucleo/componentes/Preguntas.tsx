/*
 * Draws what other code has put in two shared cells: the first of the waiting dialogs, and beside
 * it the pending confirmation, which can therefore show while a dialog is open.
 */
import { Text } from '@mantine/core';
import { Fragment } from 'react';
import { useCelda } from '@/nucleo/celda.ts';
import { Dialogo } from './Dialogo.tsx';
import { dialogos, pendiente } from './preguntar.ts';

export function Preguntas() {
  // The key changes with `numero`, so the next dialog starts with fresh state.
  const [primero] = useCelda(dialogos);
  return (
    <>
      {primero && <Fragment key={primero.numero}>{primero.dialogo}</Fragment>}
      <Confirmacion />
    </>
  );
}

function Confirmacion() {
  // Closing the dialog answers false, so whoever asked gets a reply either way.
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
