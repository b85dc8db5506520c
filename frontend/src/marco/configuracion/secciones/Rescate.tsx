/*
 * Shows when the current rescue code was made and lets the person make another. The state query
 * supplies only the date used here, while the code itself arrives once, in the answer to the
 * generating request. That answer goes into local state, which opens the dialog, and closing the
 * dialog drops it.
 */
import { Group, Text } from '@mantine/core';
import { IconRefresh } from '@tabler/icons-react';
import { useState } from 'react';
import type { estadoRescate } from '#servidor/lib/nucleo/rescate.ts';
import { CodigoRescate } from '@/marco/arranque/CodigoRescate.tsx';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';

export function Rescate() {
  const consulta = useConsulta<ReturnType<typeof estadoRescate>>('/rescate/estado');
  // Doubles as the dialog's switch: null keeps it closed, a code opens it. It lives in this
  // component alone, so leaving the section loses the code too.
  const [codigo, setCodigo] = useState<string | null>(null);
  const generar = useAccion((api) => api.post<{ codigo: string }>('/rescate/generar'), {
    pregunta: {
      titulo: '¿Generar un código nuevo?',
      texto:
        'El que tenés guardado deja de servir en el momento. Tus copias en internet se van a abrir con el nuevo.',
      boton: 'Generar',
    },
    // The answer is the one chance to show the code, because the card above has nothing but its
    // date to display.
    alTerminar: (nuevo) => setCodigo(nuevo.codigo),
  });
  // Shared by the dialog's own closing and by its button, so either way the code is gone from the
  // screen for good.
  const cerrar = () => setCodigo(null);
  return (
    <Tarjeta
      titulo="Código de rescate"
      ayuda="Si un día te olvidás el PIN, con este código volvés a entrar. También abre tus copias en internet, si cambiás de PC."
    >
      <Cargado consulta={consulta}>
        {({ creado }) => (
          <>
            <Text size="sm">
              {creado
                ? `Tu código es del ${formatearFecha(creado)}. No se puede volver a ver: si lo perdiste, o lo vio alguien más, generá otro.`
                : 'Todavía no tenés un código. Generalo y guardalo en un lugar seguro.'}
            </Text>
            <Group>
              <Boton icono={IconRefresh} loading={generar.ocupada} onClick={generar.hacer}>
                Generar un código nuevo
              </Boton>
            </Group>
          </>
        )}
      </Cargado>
      {codigo && (
        <Dialogo
          titulo="Tu código de rescate nuevo"
          alCerrar={cerrar}
          pie={
            <Boton variant="filled" onClick={cerrar}>
              Ya lo guardé
            </Boton>
          }
        >
          <CodigoRescate codigo={codigo} />
        </Dialogo>
      )}
    </Tarjeta>
  );
}
