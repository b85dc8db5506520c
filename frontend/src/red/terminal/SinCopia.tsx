/*
 * Renders the waiting screen of a register from the `EstadoPuesto` it is given: either the notice
 * that the main PC didn't accept it, or a spinner with the reason for the wait and, once there is
 * one, the code to compare on both PCs. Submitting asks for a check right away through
 * `useRevisar`; the other button runs `useDesconectar`, which drops the session token and starts
 * over. It keeps no copy of the state, so the screen changes when a new `puesto` comes in.
 */
import { Group, Loader, Text } from '@mantine/core';
import type { EstadoPuesto } from '#servidor/red/terminal/tipos.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Rechazo } from '@/nucleo/componentes/Estados.tsx';
import { Portada } from '@/nucleo/componentes/Portada.tsx';
import { SeisCifras } from '@/red/principal/Emparejar.tsx';
import { useDesconectar, useRevisar } from './acciones.ts';

/** A register where nobody can sign in yet: it has no copy, and its main PC doesn't serve it. */
export default function SinCopia(puesto: EstadoPuesto) {
  const { nombre, comercio, verificacion, quitada } = puesto;
  const revisar = useRevisar();
  // Its error goes before that of `revisar` in the one `Rechazo` below: when both failed, only
  // this one shows.
  const desconectar = useDesconectar();
  return (
    <Portada
      titulo={nombre}
      texto={`Una caja de ${comercio || 'tu comercio'}`}
      ancho={36}
      alEnviar={revisar.hacer}
    >
      {quitada ? (
        <Text size="sm" role="alert">
          <b>La PC principal no aceptó esta caja.</b> La quitaron, o pasaron más de 15 minutos sin
          confirmarla. Volvé a empezar, con un código nuevo.
        </Text>
      ) : (
        <>
          {verificacion && <Verificacion codigo={verificacion} />}
          <Group gap="xs" wrap="nowrap" justify="center" role="status">
            <Loader size="xs" flex="none" aria-hidden />
            <Text size="sm">{queEspera(puesto)}</Text>
          </Group>
        </>
      )}
      <Rechazo error={desconectar.error ?? revisar.error} />
      <Group justify="space-between">
        <Boton loading={desconectar.ocupada} onClick={desconectar.hacer}>
          Volver a empezar
        </Boton>
        <Boton type="submit" tecla="Enter" loading={revisar.ocupada}>
          Revisar ahora
        </Boton>
      </Group>
    </Portada>
  );
}

function Verificacion({ codigo }: { codigo: string }) {
  return (
    <>
      <Text size="sm">
        En la PC principal, en Configuración → Varias cajas, revisá que el código sea el mismo y tocá "Sí,
        conectar".
      </Text>
      <Group justify="center">
        <SeisCifras nombre="Código de verificación">{codigo}</SeisCifras>
      </Group>
    </>
  );
}

function queEspera({ conectado, ultimoError }: EstadoPuesto): string {
  // The link is tested first, so an `ultimoError` that is still there doesn't show while
  // connected. The general advice replaces only a null or undefined error.
  if (conectado) return 'Conectando…';
  return (
    ultimoError ??
    'No hay conexión con la PC principal. Revisá que esté prendida, con Torvelo abierto y conectada a la red del local.'
  );
}
