/*
 * Draws columns of cards as buttons and moves the focus among them with the arrow keys. Each card
 * is found in the page by its id, through `data-tarjeta`, so the same lookup serves the arrows,
 * `enfocar` and the return of a lost focus. `ultima` remembers the focused card between renders;
 * the effect uses it when a card that changed column is drawn anew. Where there is no card to go
 * to upwards, or the remembered one is gone, `alSalir` lets the owner take the focus.
 */
import { Text, Title, UnstyledButton } from '@mantine/core';
import {
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from 'react';
import clases from './Pizarra.module.css';

interface Props<T> {
  columnas: readonly {
    titulo: string;
    detalle?: ReactNode;
    resaltada?: boolean;
    vacia: string;
    tarjetas: readonly T[];
  }[];
  children(tarjeta: T): ReactNode;
  /** Enter or a click. */
  alAbrir(tarjeta: T): void;
  /** Up from the first card of a column, or with what somebody starts to type. */
  alSalir?(): void;
  ref?: Ref<{ enfocar(): void }>;
}

/**
 * A key that isn't here gives undefined, and `mover` leaves it to the browser.
 */
const PASOS: Readonly<Record<string, readonly [columnas: number, filas: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Cards in columns that fill the page. The arrows go from one to another, and the focus follows a card that moves. */
export function Pizarra<T extends { id: number }>({ columnas, children, alAbrir, alSalir, ref }: Props<T>) {
  const marco = useRef<HTMLDivElement>(null);
  // A card that is taken out of the page loses the focus to nothing, so this survives and the
  // effect can look for it.
  const ultima = useRef<T>(undefined);
  // Empty columns are left out, so the arrows jump over them: with 3, 0 and 2 cards, right from
  // the first column lands in the third.
  const llenas = columnas.map((c) => c.tarjetas).filter((tarjetas) => tarjetas.length > 0);
  // Ids must be unique across the columns, not just within one. Without a card the selector
  // matches nothing, and the callers' `?.` makes it a no-op.
  const botonDe = (tarjeta?: T) =>
    marco.current?.querySelector<HTMLElement>(`[data-tarjeta="${tarjeta?.id}"]`);
  useImperativeHandle(ref, () => ({ enfocar: () => botonDe(llenas[0]?.[0])?.focus() }));
  // It has no dependency list because any render may have moved the card. It acts only when the
  // focus has fallen to the body, so it doesn't take it from a field or a dialog.
  useLayoutEffect(() => {
    if (!ultima.current || document.activeElement !== document.body) return;
    const boton = botonDe(ultima.current);
    if (boton) boton.focus();
    else alSalir?.();
  });

  function mover(evento: KeyboardEvent, desde: T): void {
    const { key, ctrlKey, metaKey, altKey } = evento;
    const paso = PASOS[key];
    // One visible character counts as typing; Space is left out because it presses the button. The
    // event isn't cancelled, so the character can still land in a field that `alSalir` focuses.
    if (/^\S$/.test(key) && !ctrlKey && !metaKey && !altKey) alSalir?.();
    if (!paso) return;
    evento.preventDefault();
    const columna = llenas.findIndex((tarjetas) => tarjetas.includes(desde));
    // From the fifth card, right into a column of two: `fila` is 4, cut to 1, its last card. Down
    // from the last card is cut the same way and stays put. Up from the first gives -1 and leaves.
    // Past the outer columns `destino` is undefined and the focus doesn't move.
    const fila = (llenas[columna]?.indexOf(desde) ?? 0) + paso[1];
    const destino = llenas[columna + paso[0]];
    if (fila < 0) alSalir?.();
    else botonDe(destino?.[Math.min(fila, destino.length - 1)])?.focus();
  }

  return (
    <div ref={marco} className={clases.pizarra}>
      {columnas.map(({ titulo, detalle, resaltada, vacia, tarjetas }) => (
        <section
          key={titulo}
          className={clases.columna}
          aria-label={titulo}
          data-resaltada={resaltada || undefined}
        >
          <header>
            <Title order={2}>{titulo}</Title>
            {detalle}
          </header>
          <div className={clases.tarjetas}>
            {tarjetas.map((tarjeta) => (
              <UnstyledButton
                key={tarjeta.id}
                className={clases.tarjeta}
                data-tarjeta={tarjeta.id}
                onFocus={() => {
                  ultima.current = tarjeta;
                }}
                onBlur={({ relatedTarget }) => {
                  // Back from a dialog it is still there, but not once somebody went on elsewhere in the page.
                  if (relatedTarget && !relatedTarget.closest('[role=dialog]')) ultima.current = undefined;
                }}
                onClick={() => alAbrir(tarjeta)}
                onKeyDown={(evento) => mover(evento, tarjeta)}
              >
                {children(tarjeta)}
              </UnstyledButton>
            ))}
            {tarjetas.length === 0 && (
              <Text size="sm" c="dimmed" ta="center" py="md">
                {vacia}
              </Text>
            )}
          </div>
        </section>
      ))}
    </div>
  );
}
