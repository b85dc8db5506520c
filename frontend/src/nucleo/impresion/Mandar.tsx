/*
 * Keeps the number and the message as drafts that can be edited until the form is submitted, when
 * both go to `mandarMensaje`. Its `alTerminar` tells the caller through `alMandar` and then closes
 * the dialog. The other way out runs its own action and closes at once, without calling `alMandar`
 * here.
 */
import { Textarea } from '@mantine/core';
import { useState } from 'react';
import { numeroWhatsapp } from '#shared/telefono.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoCelular } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { mandarMensaje } from './whatsapp.ts';

interface Props {
  titulo?: string;
  mensaje: string;
  telefono?: string | null;
  alMandar?(): unknown;
  /** What else may be done in place of sending it. */
  otraForma?: { texto: string; tecla: string; hacer(): unknown };
  alCerrar(): void;
}

/** A WhatsApp message before it leaves: its number and its words can still be changed. */
export function Mandar({ titulo, mensaje, telefono, alMandar, otraForma, alCerrar }: Props) {
  // Undefined until the person types, so `telefono` shows meanwhile; a field emptied by hand is ''
  // and stays empty, since `??` doesn't fall back on it.
  const [escrito, setEscrito] = useState<string>();
  const [texto, setTexto] = useState(mensaje);
  const numero = escrito ?? telefono ?? '';
  const mandar = useAccion(() => mandarMensaje(numero, texto), {
    enFormulario: true,
    alTerminar: () => {
      alMandar?.();
      alCerrar();
    },
  });
  return (
    <Dialogo
      titulo={titulo ?? 'Mandar por WhatsApp'}
      subtitulo={titulo && 'Por WhatsApp'}
      ancho={34}
      alCerrar={alCerrar}
      enviar={{ texto: 'Mandar', ...mandar }}
      pie={
        otraForma && (
          <Boton
            tecla={otraForma.tecla}
            onClick={() => {
              // Not awaited: the dialog closes while a slow action, such as making the PDF, is
              // still under way.
              otraForma.hacer();
              alCerrar();
            }}
          >
            {otraForma.texto}
          </Boton>
        )
      }
    >
      <CampoCelular
        description={!numeroWhatsapp(numero) && 'Con el código de área. Si no, elegís el chat en WhatsApp.'}
        value={numero}
        onChange={(evento) => setEscrito(evento.currentTarget.value)}
      />
      <Textarea
        label="Mensaje"
        autosize
        minRows={3}
        value={texto}
        onChange={(evento) => setTexto(evento.currentTarget.value)}
      />
    </Dialogo>
  );
}
