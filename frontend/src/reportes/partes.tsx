/*
 * Holds the pieces that the report tabs are built from: cards, sentences, bars and table columns.
 * The small factories turn plain figures into what Barras and Tabla take, with money in centavos
 * until it is formatted. Comparados and Listados wrap a ranking in a card and vanish when there is
 * nothing to rank. Both hand their rows to Primeros, which decides how many are seen.
 */
import { Text } from '@mantine/core';
import { IconChartBar } from '@tabler/icons-react';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Barra, Barras } from '@/nucleo/componentes/graficos/Barras.tsx';
import type { Punto } from '@/nucleo/componentes/graficos/serie.ts';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { Tabla } from '@/nucleo/componentes/Tabla.tsx';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import clases from './Reportes.module.css';

/** What the tabs are made of. */

/** Cards of any height, in as many columns as fit and without holes between them. */
export const Mosaico = ({ children }: { children: ReactNode }) => (
  <div className={clases.mosaico}>{children}</div>
);

/**
 * The inserted words carry their own trailing space, so the title reads well with them or without
 * them.
 */
export function SinVentas() {
  return (
    <Vacio
      icono={IconChartBar}
      color="gray"
      titulo={`No hubo ventas ${tiene('operaciones_unidades') ? 'en la caja ' : ''}en esos días`}
      texto="Probá con otro período."
    />
  );
}

/** The answer in a sentence, over the figures that it comes from. */
export const Respuesta = ({ children }: { children: ReactNode }) => <Text size="sm">{children}</Text>;

/** Which column is the highest; nothing when none is above zero. `antes` leads to its name. */
export function ElMejor({ puntos, antes }: { puntos: readonly Punto[]; antes: string }) {
  // toSorted works on a copy, so the chart's points keep their order in time. The sort is stable:
  // in a tie the earlier point wins.
  const [mejor] = puntos.toSorted((a, b) => b.centavos - a.centavos);
  // Covers an empty list, where `mejor` is undefined, as well as a period with nothing above zero.
  if (!mejor || mejor.centavos <= 0) return null;
  return (
    <Respuesta>
      {antes}: <b>{mejor.titulo.toLowerCase()}</b>, con <Dinero centavos={mejor.centavos} />.
    </Respuesta>
  );
}

/**
 * `valor` stays in centavos as a bare number to compare bars by, and `cifra` is the same amount
 * written for reading. Bars in one chart must share a unit.
 */
export const barraDeDinero = (nombre: string, centavos: number, detalle?: string): Barra => ({
  nombre,
  valor: centavos,
  cifra: formatearDinero(centavos),
  detalle,
});

/**
 * The twin of barraDeDinero for things that are counted: the figure is written without a currency.
 */
export const barraDeCantidad = (nombre: string, cantidad: number, detalle?: string): Barra => ({
  nombre,
  valor: cantidad,
  cifra: formatearNumero(cantidad),
  detalle,
});

/**
 * `Campo` is inferred as the literal name that is passed. A column made with 'total' accepts only
 * rows whose `total` is a number, so a misspelt field fails to compile where the column is used.
 */
export const columnaDeDinero = <Campo extends string>(titulo: string, campo: Campo) => ({
  titulo,
  numero: true,
  celda: (fila: Record<Campo, number>) => <Dinero centavos={fila[campo]} />,
});

/**
 * Typed by its field just as columnaDeDinero is, but for counts, which are formatted as plain
 * numbers.
 */
export const columnaDeNumero = <Campo extends string>(titulo: string, campo: Campo) => ({
  titulo,
  numero: true,
  celda: (fila: Record<Campo, number>) => formatearNumero(fila[campo]),
});

/**
 * The field is fixed here, so it serves any row that has a `nombre`. Without `numero`, the column
 * isn't marked as a figure.
 */
export const columnaDeNombre = (titulo: string) => ({
  titulo,
  celda: (fila: { nombre: string }) => fila.nombre,
});

export const POR_RENGLON = 'Antes de promociones, descuentos de la venta y devoluciones.';

interface PropsComparados {
  titulo: string;
  /** How it is counted. */
  ayuda?: string;
  /**
   * May be undefined while the report is still on its way, which is treated like an empty list.
   */
  barras: readonly Barra[] | undefined;
  /** Over the bars. */
  children?: ReactNode;
}

/** A card of bars; none without them. */
export function Comparados({ titulo, ayuda, barras, children }: PropsComparados) {
  // The children go too: a sentence about the ranking makes no sense without the ranking.
  if (!barras?.length) return null;
  return (
    <Tarjeta titulo={titulo} ayuda={ayuda}>
      {children}
      <Primeros todos={barras}>{(cuales) => <Barras nombre={titulo} barras={cuales} />}</Primeros>
    </Tarjeta>
  );
}

interface PropsListados<T> extends Omit<PropsComparados, 'barras'> {
  /**
   * Null and undefined are accepted for the same reason, so callers can pass a part of the report
   * without checking it first.
   */
  filas: readonly T[] | null | undefined;
  /**
   * NoInfer leaves `filas` alone to settle T. A column that reads a field the rows lack is then an
   * error in that column, instead of changing what T is.
   */
  columnas: ComponentProps<typeof Tabla<NoInfer<T>>>['columnas'];
}

/** The same for a table. */
export function Listados<T>({ titulo, ayuda, filas, columnas, children }: PropsListados<T>) {
  if (!filas?.length) return null;
  return (
    <Tarjeta titulo={titulo} ayuda={ayuda}>
      {children}
      <Primeros todos={filas}>
        {(cuales) => <Tabla nombre={titulo} filas={cuales} columnas={columnas} />}
      </Primeros>
    </Tarjeta>
  );
}

/**
 * How many rows are seen at first, though slightly longer lists are shown whole.
 */
const PRIMEROS = 10;

/** The head of a long ranking, until all of it is asked for. */
function Primeros<T>({
  todos,
  children,
}: {
  todos: readonly T[];
  /**
   * Draws whichever rows it is given, so the same cut serves both bars and tables.
   */
  children(cuales: readonly T[]): ReactNode;
}) {
  // Lives as long as the card does: a ranking that was opened stays open when newer rows arrive.
  const [entero, setEntero] = useState(false);
  // A button that hides one or two rows would take about as much room as they do. So 12 rows are
  // shown whole, while 13 show 10 and a button for the other 3.
  if (todos.length <= PRIMEROS + 2) return children(todos);
  return (
    <>
      {children(entero ? todos : todos.slice(0, PRIMEROS))}
      <Boton size="xs" aria-expanded={entero} onClick={() => setEntero(!entero)}>
        {entero ? 'Ver menos' : `Ver ${todos.length - PRIMEROS} más`}
      </Boton>
    </>
  );
}
