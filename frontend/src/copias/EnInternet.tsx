/*
 * Shows the state of the internet backup and lets the user switch it on or upload a copy at once.
 * Its props are the server's whole answer, which Seccion keeps asking for. The switch and the
 * texts follow those props and no local state, so a change shows when the next answer brings it.
 */
import { Switch, Text } from '@mantine/core';
import { IconCloudUpload } from '@tabler/icons-react';
import type { EstadoCopiaNube } from '#servidor/lib/copias/nube/estado.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { Trabajando } from './Trabajando.tsx';
import { deCuando } from './textos.ts';

export function EnInternet(nube: EstadoCopiaNube) {
  const { disponible, activa, faltaCodigo, ultima, ultimoError, reemplazada } = nube;
  const activar = useAccion((api, valor: boolean) => api.put('/nube/copia', { activa: valor }));
  // Success is judged by comparing the date of the last copy before and after the request. If
  // ultima was null and is still null, or is the same instant as before, nothing new went up and
  // the action fails with its own message instead of announcing «Copia subida».
  const subir = useAccion(
    async (api) => {
      // The service also answers well when it had a reason not to upload.
      const antes = await api.get<EstadoCopiaNube>('/nube/copia');
      // Has to come after the first read: with the order reversed both answers would already hold
      // the new date and a good upload would look like a failed one.
      const despues = await api.post<EstadoCopiaNube>('/nube/copia/ahora');
      if (despues.ultima === antes.ultima)
        throw new ErrorApi('La copia no se subió.', 'Probá de nuevo en un rato.');
    },
    { aviso: 'Copia subida' },
  );
  // Stays below the hooks, because React needs the same hooks in the same order on each render,
  // whether or not the service is available.
  if (!disponible) {
    return (
      <Tarjeta
        titulo="En internet"
        ayuda="Esta PC no está conectada al servicio de Torvelo: las copias quedan sólo acá."
      />
    );
  }
  return (
    <Tarjeta
      titulo="En internet"
      ayuda="Por si la PC se rompe o te la roban. Va cifrada: sólo se abre con tu código de rescate."
      acciones={
        <Boton
          icono={IconCloudUpload}
          disabled={!activa || faltaCodigo}
          loading={subir.ocupada}
          onClick={subir.hacer}
        >
          Subir ahora
        </Boton>
      }
    >
      <Switch
        label="Subir una copia cada día, con las fotos y los documentos"
        checked={activa}
        onChange={({ currentTarget }) => activar.hacer(currentTarget.checked)}
      />
      {subir.ocupada && <Trabajando>Subiendo la copia… Podés seguir trabajando.</Trabajando>}
      {faltaCodigo && (
        <Text size="sm">
          No se sube nada hasta que tengas un código que abra las copias.{' '}
          <Enlace a="/configuracion/rescate">Generar un código de rescate</Enlace>
        </Text>
      )}
      <div>
        <Dato titulo="Última copia">{ultima ? cuando(ultima) : 'Todavía ninguna'}</Dato>
        <Dato titulo="El último intento falló">{!reemplazada && ultimoError}</Dato>
        <Dato titulo="Fotos y documentos">{deLosAdjuntos(nube)}</Dato>
      </div>
    </Tarjeta>
  );
}

function deLosAdjuntos({ adjuntos, faltanAdjuntos }: EstadoCopiaNube): string {
  // An error outranks the rest, and files still missing on this PC outrank the date of an earlier
  // full upload, so «Completos» appears only when neither applies.
  if (adjuntos.error) return adjuntos.error;
  if (faltanAdjuntos) return 'Faltan bajar algunos a esta PC. Se sigue probando cada hora.';
  return adjuntos.ultima ? `Completos en la copia ${deCuando(adjuntos.ultima)}` : 'Todavía sin subir';
}
