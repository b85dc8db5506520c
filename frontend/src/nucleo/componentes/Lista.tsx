import { Button, Group, UnstyledButton } from '@mantine/core';
import { useElementSize, useMergedRef } from '@mantine/hooks';
import { IconArrowDown, IconArrowUp, IconCircleCheck, IconX } from '@tabler/icons-react';
import { useVirtualizer } from '@tanstack/react-virtual';
import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { sumarPor } from '#shared/tablas.ts';
import type { Consulta } from '@/nucleo/api/consultas.ts';
import { FilaActual, ListaAngosta } from './Barra.tsx';
import { SinDatos, Vacio } from './Estados.tsx';
import clases from './Lista.module.css';
import type { Recorte } from './vistas.ts';

export interface Columna<T> {
  titulo: string;
  celda(fila: T): ReactNode;
  /** In rem. Columns without one share what is left. */
  ancho?: number;
  /** In rem, for one without a width: what it keeps before any other is given room. */
  minimo?: number;
  /** Tells one row from another, and so gives way last: the first without a width, where none says so. */
  nombra?: true;
  /** Aligned right, in tabular figures. */
  numero?: boolean;
  /** Its name for `orden`, if the list can be sorted by it. */
  orden?: string;
  /** Left out where the screen is narrow, the last one first. */
  prescindible?: boolean;
}

export interface Orden {
  por: string;
  dir: 'asc' | 'desc';
}

interface Props<T> {
  /** What it lists, for those who can't see it. */
  nombre: string;
  columnas: readonly (Columna<T> | false)[];
  /** undefined while `consulta` loads or has failed. */
  filas: readonly T[] | undefined;
  consulta?: Pick<Consulta<unknown>, 'error' | 'refetch'> & { isPlaceholderData?: boolean };
  /** The rows of what was just typed are still to come; `consulta` tells by itself. */
  atrasada?: boolean;
  clave(fila: T): string | number;
  /** Shown in place of no rows: a `Vacio`. */
  vacio: ReactNode;
  /** Over the list, what narrows it: `Buscador`, `Filtros`, `CampoPeriodo`. The arrows and Enter work from the search box. */
  barra?: ReactNode;
  /** At the end of the same line, what is done with the whole list: `Exportar`, and bringing it from a file. */
  mas?: ReactNode;
  /** From `useRecorte`; `filas` come cut already. */
  recorte?: Pick<Recorte<T>, 'titulo' | 'quitar'>;
  /** Under it: counts and sums. */
  pie?: ReactNode;
  /** Enter or a click. */
  alAbrir?(fila: NoInfer<T>): void;
  /** Further keys on the current row, while the list has the focus: { Delete: ..., F3: ... }. F keys work from the search box too. */
  teclas?: Readonly<Record<string, (fila: NoInfer<T>) => void>>;
  /** Whatever the rows were asked with: when it changes, the list goes back to its top. */
  filtro?: string;
  orden?: Orden;
  alOrdenar?(orden: Orden): void;
  /** Check boxes; the space bar or Insert marks the current row. */
  seleccion?: {
    marcada(fila: T): boolean;
    marcar(filas: readonly T[], marcada: boolean): void;
    /** Which rows have a box, when not all do. */
    admite?(fila: T): boolean;
  };
  /** For a list that holds only a stretch: where `filas` start, how many there are in all, and which are on show. */
  desde?: number;
  total?: number;
  alVer?(primera: number, ultima: number): void;
  /** In rem, for a list inside a card or a panel: as tall as its rows, up to this. Otherwise it fills the page. */
  altoMaximo?: number;
  /** Takes the focus when its rows appear: for a screen without a search box. */
  conFoco?: boolean;
}

const ALTO_FILA = 2.75;
const ANCHO_FLEXIBLE = 12;
const ANCHO_NOMBRE = 16;
const ANCHO_MINIMO = 7;
const ANCHO_MARCA = 2.5;
/** Enough for any amount: what still doesn't fit is no figure. */
const ANCHO_CIFRA = 13;
const ANCHO_CON_PALABRAS = 52;
const ANCHO_COMODO = 32;
const MAYOR_HOLGURA = 1.5;
const PASOS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1, PageDown: 10, PageUp: -10 };
/** Keys that mean nothing to the search box. */
const TAMBIEN_AL_BUSCAR = /^(Enter|Insert|F\d+)$/;

const enfocar = (tabla: HTMLElement | null) => tabla?.focus({ preventScroll: true });

const enPixeles = (rem: number) =>
  rem * Number.parseFloat(getComputedStyle(document.documentElement).fontSize);

/** The list of every screen. It draws only the rows in sight, so 20,000 cost what twenty do. */
export function Lista<T>(props: Props<T>) {
  const {
    filas,
    desde = 0,
    total = filas?.length ?? 0,
    seleccion,
    alAbrir,
    filtro,
    altoMaximo,
    recorte,
  } = props;
  const id = useId();
  const ventana = useRef<HTMLDivElement>(null);
  const { ref: medida, width } = useElementSize();
  const ref = useMergedRef(ventana, medida);
  const rem = enPixeles(1);
  const lugar = width / rem - (seleccion ? ANCHO_MARCA : 0);
  const [cifras, setCifras] = useState<Anchos>({});
  const columnas = repartir(props.columnas, lugar, cifras);
  const nombre = laQueNombra(columnas);
  const filaEn = (i: number) => filas?.[i - desde];

  const virtual = useVirtualizer({
    count: total,
    getScrollElement: () => ventana.current,
    estimateSize: () => ALTO_FILA * rem,
    paddingEnd: ALTO_FILA * rem,
    scrollPaddingEnd: ALTO_FILA * rem,
    overscan: 6,
    useFlushSync: false,
  });
  const enVista = virtual.getVirtualItems();
  const [primera, ultima] = [enVista[0], enVista.at(-1)];
  const alVer = useEffectEvent((de: number, a: number) => {
    props.alVer?.(de, a);
  });
  useEffect(() => alVer(primera?.index ?? 0, ultima?.index ?? 0), [primera?.index, ultima?.index]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows, or less room, are the reasons.
  useLayoutEffect(() => {
    const anchos = { ...cifras, ...cifrasCortadas(ventana.current, columnas, rem) };
    if (columnas.some(({ titulo }) => (anchos[titulo] ?? 0) > (cifras[titulo] ?? 0))) setCifras(anchos);
  }, [filas, primera?.index, ultima?.index, width, cifras]);

  const [cursor, setCursor] = useState({ filtro, indice: 0 });
  const actual = cursor.filtro === filtro ? Math.min(cursor.indice, total - 1) : 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the filter is the reason, not an input.
  useEffect(() => {
    ventana.current?.scrollTo({ top: 0 });
  }, [filtro]);

  const marcar =
    seleccion && ((f: T) => seleccion.admite?.(f) !== false && seleccion.marcar([f], !seleccion.marcada(f)));
  const teclas: Record<string, ((fila: T) => void) | undefined> = {
    Enter: alAbrir,
    ' ': marcar,
    Insert: marcar,
    ...props.teclas,
  };

  // A key that comes before the rows it was meant for waits for them.
  const faltan = filas === undefined && !props.consulta?.error;
  const { atrasada = faltan || props.consulta?.isPlaceholderData } = props;
  const pendiente = useRef<string>(undefined);
  useEffect(() => {
    if (atrasada || !pendiente.current) return;
    const hacer = teclas[pendiente.current];
    pendiente.current = undefined;
    const fila = filaEn(actual);
    if (fila !== undefined) hacer?.(fila);
  });

  function irA(destino: number): void {
    const indice = Math.max(0, Math.min(total - 1, destino));
    setCursor({ filtro, indice });
    virtual.scrollToIndex(indice);
    // What stands above it may fill a small screen.
    ventana.current?.parentElement?.scrollIntoView({ block: 'nearest' });
  }

  function alPulsar(evento: KeyboardEvent): void {
    const { key, target } = evento;
    const enTabla = target instanceof HTMLTableElement;
    const enBuscador = target instanceof HTMLElement && 'buscador' in target.dataset;
    if (!(enTabla || enBuscador) || evento.ctrlKey || evento.altKey) return;
    const fila = filaEn(actual);
    const paso = PASOS[key] ?? (enTabla ? { Home: -total, End: total }[key] : undefined);
    const hacer = enTabla || TAMBIEN_AL_BUSCAR.test(key) ? teclas[key] : undefined;
    pendiente.current = enBuscador && atrasada ? hacer && key : undefined;
    if (paso !== undefined) irA(actual + paso);
    else if (pendiente.current) evento.stopPropagation();
    // A key held down must not go on to the row that takes this one's place.
    else if (hacer && fila !== undefined) evento.repeat || hacer(fila);
    else return;
    evento.preventDefault();
  }

  const cuantas = columnas.length + (seleccion ? 1 : 0);
  const idActual = enVista.some((v) => v.index === actual) ? `${id}-${actual}` : undefined;
  const hueco = (alto: number) => alto > 0 && <tr aria-hidden style={{ height: alto }} />;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the table and the search box inside.
    <div className={clases.lista} data-llena={altoMaximo === undefined || undefined} onKeyDown={alPulsar}>
      {(props.barra || props.mas || recorte?.titulo) && (
        <Group gap="xs">
          <FilaActual value={total > 0 ? { 'aria-controls': id, 'aria-activedescendant': idActual } : {}}>
            {props.barra}
          </FilaActual>
          {recorte?.titulo && (
            <Button
              size="xs"
              radius="xl"
              variant="light"
              rightSection={<IconX size="0.875rem" role="img" aria-label="Sacar el filtro" />}
              onClick={recorte.quitar}
            >
              {recorte.titulo}
            </Button>
          )}
          {props.mas && (
            <Group gap="xs" ml="auto">
              <ListaAngosta value={lugar > 0 && lugar < ANCHO_CON_PALABRAS}>{props.mas}</ListaAngosta>
            </Group>
          )}
        </Group>
      )}
      <div className={`tarjeta ${clases.marco}`}>
        <div ref={ref} className={clases.ventana} style={{ maxHeight: altoMaximo && `${altoMaximo}rem` }}>
          {filas === undefined ? (
            props.consulta && <SinDatos consulta={props.consulta} />
          ) : total === 0 ? (
            recorte?.titulo ? (
              <Vacio
                icono={IconCircleCheck}
                color="green"
                titulo="No queda nada acá"
                texto="Sacá el filtro para ver la lista entera."
              />
            ) : (
              props.vacio
            )
          ) : (
            <table
              // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: a grid is a table with a cursor.
              role="grid"
              id={id}
              tabIndex={0}
              ref={props.conFoco ? enfocar : undefined}
              data-autofocus={props.conFoco}
              aria-label={props.nombre}
              aria-rowcount={total + 1}
              aria-activedescendant={idActual}
              data-abre={alAbrir ? true : undefined}
              onPointerOver={mostrarEntero}
            >
              <Titulos {...props} columnas={columnas} />
              <tbody>
                {hueco(primera?.start ?? 0)}
                {enVista.map(({ index }) => {
                  const fila = filaEn(index);
                  return (
                    <tr
                      key={fila === undefined ? `falta ${index}` : props.clave(fila)}
                      id={`${id}-${index}`}
                      ref={virtual.measureElement}
                      data-index={index}
                      data-actual={index === actual || undefined}
                      aria-rowindex={index + 2}
                      onClick={({ target, currentTarget }) => {
                        // React also brings here the clicks of a menu or a dialog that a cell opened.
                        if (!(target instanceof Element) || !currentTarget.contains(target)) return;
                        setCursor({ filtro, indice: index });
                        if (fila !== undefined && !target.closest('button, a, input, label')) alAbrir?.(fila);
                      }}
                    >
                      {fila === undefined ? (
                        <td colSpan={cuantas} />
                      ) : (
                        <Celdas
                          id={`${id}-${index}`}
                          fila={fila}
                          columnas={columnas}
                          nombre={nombre}
                          seleccion={seleccion}
                        />
                      )}
                    </tr>
                  );
                })}
                {hueco(virtual.getTotalSize() - ALTO_FILA * rem - (ultima?.end ?? 0))}
              </tbody>
            </table>
          )}
        </div>
        {props.pie && total > 0 && <div className={clases.pie}>{props.pie}</div>}
      </div>
    </div>
  );
}

type PropsPartes<T> = Pick<Props<T>, 'filas' | 'orden' | 'alOrdenar' | 'seleccion'> & {
  columnas: Columna<T>[];
};

function Titulos<T>({ columnas, filas = [], orden, alOrdenar, seleccion }: PropsPartes<T>) {
  const Flecha = orden?.dir === 'desc' ? IconArrowDown : IconArrowUp;
  const marcables = seleccion?.admite ? filas.filter(seleccion.admite) : filas;
  const todas = seleccion !== undefined && marcables.length > 0 && marcables.every(seleccion.marcada);
  return (
    <thead>
      <tr aria-rowindex={1}>
        {seleccion && (
          <th style={{ width: `${ANCHO_MARCA}rem` }}>
            <input
              type="checkbox"
              className={clases.marca}
              aria-label="Marcar todo"
              checked={todas}
              onChange={() => seleccion.marcar(marcables, !todas)}
            />
          </th>
        )}
        {columnas.map(({ titulo, ancho, numero, orden: por }) => {
          const sentido = orden && por === orden.por ? orden.dir : undefined;
          return (
            <th
              key={titulo}
              style={{ width: ancho && `${ancho}rem` }}
              data-numero={numero || undefined}
              aria-sort={sentido && (sentido === 'asc' ? 'ascending' : 'descending')}
            >
              {por && alOrdenar ? (
                <UnstyledButton onClick={() => alOrdenar({ por, dir: sentido === 'asc' ? 'desc' : 'asc' })}>
                  {titulo}
                  {sentido && <Flecha size="0.875rem" aria-hidden />}
                </UnstyledButton>
              ) : (
                titulo
              )}
            </th>
          );
        })}
      </tr>
    </thead>
  );
}

interface PropsCeldas<T> extends Omit<PropsPartes<T>, 'filas'> {
  id: string;
  fila: T;
  /** The column that tells which row this is. */
  nombre: Columna<T> | undefined;
}

function Celdas<T>({ id, fila, columnas, nombre, seleccion }: PropsCeldas<T>) {
  return (
    <>
      {seleccion && (
        <td>
          {seleccion.admite?.(fila) !== false && (
            <input
              type="checkbox"
              className={clases.marca}
              id={`${id}-marca`}
              aria-label="Marcar"
              aria-labelledby={`${id}-marca ${id}-nombre`}
              tabIndex={-1}
              checked={seleccion.marcada(fila)}
              onChange={({ currentTarget }) => seleccion.marcar([fila], currentTarget.checked)}
            />
          )}
        </td>
      )}
      {columnas.map((columna) => (
        <td
          key={columna.titulo}
          id={columna === nombre ? `${id}-nombre` : undefined}
          data-numero={columna.numero || undefined}
        >
          {columna.celda(fila)}
        </td>
      ))}
    </>
  );
}

/** What is cut shows itself whole to whoever points at it. */
function mostrarEntero({ target }: PointerEvent): void {
  const celda = target instanceof Element && target.closest('td');
  if (!celda) return;
  const cortados = [celda, ...celda.querySelectorAll('*')].filter(
    // Letters reach a little out of their line.
    (t) => t.clientWidth > 0 && (t.scrollWidth > t.clientWidth || t.scrollHeight > t.clientHeight + 8),
  );
  celda.title = cortados.map((texto) => texto.textContent).join('\n');
}

/** In rem, by the column's title. */
type Anchos = Readonly<Record<string, number>>;

/** What the columns of figures need that cut one: "$ 148.148.14…" reads as 148 thousand. */
function cifrasCortadas<T>(
  ventana: HTMLElement | null,
  columnas: readonly Columna<T>[],
  rem: number,
): Anchos {
  const anchos: Record<string, number> = {};
  for (const celda of ventana?.querySelectorAll<HTMLTableCellElement>('td[data-numero]:not(:has(input))') ??
    []) {
    const falta = Math.max(...[celda, ...celda.querySelectorAll('*')].map(loQueNoEntra));
    const columna = columnas.at(celda.cellIndex - (celda.parentElement?.childElementCount ?? 0));
    if (falta <= 0 || !columna) continue;
    const ancho = Math.min(ANCHO_CIFRA, (celda.offsetWidth + falta) / rem);
    anchos[columna.titulo] = Math.max(anchos[columna.titulo] ?? 0, ancho);
  }
  return anchos;
}

const loQueNoEntra = ({ scrollWidth, clientWidth }: Element) =>
  clientWidth > 0 ? scrollWidth - clientWidth : 0;

const laQueNombra = <T,>(columnas: readonly Columna<T>[]) =>
  columnas.find((c) => c.nombra) ?? columnas.find((c) => !c.ancho) ?? columnas[0];

/** How wide each one is in that much room: what a narrow screen can do without goes first, then what names no row. */
function repartir<T>(todas: Props<T>['columnas'], lugar: number, cifras: Anchos): Columna<T>[] {
  const columnas = todas
    .filter((columna) => columna !== false)
    .map((c) => ({ ...c, ancho: Math.max(c.ancho ?? 0, cifras[c.titulo] ?? 0) || undefined }));
  const nombre = laQueNombra(columnas);
  if (lugar <= 0 || !nombre) return columnas;
  const pide = (c: Columna<T>) =>
    c.ancho ?? (c === nombre ? Math.max(ANCHO_NOMBRE, c.minimo ?? 0) : (c.minimo ?? ANCHO_FLEXIBLE));
  while (sumarPor(columnas, pide) > lugar) {
    const sobra = columnas.findLastIndex((c) => c.prescindible);
    if (sobra < 0) break;
    columnas.splice(sobra, 1);
  }

  const fijo = sumarPor(columnas, (c) => c.ancho ?? 0);
  const flexibles = columnas.filter((c) => !c.ancho).length;
  // In a large window no name is cut beside an empty stretch: what the flexible ones don't need widens the others.
  const holgura = Math.min((lugar - ANCHO_COMODO * flexibles) / fijo, MAYOR_HOLGURA);
  if (holgura > 1) return columnas.map((c) => ({ ...c, ancho: c.ancho && c.ancho * holgura }));
  const suyo = nombre.minimo ?? ANCHO_NOMBRE;
  const cadaUna = (lugar - fijo - suyo) / (flexibles - 1);
  if (flexibles < 2 || nombre.ancho || cadaUna > suyo) return columnas;
  return columnas.map((c) =>
    c === nombre || c.ancho ? c : { ...c, ancho: Math.max(cadaUna, c.minimo ?? ANCHO_MINIMO) },
  );
}

interface PropsDoble {
  children: ReactNode;
  detalle?: ReactNode;
  /** Wraps instead of being cut: for names that differ only at their end. */
  entero?: true;
}

/** A cell of two lines: what it is, and something more about it. */
export function Doble({ children, detalle, entero }: PropsDoble) {
  return (
    <div className={clases.doble} data-entero={entero}>
      <div>{children}</div>
      {detalle && <small>{detalle}</small>}
    </div>
  );
}
