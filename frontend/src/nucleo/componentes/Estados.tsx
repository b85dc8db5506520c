/*
 * Draws what stands where data would be: loading bars, an empty notice, a failed read, or a form's
 * refusal. `Cargado` looks at the data first and hands over to `SinDatos` only when it is
 * undefined; from there an error leads to `Falla` and its absence to `Cargando`. `Falla` and
 * `SinHallazgos` both draw themselves through `Vacio`, while `Rechazo` and `Faltan` are alerts for
 * forms. Nothing here keeps state: the query, the error and the retry all come from the caller.
 */
import { Alert, Anchor, Skeleton, Stack, Text, ThemeIcon } from '@mantine/core';
import { type Icon, IconAlertTriangle, IconInbox, IconLock, IconSearch } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { enMayuscula } from '#shared/formato.ts';
import { comoRechazo, type ErrorApi } from '@/nucleo/api/cliente.ts';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { type Problema, problemaDe, reportar } from '@/nucleo/api/problemas.ts';
import { enumerar } from '@/nucleo/formato.ts';
import { Boton } from './Boton.tsx';
import clases from './Estados.module.css';

/** Loading, failed or not allowed, and only then the thing itself. */
export function Cargado<T>({ consulta, children }: { consulta: Consulta<T>; children(datos: T): ReactNode }) {
  // A form that is half filled in stays, also when reading its data again fails.
  return consulta.data === undefined ? <SinDatos consulta={consulta} /> : children(consulta.data);
}

export function SinDatos({ consulta }: { consulta: Pick<Consulta<unknown>, 'error' | 'refetch'> }) {
  // Only the error is looked at, so the caller must have found first that there is no data to
  // show.
  return consulta.error ? <Falla error={consulta.error} reintentar={consulta.refetch} /> : <Cargando />;
}

/** Shows only after a moment: most answers come before anybody would see it. */
export function Cargando() {
  // Each width is also its bar's key, so no two may be equal.
  return (
    <Stack role="status" aria-label="Cargando" p="md" className={clases.cargando}>
      {[92, 74, 84, 58].map((ancho) => (
        <Skeleton key={ancho} h="1.25rem" w={`${ancho}%`} />
      ))}
    </Stack>
  );
}

interface PropsVacio {
  icono?: Icon;
  color?: string;
  titulo: string;
  /** What to do first. */
  texto?: ReactNode;
  /** The button that does it. */
  children?: ReactNode;
}

/**
 * Renamed with a capital because JSX would take a lowercase `icono` for an HTML tag.
 */
export function Vacio({ icono: Icono = IconInbox, color, titulo, texto, children }: PropsVacio) {
  return (
    <Stack align="center" justify="center" gap="xs" p="lg" ta="center" flex={1}>
      <ThemeIcon variant="light" color={color} size="3rem" radius="xl">
        <Icono size="1.5rem" aria-hidden />
      </ThemeIcon>
      <Text fw={650}>{titulo}</Text>
      {texto && (
        <Text size="sm" c="dimmed" maw="28rem">
          {texto}
        </Text>
      )}
      {children}
    </Stack>
  );
}

interface PropsSinHallazgos extends Pick<PropsVacio, 'texto' | 'children'> {
  buscado: string;
  /** Adds it, where this person may. */
  alAgregar?: ((nombre: string) => void) | false;
}

/** In place of the rows, when a search left none. */
export function SinHallazgos({
  buscado,
  alAgregar,
  texto = 'Probá con menos letras.',
  children,
}: PropsSinHallazgos) {
  // The button shows the very name that `alAgregar` receives, without the spaces around it; the
  // title quotes the search as it was typed.
  const nombre = enMayuscula(buscado.trim());
  return (
    <Vacio icono={IconSearch} titulo={`No encontramos «${buscado}»`} texto={texto}>
      {alAgregar && (
        <Boton variant="filled" tecla="F2" onClick={() => alAgregar(nombre)}>
          Agregar «{nombre}»
        </Boton>
      )}
      {children}
    </Vacio>
  );
}

export function Falla({ error, reintentar }: { error: unknown; reintentar?(): unknown }) {
  // A query's error is of unknown type; this gives it the message, advice and status read below.
  const rechazo = comoRechazo(error);
  const { message, comoSeguir, estado } = rechazo;
  // Leaves before the buttons: a 403 offers neither a retry nor a report, a 500 can offer both,
  // and any other status at most the retry.
  if (estado === 403) return <Vacio icono={IconLock} color="gray" titulo={message} texto={comoSeguir} />;
  return (
    <Vacio icono={IconAlertTriangle} color="red" titulo={message} texto={comoSeguir}>
      {reintentar && <Boton onClick={reintentar}>Probar de nuevo</Boton>}
      {estado === 500 && <ReportarProblema cual={problemaDe(rechazo)} />}
    </Vacio>
  );
}

/** Why a form was refused, beside its button. */
export function Rechazo({ error }: { error: ErrorApi | null | undefined }) {
  if (!error) return null;
  return (
    <Alert color="red" p="xs" icon={<IconAlertTriangle size="1.125rem" aria-hidden />}>
      <b>{error.message}</b> {error.comoSeguir}{' '}
      {error.estado === 500 && <ReportarProblema cual={problemaDe(error)} />}
    </Alert>
  );
}

/** What a form can't be sent without. */
export function Faltan({ campos }: { campos: readonly string[] }) {
  // Without this an empty list would still draw the alert, with no field named after the colon.
  if (campos.length === 0) return null;
  return (
    <Alert color="red" p="xs" icon={<IconAlertTriangle size="1.125rem" aria-hidden />}>
      <b>Falta completar:</b> {enumerar(campos)}.
    </Alert>
  );
}

export function ReportarProblema({ cual }: { cual?: Problema }) {
  // `type="button"` keeps a click from submitting the form around it, and the arrow function keeps
  // the click event from reaching `reportar` as its problem.
  return (
    <Anchor
      component="button"
      type="button"
      size="sm"
      mih="1.5rem"
      underline="always"
      onClick={() => reportar(cual)}
    >
      Reportar un problema
    </Anchor>
  );
}
