/*
 * Draws a strip with the register's problems and, on request, a panel with `EsteEquipo`. It joins
 * the `puesto` state, the session and the unconfirmed sales: these decide whether the strip shows,
 * its colour, and when to start confirming. Whether the panel is open lives in the shared
 * `detalleAbierto` cell, so other code can close it as well.
 */
import { Group, Text } from '@mantine/core';
import { IconAlertTriangle, IconPlugConnectedX } from '@tabler/icons-react';
import { useEffect } from 'react';
import { token } from '@/nucleo/api/cliente.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { detalleAbierto, puesto } from '@/nucleo/puesto/estado.ts';
import { problemasDe } from '@/nucleo/puesto/textos.ts';
import { contexto } from '@/nucleo/sesion/sesion.ts';
import { useSinConfirmar } from '@/ventas/vender/mostrador/sinConfirmar.ts';
import { confirmarLasEnDuda } from './confirmar.tsx';
import EsteEquipo from './EsteEquipo.tsx';

const cerrar = () => detalleAbierto.poner(false);
// Subscribed once, when the module loads. A change of token closes the panel, so it doesn't stay
// open from one session to the next.
token.escuchar(cerrar);

/** Over every screen of a register while it has trouble. Its panel needs no screen, so a removed register has it too. */
export default function Franja() {
  const estado = useCelda(puesto);
  const abierto = useCelda(detalleAbierto);
  const conToken = useCelda(token) !== null;
  // Both the session context and the token have to be there before the button, the panel or the
  // query for unconfirmed sales is allowed.
  const adentro = useCelda(contexto) !== null && conToken;
  const dudosas = useSinConfirmar(adentro && Boolean(estado?.sinConfirmar)).data ?? [];
  // A null `error` marks a sale that has not been refused and still lacks an answer. Refused ones
  // are left out, since they need a person.
  const porConfirmar = estado?.conectado === true && dudosas.some(({ error }) => error === null);
  // Depends on the boolean and not on the list, so a refreshed query doesn't start the work again
  // while some sale is still waiting. What `confirmarLasEnDuda` returns goes to React as the
  // effect's cleanup.
  useEffect(() => (porConfirmar ? confirmarLasEnDuda() : undefined), [porConfirmar]);

  // Until it has its first copy, the start screen says it all.
  if (!estado || (!adentro && estado.ultimaCopia === null)) return null;
  const problemas = problemasDe(estado);
  // A last error or any refused sale makes the strip red; a plain loss of connection leaves it
  // orange.
  const grave = estado.ultimoError !== null || dudosas.some(({ error }) => error);
  const Icono = grave ? IconAlertTriangle : IconPlugConnectedX;
  return (
    <>
      {problemas.length > 0 && (
        <Group
          bg={grave ? 'red.7' : 'orange.7'}
          c="white"
          px="sm"
          py="0.1875rem"
          gap="xs"
          justify="center"
          wrap="nowrap"
        >
          <Icono size="1.125rem" style={{ flex: 'none' }} aria-hidden />
          <Text size="sm" fw={600} lh={1.25} role="status" aria-label="Estado de esta caja">
            {estado.nombre} · {problemas.join(' ')}
          </Text>
          {adentro && (
            <Boton size="compact-sm" flex="none" tecla="Alt+C" onClick={() => detalleAbierto.poner(true)}>
              Ver
            </Boton>
          )}
        </Group>
      )}
      {abierto && adentro && (
        <Panel titulo="Varias cajas" ancho={42} alCerrar={cerrar}>
          <EsteEquipo />
        </Panel>
      )}
    </>
  );
}
