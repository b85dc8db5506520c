import { useWindowEvent } from '@mantine/hooks';
import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { resolverLetra } from '@/nucleo/teclado/atajos.ts';
import { campoConFoco } from '@/nucleo/teclado/lector.ts';
import { PAUSA_MAXIMA_MS } from '@/nucleo/teclado/rafaga.ts';

/** Whoever picks a way to pay by its letter looks at it before the next key. */
const ENTRE_LETRAS_MS = 500;

/**
 * The letters of a question are its choices, and those of a name that somebody types without looking are not: Enter
 * would charge the sale without that article. The question gives way, and the name goes on in the search box.
 */
export function useCederALaPalabra(alCeder: () => void): void {
  const escrito = useRef({ letras: '', ultima: Number.NEGATIVE_INFINITY });
  useWindowEvent(
    'keydown',
    ({ key, timeStamp, repeat, ctrlKey, altKey, metaKey }) => {
      if (!/^\p{L}$/u.test(key) || repeat || ctrlKey || altKey || metaKey) return;
      const pausa = timeStamp - escrito.current.ultima;
      // The letter before may have brought the field that this one is for.
      if (pausa > PAUSA_MAXIMA_MS) resolverLetra(true);
      if (tomaLetras()) return;
      const letras = pausa <= ENTRE_LETRAS_MS ? escrito.current.letras : '';
      escrito.current = { letras: letras + key, ultima: timeStamp };
      // The same letter again goes on to the next choice, and the reader's keys are no name.
      if (pausa <= PAUSA_MAXIMA_MS || new Set((letras + key).toLowerCase()).size < 2) return;
      flushSync(alCeder);
      document.querySelector<HTMLElement>('main [data-buscador]')?.focus();
      // This key itself still follows.
      document.execCommand('insertText', false, letras);
    },
    { capture: true },
  );
}

/** As against a field for an amount. What lies over the question has letters of its own. */
const tomaLetras = () =>
  document.querySelectorAll('[role=dialog]').length > 1 ||
  (document.activeElement?.matches('select') ?? false) ||
  (campoConFoco()?.matches(':not([inputmode=decimal])') ?? false);
