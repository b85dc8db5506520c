/*
 * Holds the two cards of the pairing as the main PC sees it: first the code to type at the new PC,
 * with its countdown, then the question whether the PC that asked is the right one. `Codigo` and
 * `PorConfirmar` scroll themselves into view when they appear, since they come up without a click
 * on the spot. Both print their digits through `SeisCifras`.
 */
import { Group, List, Text } from '@mantine/core';
import { useInterval } from '@mantine/hooks';
import { type ReactNode, useState } from 'react';
import type { PuestoPorConfirmar } from '#servidor/red/principal/puestos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';

/** What the owner takes to the new PC. */
export function Codigo({ codigo, vence }: { codigo: string; vence: string }) {
  return (
    <div ref={aLaVista}>
      <Tarjeta titulo="Código para la caja nueva">
        <Group gap="xl" align="center">
          <div>
            <SeisCifras nombre="Código">{codigo}</SeisCifras>
            <Vence cuando={vence} />
          </div>
          <List type="ordered" size="sm" flex="1 1 16rem">
            <List.Item>Abrí Torvelo en la otra PC y tocá «Es otra caja».</List.Item>
            <List.Item>Buscá esta PC y escribí el código.</List.Item>
            <List.Item>Volvé acá para confirmarla.</List.Item>
          </List>
        </Group>
      </Tarjeta>
    </div>
  );
}

function Vence({ cuando }: { cuando: string }) {
  // The current time is state so that each tick renders again. `Date.now` is passed uncalled, as a
  // lazy initial value.
  const [ahora, setAhora] = useState(Date.now);
  useInterval(() => setAhora(Date.now()), 1000, { autoInvoke: true });
  // Counts from the expiry itself, so a late tick can't make the display drift. With 125.4 seconds
  // left it floors to 125 and shows 2:05. Past the expiry it stays at 0:00 until the parent takes
  // the card away.
  const segundos = Math.max(0, Math.floor((Date.parse(cuando) - ahora) / 1000));
  return (
    <Text size="sm" c="dimmed" role="timer" className="cifra">
      Vence en {Math.floor(segundos / 60)}:{String(segundos % 60).padStart(2, '0')}
    </Text>
  );
}

/** Only the owner's eye can tell that it is the shop's own PC, so no key confirms it. */
export function PorConfirmar({ id, nombre, verificacion }: PuestoPorConfirmar) {
  const conectar = useAccion((api) => api.post(`/red/puestos/${id}/confirmar`), {
    aviso: `Conectaste ${nombre}`,
  });
  // Refusing deletes the waiting register by the same path that `Cajas` uses to remove a connected
  // one.
  const rechazar = useAccion((api) => api.delete(`/red/puestos/${id}`), { aviso: `No se conectó ${nombre}` });
  return (
    <div ref={aLaVista} role="status">
      <Tarjeta
        titulo={`${nombre} quiere conectarse`}
        ayuda="Mirá la pantalla de esa PC. ¿Muestra este mismo código de verificación?"
      >
        <Group justify="space-between">
          <SeisCifras nombre="Código de verificación">{verificacion}</SeisCifras>
          <Group gap="xs">
            <Boton loading={rechazar.ocupada} onClick={rechazar.hacer}>
              No, es otro
            </Boton>
            <Boton variant="filled" loading={conectar.ocupada} onClick={conectar.hacer}>
              Sí, conectar
            </Boton>
          </Group>
        </Group>
      </Tarjeta>
    </div>
  );
}

export function SeisCifras({ nombre, children }: { nombre: string; children: ReactNode }) {
  return (
    <Text
      component="output"
      aria-label={nombre}
      display="block"
      className="cifra"
      fz="2.5rem"
      fw={700}
      lh={1.2}
      lts="0.12em"
    >
      {children}
    </Text>
  );
}

/**
 * Kept outside the components so that its identity never changes: React would call a new ref
 * function on every render, and the page would jump back here each time. React passes null on
 * unmount, hence the `?.`. With `nearest`, a card already in sight doesn't move the page.
 */
const aLaVista = (tarjeta: HTMLElement | null) => void tarjeta?.scrollIntoView({ block: 'nearest' });
