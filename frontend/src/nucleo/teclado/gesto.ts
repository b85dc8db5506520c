import { flushSync } from 'react-dom';

/**
 * Keys of one kind that are pressed without a pause to read are one gesture: all of them are meant for what was on show
 * at the first. The instants are those of the keys and not of their handling, so a busy page judges them the same.
 */
export const PARA_LEER_MS = 500;

/** Where people type ahead, since what comes next is always the same. */
const DE_MEMORIA = '[data-de-memoria]';

let clase = '';
let empezo = 0;
let ultima = 0;
/** When something else came on show, and when it was something that nobody knows by heart. */
let cambio = Number.NEGATIVE_INFINITY;
let novedad = Number.NEGATIVE_INFINITY;
let deLaLetra: number | undefined;

/** What a key brings was there for the next one, however long the page took to draw it. */
export const ahora = () =>
  deLaLetra ?? (window.event instanceof UIEvent ? window.event.timeStamp : performance.now());

export function cambioLoQueSeVe(): void {
  cambio = ahora();
}

/** Also for who types ahead: it isn't what usually comes there. */
export function hayQueLeer(): void {
  novedad = ahora();
}

/** Whether nobody could have meant a key that was pressed then for what is on show now. */
export const huboNovedad = (desde: number) => novedad >= desde;

/** Whether the letters being typed may be for what came on show then. */
export const loVio = (desde: number) => empezo >= Math.max(desde, cambio) || deMemoria();

const esParaLoQueSeVe = () => empezo > novedad && (empezo > cambio || deMemoria());

const deMemoria = () => document.querySelector(DE_MEMORIA) !== null;

const seEscriben = (...clases: readonly string[]) =>
  clases.every((una) => una === 'letra' || una === 'Enter');

export const porLetra = () => deLaLetra !== undefined;

/** A letter acts a moment after it was pressed. */
export function hacerPorLetra(instante: number, hacer: () => unknown): void {
  clase = '';
  deLaLetra = instante;
  try {
    // Drawn at once: an Enter that comes right behind it must find what it chose.
    flushSync(hacer);
  } finally {
    deLaLetra = undefined;
  }
}

document.addEventListener('pointerdown', () => void (clase = ''), { capture: true });

// Forms and buttons take Enter by themselves. What is a reader's never gets here.
document.addEventListener(
  'keydown',
  (evento) => {
    const { key, repeat, timeStamp, target, isTrusted } = evento;
    if (key === 'Shift') return;
    const suya = key.length === 1 ? 'letra' : key;
    const pausa = timeStamp - Math.max(ultima, cambio, novedad);
    // One that was held back is older than that: nobody looked before it.
    const leyo = isTrusted && pausa > PARA_LEER_MS;
    // "d" and Enter are typed as one, also ahead of what comes unexpected.
    const deCorrido =
      isTrusted &&
      !(target instanceof HTMLInputElement) &&
      seEscriben(suya, clase) &&
      timeStamp - novedad <= PARA_LEER_MS;
    if (leyo || (suya !== clase && !deCorrido)) empezo = timeStamp;
    clase = suya;
    ultima = timeStamp;
    if (key !== 'Enter' || target instanceof HTMLTextAreaElement) return;
    if (!repeat && esParaLoQueSeVe()) return;
    evento.preventDefault();
    evento.stopImmediatePropagation();
  },
  { capture: true },
);
