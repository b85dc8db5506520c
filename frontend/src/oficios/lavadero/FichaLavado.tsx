/*
 * Shows one car of the queue in a dialog and lets the user take it through its stages, charge it,
 * hand it over or cancel it. One step is chosen from the stage, the payment, the permissions and
 * the typed washer, and becomes what the dialog submits; the rest are offered as buttons with
 * keys. The washer's name is the state they share: stage changes carry it in their own request,
 * while charging, changing the order and handing over early store it first and go on only if that
 * worked.
 */
import { Group, Text } from '@mantine/core';
import { useState } from 'react';
import type { FilaLavadero, Lavado } from '#servidor/lib/oficios/lavadero/fila.ts';
import { juntar, nombrePersona } from '#shared/formato.ts';
import { ETAPAS, type Etapa } from '#shared/lavadero.ts';
import { mostrarPatente } from '#shared/vehiculos.ts';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo, type Enviar } from '@/nucleo/componentes/Dialogo.tsx';
import { BotonQuitar } from '@/nucleo/componentes/Ficha.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { Mandar } from '@/nucleo/impresion/Mandar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CampoPersona } from '@/oficios/CampoPersona.tsx';
import { CambiarOrden } from '@/oficios/ordenes/formulario/Formulario.tsx';
import { avisoDeListo, ticketDeEntrada } from './papel.tsx';
import { NOMBRE_ETAPA, senasDe } from './textos.ts';

interface Props {
  lavado: Lavado;
  fila: FilaLavadero;
  alCerrar(): void;
}

/** All that can be done with a car of the queue. Enter takes it one step on. */
export function FichaLavado({ lavado, fila, alCerrar }: Props) {
  const { id, etapa, cobrado } = lavado;
  const { puede, comercio } = useSesion();
  const carga = puede('ordenes', 'editar');
  const patente = mostrarPatente(lavado.patente);
  // Undefined means the field was not touched, so the stored washer shows through and follows each
  // new answer of the queue. An emptied field is '' and stays empty, because ?? passes on only
  // null and undefined.
  const [escrito, setLavador] = useState<string>();
  const lavador = escrito ?? lavado.lavador ?? '';
  // Sent unchanged it would still be written on every line, also on those of another washer.
  const otroLavador = nombrePersona(lavador) !== (lavado.lavador ?? '');
  const [abierto, abrir] = useState<'cambio' | 'aviso'>();
  // Shared by the actions after which the sheet has nothing left to show, so they close it when
  // they finish.
  const hecho = { deshacer: true, alTerminar: alCerrar };

  // Moves the wash to the given stage, forward or back. The washer goes along only if it differs:
  // an untouched field sends just { etapa: 'lavando' }, since spreading false adds no key.
  const pasar = useAccion(
    (api, a: Etapa) => api.post(`/lavadero/${id}/etapa`, { etapa: a, ...(otroLavador && { lavador }) }),
    {
      ...hecho,
      // The target equals the current stage only when the washer alone is being noted, so the
      // notice then names no stage.
      aviso: (_, a) => (a === etapa ? 'Lavador anotado' : `${patente}: ${NOMBRE_ETAPA[a].toLowerCase()}`),
    },
  );
  // Posts the stage the car already has, so only the washer changes. It leaves out alTerminar on
  // purpose of what follows: conLavador still has to run its next step from the open sheet.
  const anotar = useAccion((api) => api.post(`/lavadero/${id}/etapa`, { etapa, lavador }), {
    aviso: 'Lavador anotado',
    deshacer: true,
  });
  /** What was typed beside the buttons is kept, whichever is pressed. */
  const conLavador = (seguir: () => unknown) => async () => {
    // With nothing new to note the step runs at once. Otherwise it waits for the request, and a
    // falsy result stops it, so nobody goes on to charge with the washer unsaved.
    if (!otroLavador || (await anotar.hacer())) seguir();
  };
  const entregar = useAccion((api) => api.post(`/lavadero/${id}/retirar`), {
    ...hecho,
    aviso: `Entregaste el ${patente}`,
  });
  const cancelar = useAccion((api) => api.post(`/lavadero/${id}/cancelar`), {
    ...hecho,
    aviso: `Cancelaste el lavado del ${patente}`,
    pregunta: {
      titulo: '¿Cancelar el lavado?',
      texto: 'El auto sale de la fila sin cobrarse.',
      boton: 'Cancelar el lavado',
      peligro: true,
    },
  });
  // The id of a wash serves as the id of its order too, here and in CambiarOrden.
  const marcarAviso = useAccion((api) => api.post(`/ordenes/${id}/avisado`));

  // With cobro at 'retirar' a car in 'lavando' can't be charged yet; with 'entrar' it can in any
  // stage. A paid one is never charged again from here.
  const seCobra = !cobrado && puede('ventas') && (etapa === 'listo' || fila.config.cobro === 'entrar');
  // Built once per render because acciones compares it by identity with the submit step. A second
  // conLavador call would give another function, and Cobrar would appear twice.
  const cobrar = conLavador(() => abrirEnVender('lavado', id));
  // For the first stage the index is -1, which gives undefined, and the button to go back is left
  // out.
  const anterior = ETAPAS[ETAPAS.indexOf(etapa) - 1];

  // The order of the checks is the priority. For a car in 'lavando' with a new washer typed, Enter
  // notes the washer; with the field unchanged, it marks the car as ready.
  function elPasoQueSigue(): Enviar | undefined {
    // Comes before the washer check because pasar sends the typed name in the same request, so
    // starting and noting take one Enter.
    if (carga && etapa === 'espera')
      return { ...pasar, texto: 'Empezar a lavar', hacer: () => pasar.hacer('lavando') };
    const anotarlo = { ...pasar, texto: 'Anotar el lavador', hacer: () => pasar.hacer(etapa) };
    if (otroLavador) return anotarlo;
    if (carga && etapa === 'lavando')
      return { ...pasar, texto: 'Está listo', hacer: () => pasar.hacer('listo') };
    // Whoever may edit gets here only with a car in 'listo', as the two earlier stages have
    // returned above.
    if (carga && cobrado) return { ...entregar, texto: 'Entregar' };
    if (seCobra) return { texto: 'Cobrar', hacer: cobrar };
    // Also before there is anything to note: the field mustn't become part of a form while somebody types in it.
    return carga ? { ...anotarlo, deshabilitado: true } : undefined;
  }

  const sigue = elPasoQueSigue();
  // Each entry is either an action or exactly false, which is all the filter at the end removes. A
  // condition that gave undefined or '' would reach the buttons. Cobrar is listed only while Enter
  // does something else.
  const acciones = [
    seCobra && sigue?.hacer !== cobrar && { tecla: 'F4', texto: 'Cobrar', hacer: cobrar },
    etapa === 'listo' && { tecla: 'F6', texto: 'Avisarle', hacer: () => abrir('aviso') },
    carga && !cobrado && { tecla: 'F3', texto: 'Sumar o cambiar', hacer: conLavador(() => abrir('cambio')) },
    carga &&
      anterior !== undefined && {
        tecla: 'F7',
        texto: anterior === 'espera' ? 'Vuelve a la espera' : 'Vuelve a lavarse',
        hacer: () => pasar.hacer(anterior),
      },
    carga &&
      cobrado &&
      etapa !== 'listo' && { tecla: 'F9', texto: 'Entregar ya', hacer: conLavador(entregar.hacer) },
  ].filter((accion) => accion !== false);

  return (
    <Dialogo
      titulo={juntar(patente, senasDe(lavado))}
      subtitulo={`${NOMBRE_ETAPA[etapa]} · lavado N.º ${lavado.numero}`}
      ancho={48}
      alCerrar={alCerrar}
      enviar={sigue}
      pie={<Entregar comprobante={ticketDeEntrada(lavado)} />}
    >
      <div>
        <Text fw={600}>{lavado.servicios}</Text>
        <Dato titulo={cobrado ? 'Pagado' : 'A cobrar'} fuerte>
          <Dinero centavos={lavado.totalCentavos} />
        </Dato>
        <Dato titulo="Cliente">{juntar(lavado.cliente, lavado.telefono)}</Dato>
        <Dato titulo="Entró">{cuando(lavado.ingreso)}</Dato>
        <Dato titulo="Se le avisó">{lavado.avisadoListo && cuando(lavado.avisadoListo)}</Dato>
        <Dato titulo="Notas">{lavado.notas}</Dato>
      </div>
      <CampoPersona
        label="Lavador"
        readOnly={!carga}
        personas={fila.lavadores}
        valor={lavador}
        alCambiar={setLavador}
        onFocus={({ currentTarget }) => currentTarget.select()}
      />
      <Group gap="xs">
        {acciones.map(({ tecla, texto, hacer }) => (
          <Boton key={tecla} size="xs" tecla={tecla} onClick={hacer}>
            {texto}
          </Boton>
        ))}
        {carga && !cobrado && (
          <BotonQuitar size="xs" mr={0} ml="auto" tecla="F8" onClick={cancelar.hacer}>
            Cancelar el lavado
          </BotonQuitar>
        )}
      </Group>
      {abierto === 'cambio' && <CambiarOrden id={id} alCerrar={() => abrir(undefined)} />}
      {abierto === 'aviso' && (
        <Mandar
          titulo="Avisarle que está listo"
          telefono={lavado.telefono}
          mensaje={avisoDeListo(lavado, comercio.nombre)}
          alMandar={marcarAviso.hacer}
          alCerrar={() => abrir(undefined)}
        />
      )}
    </Dialogo>
  );
}
