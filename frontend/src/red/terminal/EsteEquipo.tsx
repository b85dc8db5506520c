/*
 * Shows a register its own link to the main PC, the sales that haven't arrived and, for the owner
 * only, the ways to change the address or disconnect. All the cards are fed from the `puesto`
 * cell, so they show the same state at any moment. The actions come from `useRevisar` and
 * `useDesconectar`, and each card shows the error of its own. Unsent sales block disconnecting,
 * which ties the last card to the two lists above it.
 */
import { Group, Text, TextInput } from '@mantine/core';
import { IconPlugConnectedX, IconRefresh } from '@tabler/icons-react';
import { useState } from 'react';
import type { EstadoPuesto } from '#servidor/red/terminal/tipos.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato } from '@/nucleo/componentes/Cifras.tsx';
import { Rechazo } from '@/nucleo/componentes/Estados.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { cuando } from '@/nucleo/formato.ts';
import { puesto } from '@/nucleo/puesto/estado.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useDesconectar, useRevisar } from './acciones.ts';
import { EnDuda, Pendientes } from './Pendientes.tsx';

/** "Varias cajas" as a register sees it. */
export default function EsteEquipo() {
  const estado = useCelda(puesto);
  const { esDueno } = useSesion().usuario;
  // Without a `puesto` this PC isn't a register and there is nothing to show.
  if (!estado) return null;
  // The address card is keyed by the address: when that changes, React mounts the card again and
  // its field starts from the new value. Without the key it would keep the old text.
  return (
    <>
      <Enlace {...estado} />
      <EnDuda {...estado} />
      <Pendientes {...estado} />
      {esDueno && <Direccion key={estado.direccion} {...estado} />}
      {esDueno && <Desconectar {...estado} />}
    </>
  );
}

/**
 * The states are tested in order: connected wins, then removed, and what is left is "Sin
 * conexión". A register with `conectado` false and `quitada` true therefore reads "Quitada en la
 * PC principal", in red rather than orange.
 */
function Enlace({
  nombre,
  comercio,
  principal,
  direccion,
  conectado,
  quitada,
  ultimaCopia,
  ultimoError,
  pendientes,
}: EstadoPuesto) {
  // Called without an address, unlike in `Direccion`: this button checks the link as it stands.
  const revisar = useRevisar();
  return (
    <Tarjeta
      titulo={nombre}
      ayuda={`Esta PC es una caja de ${comercio || 'tu comercio'}: trabaja con los datos de la PC principal.`}
      acciones={
        <Boton
          icono={IconRefresh}
          tecla="F5"
          data-autofocus
          loading={revisar.ocupada}
          onClick={revisar.hacer}
        >
          Revisar ahora
        </Boton>
      }
    >
      <div>
        <Dato titulo="Estado">
          <Text span inherit fw={600} c={conectado ? 'green' : quitada ? 'red' : 'orange'} role="status">
            {conectado ? 'Conectada' : quitada ? 'Quitada en la PC principal' : 'Sin conexión'}
          </Text>
        </Dato>
        <Dato titulo="PC principal">{principal ? `${principal} (${direccion})` : direccion}</Dato>
        <Dato titulo="Última copia para vender sin conexión">
          {ultimaCopia ? cuando(ultimaCopia) : 'Todavía ninguna'}
        </Dato>
      </div>
      {/* A refused sale says why by itself. */}
      {ultimoError && !(conectado && pendientes > 0) && (
        <Text size="sm" c="red" fw={600}>
          {ultimoError}
        </Text>
      )}
      <Rechazo error={revisar.error} />
    </Tarjeta>
  );
}

function Direccion({ direccion }: EstadoPuesto) {
  // Only the first value is taken from the prop, so a refresh of the state while the owner types
  // doesn't overwrite the text.
  const [escrita, setEscrita] = useState(direccion);
  // Follows the text of the field, so submitting checks the typed address. The button is disabled
  // while the trimmed text is empty or equals the current address, as there would be nothing to
  // save.
  const revisar = useRevisar(escrita);
  return (
    <Tarjeta
      titulo="Dirección de la PC principal"
      ayuda="Si cambió, o si ahora es otra PC, escribí la que muestra ella en Configuración → Varias cajas."
    >
      <form
        onSubmit={(evento) => {
          // Without this the browser would submit the form itself and reload the page.
          evento.preventDefault();
          revisar.hacer();
        }}
      >
        <Group gap="xs">
          <TextInput
            aria-label="Dirección de la PC principal"
            flex={1}
            value={escrita}
            onChange={(evento) => setEscrita(evento.currentTarget.value)}
          />
          <Boton type="submit" loading={revisar.ocupada} disabled={[direccion, ''].includes(escrita.trim())}>
            Guardar y revisar
          </Boton>
        </Group>
      </form>
      <Rechazo error={revisar.error} />
    </Tarjeta>
  );
}

function Desconectar({ nombre, quitada, pendientes, sinConfirmar }: EstadoPuesto) {
  // Disconnecting erases this PC's data, so both kinds of unsettled sale count: with one
  // unconfirmed and none pending, 1 + 0 > 0 and the button stays disabled.
  const hayVentas = sinConfirmar + pendientes > 0;
  // When the main PC has already removed this register, the sentence ends there; otherwise the
  // owner is told to remove it on the other side too, since that is a separate step.
  const desconectar = useDesconectar({
    titulo: `¿Desconectar ${nombre}?`,
    texto: `Se borra su copia de los datos y esta PC queda como recién instalada. Lo que vendió sigue en la PC principal${
      quitada ? '.' : ': quitala también allá, en Configuración → Varias cajas.'
    }`,
    boton: 'Desconectar',
    peligro: true,
  });
  return (
    <Tarjeta
      titulo="Desconectar esta caja"
      ayuda={
        hayVentas
          ? 'Primero tienen que llegar a la PC principal las ventas que esperan, o hay que descartarlas.'
          : 'Después la podés conectar de nuevo, con un código de la PC principal.'
      }
      acciones={
        <Boton
          icono={IconPlugConnectedX}
          disabled={hayVentas}
          loading={desconectar.ocupada}
          onClick={desconectar.hacer}
        >
          Desconectar
        </Boton>
      }
    >
      <Rechazo error={desconectar.error} />
    </Tarjeta>
  );
}
