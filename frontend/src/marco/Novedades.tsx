/*
 * Lists the news of each version in a dialog. The dialog's own closing and the `Entendido` button
 * share `cerrar`, which reports the news as seen and then closes.
 */
import { Box, List, Title } from '@mantine/core';
import { formatearDia } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useNovedades } from './actualizacion.ts';

/** What an update brought. Closing it, in whichever way, is having seen it. */
export default function Novedades({ alCerrar }: { alCerrar(): void }) {
  const novedades = useNovedades();
  // The request carries no list of versions: it says that the news were seen, not which.
  const marcar = useAccion((api) => api.post('/nube/novedades/vistas'));
  // The sending is not waited for, so the dialog closes at once, however long the server takes.
  function cerrar(): void {
    marcar.hacer();
    alCerrar();
  }
  return (
    <Dialogo
      titulo="Novedades"
      subtitulo="Torvelo se actualizó. Esto es lo nuevo para tu comercio."
      ancho={36}
      alCerrar={cerrar}
      pie={
        <Boton variant="filled" tecla="Enter" onClick={cerrar}>
          Entendido
        </Boton>
      }
    >
      {novedades.map(({ version, fecha, cosas }) => (
        <Box key={version} tabIndex={0}>
          <Title order={3} mb="xs">
            Versión {version} · {formatearDia(fecha)}
          </Title>
          <List size="sm" spacing="xs" pr="md">
            {cosas.map((cosa) => (
              <List.Item key={cosa}>{cosa}</List.Item>
            ))}
          </List>
        </Box>
      ))}
    </Dialogo>
  );
}
