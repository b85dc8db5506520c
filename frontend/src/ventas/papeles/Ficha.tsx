import { Group, Text, Title } from '@mantine/core';
import { IconShoppingCart } from '@tabler/icons-react';
import type { ComponentProps, ReactNode } from 'react';
import { formatearDinero, type Moneda } from '#shared/formato.ts';
import { tituloVenta } from '@/caja/venta/cuentas.ts';
import { comoRechazo } from '@/nucleo/api/cliente.ts';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { Insignia, type NombreEstado } from '@/nucleo/componentes/Insignia.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { cuantoPorCuanto } from '@/nucleo/formato.ts';
import type { RenglonImpreso } from '@/nucleo/impresion/Comprobante.tsx';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import clases from './Ficha.module.css';

const ANCHO = 46;

interface PropsLeida<T> {
  consulta: Pick<Consulta<unknown>, 'error' | 'refetch'> & { data: T | undefined };
  /** Until it is known whose it is. */
  titulo: string;
  alCerrar(): void;
  children(dato: T): ReactNode;
}

/** A record once it is read, and for as long as it exists: an undo may take it away while it is open. */
export function Leida<T>({ consulta, titulo, alCerrar, children }: PropsLeida<T>) {
  const noExiste = consulta.error !== null && comoRechazo(consulta.error).estado === 404;
  if (consulta.data !== undefined && !noExiste) return children(consulta.data);
  return (
    <Panel titulo={titulo} ancho={ANCHO} alCerrar={alCerrar}>
      <SinDatos consulta={consulta} />
    </Panel>
  );
}

interface Props {
  titulo: string;
  estado: NombreEstado;
  /** Beside the state. */
  detalle: string;
  /** What the customer gets of it. */
  entrega: ComponentProps<typeof Entregar>;
  /** Its way into the till, while there is something to charge. */
  cobro?: { texto: string; llevar(): void } | false;
  alCerrar(): void;
  children: ReactNode;
}

export function Ficha({ titulo, estado, detalle, entrega, cobro, alCerrar, children }: Props) {
  const { puede } = useSesion();
  return (
    <Panel
      titulo={titulo}
      subtitulo={
        <Group gap="xs" mt="0.25rem">
          <Insignia estado={estado} />
          {detalle}
        </Group>
      }
      ancho={ANCHO}
      alCerrar={alCerrar}
      pie={
        <>
          <Entregar {...entrega} />
          {cobro && puede('ventas') && (
            <Boton variant="filled" icono={IconShoppingCart} tecla="F4" onClick={cobro.llevar}>
              {cobro.texto}
            </Boton>
          )}
        </>
      }
    >
      {children}
    </Panel>
  );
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

/** An article with how many and at what price, unless its amount says it all, and `mas` after that. */
export function FilaArticulo({ renglon, mas }: { renglon: RenglonImpreso; mas?: ReactNode }) {
  const {
    nombre,
    cantidad,
    unidad = 'u',
    precioUnitarioCentavos,
    descuentoCentavos,
    totalCentavos,
  } = renglon;
  const descuento = descuentoCentavos ? ` − ${formatearDinero(descuentoCentavos)} de descuento` : '';
  const cuenta =
    (cantidad !== 1 || unidad !== 'u' || descuento) &&
    cuantoPorCuanto(cantidad, unidad, precioUnitarioCentavos) + descuento;
  const detalle =
    cuenta && mas ? (
      <>
        {cuenta} · {mas}
      </>
    ) : (
      cuenta || mas
    );
  return <Fila titulo={nombre} detalle={detalle} centavos={totalCentavos} />;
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

/** Opens the sale where its id is known, and otherwise finds it by its number. */
export function EnlaceVenta({ numero, id }: { numero: number; id?: number | null }) {
  const { abre, puede } = useSesion();
  const direccion = id && puede('ventas') ? `/ventas/${id}` : `/ventas?q=${numero}`;
  return <Enlace a={abre('ventas') && direccion}>{tituloVenta({ numero })}</Enlace>;
}
