/*
 * The card of one appointment: what is known of it and what can be done with it now. Its state,
 * the session's permissions and the kind of shop decide which buttons there are. Changing the
 * state closes the card, while editing opens the form on top and hands the saved appointment to
 * the caller. A pet groomer's goes on to be charged, and any other shop's becomes a work order,
 * whose form opens once its first data has been gathered.
 */
import { Group } from '@mantine/core';
import { useState } from 'react';
import type { ServicioOfrecido } from '#servidor/lib/oficios/servicios.ts';
import type { EstadoTurno, Turno } from '#servidor/lib/oficios/turnos.ts';
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { dentroDe, enMayuscula, juntar } from '#shared/formato.ts';
import { quienSeLlama } from '@/clientes/datos.ts';
import { abrirEnVender } from '@/nucleo/alMostrador.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import type { Api } from '@/nucleo/api/cliente.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { cuando, nombreAmable } from '@/nucleo/formato.ts';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { puede, useSesion } from '@/nucleo/sesion/sesion.ts';
import { type Borrador, renglonNuevo } from '@/oficios/ordenes/formulario/borrador.ts';
import { NuevaOrden } from '@/oficios/ordenes/NuevaOrden.tsx';
import { saludo } from '@/oficios/vehiculos/textos.ts';
import { Avisarle } from '@/ventas/papeles/Avisarle.tsx';
import type { Persona } from '@/ventas/papeles/CamposCliente.tsx';
import { FormularioTurno, personaDe } from './FormularioTurno.tsx';
import { decirDia, esPeluqueria, horaDeFin, NOMBRE_ESTADO } from './textos.ts';

/**
 * What a reserved appointment can become. From any other state that can still be edited the only
 * way is back to reserved, so going from 'no_vino' to 'atendido' takes two steps.
 */
const DESDE_RESERVADO = [
  { estado: 'atendido', tecla: 'T', texto: 'Atendido' },
  { estado: 'no_vino', tecla: 'N', texto: 'No vino' },
  { estado: 'cancelado', tecla: 'Delete', texto: 'Cancelar' },
] as const;
const DE_VUELTA = [{ estado: 'reservado', tecla: 'R', texto: 'Volver a reservar' }] as const;

interface Props {
  turno: Turno;
  alMover(turno: Turno): void;
  alCerrar(): void;
}

export function FichaTurno({ turno, alMover, alCerrar }: Props) {
  const { id, estado, fecha, hora, mascota, raza, precioCentavos, avisado } = turno;
  const { abre, comercio } = useSesion();
  // A charged appointment is closed to changes: this hides the form and the state buttons, and
  // keeps the order's alCrear from touching its state.
  const edita = puede('turnos', 'editar') && estado !== 'cobrado';
  const [cambiando, setCambiando] = useState(false);
  // Undefined until ordenPara has answered. Having it is what opens the new order's dialog, and
  // clearing it is what closes that dialog.
  const [orden, setOrden] = useState<Awaited<ReturnType<typeof ordenPara>>>();
  const ponerEstado = (api: Api, nuevo: EstadoTurno) => api.post(`/turnos/${id}/estado`, { estado: nuevo });
  const marcar = useAccion(ponerEstado, {
    aviso: (_, nuevo) => `Turno de las ${hora}: ${NOMBRE_ESTADO[nuevo].toLowerCase()}`,
    deshacer: true,
    alTerminar: alCerrar,
  });
  // The same request as marcar but without its notice or its closing, since it runs when the order
  // is created and this card still holds the order's dialog.
  const atender = useAccion(ponerEstado);
  const marcarAviso = useAccion((api) => api.post(`/turnos/${id}/avisado`));
  const abrirOrden = useAccion((api) => ordenPara(api, turno), { alTerminar: setOrden });
  // Someone who didn't come, cancelled or has already been charged gets neither of the two main
  // buttons, which share F4 because esPeluqueria lets only one of them show.
  const vino = estado === 'reservado' || estado === 'atendido';

  return (
    <Dialogo
      titulo={mascota ?? turno.cliente}
      subtitulo={
        <Group gap="xs" mt="0.25rem">
          <Insignia estado={NOMBRE_ESTADO[estado]} />
          {enMayuscula(decirDia(fecha))}, de {hora} a {horaDeFin(turno)}
        </Group>
      }
      ancho={38}
      alCerrar={alCerrar}
      pie={
        <>
          {estado === 'reservado' && fecha >= dentroDe(0) && (
            <Avisarle
              texto="Recordarle"
              telefono={turno.telefono}
              mensaje={recordatorio(turno, comercio.nombre)}
              alMandar={marcarAviso.hacer}
            />
          )}
          {edita && (
            <Boton tecla="F3" onClick={() => setCambiando(true)}>
              Cambiar o mover
            </Boton>
          )}
          {vino && esPeluqueria() && puede('ventas') && (
            <Boton variant="filled" tecla="F4" onClick={() => abrirEnVender('turno', id)}>
              Cobrar
            </Boton>
          )}
          {vino && !esPeluqueria() && abre('ordenes') && puede('ordenes', 'editar') && (
            <Boton variant="filled" tecla="F4" onClick={abrirOrden.hacer}>
              Abrir la orden
            </Boton>
          )}
        </>
      }
    >
      <div>
        <Dato titulo={turno.servicio} fuerte>
          {precioCentavos > 0 ? <Dinero centavos={precioCentavos} /> : 'Sin precio'}
        </Dato>
        <Dato titulo="Cliente">{juntar(turno.cliente, turno.telefono)}</Dato>
        <Dato titulo="Raza">{raza}</Dato>
        <Dato titulo="Atiende">{turno.atiende}</Dato>
        <Dato titulo="Notas">{turno.notas}</Dato>
        <Dato titulo="Se le recordó">{avisado && cuando(avisado)}</Dato>
      </div>
      {edita && (
        <Group gap="xs">
          {(estado === 'reservado' ? DESDE_RESERVADO : DE_VUELTA).map(({ estado: nuevo, tecla, texto }) => (
            <Boton key={nuevo} size="xs" tecla={tecla} onClick={() => marcar.hacer(nuevo)}>
              {texto}
            </Boton>
          ))}
        </Group>
      )}
      {cambiando && (
        <FormularioTurno turno={turno} alGuardar={alMover} alCerrar={() => setCambiando(false)} />
      )}
      {orden && (
        <NuevaOrden
          {...orden}
          alCrear={() => edita && estado === 'reservado' && atender.hacer('atendido')}
          alCerrar={() => setOrden(undefined)}
        />
      )}
    </Dialogo>
  );
}

/** Its vehicle or who brings one, and its service as the first line: at the price that was agreed, if any was. */
async function ordenPara(
  api: Api,
  turno: Turno,
): Promise<{ vehiculo?: Vehiculo; de: Persona; inicial: Partial<Borrador> }> {
  const { vehiculoId, productoId, servicio, precioAcordado, precioCentavos, notas } = turno;
  // The appointment keeps the product but not the variant, so it is looked up among the services
  // on offer. It stays undefined for a service typed by hand or no longer offered.
  const varianteId = (await api.get<ServicioOfrecido[]>('/turnos/servicios')).find(
    (s) => s.productoId === productoId,
  )?.varianteId;
  // A price goes along if it was agreed, or if there is no variant to take one from. Agreed at
  // 150000 it passes 150000; not agreed and with a variant it passes null, even though the
  // appointment carries an amount.
  const renglon = renglonNuevo({
    productoId,
    varianteId,
    descripcion: servicio,
    precioCentavos: precioAcordado || !varianteId ? precioCentavos : null,
    mecanico: turno.atiende,
  });
  // A customer without a record is first looked for by name, and what the appointment says is used
  // if nobody is found. Empty notes leave no stray full stop in the request: "Frenos" with "hace
  // ruido" gives "Frenos. hace ruido", and alone just "Frenos". With neither a variant nor a price
  // there is no first line at all.
  return {
    vehiculo: vehiculoId === null ? undefined : await api.get<Vehiculo>(`/vehiculos/${vehiculoId}`),
    de: (turno.clienteId === null && (await quienSeLlama(turno.cliente))) || personaDe(turno),
    inicial: {
      pedido: [servicio, notas].filter(Boolean).join('. '),
      renglones: varianteId || precioCentavos > 0 ? [renglon] : [],
    },
  };
}

function recordatorio({ cliente, mascota, servicio, fecha, hora }: Turno, comercio: string): string {
  // For a workshop mascota holds the vehicle's label, hence "tu" before it. When it is null the
  // message falls back to "tu turno".
  const deQuien =
    mascota && (esPeluqueria() ? `el turno de ${nombreAmable(mascota)}` : `el turno de tu ${mascota}`);
  return redactar(
    [saludo(cliente, comercio)],
    [`Te recordamos ${deQuien ?? 'tu turno'}: *${decirDia(fecha)} a las ${hora}* (${servicio}).`],
    ['Si no podés venir, avisanos y lo cambiamos.'],
  );
}
