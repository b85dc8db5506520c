/*
 * Walks the person through the menu one step at a time, with a light over the part in question and
 * a dialog beside it. `pasosDe` builds the steps from what the session allows, and `Recorrido`
 * keeps only the number of the current one, measuring its element at each draw. Meanwhile
 * `conservarElFoco` holds the focus in the dialog and, at the end, hands it to the screen below.
 * Skipping and finishing are the same act: both call `mostrarRecorrido(false)`.
 */
import { FocusTrap, Group, Portal, Stack, Text, Title } from '@mantine/core';
import { useViewportSize } from '@mantine/hooks';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { type Sesion, useSesion } from '@/nucleo/sesion/sesion.ts';
import { Capa } from '@/nucleo/teclado/capas.tsx';
import { mostrarRecorrido } from './personal.ts';
import clases from './Recorrido.module.css';

/**
 * `senala` is a CSS selector searched in the whole page, so it depends on the `data-recorrido`
 * marks and the addresses that the menu writes on its entries.
 */
interface Paso {
  /** The part of the menu that it is about. */
  senala: string;
  titulo: string;
  texto: string;
}

/**
 * A step whose permission is missing comes out as `false` and is filtered at the end, so the tour
 * has from three to six steps and its count is always of those really shown.
 */
function pasosDe({ puede, decir }: Sesion): Paso[] {
  return [
    {
      senala: '[data-recorrido=menu]',
      titulo: 'Todo está en este menú',
      texto: 'Y todo se puede hacer con el teclado: los botones muestran su tecla, Enter sigue y Esc vuelve.',
    },
    puede('productos', 'editar') && {
      senala: 'nav [href="/productos"]',
      titulo: decir('Cargá tus {productos}'),
      texto: `Con el nombre y el precio alcanza para empezar.${
        puede('actividad', 'editar') ? ' Si te equivocás, el aviso te deja deshacerlo.' : ''
      }`,
    },
    puede('ventas') && {
      senala: 'nav [href="/vender"]',
      titulo: 'Vendé con F1',
      texto: 'Pasá el código por el lector o escribí el nombre, y cobrá. El stock y la caja se llevan solos.',
    },
    puede('caja') && {
      senala: 'nav [href="/caja"]',
      titulo: 'Abrí y cerrá la caja',
      texto: 'Al empezar anotá con cuánto cambio arrancás; al terminar, contá lo que hay.',
    },
    {
      senala: '[data-recorrido=buscar]',
      titulo: 'Buscá con Ctrl+K',
      texto: decir('Una pantalla, un {producto}, un cliente o una venta, desde donde estés.'),
    },
    {
      senala: '[data-recorrido=persona]',
      titulo: 'Cada uno con su PIN',
      texto:
        'Con Ctrl+L bloqueás la pantalla o entra otra persona. Acá también elegís los colores y la letra.',
    },
  ].filter((paso) => paso !== false);
}

/** The page below is still arriving, and a field of it that wants the cursor would take the keys too. */
function conservarElFoco(globo: RefObject<HTMLElement | null>) {
  // Focus inside the dialog is left alone; anywhere else it is sent to the button marked
  // `data-autofocus`. That second focus fires this listener again, but its target is now inside,
  // so it does not loop.
  const volver = ({ target }: FocusEvent) => {
    if (target instanceof Node && globo.current?.contains(target)) return;
    globo.current?.querySelector<HTMLElement>('[data-autofocus]')?.focus();
  };
  // `focusin` bubbles, unlike `focus`, so one listener on the document hears every field, even
  // those that arrive later.
  document.addEventListener('focusin', volver);
  return () => {
    // Removed before moving the focus, or `volver` would answer to the focus given to the screen
    // just below.
    document.removeEventListener('focusin', volver);
    // What is typed right behind its last Enter is for the screen.
    const pantalla = document.querySelector('main');
    // The screen's own starting field comes first, then `main` itself; with neither, the focus is
    // left as it is.
    (pantalla?.querySelector<HTMLElement>('[data-autofocus]') ?? pantalla)?.focus();
  };
}

export default function Recorrido() {
  const pasos = pasosDe(useSesion());
  const [numero, setNumero] = useState(0);
  // Besides giving the height, this draws again when the window changes size, and so the element
  // is measured again.
  const { height: alto } = useViewportSize();
  const globo = useRef<HTMLDivElement>(null);
  // One listener serves the whole tour: it reads the ref at each event, not when it is set up.
  useEffect(() => conservarElFoco(globo), []);
  const paso = pasos[numero];
  // Must stay below the hooks, which have to run in the same order at each draw. It covers a
  // `numero` past the end, should the permissions change and leave fewer steps.
  if (!paso) return null;

  const terminar = () => mostrarRecorrido(false);
  const esElUltimo = numero === pasos.length - 1;
  // A screen that has no link in the menu at this moment falls back to lighting the whole list.
  const senalado = document.querySelector(paso.senala) ?? document.querySelector('[data-recorrido=menu]');
  // If not even the list is found, everything is 0 and the light has no size.
  const { top = 0, left = 0, width = 0, height = 0, right = 0 } = senalado?.getBoundingClientRect() ?? {};
  // The dialog goes 20 pixels to the right of the element. In the lower half of the window it is
  // fixed by its bottom edge and grows upwards: with a height of 800 and an element of 40 at 700,
  // `bottom` is 60, level with the element's own lower edge.
  return (
    <Capa>
      <Portal>
        <div className={clases.velo}>
          <div className={clases.luz} style={{ top, left, width, height }} />
          <FocusTrap innerRef={globo}>
            <Stack
              role="dialog"
              aria-modal
              aria-label="Recorrido"
              className={`tarjeta ${clases.globo}`}
              gap="xs"
              style={{ left: right + 20, ...(top > alto / 2 ? { bottom: alto - top - height } : { top }) }}
            >
              <div aria-live="polite">
                <Text size="xs" c="dimmed">
                  {numero + 1} de {pasos.length}
                </Text>
                <Title order={2}>{paso.titulo}</Title>
                <Text size="sm" mt="0.25rem">
                  {paso.texto}
                </Text>
              </div>
              <Group justify="space-between">
                <Boton variant="subtle" tecla="Escape" onClick={terminar}>
                  Saltear
                </Boton>
                <Boton
                  variant="filled"
                  tecla="Enter"
                  data-autofocus
                  onClick={esElUltimo ? terminar : () => setNumero(numero + 1)}
                >
                  {esElUltimo ? 'Listo' : 'Seguir'}
                </Boton>
              </Group>
            </Stack>
          </FocusTrap>
        </div>
      </Portal>
    </Capa>
  );
}
