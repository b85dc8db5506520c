import { useLayoutEffect } from 'react';
import { cuandoSePulso } from './adelantadas.ts';
import { atajoDe, resolverLetra } from './atajos.ts';
import { capaDeArriba } from './capas.tsx';
import { PARA_LEER_MS, porLetra } from './gesto.ts';
import { campoConFoco } from './lector.ts';
import { PAUSA_MAXIMA_MS } from './rafaga.ts';

/**
 * Letters that follow each other and that no field takes are a word, typed as if a search had the cursor: neither they
 * nor the Enter behind them choose anything. Where each of them is a key of what is on show, they were pressed as such.
 */

let letras = '';
/** What else was typed before them: "2*". */
let cifras = '';
let hayDeNadie = false;
let esPalabra = false;
let ultima = Number.NEGATIVE_INFINITY;
/** What lay on top before the first of them. */
let capa = 0;
let llevar: ((letras: string, cifras: string) => void) | undefined;

/** Where it is known what any word is for: from its second letter on, this brings it there. */
export function usePalabra(alEmpezar: NonNullable<typeof llevar>): void {
  useLayoutEffect(() => {
    llevar = alEmpezar;
    return () => {
      llevar = undefined;
    };
  });
}

// After the window's own listeners, some of which keep a key for later.
document.addEventListener('keydown', alPulsar, { capture: true });

function alPulsar(evento: KeyboardEvent): void {
  const { key, repeat, ctrlKey, altKey, metaKey } = evento;
  if (key === 'Shift' || repeat) return;
  const instante = cuandoSePulso(evento);
  const pausa = instante - ultima;
  ultima = instante;
  const esDelLector = pausa <= PAUSA_MAXIMA_MS;
  // The letter before may have brought the field that this one is for.
  if (!esDelLector) resolverLetra(true);
  const escribe = key.length === 1 && !ctrlKey && !altKey && !metaKey;
  const deNadie = (escribe || key === 'Enter') && !esDelLector && !tomaLetras();
  if (!deNadie || pausa > PARA_LEER_MS) {
    letras = '';
    esPalabra = false;
    capa = capaDeArriba();
  }
  if (!deNadie || key === 'Enter') cifras = '';
  if (!deNadie) return;

  if (escribe && /\p{L}/u.test(key)) {
    hayDeNadie = !atajoDe(key.toUpperCase()) || (hayDeNadie && letras !== '');
    letras += key;
    // A dialog over that one has letters of its own; and the same letter again goes on to the next choice.
    if (llevar && document.querySelectorAll('[role=dialog]').length === 1) {
      if (new Set(letras.toLowerCase()).size > 1) llevar(letras.slice(0, -1), cifras);
      return;
    }
    esPalabra = hayDeNadie && letras.length > 1;
  } else if (!esPalabra || !escribe) {
    letras = '';
    if (escribe) cifras += key;
  }
  if (!esPalabra) return;
  evento.preventDefault();
  evento.stopImmediatePropagation();
  // The first one may have opened it.
  if (capaDeArriba() > capa) atajoDe('Escape')?.();
}

function tomaLetras(): boolean {
  const campo = campoConFoco();
  // Behind an amount people write its unit.
  if (campo) return campo.inputMode !== 'decimal' || (letras === '' && campo.dataset.cede === undefined);
  return document.activeElement?.closest('select, [role=menu], [data-expanded]') != null;
}

/** After a letter, until it counts as the last one. */
const SOLA_MS = 300;
let termina: Promise<boolean> | undefined;

/** For what a letter changes at once: whether it turns out to be part of a word. */
export const esDeUnaPalabra = () => porLetra() && (termina ??= esperarElFinal());

async function esperarElFinal(): Promise<boolean> {
  do await new Promise((listo) => setTimeout(listo, SOLA_MS));
  while (performance.now() - ultima < SOLA_MS);
  termina = undefined;
  return esPalabra;
}
