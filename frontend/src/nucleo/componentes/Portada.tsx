/*
 * Lays out a page with a single form and the foot that goes with it. `Portada` owns the form
 * element and gives it to `useSeguir`, which says what is missing and when to send; typing and
 * submitting are both reported to that hook. `PieDePortada` shows how the action went and holds
 * the submit button, so it has to be drawn inside the form, among the children of `Portada`.
 */
import { Box, Group, Stack, Text, Title } from '@mantine/core';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import type { ErrorApi } from '@/nucleo/api/cliente.ts';
import { cambioLoQueSeVe } from '@/nucleo/teclado/gesto.ts';
import { useSeguir } from '@/nucleo/teclado/seguir.ts';
import { Boton, Tecla } from './Boton.tsx';
import { Faltan, Rechazo } from './Estados.tsx';
import { Logo } from './Marca.tsx';
import clases from './Portada.module.css';
import { irse } from './salida.ts';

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
  const hoja = useRef<HTMLFormElement>(null);
  // `faltan` feeds the list of missing fields under the form, which stands in for the browser's
  // own messages, turned off with `noValidate`.
  const { faltan, mandarYa, alEscribir } = useSeguir(hoja, alEnviar);
  // Called once when the page appears and, as the cleanup, once more when it goes, since what is
  // on screen changes both times.
  useLayoutEffect(() => {
    cambioLoQueSeVe();
    return cambioLoQueSeVe;
  }, []);
  return (
    <main className={clases.portada}>
      <form
        ref={hoja}
        className={`tarjeta ${clases.hoja}`}
        style={{ maxWidth: `${ancho}rem` }}
        noValidate
        autoComplete="off"
        onInput={alEscribir}
        onSubmit={(evento) => {
          // Without this the browser would submit the form itself and load the page again.
          evento.preventDefault();
          mandarYa();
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
          <Faltan campos={faltan} />
        </Stack>
      </form>
    </main>
  );
}

interface PropsPie {
  /**
   * While `ocupada`, the way back is disabled and the submit button shows that it is loading, so
   * nobody leaves halfway through a request.
   */
  accion: { ocupada: boolean; error: ErrorApi | null };
  /**
   * It is run through `irse`, not called directly.
   */
  alVolver(): void;
  children: ReactNode;
}

/** The refusal, the way back, and the button that sends the form. */
export function PieDePortada({ accion, alVolver, children }: PropsPie) {
  return (
    <>
      <Rechazo error={accion.error} />
      <Group justify="space-between">
        <Boton tecla="Escape" disabled={accion.ocupada} onClick={() => irse(alVolver)}>
          Volver
        </Boton>
        <Boton type="submit" variant="filled" loading={accion.ocupada} rightSection={<Tecla>Enter</Tecla>}>
          {children}
        </Boton>
      </Group>
    </>
  );
}
