/*
 * Lists the phones that look at the business from afar, and lets people link their own or unlink
 * one. The panel asks for the list periodically and hands it to `ListaCelulares`; linking happens
 * in a dialog over it, which collects a name and a PIN and then turns into `MostrarEnlace`. Two
 * different troubles are told apart: this PC being without the service, which also disables
 * linking, and a list that came back marked as without connection.
 */
import { Alert, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { Celular, Celulares } from '#servidor/lib/enLinea/celular/telefonos.ts';
import type { ConEnlace } from '#servidor/lib/nucleo/telefonos/servicio.ts';
import { CELULAR_MINUTOS } from '#shared/celular.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { CampoPin } from '@/nucleo/componentes/CampoPin.tsx';
import { Dialogo, Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { SinServicio, useSinServicio } from '@/nucleo/componentes/SinServicio.tsx';
import { ListaCelulares } from './ListaCelulares.tsx';
import { MostrarEnlace } from './MostrarEnlace.tsx';

/** The phones from which somebody looks at the business. From the person's own menu: it takes no screen. */
export default function VerDesdeElCelular({ alCerrar }: { alCerrar(): void }) {
  // Mounts the dialog and takes the focus from the list. Closing unmounts it, so the next linking
  // begins with an empty form and no earlier link.
  const [vinculando, setVinculando] = useState(false);
  // It takes precedence over the `sinConexion` of the list, so a single warning is on show at a
  // time.
  const sinServicio = useSinServicio();
  const consulta = useConsulta<Celulares>('/celular', undefined, { cada: 10_000 });
  const desvincular = useAccion((api, { id }: Celular) => api.delete(`/celular/${id}`), {
    aviso: 'Celular desvinculado',
    // The owner is named just when the phone is somebody else's: with `mio` the question ends
    // after the name of the phone.
    pregunta: ({ nombre, persona, mio }) => ({
      titulo: `¿Desvincular «${nombre}»${mio ? '' : `, de ${persona}`}?`,
      texto: 'Deja de mostrar el comercio. Para volver a usarlo hay que vincularlo de nuevo.',
      boton: 'Desvincular',
      peligro: true,
    }),
  });

  return (
    <Panel
      titulo="Ver desde el celular"
      subtitulo={`Se actualiza cada ${CELULAR_MINUTOS} minutos. Con esta PC apagada, muestra lo último que mandó.`}
      ancho={42}
      alCerrar={alCerrar}
      pie={
        <BotonNuevo disabled={sinServicio} onClick={() => setVinculando(true)}>
          Vincular mi celular
        </BotonNuevo>
      }
    >
      {sinServicio && <SinServicio>No se pueden vincular ni actualizar los celulares.</SinServicio>}
      {!sinServicio && consulta.data?.sinConexion && (
        <Alert color="orange" p="xs" flex="none">
          <b>No hay conexión con el servicio de Torvelo.</b> Hasta que vuelva, los celulares muestran lo
          último que les llegó, también el que desvincules ahora.
        </Alert>
      )}
      <ListaCelulares
        consulta={consulta}
        conFoco={!vinculando}
        paraQue="Con el tuyo mirás desde cualquier lado las ventas de hoy, la caja, lo que falta reponer y quién debe. Cada persona ve sólo lo que le dejan sus permisos."
        desvincular={desvincular.hacer}
      />
      {vinculando && <VincularElMio alCerrar={() => setVinculando(false)} />}
    </Panel>
  );
}

/**
 * Two stages in one component: the form while `hecho` is undefined, the link afterwards. Both get
 * the same `alCerrar`.
 */
function VincularElMio({ alCerrar }: { alCerrar(): void }) {
  // The PIN lives in this form alone, and is emptied after each attempt.
  const f = useFormulario({ nombre: '', pin: '' });
  const [hecho, setHecho] = useState<ConEnlace>();
  // `finally` empties the PIN whether the request succeeds or fails, so a wrong one must be typed
  // again while the name stays. The request has already been given `f.datos` by then, so emptying
  // the field doesn't change what is sent. The answer goes to `setHecho`, which swaps the form for
  // the link.
  const vincular = useAccion(
    (api) => api.post<ConEnlace>('/celular', f.datos).finally(() => f.cambiar({ pin: '' })),
    { enFormulario: true, alTerminar: setHecho },
  );
  // This has to come after the hooks above, since React needs them called in the same order on
  // each render.
  if (hecho) return <MostrarEnlace hecho={hecho} alCerrar={alCerrar} />;
  return (
    <Dialogo
      titulo="Vincular mi celular"
      subtitulo="Para ver el comercio desde cualquier lado."
      alCerrar={alCerrar}
      enviar={{ texto: 'Vincular', ...vincular }}
    >
      <TextInput
        label="Nombre del celular"
        data-ofrece
        placeholder="Mi celular"
        maxLength={40}
        {...f.texto('nombre')}
      />
      <CampoPin
        label="Tu PIN"
        description="Con él entrás también en el celular. Si lo cambiás, el celular se desvincula."
        {...f.campo('pin')}
      />
    </Dialogo>
  );
}
