import { Group, Text } from '@mantine/core';
import { IconBrandWhatsapp } from '@tabler/icons-react';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { haceCuanto } from '@/nucleo/formato.ts';

/** Of the lists of people to write to: reminders, statements, birthdays. */

export const Destinatario = ({ nombre, telefono }: { nombre: string; telefono: string | null }) => (
  <Doble detalle={telefono ?? 'Sin teléfono'}>{nombre}</Doble>
);

/** For the mouse: the keyboard gets there with Enter on the row. */
export function BotonMandar({ onClick, children }: { onClick(): void; children: string }) {
  return (
    <Boton size="xs" tabIndex={-1} icono={IconBrandWhatsapp} onClick={onClick}>
      {children}
    </Boton>
  );
}

/** The last column of a list of notices: when each was told last, and the button that tells. */
export function columnaDeAviso<T>(
  avisado: (fila: T) => string | null,
  avisar: (fila: T) => void,
): Columna<T> {
  return {
    titulo: 'Avisado',
    ancho: 13,
    celda(fila) {
      const instante = avisado(fila);
      return (
        <Group gap="xs" justify="space-between" wrap="nowrap">
          <Text size="xs" c={instante ? 'green' : 'dimmed'}>
            {instante ? haceCuanto(instante) : 'Todavía no'}
          </Text>
          <BotonMandar onClick={() => avisar(fila)}>Avisar</BotonMandar>
        </Group>
      );
    },
  };
}
