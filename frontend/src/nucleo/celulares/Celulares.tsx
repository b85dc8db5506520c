/*
 * Shows the linked phones of one kind in a panel and keeps asking the server how they stand. From
 * here a phone can be unlinked, what the phones sent can be pulled at once, or the `Vincular`
 * dialog can be opened over the list. A pull first posts to the server and asks for the list again
 * just when nothing came, because that second answer tells an empty pull from a failed one. The
 * right to see all phones changes the subtitle, the button for linking and the choice of person in
 * the dialog.
 */
import { Alert } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { useState } from 'react';
import type { Telefono, Telefonos } from '#servidor/lib/distribucion/preventa/telefonos.ts';
import type { Traido } from '#servidor/rutas/preventa.ts';
import { veTodos } from '#shared/permisos.ts';
import { CLASES_DE_VINCULO, type TipoVinculo } from '#shared/preventa.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { enumerar, formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { ListaCelulares } from './ListaCelulares.tsx';
import { misCelulares } from './reglas.ts';
import { Vincular } from './Vincular.tsx';

/**
 * Passed to the list as its empty text, so a kind without phones explains what one would be good
 * for. It is indexed by `tipo`, so a new kind needs its text here.
 */
const PARA_QUE = {
  preventista:
    'Con el suyo, cada preventista toma pedidos en la calle, también sin señal, y entran solos en Pedidos.',
  chofer:
    'Con el suyo, cada chofer ve su hoja de ruta y anota lo que entregó y cobró. Acá sólo queda confirmarlo.',
};

/** The linked phones of presellers, or of drivers. */
export default function Celulares({ tipo, alCerrar }: { tipo: TipoVinculo; alCerrar(): void }) {
  // With this right the link button shows for either kind; without it, just when `misCelulares`
  // includes this `tipo`.
  const todos = veTodos(useSesion().usuario);
  const [vinculando, setVinculando] = useState(false);
  const consulta = useConsulta<Telefonos>('/preventa', { tipo }, { cada: 10_000 });
  // Until the first answer arrives all three are undefined, so neither alert shows. When both
  // problems hold, the lost connection is the one told.
  const { vinculos, sinConexion, ultimoError } = consulta.data ?? {};
  // The text that `traerAhora` resolves to is the notice itself; when it throws, there is no such
  // text to show.
  const traer = useAccion((api) => traerAhora(api, tipo), { aviso: (llego) => llego });
  const desvincular = useAccion((api, { id }: Telefono) => api.delete(`/preventa/${id}`), {
    aviso: 'Celular desvinculado',
    // With `pendientes` above 0 the question warns that what was not pulled is lost, and names the
    // button to press before. At 0 it just says what unlinking does.
    pregunta: ({ persona, pendientes }) => ({
      titulo: `¿Desvincular el celular de ${persona}?`,
      texto:
        pendientes > 0
          ? `Mandó ${formatearCuantos(pendientes, 'cosa')} que esta PC todavía no trajo. Usá antes «Traer ahora»: lo que quede sin traer se pierde.`
          : 'Deja de recibir y de mandar datos. Para volver a usarlo hay que vincularlo de nuevo.',
      boton: 'Desvincular',
      peligro: true,
    }),
  });

  // While the link dialog is open the list gives up the focus through `conFoco`.
  return (
    <Panel
      titulo={`Celulares de los ${CLASES_DE_VINCULO[tipo].plural}`}
      subtitulo={`Lo que mandan llega solo, cada minuto.${todos ? '' : ' Acá ves sólo los tuyos.'}`}
      ancho={42}
      alCerrar={alCerrar}
      pie={
        <>
          <Boton icono={IconDownload} tecla="F7" loading={traer.ocupada} onClick={traer.hacer}>
            Traer ahora
          </Boton>
          {(todos || misCelulares().includes(tipo)) && (
            <BotonNuevo onClick={() => setVinculando(true)}>Vincular un celular</BotonNuevo>
          )}
        </>
      }
    >
      {sinConexion && (
        <Alert color="orange" p="xs" flex="none">
          <b>No hay conexión con el servicio de Torvelo.</b> Lo que manden los celulares queda guardado, y
          llega cuando vuelva.
        </Alert>
      )}
      {ultimoError && !sinConexion && Boolean(vinculos?.length) && (
        <Alert color="red" p="xs" flex="none">
          <b>La última vez no se pudo actualizar algún celular:</b> {sinRepetir(ultimoError)}. Se vuelve a
          probar solo.
        </Alert>
      )}
      <ListaCelulares
        consulta={consulta}
        conFoco={!vinculando}
        paraQue={PARA_QUE[tipo]}
        detalle={({ pendientes }) => pendientes > 0 && `${formatearCuantos(pendientes, 'cosa')} sin traer`}
        desvincular={desvincular.hacer}
      />
      {vinculando && <Vincular tipos={[tipo]} deCualquiera={todos} alCerrar={() => setVinculando(false)} />}
    </Panel>
  );
}

/** The same problem comes once for each phone. */
const sinRepetir = (problemas: string) => [...new Set(problemas.split('; '))].join('; ');

/** Says what came. The pull gives nothing both when there was nothing and when nobody answered: the list tells which. */
async function traerAhora(api: Api, tipo: TipoVinculo): Promise<string> {
  // The two counts are told apart but share one verb: 1 and 0 give "Llegó", while 1 and 1 add up
  // to 2 and give "Llegaron".
  const { cargados, informes } = await api.post<Traido>('/preventa/traer', { tipo });
  // A count of 0 leaves `false` in its place, which the filter drops, so an empty array means that
  // nothing came.
  const llego = [
    cargados > 0 && `${cargados} ${cargados === 1 ? 'pedido o cliente nuevo' : 'pedidos o clientes nuevos'}`,
    informes > 0 && `${formatearCuantos(informes, 'parada')} para confirmar`,
  ].filter((parte) => parte !== false);
  if (llego.length > 0) return `${cargados + informes === 1 ? 'Llegó' : 'Llegaron'} ${enumerar(llego)}`;

  // Asked after the pull, so `pendientes` is what still waits once it was tried.
  const { sinConexion, vinculos } = await api.get<Telefonos>('/preventa', { tipo });
  // `every` is true for an empty list, so with a connection and no phones this also answers that
  // there was nothing to load.
  if (!sinConexion && vinculos.every((t) => t.pendientes === 0))
    return 'No había pedidos ni paradas para cargar';
  // Thrown rather than returned, so that the action fails instead of announcing it as a result.
  throw new ErrorApi(
    'No se pudo traer lo que mandaron los celulares.',
    'No se pierde nada: se vuelve a probar cada minuto.',
  );
}
