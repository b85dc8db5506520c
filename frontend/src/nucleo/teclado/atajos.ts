import { flushSync } from 'react-dom';
import { aLaVistaDesde, capaDeArriba, type Oyente, useOyente } from './capas.tsx';
import { seTecleoEn } from './escrito.ts';
import { campoConFoco } from './lector.ts';
import { PAUSA_MAXIMA_MS } from './rafaga.ts';

/** By the name on the key: "F2", "Ctrl+K", "Alt+1", "Shift+Delete", "Escape", "+", "E". */
type Atajos = Readonly<Record<string, (() => unknown) | false | null | undefined>>;

const oyentes: Oyente<Atajos>[] = [];
const deTodasLasCapas: Oyente<Atajos>[] = [];

/**
 * Keys that work while the component is on show and no dialog lies over it. Keys that write or edit are left to the
 * field that has the focus, Enter to the button that has it, and nothing that a barcode reader types counts.
 * A field leaves to the page the keys that it names in `data-cede`.
 */
export function useAtajos(atajos: Atajos, { siempre = false } = {}): void {
  useOyente(siempre ? deTodasLasCapas : oyentes, atajos);
}

const DEL_CAMPO = /^(.|(Ctrl\+)?(Shift\+)?(Backspace|Delete|Home|End|Arrow(Left|Right))|Ctrl\+[ACVXZY])$/;
const CON_SU_ENTER = 'button, a[href], textarea, summary, [role=menuitem]';
const CON_SUS_TECLAS = '[role=menu], [data-expanded]';
/** In a list of options. */
const ELIGEN = /^(.|Home|End|(Arrow|Page)\w+)$/;

/** Where people type ahead, since what comes next is always the same. */
const DE_MEMORIA = '[data-de-memoria]';

let ultimaLetra = Number.NEGATIVE_INFINITY;
/** Letters that do nothing are a text, with those that follow. */
let enTexto = false;
let textoDesde = 0;
/** What a letter brought at once was expected, however soon the next one came. */
let previstoHasta = Number.NEGATIVE_INFINITY;
let letraEnEspera: { reloj: ReturnType<typeof setTimeout>; hacer: () => unknown } | undefined;

/** Sooner than this nobody has read what came on show: an Enter that was already on its way isn't meant for it. */
export const PARA_LEER_MS = 600;
/** Two Enters closer than this are one that was pressed twice. */
const DOBLE_MS = 250;

let teclaAnterior = '';
let sinLeerHasta = Number.NEGATIVE_INFINITY;
let dobleHasta = Number.NEGATIVE_INFINITY;
let inesperadoHasta = Number.NEGATIVE_INFINITY;

/** An Enter brought a question, or the service's answer to a form. */
export function hayQueLeer(): void {
  sinLeerHasta = performance.now() + PARA_LEER_MS;
}

/** It brought another question than the one that people answer without looking. */
export function nadieLoEsperaba(): void {
  hayQueLeer();
  inesperadoHasta = sinLeerHasta;
}

/** An Enter sent a form, which may be gone by now. */
export function seMando(): void {
  dobleHasta = performance.now() + DOBLE_MS;
}

// Forms and buttons take Enter by themselves: held down, or pressed again by somebody who waits, it would answer one
// question after another.
window.addEventListener(
  'keydown',
  (evento) => {
    const { key, repeat, timeStamp, target } = evento;
    const otraVez = teclaAnterior === key;
    teclaAnterior = key;
    if (key !== 'Enter' || target instanceof HTMLTextAreaElement) return;
    const sinLeer = timeStamp < sinLeerHasta && document.querySelector('form, [role=dialog]');
    const deMemoria = timeStamp >= inesperadoHasta && document.querySelector(DE_MEMORIA);
    const deMas = otraVez && !deMemoria && (sinLeer || timeStamp < dobleHasta);
    if (!repeat && !deMas) return;
    evento.preventDefault();
    evento.stopImmediatePropagation();
  },
  { capture: true },
);

window.addEventListener('keydown', (evento) => {
  if (evento.key === 'Shift') return;
  const nombre = nombreDe(evento);
  const esLetra = nombre.length === 1;
  const pausa = evento.timeStamp - ultimaLetra;
  const enRafaga = esLetra && pausa <= PAUSA_MAXIMA_MS;
  if (!enTexto || pausa > PARA_LEER_MS) textoDesde = evento.timeStamp;
  enTexto = esLetra;
  if (esLetra) ultimaLetra = evento.timeStamp;
  resolverLetra(!enRafaga);
  if (enRafaga || evento.defaultPrevented || esDelFoco(nombre)) return;

  const oyente = buscar(nombre);
  const hacer = oyente?.oir[nombre];
  if (!hacer || (esLetra && llegoDespues(oyente))) return;
  enTexto = false;
  evento.preventDefault();
  // A key held down must not charge, confirm and start the next sale.
  if (evento.repeat && !/^(Arrow|Page)/.test(nombre)) return;
  if (!esLetra) hacer();
  // It may be the first of a code: the next key, or the lack of one, tells.
  else letraEnEspera = { hacer, reloj: setTimeout(resolverLetra, PAUSA_MAXIMA_MS + 10, true) };
});

/** Does what the last letter is for, once it can't be the first of a code any more. */
export function resolverLetra(eraDeUnaPersona: boolean): void {
  const letra = letraEnEspera;
  letraEnEspera = undefined;
  clearTimeout(letra?.reloj);
  // Drawn at once: an Enter that comes right behind it must find what it chose.
  if (!eraDeUnaPersona || !letra) return;
  flushSync(letra.hacer);
  previstoHasta = performance.now();
}

/** It came on show while the letter, or the text that it is part of, was typed for something else. */
const llegoDespues = (oyente: Oyente<Atajos>) =>
  aLaVistaDesde(oyente) > Math.max(textoDesde, previstoHasta) && !document.querySelector(DE_MEMORIA);

function nombreDe({ key = '', ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): string {
  const esLetra = key.length === 1;
  return [
    (ctrlKey || metaKey) && 'Ctrl',
    altKey && 'Alt',
    shiftKey && !esLetra && 'Shift',
    esLetra ? key.toUpperCase() : key,
  ]
    .filter(Boolean)
    .join('+');
}

function esDelFoco(nombre: string): boolean {
  const foco = document.activeElement;
  if (nombre === 'Enter') return foco?.matches(CON_SU_ENTER) ?? false;
  if (foco?.closest(CON_SUS_TECLAS) && !/^(F\d|Ctrl|Alt)/.test(nombre)) return true;
  if (foco instanceof HTMLSelectElement && ELIGEN.test(nombre)) return true;
  const campo = campoConFoco();
  if (nombre === 'Ctrl+Z' && campo && seTecleoEn(campo)) return true;
  if (nombre === 'Ctrl+Z' && foco?.matches('[data-buscador]')) return false;
  // An empty field has nothing to move over or delete.
  if (campo?.dataset.cede?.includes(nombre)) return false;
  const escribe = nombre.length === 1 || nombre === 'Ctrl+V';
  return campo !== undefined && DEL_CAMPO.test(nombre) && (escribe || campo.value !== '');
}

function buscar(nombre: string) {
  const arriba = capaDeArriba();
  return [...oyentes.filter((o) => o.capa === arriba), ...deTodasLasCapas].find((o) => o.oir[nombre]);
}
