/*
 * Signs somebody in: a list of people beside a single PIN field, posted together to `/ingresar`,
 * with the answer handed to `alEntrar`. Only the id of the chosen person is state, and the person
 * is looked up from it on each render. Clicks, arrows and initials all pass through `elegir`,
 * which empties the PIN and gives the focus back to the field.
 */
import { Anchor, Group, SimpleGrid, Stack } from '@mantine/core';
import { type KeyboardEvent, useRef, useState } from 'react';
import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { juntar, normalizarBusqueda } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { sesionTerminada } from '@/nucleo/api/cliente.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoPin } from '@/nucleo/componentes/CampoPin.tsx';
import { Rechazo, ReportarProblema } from '@/nucleo/componentes/Estados.tsx';
import { Iniciales } from '@/nucleo/componentes/Marca.tsx';
import clases from '@/nucleo/componentes/Portada.module.css';
import { Portada } from '@/nucleo/componentes/Portada.tsx';
import { puesto } from '@/nucleo/puesto/estado.ts';
import { contexto, type Ingreso } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import type { Persona } from './Entrada.tsx';

interface Props {
  estado: EstadoSistema;
  alEntrar(ingreso: Ingreso): void;
  alOlvidar(dueno: Persona): void;
}

/** The focus stays on the PIN: the arrows or the first letter of a name choose who it is. */
export function Ingresar({ estado: { comercio, logo, usuarios }, alEntrar, alOlvidar }: Props) {
  // Begins with the user that `contexto` remembers, if there is one, who then has only the PIN to
  // type.
  const [elegido, setElegido] = useState(contexto.leer()?.usuario.id);
  const [pin, setPin] = useState('');
  const caja = useCelda(puesto)?.nombre;
  const pedido = useCelda(sesionTerminada)
    ? 'Tu sesión terminó: volvé a entrar con tu PIN. Si habías empezado una venta, sigue ahí.'
    : 'Elegí tu nombre y escribí tu PIN.';
  const campo = useRef<HTMLInputElement>(null);
  // `findIndex` gives -1 when nobody is chosen or the id is no longer in the list, and `Math.max`
  // turns that into 0, the first person. With an empty list `persona` is undefined, hence the `?.`
  // further on.
  const lugar = Math.max(
    0,
    usuarios.findIndex((u) => u.id === elegido),
  );
  const persona = usuarios[lugar];

  const ingresar = useAccion((api) => api.post<Ingreso>('/ingresar', { usuarioId: persona?.id, pin }), {
    enFormulario: true,
    alTerminar: alEntrar,
  });
  // Five articles scanned at a locked screen would be five wrong PINs.
  useLector(() => avisar('Entrá con tu PIN para seguir.', { falla: true }));

  // Receives undefined when no name has the letter or there is nobody else to go to; then the PIN
  // typed so far stays. On a real change it is emptied, so that digits typed for one person are
  // not sent for another.
  function elegir(otra: Persona | undefined): void {
    if (!otra) return;
    setElegido(otra.id);
    setPin('');
    document.getElementById(`persona-${otra.id}`)?.scrollIntoView({ block: 'nearest' });
    campo.current?.focus();
  }

  function alPulsar(evento: KeyboardEvent): void {
    // Everybody but the chosen one, starting after them and going round. With four people and
    // `lugar` 1 the order is 2, 3, 0: down takes 2 and up takes the last, 0. From the last person,
    // down leads to the first.
    const siguientes = [...usuarios.slice(lugar + 1), ...usuarios.slice(0, lugar)];
    const inicial = normalizarBusqueda(evento.key);
    if (evento.key === 'ArrowDown') elegir(siguientes[0]);
    else if (evento.key === 'ArrowUp') elegir(siguientes.at(-1));
    else if (/^[a-z]$/.test(inicial) && !evento.ctrlKey) {
      // The search starts after the chosen person, so pressing the same letter again goes through
      // those who share it. Ctrl is left out to keep shortcuts such as pasting.
      elegir(siguientes.find((u) => normalizarBusqueda(u.nombre).startsWith(inicial)));
    } else return;
    // Reached only by arrows and letters: the caret doesn't move and the letter isn't typed.
    // Digits, Tab and Enter have returned before and keep their usual effect.
    evento.preventDefault();
  }

  // An empty PIN sends nothing and only brings the focus back. Otherwise the request starts first
  // and the field is emptied at once, so a wrong PIN is typed again from the beginning.
  function enviar(): void {
    if (pin !== '') ingresar.hacer();
    setPin('');
    campo.current?.focus();
  }

  function olvido(): void {
    // It may come to mind.
    campo.current?.focus();
    // Only an owner goes on to the recovery; anybody else depends on the owner for a new PIN.
    if (persona?.esDueno) alOlvidar(persona);
    else
      avisar('Pedile un PIN nuevo al dueño', {
        detalle: 'Te lo da desde Usuarios, y al entrar elegís el tuyo.',
      });
  }

  // The radios are out of the tab order and pass any focus on to the PIN field. If one kept it,
  // the browser would handle the arrows itself and `alPulsar` would not hear them.
  return (
    <Portada
      titulo={comercio ?? 'Torvelo'}
      texto={juntar(caja, pedido)}
      logo={logo}
      ancho={42}
      alEnviar={enviar}
    >
      <SimpleGrid cols={2} spacing="xl">
        <div role="radiogroup" aria-label="Quién entra" className={clases.personas}>
          {usuarios.map((usuario) => (
            <label key={usuario.id} id={`persona-${usuario.id}`} className={clases.opcion}>
              <input
                type="radio"
                name="persona"
                tabIndex={-1}
                checked={usuario === persona}
                onChange={() => elegir(usuario)}
                onFocus={() => campo.current?.focus()}
              />
              <Iniciales nombre={usuario.nombre} />
              {usuario.nombre}
            </label>
          ))}
        </div>
        <Stack gap="xs">
          <CampoPin
            ref={campo}
            label={`PIN de ${persona?.nombre}`}
            size="md"
            autoFocus
            conTeclado
            valor={pin}
            alCambiar={setPin}
            onKeyDown={alPulsar}
          />
          <Rechazo error={ingresar.error} />
          <Boton
            type="submit"
            variant="filled"
            size="md"
            loading={ingresar.ocupada}
            rightSection={<Tecla>Enter</Tecla>}
          >
            Entrar
          </Boton>
          <Anchor component="button" type="button" size="sm" mih="1.5rem" onClick={olvido}>
            Me olvidé el PIN
          </Anchor>
        </Stack>
      </SimpleGrid>
      <Group>
        <ReportarProblema />
      </Group>
    </Portada>
  );
}
