import { Group, Text, Title } from '@mantine/core';
import { IconPencil, IconTrash } from '@tabler/icons-react';
import { createContext, type ReactNode, use, useEffect, useEffectEvent, useState } from 'react';
import { createPortal } from 'react-dom';
import type { Moneda } from '#shared/formato.ts';
import { comoRechazo } from '@/nucleo/api/cliente.ts';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { useAntesDeMandar } from '@/nucleo/teclado/enLectura.ts';
import { Boton, type PropsBoton } from './Boton.tsx';
import { Dinero } from './Cifras.tsx';
import { Panel } from './Dialogo.tsx';
import { SinDatos } from './Estados.tsx';
import clases from './Ficha.module.css';
import { Insignia, type NombreEstado } from './Insignia.tsx';
import { Doble } from './Lista.tsx';
import { Columnas } from './Pagina.tsx';

/** In rem; its form has the same, and so covers it. */
export const ANCHO_FICHA = 48;

interface PropsLeida<T> {
  consulta: Pick<Consulta<unknown>, 'error' | 'refetch'> & { data: T | undefined };
  /** Until it is known whose it is. */
  titulo: string;
  alCerrar(): void;
  children(dato: T): ReactNode;
}

/** A record once it is read, and for as long as it exists: an undo that takes it away closes it. */
export function Leida<T>({ consulta, titulo, alCerrar, children }: PropsLeida<T>) {
  const noExiste = consulta.error !== null && comoRechazo(consulta.error).estado === 404;
  const seFue = noExiste && consulta.data !== undefined;
  // Whoever opened it by heart goes on typing.
  useAntesDeMandar(consulta.data === undefined && consulta.error === null, { trae: true });
  const cerrar = useEffectEvent(alCerrar);
  useEffect(() => {
    if (seFue) cerrar();
  }, [seFue]);
  if (consulta.data !== undefined && !noExiste) return children(consulta.data);
  return (
    <Ficha titulo={titulo} alCerrar={alCerrar}>
      <SinDatos consulta={consulta} />
    </Ficha>
  );
}

interface Props {
  titulo: ReactNode;
  estado?: NombreEstado;
  /** Beside the state. */
  detalle?: ReactNode;
  alCerrar(): void;
  /** `Cifra`s. */
  cifras?: ReactNode;
  /** What can be done with it, `BotonCambiar` first. */
  acciones?: ReactNode;
  children?: ReactNode;
  /** At its foot, always in sight: a `BotonQuitar`, */
  quitar?: ReactNode;
  /** what can be printed or sent, */
  papel?: ReactNode;
  /** and the one main thing to do, a filled button. */
  principal?: ReactNode;
}

/** One thing that the shop keeps, beside the list it came from. Each kind of button has the same place in all of them. */
export function Ficha({ titulo, estado, detalle, alCerrar, cifras, acciones, children, ...pie }: Props) {
  const [fila, setFila] = useState<HTMLElement | null>(null);
  return (
    <Panel
      titulo={titulo}
      subtitulo={
        (estado || detalle) && (
          <Group gap="xs" mt={estado && '0.25rem'}>
            {estado && <Insignia estado={estado} />}
            {detalle}
          </Group>
        )
      }
      ancho={ANCHO_FICHA}
      alCerrar={alCerrar}
      pie={
        (pie.quitar || pie.papel || pie.principal) && (
          <>
            {pie.quitar}
            {pie.papel}
            {pie.principal}
          </>
        )
      }
    >
      {cifras && <Columnas minimo={11}>{cifras}</Columnas>}
      <Group ref={setFila} gap="xs" className={clases.acciones}>
        {acciones}
      </Group>
      <FilaDeAcciones value={fila}>{children}</FilaDeAcciones>
    </Panel>
  );
}

/** undefined outside a record. */
const FilaDeAcciones = createContext<HTMLElement | null | undefined>(undefined);

/** What a part of the record's content lets be done goes where all the rest does. */
export function EnAcciones({ children }: { children: ReactNode }) {
  const fila = use(FilaDeAcciones);
  return fila ? createPortal(children, fila) : fila === undefined && children;
}

/** Opens the form of what is on show. */
export function BotonCambiar({ children = 'Cambiar', ...resto }: PropsBoton) {
  return (
    <Boton icono={IconPencil} tecla="F3" {...resto}>
      {children}
    </Boton>
  );
}

/** Takes away what is on show, whatever the shop calls that: "Borrar", "Anular", "Dar de baja". */
export function BotonQuitar(props: PropsBoton) {
  return <Boton variant="subtle" color="red" mr="auto" icono={IconTrash} {...props} />;
}

/** Its articles, its payments: `Fila`s under a heading; nothing when there are none. */
export function Filas({ titulo, children }: { titulo: string; children: readonly ReactNode[] }) {
  if (children.length === 0) return null;
  return (
    <section>
      <Title order={3}>{titulo}</Title>
      <ul className={clases.filas} aria-label={titulo}>
        {children}
      </ul>
    </section>
  );
}

interface PropsFila {
  titulo: ReactNode;
  detalle?: ReactNode;
  /** null while it isn't known. */
  centavos: number | null;
  moneda?: Moneda;
  /** At its end. */
  children?: ReactNode;
}

export function Fila({ titulo, detalle, centavos, moneda, children }: PropsFila) {
  return (
    <li>
      <Doble detalle={detalle}>{titulo}</Doble>
      {centavos !== null && <Dinero centavos={centavos} moneda={moneda} />}
      {children}
    </li>
  );
}

export function Notas({ titulo = 'Notas', children }: { titulo?: string; children: string | null }) {
  if (!children) return null;
  return (
    <section>
      <Title order={3}>{titulo}</Title>
      <Text size="sm" className="escrito">
        {children}
      </Text>
    </section>
  );
}
