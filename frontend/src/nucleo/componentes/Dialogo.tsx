import { Alert, Drawer, Group, Modal, Stack, Text } from '@mantine/core';
import { IconPencil } from '@tabler/icons-react';
import {
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import type { ErrorApi } from '@/nucleo/api/cliente.ts';
import { useAlDia } from '@/nucleo/api/consultas.ts';
import { enumerar } from '@/nucleo/formato.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { Capa } from '@/nucleo/teclado/capas.tsx';
import { pulsarTrasLeer, useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { CAMPOS, dondeEmpieza, seguirTras, useSeguir } from '@/nucleo/teclado/seguir.ts';
import { Boton, Tecla } from './Boton.tsx';
import { todoLegible } from './Campos.tsx';
import clases from './Dialogo.module.css';
import { Faltan, Rechazo } from './Estados.tsx';
import { type AMedias, salirDe, useAMedias } from './salida.ts';

export interface Enviar {
  texto: string;
  hacer(): unknown;
  ocupada?: boolean;
  error?: ErrorApi | null;
  deshabilitado?: boolean;
  /** What it needs is still being read. */
  esperando?: boolean;
  peligro?: boolean;
  /** Another way to send it, with a button of its own. */
  tambien?: { texto: string; tecla: string; hacer(): unknown };
}

interface Props {
  titulo: ReactNode;
  subtitulo?: ReactNode;
  /** Whoever closes a form is asked first if more than one answer would be lost. */
  alCerrar(): void;
  /** In rem. */
  ancho?: number;
  /** Makes it a form, with the keys of `useSeguir`. An action from `useAccion` fits here, spread. */
  enviar?: Enviar;
  /** For a form that outlives a visit to the till. Others ask. */
  aMedias?: AMedias;
  /** Further buttons, always in sight. */
  pie?: ReactNode;
  children?: ReactNode;
}

/**
 * One short task in the middle of the screen. It is open while it is rendered, so each time it starts afresh.
 * The focus goes to the first field that is missing, or else to `data-autofocus`, to what is offered or to the first of
 * all, and returns to where it was: a form's own button leads on from there.
 */
export function Dialogo({ ancho = 28, ...props }: Props) {
  return <Ventana Tipo={Modal} ancho={ancho} {...props} />;
}

/** A record or a long form, at the side of the list that it came from. Otherwise as `Dialogo`. */
export function Panel({ ancho = 36, ...props }: Props) {
  return <Ventana Tipo={Drawer} ancho={ancho} {...props} />;
}

function Ventana({ Tipo, ancho, ...props }: Props & { Tipo: typeof Modal | typeof Drawer; ancho: number }) {
  const formulario = useRef<HTMLFormElement>(null);
  const cerrar = () => salirDe(formulario.current, props.alCerrar);
  return (
    <Capa>
      <Tipo.Root
        opened
        onClose={cerrar}
        size={`${ancho}rem`}
        {...(Tipo === Drawer ? { position: 'right' } : { centered: true, yOffset: '0.75rem' })}
        transitionProps={{ duration: 0 }}
        closeOnEscape={false}
        // A stray click must not throw away what was typed.
        closeOnClickOutside={!props.enviar}
        returnFocus={false}
        trapFocus={false}
        lockScroll={false}
        classNames={{ content: clases.ventana, header: clases.cabecera, body: clases.cuerpo }}
      >
        <Tipo.Overlay backgroundOpacity={0.45} />
        <Tipo.Content>
          <Tipo.Header role="none">
            <div>
              <Tipo.Title fz="lg" fw={650} lh={1.3}>
                {props.titulo}
              </Tipo.Title>
              {props.subtitulo && (
                <Text component="div" size="sm" c="dimmed">
                  {props.subtitulo}
                </Text>
              )}
            </div>
            <Tipo.CloseButton aria-label="Cerrar" />
          </Tipo.Header>
          <Tipo.Body>
            <Contenido {...props} alCerrar={cerrar} formulario={formulario} />
          </Tipo.Body>
        </Tipo.Content>
      </Tipo.Root>
    </Capa>
  );
}

function Contenido({
  alCerrar,
  enviar,
  aMedias,
  pie,
  children,
  formulario,
}: Props & { formulario: RefObject<HTMLFormElement | null> }) {
  const id = useId();
  const marco = useFocoAdentro();
  const mandar = (como: { hacer(): unknown } | undefined = enviar) => {
    if (!enviar || enviar.ocupada || enviar.deshabilitado || !todoLegible(marco.current)) return;
    como?.hacer();
  };
  const alDia = useAlDia();
  useAntesDeMandar(enviar !== undefined && (!alDia || enviar.esperando === true));
  // What is typed meanwhile is for what comes next.
  useAntesDeMandar(enviar?.ocupada === true, { trae: true });
  useAMedias(formulario, aMedias);
  const { faltan, mandarYa, alEscribir } = useSeguir(marco, enviar && (() => mandar()));
  useAtajos({ Escape: alCerrar });
  const adentro = (
    <Stack className={clases.contenido}>
      {aMedias && aMedias.vuelto.length > 0 && (
        <Alert p="xs" icon={<IconPencil size="1.125rem" aria-hidden />} role="status">
          <Group gap="xs" justify="space-between">
            <span>
              <b>Volvió lo que dejaste sin guardar:</b> {enumerar(aMedias.vuelto)}.
            </span>
            <Boton size="compact-sm" tecla="F8" onClick={aMedias.soltar}>
              Descartarlo
            </Boton>
          </Group>
        </Alert>
      )}
      {children}
    </Stack>
  );
  return (
    <div ref={marco} className={clases.marco} onInput={alEscribir}>
      {enviar ? (
        <form
          ref={formulario}
          id={id}
          className={clases.marco}
          noValidate
          autoComplete="off"
          onSubmit={(evento) => {
            evento.preventDefault();
            // React would carry it on to the form of the dialog underneath.
            evento.stopPropagation();
            mandarYa();
          }}
        >
          {adentro}
        </form>
      ) : (
        adentro
      )}
      {(enviar || pie) && (
        <Stack gap="xs" className={clases.pie}>
          {faltan.length > 0 ? <Faltan campos={faltan} /> : <Rechazo error={enviar?.error} />}
          <Group gap="0.5rem" justify="flex-end" onClickCapture={alPulsarElPie}>
            {pie}
            {enviar?.tambien && (
              <Boton
                mr="auto"
                tecla={enviar.tambien.tecla}
                onClick={() => mandarYa(() => mandar(enviar.tambien))}
              >
                {enviar.tambien.texto}
              </Boton>
            )}
            {enviar && (
              <>
                <Boton data-vuelve rightSection={<Tecla>Escape</Tecla>} onClick={alCerrar}>
                  Volver
                </Boton>
                <Boton
                  type="submit"
                  form={id}
                  variant="filled"
                  color={enviar.peligro ? 'red' : undefined}
                  rightSection={<Tecla>Enter</Tecla>}
                  loading={enviar.ocupada}
                  disabled={enviar.deshabilitado}
                >
                  {enviar.texto}
                </Boton>
              </>
            )}
          </Group>
        </Stack>
      )}
    </div>
  );
}

function alPulsarElPie(evento: MouseEvent): void {
  if (evento.detail > 1) {
    // The second click of a double one would land on the next step's button, which stands in the same place.
    evento.preventDefault();
    evento.stopPropagation();
  } else if (!(evento.target instanceof Element && evento.target.closest('[data-vuelve]'))) {
    pulsarTrasLeer(evento);
  }
}

const ventanas: HTMLElement[] = [];

/** The focus is inside before the next key arrives, and what lies underneath is out of its reach. */
function useFocoAdentro() {
  const marco = useRef<HTMLDivElement>(null);
  const [anterior] = useState(document.activeElement);
  useLayoutEffect(() => {
    const ventana = marco.current?.closest<HTMLElement>('[role=dialog]');
    if (!ventana) return;
    const debajo = ventanas.at(-1) ?? document.getElementById('raiz');
    ventanas.push(ventana);
    ventana.inert = false;
    if (debajo) debajo.inert = true;
    const campo = dondeEmpieza(ventana) ?? ventana.querySelector<HTMLElement>(CAMPOS);
    (campo ?? ventana).focus();
    // What stands in a search is a proposal: who types something else means that alone.
    if (campo instanceof HTMLInputElement && 'buscador' in campo.dataset) campo.select();
    return () => {
      ventanas.splice(ventanas.indexOf(ventana), 1);
      const arriba = ventanas.at(-1) ?? document.getElementById('raiz');
      if (arriba) arriba.inert = false;
    };
  }, []);
  useEffect(
    () => () => {
      if (document.activeElement !== document.body) return;
      if (anterior instanceof HTMLElement && anterior.isConnected) seguirTras(anterior);
      if (document.activeElement === document.body) {
        (ventanas.at(-1) ?? document.querySelector<HTMLElement>('main [data-autofocus]'))?.focus();
      }
    },
    [anterior],
  );
  return marco;
}
