/*
 * Shows, makes, prints, uploads again and takes down the QR sticker of a vehicle, whose code leads
 * to a public page. The server's state drives it all: creado says whether there is a sticker, link
 * what the code holds, and ultimoEnvio whether the page ever went up. The button in the record
 * opens a dialog that reads that same state and asks again while the first upload is pending.
 * Whether it prints on a sheet or a label is a preference, set in the details and read by the
 * dialog that prints.
 */
import { Alert, Group, SegmentedControl, Stack, Text } from '@mantine/core';
import { IconCloudUpload, IconQrcode } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import type { CalcoHecho, EstadoCalco } from '#servidor/lib/enLinea/calcos/calco.ts';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { MINUTOS_CALCOS } from '#shared/calco.ts';
import { FUNCIONES } from '#shared/funciones.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { BotonQuitar } from '@/nucleo/componentes/Ficha.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { SinServicio, useSinServicio } from '@/nucleo/componentes/SinServicio.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { SacarPapel } from '@/nucleo/impresion/SacarPapel.tsx';
import { preferencia } from '@/nucleo/preferencias.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { etiquetaDe } from './ElegirVehiculo.tsx';
import { ETIQUETA, enHoja, papelDelCalco } from './papel.tsx';

/**
 * Kept outside the components: Datos writes it and VerCalco reads it with useCelda, so a switch
 * there changes what the print button takes out.
 */
const soporte = preferencia('calco', ['hoja', 'etiqueta']);

/**
 * One path for everything: GET reads the state, POST makes the sticker or uploads its page again,
 * DELETE takes it down.
 */
const caminoDe = ({ id }: Vehiculo) => `/vehiculos/${id}/calco`;

const PARA_QUE =
  'Quien lo escanea ve las visitas y los trabajos hechos, sin precios ni el nombre del dueño, y te pide turno por WhatsApp.';

/** Among what a vehicle's record offers. One that was made stays in sight with its feature off: its page is still up. */
export function Calco({ vehiculo }: { vehiculo: Vehiculo }) {
  const { tiene } = useSesion();
  const [abierto, setAbierto] = useState(false);
  const estado = useConsulta<EstadoCalco>(caminoDe(vehiculo)).data;
  // Until the state arrives, a shop without the feature sees nothing. This return stays below the
  // hooks, which React needs called in the same order on each render.
  if (!tiene('calco_vehiculo') && !estado?.creado) return null;
  return (
    <>
      <Boton icono={IconQrcode} tecla="F7" onClick={() => setAbierto(true)}>
        Calco con QR
      </Boton>
      {estado?.creado && <ComoEsta estado={estado} />}
      {abierto && <VerCalco vehiculo={vehiculo} alCerrar={() => setAbierto(false)} />}
    </>
  );
}

function ComoEsta({ estado }: { estado: EstadoCalco }) {
  // Goes by the first upload alone: a page that went up once reads as published even if a later
  // change is still waiting.
  return <Insignia estado={estado.ultimoEnvio ? 'Página publicada' : 'Falta subir la página'} />;
}

function VerCalco({ vehiculo, alCerrar }: { vehiculo: Vehiculo; alCerrar(): void }) {
  const { comercio, puede } = useSesion();
  const camino = caminoDe(vehiculo);
  // Asks every 10 seconds from the moment the sticker exists until its page has gone up, so the
  // badge turns by itself. With no sticker, or once there is an upload, it stops asking.
  const consulta = useConsulta<EstadoCalco>(camino, undefined, {
    cada: 10_000,
    mientras: ({ creado, ultimoEnvio }) => creado !== null && ultimoEnvio === null,
  });
  // All three are undefined until the first answer. That is why the warning below compares activo
  // with false: a plain negation would flash it while loading.
  const { activo, link, creado } = consulta.data ?? {};
  const sinServicio = useSinServicio();
  const enEtiqueta = useCelda(soporte) === 'etiqueta';
  // Without a link there is nothing to encode, so there is no paper and no preview. It is built
  // again when the shop's name, the vehicle or the link changes, not on each poll.
  const papel = useMemo(
    () => (link ? papelDelCalco(comercio.nombre, vehiculo, link) : undefined),
    [comercio.nombre, vehiculo, link],
  );
  // The same POST as subir, but here any answer will do; subir has to check that the upload took
  // place.
  const hacer = useAccion((api) => api.post<CalcoHecho>(camino), { aviso: 'Calco hecho' });
  const subir = useAccion((api) => subirDeNuevo(api, camino), { aviso: 'La página está al día' });
  // Closes the dialog when done, as what it shows no longer exists.
  const baja = useAccion((api) => api.delete(camino), {
    aviso: 'Calco dado de baja',
    pregunta: {
      titulo: '¿Dar de baja el calco?',
      texto:
        'El que está pegado deja de servir, y no se puede deshacer: si hacés otro, hay que imprimirlo y pegarlo de nuevo. Si la página no se puede borrar ahora, se borra sola cuando se pueda.',
      boton: 'Dar de baja',
      peligro: true,
    },
    alTerminar: alCerrar,
  });
  const edita = puede('clientes', 'editar');
  // Guards both making and uploading, which need the feature on and the service there. Taking down
  // asks just for edita, so an unwanted sticker can go even with the feature off.
  const sube = edita && activo && !sinServicio;

  return (
    <Dialogo
      titulo="Calco con QR"
      subtitulo={etiquetaDe(vehiculo)}
      ancho={creado ? 44 : 32}
      alCerrar={alCerrar}
      pie={
        creado ? (
          <>
            {edita && <BotonQuitar onClick={baja.hacer}>Dar de baja</BotonQuitar>}
            {sube && (
              <Boton icono={IconCloudUpload} tecla="F4" loading={subir.ocupada} onClick={subir.hacer}>
                Subir de nuevo
              </Boton>
            )}
            <SacarPapel principal papel={papel && (enEtiqueta ? papel : enHoja(papel))} />
          </>
        ) : (
          sube && (
            <Boton
              variant="filled"
              icono={IconQrcode}
              tecla="Enter"
              loading={hacer.ocupada}
              onClick={hacer.hacer}
            >
              Hacer el calco
            </Boton>
          )
        )
      }
    >
      {sinServicio && <SinServicio>No se pueden hacer, imprimir ni actualizar los calcos.</SinServicio>}
      {activo === false && (
        <Alert color="orange" p="xs">
          <b>Los calcos no se hacen ni se actualizan.</b> Necesitan «{FUNCIONES.calco_vehiculo.nombre}» y «
          {FUNCIONES.panel_celular.nombre}», que el dueño prende en Configuración.
        </Alert>
      )}
      <Cargado consulta={consulta}>
        {(estado) =>
          estado.creado ? (
            <Group align="start" grow wrap="nowrap">
              {papel && <VistaPrevia papel={papel} />}
              <Datos estado={estado} enEtiqueta={enEtiqueta} />
            </Group>
          ) : (
            <Vacio icono={IconQrcode} titulo="Este vehículo no tiene calco" texto={PARA_QUE} />
          )
        }
      </Cargado>
    </Dialogo>
  );
}

function Datos({ estado, enEtiqueta }: { estado: EstadoCalco; enEtiqueta: boolean }) {
  // Four cases come out of two facts. With an upload, its time is shown, and the promise of
  // updating by itself is added when sola holds. Without one, the notice that it is being retried
  // shows when sola holds, and otherwise nothing does.
  const { activo, link, ultimoEnvio } = estado;
  const sola = activo && link !== null;
  return (
    <Stack gap="sm" align="start">
      <ComoEsta estado={estado} />
      <Text size="sm">
        {ultimoEnvio
          ? `Última subida: ${cuando(ultimoEnvio).toLowerCase()}. ${sola ? 'Se actualiza sola después de cada visita.' : ''}`
          : sola &&
            `Todavía no llegó al servicio de Torvelo. Se prueba cada ${MINUTOS_CALCOS} minutos, y el calco ya se puede imprimir.`}
      </Text>
      <Text size="sm" c="dimmed">
        {PARA_QUE}
      </Text>
      {link && (
        <SegmentedControl
          aria-label="Dónde se imprime"
          value={enEtiqueta ? 'etiqueta' : 'hoja'}
          data={[
            { value: 'hoja', label: 'Hoja A4' },
            { value: 'etiqueta', label: `Etiqueta de ${ETIQUETA.anchoMm} × ${ETIQUETA.altoMm} mm` },
          ]}
          onChange={(valor) => soporte.poner(valor === 'etiqueta' ? valor : 'hoja')}
        />
      )}
    </Stack>
  );
}

/** The answer only says whether the page ever went up: its state tells whether it did now. */
async function subirDeNuevo(api: Api, camino: string): Promise<void> {
  // Has to be read before the POST, or there would be nothing to compare with. If ultimoEnvio goes
  // from null to a time, or from one time to a later one, the page went up; if it is the same on
  // both sides, it didn't, and the action fails with a message.
  const antes = await api.get<EstadoCalco>(camino);
  await api.post(camino);
  if ((await api.get<EstadoCalco>(camino)).ultimoEnvio !== antes.ultimoEnvio) return;
  throw new ErrorApi(
    'No se pudo subir la página.',
    'Fijate que haya internet. Lo que haya cambiado sube solo cuando vuelva la conexión.',
  );
}
