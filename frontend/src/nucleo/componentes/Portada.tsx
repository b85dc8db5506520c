import { Box, Group, Stack, Text, Title } from '@mantine/core';
import type { ReactNode } from 'react';
import type { ErrorApi } from '@/nucleo/api/cliente.ts';
import { Boton, Tecla } from './Boton.tsx';
import { Rechazo } from './Estados.tsx';
import { Logo } from './Marca.tsx';
import clases from './Portada.module.css';

interface Props {
  titulo: string;
  texto: string;
  logo?: string | null;
  /** In rem. */
  ancho?: number;
  /** Beside the title: another way in. */
  accion?: ReactNode;
  alEnviar(): unknown;
  children: ReactNode;
}

/** The pages before the work: one form, alone in the middle. */
export function Portada({ titulo, texto, logo, ancho = 28, accion, alEnviar, children }: Props) {
  return (
    <main className={clases.portada}>
      <form
        className={`tarjeta ${clases.hoja}`}
        style={{ maxWidth: `${ancho}rem` }}
        autoComplete="off"
        onSubmit={(evento) => {
          evento.preventDefault();
          alEnviar();
        }}
      >
        <Stack>
          <Group wrap="nowrap">
            <Logo delComercio={logo} lado="3rem" />
            <Box flex={1}>
              <Title order={1}>{titulo}</Title>
              <Text size="sm" c="dimmed">
                {texto}
              </Text>
            </Box>
            {accion}
          </Group>
          {children}
        </Stack>
      </form>
    </main>
  );
}

interface PropsPie {
  accion: { ocupada: boolean; error: ErrorApi | null };
  alVolver(): void;
  children: ReactNode;
}

/** The refusal, the way back, and the button that sends the form. */
export function PieDePortada({ accion, alVolver, children }: PropsPie) {
  return (
    <>
      <Rechazo error={accion.error} />
      <Group justify="space-between">
        <Boton tecla="Escape" disabled={accion.ocupada} onClick={alVolver}>
          Volver
        </Boton>
        <Boton type="submit" variant="filled" loading={accion.ocupada} rightSection={<Tecla>Enter</Tecla>}>
          {children}
        </Boton>
      </Group>
    </>
  );
}
