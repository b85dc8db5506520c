/*
 * Shows the reading assistant's settings: a card that explains it and switches it on or off, and a
 * second one with the month's use. Both draw on one answer from `/compras/lectura`, fetched in
 * `Asistente` and handed down as `estado`, and the switch writes to that same path. A notice goes
 * above them when the service says that it only pretends to read. The card of use needs an
 * acceptance in the state.
 */
import { Alert, Group, Text } from '@mantine/core';
import type { EstadoLectura } from '#servidor/lib/archivos/lectura.ts';
import { formatearNumero } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { formatearFecha, nombreAmable } from '@/nucleo/formato.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import { cifrasDelCupo, esSimulado, finDeLaMudanza, SIMULADO } from './cupo.ts';
import { QUE_SALE } from './leer.ts';

export function Asistente() {
  const consulta = useConsulta<EstadoLectura>('/compras/lectura');
  return (
    <Cargado consulta={consulta}>
      {(estado) => (
        <>
          {esSimulado(estado) && (
            <Alert color="orange" p="xs">
              {SIMULADO}
            </Alert>
          )}
          <Aceptacion estado={estado} />
          {estado.aceptada && <Uso estado={estado} />}
        </>
      )}
    </Cargado>
  );
}

/**
 * `activa` picks the button's words and look, while the line beside it also needs `aceptada`:
 * without an acceptance there is no name or date to tell, and it says that it is off.
 */
function Aceptacion({ estado: { activa, aceptada, aceptarDeNuevo, servicio } }: { estado: EstadoLectura }) {
  // The request carries the opposite of what is on show. The notice is worded from that same
  // earlier value, so `activa: true` sends `false` and says that it was switched off.
  const cambiar = useAccion((api) => api.put('/compras/lectura', { activa: !activa }), {
    aviso: activa ? 'Desactivaste el Asistente Torvelo' : 'Activaste el Asistente Torvelo',
  });
  return (
    <Tarjeta
      titulo="Asistente Torvelo"
      ayuda="Lee la foto o el PDF de una factura, una lista de precios, un gasto, el cuaderno de fiados o una hoja de recuento, y te ahorra tipearlos."
    >
      <Text size="sm">{QUE_SALE}</Text>
      {aceptarDeNuevo && (
        <Alert p="xs">Las condiciones cambiaron desde que lo activaste: leelas y aceptalas de nuevo.</Alert>
      )}
      {!servicio && (
        <Alert color="orange" p="xs">
          En esta PC el Asistente no está disponible. Todo se puede cargar a mano o desde una planilla.
        </Alert>
      )}
      <Group gap="sm">
        <Boton variant={activa ? 'default' : 'filled'} loading={cambiar.ocupada} onClick={cambiar.hacer}>
          {activa ? 'Desactivar' : 'Aceptar y activar'}
        </Boton>
        <Text size="sm" c="dimmed">
          {activa && aceptada
            ? `Lo activó ${nombreAmable(aceptada.usuario)} el ${formatearFecha(aceptada.fecha)}.`
            : 'Está desactivado: no sale ningún archivo a leerse.'}
        </Text>
      </Group>
    </Tarjeta>
  );
}

function Uso({ estado }: { estado: EstadoLectura }) {
  // `incluidas` stays undefined when the service gave no number, whereas `usadas` falls back on
  // this shop's own count for the month, and then on 0.
  const { usadas, incluidas } = cifrasDelCupo(estado);
  // Undefined unless the state holds a valid day, and then the notice about moving in is left out.
  const hasta = finDeLaMudanza(estado);
  return (
    <Tarjeta titulo="Este mes" ayuda="Antes de usar una lectura de más, Torvelo te pregunta.">
      <div>
        <Dato titulo="Lecturas usadas">{usadas}</Dato>
        <Dato titulo="Incluidas por mes">{incluidas}</Dato>
        <Dato titulo="Renglones que no tuviste que tipear">
          {formatearNumero(estado.usoMes?.renglones ?? 0)}
        </Dato>
      </div>
      {hasta && (
        <Alert p="xs">
          Estás de mudanza hasta el {hasta}: leer tus listas de {decir('{productos}')}, clientes y proveedores
          no usa las lecturas del mes.
        </Alert>
      )}
    </Tarjeta>
  );
}
