import { useEffect } from 'react';
import { capaDeArriba } from '@/nucleo/teclado/capas.tsx';
import { PAUSA_MAXIMA_MS } from '@/nucleo/teclado/rafaga.ts';
import { enOrden, hayTarea, pregunta, tareas } from './cola.ts';

/**
 * Some keys open a dialog when their turn comes, behind scans that the service is still answering. What is typed until
 * then is meant for that dialog: in the search box it would sell another article. So it waits, and is typed there.
 */

/** Whoever was kept waiting longer has stopped typing to look: they must see what they are asked, and what they type. */
export const DE_MEMORIA_MS = 2000;
/** Any closer together, the keys would be taken for the reader's. */
const ENTRE_TECLAS_MS = PAUSA_MAXIMA_MS + 15;

let esperadaDesde: number | undefined;
/** In their order, with what a scan or a touch between them does. */
let retenidas: (KeyboardEvent | (() => void))[] = [];
let escribiendo = false;

/** `enOrden`, for a key that opens a question. */
export function preguntarEnOrden(...[hacer, tipo]: Parameters<typeof enOrden>): void {
  esperadaDesde = performance.now();
  enOrden(hacer, tipo);
}

/** For the till's screen, while it is on show. `dialogo` is the one that the cashier opened. */
export function useAdelantadas(dialogo: unknown): void {
  useEffect(() => {
    if (dialogo) soltar();
  }, [dialogo]);
  useEffect(() => {
    olvidar();
    window.addEventListener('keydown', retener, { capture: true });
    const dejarDeMirar = [pregunta.escuchar(alPreguntar), tareas.escuchar(alQuedarLibre)];
    return () => {
      window.removeEventListener('keydown', retener, { capture: true });
      for (const dejar of dejarDeMirar) dejar();
      olvidar();
    };
  }, []);
}

function olvidar(): void {
  descartarAdelantadas();
  soltar();
}

/** What the next dialog asks isn't what anybody had in mind. */
export function descartarAdelantadas(): void {
  retenidas = retenidas.filter((una) => !esTecla(una));
}

/** They answer for what was scanned before them: what somebody scans or touches now comes after them. */
export function trasLasAdelantadas(hacer: () => void): void {
  const esperan = escribiendo || esperadaDesde !== undefined;
  // Whoever goes on with the next article isn't looking yet.
  if (esDeMemoria()) esperadaDesde = performance.now();
  if (esperan && window.event?.isTrusted) retenidas.push(hacer);
  else hacer();
}

const esTecla = (una: unknown) => una instanceof KeyboardEvent;

const esDeMemoria = () => esperadaDesde !== undefined && performance.now() - esperadaDesde <= DE_MEMORIA_MS;

/** Printing the ticket, or sending it: its buttons come with the registered sale. */
const esDelTicket = ({ key, ctrlKey, altKey }: KeyboardEvent) =>
  (ctrlKey && /^[pg]$/i.test(key)) || (altKey && /^w$/i.test(key));

function retener(evento: KeyboardEvent): void {
  const { key, repeat, ctrlKey, altKey, metaKey, isTrusted } = evento;
  const delTicket = esDelTicket(evento);
  if (delTicket && hayTarea('cobro') && capaDeArriba() === 0) esperadaDesde ??= performance.now();
  const esperan = escribiendo || (esDeMemoria() && capaDeArriba() === 0);
  const suelta = /^(Shift|Control|Alt|Meta)$/.test(key) || ((ctrlKey || altKey || metaKey) && !delTicket);
  if (!esperan || !isTrusted || repeat || suelta) return;
  evento.preventDefault();
  evento.stopImmediatePropagation();
  retenidas.push(evento);
}

function alPreguntar(): void {
  if (!pregunta.leer().dialogo) return;
  // A scan's own question came first, and nobody had that answer in mind.
  if (esperadaDesde !== undefined && tareas.leer()[0]?.tipo === 'entrada') descartarAdelantadas();
  soltar();
}

function alQuedarLibre(): void {
  if (tareas.leer().length === 0) soltar();
}

function soltar(): void {
  if (esperadaDesde === undefined) return;
  if (!esDeMemoria()) descartarAdelantadas();
  esperadaDesde = undefined;
  if (!escribiendo && retenidas.length > 0) escribir();
}

async function escribir(): Promise<void> {
  escribiendo = true;
  let anterior = Number.NEGATIVE_INFINITY;
  // One of them may open the next dialog, which the others then wait for.
  while (retenidas.length > 0 && esperadaDesde === undefined) {
    if (esTecla(retenidas[0])) await new Promise((listo) => setTimeout(listo, ENTRE_TECLAS_MS));
    const una = retenidas.shift();
    if (!esTecla(una)) {
      una?.();
      continue;
    }
    // The reader's first keys pass for a person's until the rest have come.
    const siguiente = retenidas.find(esTecla)?.timeStamp ?? Number.POSITIVE_INFINITY;
    const cerca = Math.min(una.timeStamp - anterior, siguiente - una.timeStamp);
    if (cerca > PAUSA_MAXIMA_MS) pulsar(una);
    anterior = una.timeStamp;
  }
  escribiendo = false;
}

/** Does what the browser would have done with it. */
function pulsar({ key, code, shiftKey, ctrlKey, altKey }: KeyboardEvent): void {
  const foco = document.activeElement ?? document.body;
  const como = { key, code, shiftKey, ctrlKey, altKey, bubbles: true, cancelable: true };
  if (!foco.dispatchEvent(new KeyboardEvent('keydown', como)) || ctrlKey || altKey) return;
  if (key.length === 1) document.execCommand('insertText', false, key);
  else if (key === 'Backspace') document.execCommand('delete');
  else if (key === 'Enter' && foco instanceof HTMLInputElement) foco.form?.requestSubmit();
  else if (key === 'Enter' && foco instanceof HTMLButtonElement) foco.click();
  // What only the browser can do, such as Tab, would leave the others in the wrong field.
  else if (!/^(Enter|Escape|F\d+)$/.test(key)) retenidas = [];
}
