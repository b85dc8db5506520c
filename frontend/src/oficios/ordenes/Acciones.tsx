/*
 * Moves a work order from state to state, with buttons that depend on the state it is in. Plain
 * moves go through one shared action that posts the new state, while approving, and finishing when
 * there is more to ask, open a dialog that posts to the same path with extra fields. The
 * suggestion for the next service is asked for as soon as the order can be finished, and the
 * finishing dialog asks for it again by the same path. None of the components changes the order
 * they are given.
 */
import { Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import type { Orden } from '#servidor/lib/oficios/ordenes/ficha.ts';
import type { ServiceAlTerminar } from '#servidor/lib/oficios/service.ts';
import { type EstadoOrden, estaAbierta } from '#shared/vehiculos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { CampoFecha, CampoNumero } from '@/nucleo/componentes/Campos.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Eleccion } from '@/nucleo/componentes/Eleccion.tsx';
import { BotonCambiar, BotonQuitar } from '@/nucleo/componentes/Ficha.tsx';
import { atarCampos } from '@/nucleo/componentes/formulario.ts';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { decirService } from '@/oficios/vehiculos/textos.ts';
import { CambiarOrden } from './formulario/Formulario.tsx';
import { tituloOrden } from './textos.ts';

/**
 * The second argument of hacer is not posted; it is there for the notice alone, as the words that
 * follow the order's title. So hacer('en_taller', 'reabierta') posts only the state, and the
 * notice ends in "reabierta".
 */
function usePasar(orden: Orden) {
  return useAccion(
    (api, estado: EstadoOrden, _aviso: string) => api.post(`/ordenes/${orden.id}/estado`, { estado }),
    {
      // The notice gets the answer of the post first and then the arguments of hacer, so the words
      // come third.
      aviso: (_, __, aviso) => `${tituloOrden(orden)} ${aviso}`,
      deshacer: true,
    },
  );
}

/** What can happen to an order from where it stands. */
export function Acciones({ orden }: { orden: Orden }) {
  const { id, estado } = orden;
  const [cambiando, setCambiando] = useState(false);
  // Reopening, coming back to the workshop and the arrival of the parts all post 'en_taller'; they
  // differ only in the state they start from and in the words shown.
  const pasar = usePasar(orden);
  return (
    <>
      {estaAbierta(estado) && <BotonCambiar onClick={() => setCambiando(true)} />}
      {estado === 'en_taller' && (
        <Boton tecla="E" onClick={() => pasar.hacer('esperando', 'a la espera de repuestos')}>
          Esperar repuestos
        </Boton>
      )}
      {(estado === 'esperando' || estado === 'terminada') && (
        <Boton tecla="V" onClick={() => pasar.hacer('en_taller', 'de vuelta en el taller')}>
          {estado === 'esperando' ? 'Llegaron los repuestos' : 'Vuelve al taller'}
        </Boton>
      )}
      {estado === 'cancelada' && (
        <Boton tecla="R" onClick={() => pasar.hacer('en_taller', 'reabierta')}>
          Reabrir
        </Boton>
      )}
      {cambiando && <CambiarOrden id={id} alCerrar={() => setCambiando(false)} />}
    </>
  );
}

/** The step that takes its work forward. */
export function Avanzar({ orden }: { orden: Orden }) {
  const { estado } = orden;
  const { tiene } = useSesion();
  // One value for both dialogs, so that they can't be open at once.
  const [abierto, abrir] = useState<'aprobacion' | 'fin'>();
  const cerrar = () => abrir(undefined);
  const pasar = usePasar(orden);
  // Read by the time that the key of its form is pressed, so that the form is there for the next one.
  useService(orden);
  // Without a dialog to fill in, the order is finished at once through the shared action, which
  // offers an undo; the dialog's own action does not.
  const terminar = () =>
    tiene('aviso_service', 'garantia_trabajo') ? abrir('fin') : pasar.hacer('terminada', 'terminada');
  return (
    <>
      {estado === 'presupuesto' && (
        <Boton variant="filled" tecla="A" onClick={() => abrir('aprobacion')}>
          El cliente aprobó
        </Boton>
      )}
      {(estado === 'en_taller' || estado === 'esperando') && (
        <Boton variant="filled" tecla="T" onClick={terminar}>
          Terminar
        </Boton>
      )}
      {abierto === 'aprobacion' && <Aprobar orden={orden} alCerrar={cerrar} />}
      {abierto === 'fin' && <Terminar orden={orden} alCerrar={cerrar} />}
    </>
  );
}

/**
 * The path is null unless the order is in the workshop or waiting for parts and the session has
 * the service feature. Both callers must build the same path for the early read to serve the
 * dialog.
 */
const useService = ({ id, estado }: Orden) => {
  const { tiene } = useSesion();
  const seTermina = estado === 'en_taller' || estado === 'esperando';
  return useConsulta<ServiceAlTerminar>(
    seTermina && tiene('aviso_service') ? `/ordenes/${id}/service-sugerido` : null,
  );
};

export function Cancelar({ orden }: { orden: Orden }) {
  const pasar = usePasar(orden);
  return (
    <BotonQuitar tecla="Delete" onClick={() => pasar.hacer('cancelada', 'cancelada')}>
      Cancelar
    </BotonQuitar>
  );
}

interface Props {
  orden: Orden;
  alCerrar(): void;
}

const MANERAS = ['En persona', 'Por WhatsApp', 'Por teléfono', 'Por correo'];

function Aprobar({ orden, alCerrar }: Props) {
  const [aprobadoComo, setComo] = useState('En persona');
  // It posts by itself instead of using usePasar because the way of approving must travel with the
  // state. What is sent is the text of the option as shown, so rewording an option changes what is
  // posted.
  const aprobar = useAccion(
    (api) => api.post(`/ordenes/${orden.id}/estado`, { estado: 'en_taller', aprobadoComo }),
    {
      aviso: `${tituloOrden(orden)} aprobada`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  // The insurer is offered only if the order's claim names one; the list is copied, so MANERAS
  // stays as it is for other orders.
  const maneras = orden.siniestro?.aseguradora ? [...MANERAS, 'La aseguradora'] : MANERAS;
  return (
    <Dialogo titulo="El cliente aprobó" alCerrar={alCerrar} enviar={{ texto: 'Anotar', ...aprobar }}>
      <Eleccion
        titulo="Cómo lo aprobó"
        opciones={maneras.map((valor) => ({ valor, titulo: valor }))}
        valor={aprobadoComo}
        alCambiar={setComo}
      />
    </Dialogo>
  );
}

type Fin = Pick<Orden, 'proximoKm' | 'proximaFecha' | 'garantiaDias' | 'garantiaKm'> & {
  /**
   * Always a string here, since it feeds a text field; a missing suggestion becomes ''.
   */
  proximoDetalle: string;
};

const SIN_NADA: Fin = {
  proximoKm: null,
  proximaFecha: null,
  proximoDetalle: '',
  garantiaDias: null,
  garantiaKm: null,
};

function Terminar({ orden, alCerrar }: Props) {
  const { tiene } = useSesion();
  const sugerido = useService(orden);
  useAntesDeMandar(sugerido.isLoading, { trae: true });
  // Undefined until the user first changes a field. Until then the form shows what the suggestion
  // gives.
  const [escrito, setEscrito] = useState<Fin>();
  // If a service is already noted, the suggestion is dropped and the fields start empty, as the
  // dialog tells the user that leaving them so keeps the noted one. If not, it is laid over the
  // empty values: a suggestion of 60000 km with no detail gives proximoKm 60000, proximoDetalle ''
  // and null for whatever it doesn't bring. With no data at all, everything stays empty.
  const { anotado, proximoDetalle, ...propuesto } = sugerido.data ?? {};
  const datos = escrito ?? {
    ...SIN_NADA,
    ...(!anotado && { ...propuesto, proximoDetalle: proximoDetalle ?? '' }),
  };
  // Changes are applied to what is on screen, not to escrito, which may still be undefined. The
  // first one therefore stores the whole set, suggested values included, and from then on the
  // suggestion no longer alters the form.
  const f = atarCampos(datos, (cambio) => setEscrito(cambio(datos)));
  // An undo would leave the next service on the vehicle; going back to the workshop is at hand instead.
  const terminar = useAccion(
    (api) => api.post(`/ordenes/${orden.id}/estado`, { ...datos, estado: 'terminada' }),
    {
      aviso: `${tituloOrden(orden)} terminada`,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  // Nothing is drawn while the suggestion loads, so the fields don't fill in under the user's
  // hands. This return has to stay below the hooks, as React needs the same ones to run on every
  // render.
  if (sugerido.isLoading) return null;
  return (
    <Dialogo
      titulo={`Terminar la orden N.º ${orden.numero}`}
      subtitulo="Lo que no corresponda, dejalo vacío."
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Terminar', ...terminar }}
    >
      {tiene('aviso_service') && (
        <>
          {anotado && (
            <Text size="sm">
              Ya tiene anotado un service {decirService(anotado)}
              {anotado.proximoDetalle && ` (${anotado.proximoDetalle})`}. Si lo dejás vacío, queda ese.
            </Text>
          )}
          <Columnas>
            <CampoNumero label="Próximo service a los" sufijo="km" {...f.campo('proximoKm')} />
            <CampoFecha porVenir label="O el día" {...f.campo('proximaFecha')} />
          </Columnas>
          <TextInput
            label="Qué le va a tocar"
            placeholder="Aceite y filtros"
            maxLength={80}
            {...f.texto('proximoDetalle')}
          />
        </>
      )}
      {tiene('garantia_trabajo') && (
        <Columnas>
          <CampoNumero label="Días de garantía" {...f.campo('garantiaDias')} />
          {!tiene('taller_bicis') && (
            <CampoNumero label="Kilómetros de garantía" sufijo="km" {...f.campo('garantiaKm')} />
          )}
        </Columnas>
      )}
    </Dialogo>
  );
}
