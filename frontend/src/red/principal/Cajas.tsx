/*
 * Shows the main PC's list of registers, with the ways to ask for a pairing code and to rename or
 * remove a register. All data comes in through the `EstadoRed` props: the actions here only call
 * the API and keep no copy of the list, so a change shows once the parent passes new state. Each
 * row joins last contact, address and age of the offline copy into one line of detail.
 */
import { Group, Text } from '@mantine/core';
import { IconPencil, IconPlugConnectedX } from '@tabler/icons-react';
import { useState } from 'react';
import type { EstadoRed } from '#servidor/red/principal/index.ts';
import { juntar } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { BotonIcono, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { Nombrar } from '@/nucleo/componentes/Nombres.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { cuando } from '@/nucleo/formato.ts';

export function Cajas({ activa, codigo, puestos }: EstadoRed) {
  // The answer isn't read here. The code arrives through the `codigo` prop, which also turns the
  // button into "Pedir otro código".
  const pedirCodigo = useAccion((api) => api.post('/red/codigo'));
  return (
    <Tarjeta
      titulo="Cajas conectadas"
      acciones={
        activa && (
          <BotonNuevo
            variant={codigo ? 'default' : 'filled'}
            loading={pedirCodigo.ocupada}
            onClick={pedirCodigo.hacer}
          >
            {codigo ? 'Pedir otro código' : 'Conectar una caja'}
          </BotonNuevo>
        )
      }
    >
      {puestos.map((caja) => (
        <Caja key={caja.id} {...caja} />
      ))}
      {puestos.length === 0 && (
        <Text size="sm" c="dimmed">
          Todavía no hay ninguna. Instalá Torvelo en otra PC de la red del local, sin cargarle un comercio, y
          conectala con un código.
        </Text>
      )}
    </Tarjeta>
  );
}

/**
 * Both requests address the register by `id`. The name is display text, so two registers with the
 * same name are still told apart.
 */
function Caja({ id, nombre, conectado, ultimoContacto, direccion, copiaAl }: EstadoRed['puestos'][number]) {
  const [nombrando, setNombrando] = useState(false);
  // The question has to spell out the cost, because sales still held by that register can't arrive
  // once it is removed.
  const quitar = useAccion((api) => api.delete(`/red/puestos/${id}`), {
    aviso: `Quitaste ${nombre}`,
    pregunta: {
      titulo: `¿Quitar ${nombre}?`,
      texto:
        'Deja de vender, y las ventas que haya hecho sin conexión y todavía no mandó ya no van a llegar. Si podés, cerrá antes su caja desde esa PC; si no, después la cerrás en Caja. Para usarla otra vez hay que conectarla de nuevo.',
      boton: 'Quitar',
      peligro: true,
    },
  });
  const contacto = ultimoContacto ? `Último contacto: ${cuando(ultimoContacto)}` : 'Todavía no se comunicó';
  return (
    <Group role="group" aria-label={nombre} gap="xs" wrap="nowrap">
      <Text component="div" size="sm" flex={1} miw={0}>
        <Doble detalle={juntar(contacto, direccion, edadDeLaCopia(copiaAl))}>
          <b>{nombre}</b>
        </Doble>
      </Text>
      <Insignia estado={conectado ? 'Conectada' : 'Sin conexión'} />
      <BotonIcono
        icono={IconPencil}
        titulo={`Cambiar el nombre de ${nombre}`}
        onClick={() => setNombrando(true)}
      />
      <BotonIcono icono={IconPlugConnectedX} titulo={`Quitar ${nombre}`} onClick={() => quitar.hacer()} />
      {nombrando && (
        <Nombrar
          titulo="Cambiar el nombre"
          actual={nombre}
          largo={40}
          guardar={(api, nuevo) => api.put(`/red/puestos/${id}`, { nombre: nuevo })}
          alCerrar={() => setNombrando(false)}
        />
      )}
    </Group>
  );
}

/** A register says with every check whether its copy lacks anything, and that is noted once a minute. */
const AL_DIA_MS = 2 * 60_000;

/**
 * Null means that no copy was ever noted. Otherwise the age is measured against this browser's
 * clock: 90 seconds gives "Copia al día", while exactly 120 seconds already gives the time of the
 * copy, since the comparison is strict. A limit as short as the one-minute noting interval would
 * make a healthy register look behind between two notes.
 */
function edadDeLaCopia(copiaAl: string | null): string {
  if (!copiaAl) return 'Todavía sin copia';
  const alDia = Date.now() - Date.parse(copiaAl) < AL_DIA_MS;
  return alDia ? 'Copia al día' : `Copia: ${cuando(copiaAl)}`;
}
