import { Group, Stack } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { type ReactNode, useRef } from 'react';
import { flushSync } from 'react-dom';
import { Boton, QuitarFila } from '@/nucleo/componentes/Boton.tsx';

interface Props<T> {
  valor: readonly T[];
  alCambiar(valor: readonly T[]): void;
  /** The button that adds a line, and the line it adds. */
  agregar?: { texto: string; nuevo: T } | false;
  /** Their fields have a title over them. */
  conTitulos?: boolean;
  children(renglon: T, cambiar: (cambios: Partial<T>) => void): ReactNode;
}

/** Lines of fields that are added and taken away. */
export function Renglones<T>({ valor, alCambiar, agregar, conTitulos, children }: Props<T>) {
  const marco = useRef<HTMLDivElement>(null);
  function sumar(nuevo: T): void {
    flushSync(() => alCambiar([...valor, nuevo]));
    marco.current?.children[valor.length]?.querySelector('input')?.focus();
  }
  return (
    <Stack ref={marco} gap="xs">
      {valor.map((renglon, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is only its place; all that it holds is being typed.
        <Group key={i} gap="xs" wrap="nowrap">
          {children(renglon, (cambios) => alCambiar(valor.with(i, { ...renglon, ...cambios })))}
          <QuitarFila
            titulo="Quitar"
            mt={conTitulos ? '1.5rem' : undefined}
            onClick={() => alCambiar(valor.toSpliced(i, 1))}
          />
        </Group>
      ))}
      {agregar && (
        <div>
          <Boton size="compact-sm" variant="subtle" icono={IconPlus} onClick={() => sumar(agregar.nuevo)}>
            {agregar.texto}
          </Boton>
        </div>
      )}
    </Stack>
  );
}
