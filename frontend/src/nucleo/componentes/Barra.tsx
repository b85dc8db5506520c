import { Button, CloseButton, Group, TextInput } from '@mantine/core';
import { IconFileSpreadsheet, IconSearch } from '@tabler/icons-react';
import { createContext, use, useRef } from 'react';
import { formatearNumero, normalizarBusqueda } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { descargar, type Parametros } from '@/nucleo/api/cliente.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { Boton, BotonIcono, type PropsBoton } from './Boton.tsx';

/** What stands over a list. */

/** The row that the keys of the search box move to: whoever can't see it hears it. */
export const FilaActual = createContext<{ 'aria-controls'?: string; 'aria-activedescendant'?: string }>({});

interface PropsBuscador {
  valor: string;
  alCambiar(valor: string): void;
  /** "Buscar por nombre o código": its hint and its name. */
  ayuda: string;
}

/** A search that goes through the years begins when the typing pauses, and not at each letter. */
export const PAUSA_AL_ESCRIBIR_MS = 250;

/** Has the focus when its screen opens; Ctrl+F comes back to it, Escape empties it. */
export function Buscador({ valor, alCambiar, ayuda }: PropsBuscador) {
  const campo = useRef<HTMLInputElement>(null);
  const filaActual = use(FilaActual);
  useAtajos({ 'Ctrl+F': () => campo.current?.select() });
  return (
    <TextInput
      ref={campo}
      role="searchbox"
      autoFocus
      autoComplete="off"
      data-autofocus
      data-buscador
      flex="1 1 16rem"
      maw="38rem"
      aria-label={ayuda}
      {...filaActual}
      placeholder={ayuda}
      leftSection={<IconSearch size="1rem" aria-hidden />}
      rightSection={
        valor && <CloseButton aria-label="Borrar la búsqueda" tabIndex={-1} onClick={() => alCambiar('')} />
      }
      value={valor}
      onChange={(evento) => alCambiar(evento.currentTarget.value)}
      onKeyDown={(evento) => {
        if (evento.key !== 'Escape' || valor === '') return;
        evento.preventDefault();
        alCambiar('');
      }}
    />
  );
}

/** For lists that are searched on the screen: every word typed, in any order, accents aside. */
export function coincide(buscado: string, ...textos: (string | number | null | undefined)[]): boolean {
  const todo = normalizarBusqueda(textos.join(' '));
  return normalizarBusqueda(buscado)
    .split(/\s+/)
    .every((palabra) => todo.includes(palabra));
}

interface PropsFiltros<T> {
  nombre: string;
  valor: T;
  alCambiar(valor: T): void;
  opciones: readonly ({ valor: T; titulo: string; cuantos?: number } | false)[];
}

/** One choice among a few, all in sight. */
export function Filtros<const T>({ nombre, valor, alCambiar, opciones }: PropsFiltros<T>) {
  return (
    <Group gap="0.375rem" role="group" aria-label={nombre}>
      {opciones
        .filter((opcion) => opcion !== false)
        .map((opcion) => (
          <Button
            key={opcion.titulo}
            size="xs"
            radius="xl"
            variant={opcion.valor === valor ? 'filled' : 'default'}
            aria-pressed={opcion.valor === valor}
            onClick={() => alCambiar(opcion.valor)}
          >
            {opcion.titulo}
            {opcion.cuantos !== undefined && ` · ${formatearNumero(opcion.cuantos)}`}
          </Button>
        ))}
    </Group>
  );
}

/** Whether there is no room over the list for the words of what is seldom pressed. */
export const ListaAngosta = createContext(false);

type PropsDeLista = Required<Pick<PropsBoton, 'icono'>> &
  Pick<PropsBoton, 'disabled' | 'loading' | 'onClick'> & { children: string };

/** What is done with a whole list. Over a narrow one its words show on pointing at it. */
export function BotonDeLista({ icono, onClick, children, ...resto }: PropsDeLista) {
  return use(ListaAngosta) ? (
    <BotonIcono
      icono={icono}
      titulo={children}
      variant="default"
      size="input-sm"
      onClick={() => onClick?.()}
      {...resto}
    />
  ) : (
    <Boton icono={icono} onClick={onClick} {...resto}>
      {children}
    </Boton>
  );
}

interface PropsExportar {
  camino: string;
  parametros?: Parametros;
  /** The ids of the rows on show, while they are fewer than those that `parametros` ask for. */
  solo?: readonly number[];
  /** Where the workbook has a name of its own, which is always in sight. */
  texto?: string;
  /** What it leaves out. */
  aviso?: string | undefined;
}

export function Exportar({ camino, parametros, solo, texto, aviso }: PropsExportar) {
  const exportar = useAccion(() => descargar(camino, { ...parametros, solo: solo?.join(',') }), { aviso });
  const Como = texto ? Boton : BotonDeLista;
  return (
    <Como
      icono={IconFileSpreadsheet}
      disabled={solo?.length === 0}
      loading={exportar.ocupada}
      onClick={exportar.hacer}
    >
      {texto ?? 'Exportar'}
    </Como>
  );
}
