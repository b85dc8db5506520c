/*
 * Sends ideas for improvement and shows what became of those already sent. The text is posted
 * together with the title of the screen the person was on, and the server's answer says whether it
 * left or is only saved, which decides the notice. Below, the list goes through `Cargado`, and
 * each `Idea` turns its state into a badge.
 */
import { Badge, Group, Stack, Text, Textarea } from '@mantine/core';
import { IconBulb } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { Sugerencia } from '#servidor/lib/enLinea/sugerencias.ts';
import { juntar } from '#shared/formato.ts';
import { type EstadoSugerencia, LARGO_MAX_SUGERENCIA } from '#shared/sugerencias.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { pantallaDe, useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * Being a `Record` over every state, it stops compiling if a state is added without its text and
 * colour.
 */
const RESPUESTAS: Readonly<Record<EstadoSugerencia, { texto: string; color: string }>> = {
  nueva: { texto: 'Enviada', color: 'gray' },
  la_vamos_a_hacer: { texto: 'La vamos a hacer', color: 'indigo' },
  hecha: { texto: 'Hecha', color: 'green' },
  no_por_ahora: { texto: 'No por ahora', color: 'gray' },
};
/**
 * Kept apart because it is about the sending and not one of the states of an idea.
 */
const SIN_ENVIAR = { texto: 'Todavía no salió', color: 'orange' };

export default function Sugerencias({ alCerrar }: { alCerrar(): void }) {
  // Comes from the address, so it follows the person if the screen changes with the panel open.
  const id = pantallaDe(useLocation()[0]);
  const pantalla = useSesion().tituloDePantalla(id);
  const [texto, setTexto] = useState('');
  const consulta = useConsulta<Sugerencia[]>('/sugerencias');
  // What travels is the visible title of the screen, not its id.
  const mandar = useAccion((api) => api.post<Sugerencia>('/sugerencias', { texto, pantalla }), {
    aviso: ({ enviada }) =>
      enviada ? '¡Gracias! Tu idea ya nos llegó' : '¡Gracias! Tu idea quedó guardada para mandarla',
    enFormulario: true,
    // The box is emptied here and not on pressing the button, so the words stay in sight while the
    // request is under way.
    alTerminar: () => setTexto(''),
  });
  // Sending does not close the panel: the list stays below the box, ready for another idea.
  return (
    <Panel titulo="Sugerir una mejora" ancho={30} alCerrar={alCerrar} enviar={{ texto: 'Mandar', ...mandar }}>
      <Textarea
        label="¿Qué te haría más fácil el día?"
        required
        description="Ctrl+Enter la manda."
        rows={4}
        maxLength={LARGO_MAX_SUGERENCIA}
        value={texto}
        onChange={(evento) => setTexto(evento.currentTarget.value)}
      />
      <Cargado consulta={consulta}>
        {(ideas) =>
          ideas.length === 0 ? (
            <Vacio
              icono={IconBulb}
              titulo="Todavía no mandaron ideas"
              texto="Acá vas a ver qué pasó con cada una."
            />
          ) : (
            ideas.map((idea) => <Idea key={idea.id} {...idea} />)
          )
        }
      </Cargado>
    </Panel>
  );
}

/**
 * Sending is looked at before the state: an idea in `nueva` that has not left shows `Todavía no
 * salió`, where the state alone would say `Enviada`.
 */
function Idea({ texto, quien, creada, enviada, estado }: Sugerencia) {
  const respuesta = enviada ? RESPUESTAS[estado] : SIN_ENVIAR;
  return (
    <Stack className="tarjeta" p="sm" gap="0.25rem">
      <Text size="sm" className="escrito">
        {texto}
      </Text>
      <Group justify="space-between">
        <Text size="xs" c="dimmed">
          {juntar(quien, cuando(creada))}
        </Text>
        <Badge color={respuesta.color}>{respuesta.texto}</Badge>
      </Group>
    </Stack>
  );
}
