import { ActionIcon, type ActionIconProps, Button, type ButtonProps, Tooltip } from '@mantine/core';
import type { Icon } from '@tabler/icons-react';
import { IconPlus, IconTrash } from '@tabler/icons-react';
import { type ComponentProps, useRef } from 'react';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import clases from './Boton.module.css';

const NOMBRES: Readonly<Record<string, string>> = {
  Escape: 'Esc',
  Delete: 'Supr',
  Insert: 'Ins',
  ArrowUp: '↑',
  ArrowDown: '↓',
};

/** A key as it is written on the keyboard. On a button it is no part of the name; in a sentence it is `leida`. */
export function Tecla({ children, leida }: { children: string; leida?: boolean }) {
  return (
    <kbd className={clases.tecla} aria-hidden={!leida}>
      {NOMBRES[children] ?? children}
    </kbd>
  );
}

export interface PropsBoton
  extends ButtonProps,
    Pick<ComponentProps<'button'>, 'type' | 'form' | 'title' | 'aria-label' | 'tabIndex'> {
  /** Shown on the button, and presses it. */
  tecla?: string;
  icono?: Icon;
  onClick?(): unknown;
}

/** Plain unless `variant="filled"`, which is for the one main thing to do in a place. */
export function Boton({ tecla, icono: Icono, onClick, ...resto }: PropsBoton) {
  const boton = useRef<HTMLButtonElement>(null);
  useAtajos(tecla ? { [tecla]: () => boton.current?.click() } : {});
  return (
    <Button
      ref={boton}
      variant="default"
      leftSection={Icono && <Icono size="1.125rem" aria-hidden />}
      rightSection={tecla && <Tecla>{tecla}</Tecla>}
      aria-keyshortcuts={tecla?.replace('Ctrl', 'Control')}
      onClick={onClick && (() => onClick())}
      {...resto}
    />
  );
}

/** The main button of a list: "Nuevo cliente". */
export function BotonNuevo(props: PropsBoton) {
  return <Boton variant="filled" icono={IconPlus} tecla="F2" {...props} />;
}

interface PropsIcono extends ActionIconProps, Pick<ComponentProps<'button'>, 'ref' | 'onClick' | 'tabIndex'> {
  icono: Icon;
  /** What it does: its tooltip and its name. */
  titulo: string;
}

export function BotonIcono({ icono: Icono, titulo, ...resto }: PropsIcono) {
  return (
    <Tooltip label={titulo} openDelay={300}>
      <ActionIcon variant="subtle" color="gray" aria-label={titulo} {...resto}>
        <Icono size="1.125rem" aria-hidden />
      </ActionIcon>
    </Tooltip>
  );
}

/** Takes one thing out of a list. */
export function QuitarFila(props: Omit<PropsIcono, 'icono'>) {
  return <BotonIcono icono={IconTrash} {...props} />;
}
