import { type RefObject, useState } from 'react';
import { useAtajos } from './atajos.ts';
import { enLectura } from './enLectura.ts';

/**
 * What a field still asks it says by itself: `required`, or `data-ofrece` for what is offered once on the way and may
 * stay empty. Filled fields and those with neither stop nobody.
 */
type Campo = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;
/** Where somebody may write or choose. */
export const CAMPOS =
  'input:not(:disabled, [type=hidden], [type=file], [type=radio]:not(:checked), [tabindex="-1"]), textarea:enabled, select:enabled';
const QUE_PREGUNTAN = ':is(input, textarea, select):is([required], [data-ofrece]):enabled';

/** Where the cursor has been: offered, and not taken. */
const ofrecidos = new WeakSet<EventTarget>();
document.addEventListener('focusin', ({ target }) => target && ofrecidos.add(target));

const vacio = (campo: Campo) =>
  campo.validity.valueMissing ||
  campo.validity.patternMismatch ||
  campo.value.trim().length < Math.max(1, campo instanceof HTMLInputElement ? campo.minLength : 1);
const falta = (campo: Campo) => campo.required && vacio(campo);
const ofrece = (campo: Campo) =>
  'ofrece' in campo.dataset && !ofrecidos.has(campo) && (campo.type === 'radio' || campo.value === '');

/** In the order of the form. */
export function loQuePregunta(formulario: ParentNode): Campo[] {
  return [...formulario.querySelectorAll<Campo>(QUE_PREGUNTAN)].filter(
    (campo) => (falta(campo) || ofrece(campo)) && campo.checkVisibility(),
  );
}

/** Where the cursor starts. What is only offered doesn't take it from where the form says. */
export function dondeEmpieza(formulario: ParentNode): HTMLElement | undefined {
  const preguntan = loQuePregunta(formulario);
  const dice = preguntan.some(falta) ? null : formulario.querySelector<HTMLElement>('[data-autofocus]');
  return dice ?? preguntan[0];
}

document.addEventListener('keydown', ({ key, target, defaultPrevented }) => {
  if (key !== 'Enter' || !defaultPrevented || !(target instanceof HTMLInputElement)) return;
  if (target.ariaHasPopup === 'listbox') seguirTrasElegir(target);
});

/** In a finder Enter picks, which leaves nothing more to do there. With nothing marked in its open list, it picked none. */
export async function seguirTrasElegir(campo: HTMLInputElement): Promise<void> {
  // No longer than that: on a busy page, a timer would let the next keys into the same field.
  await enLectura();
  if (!campo.form || campo !== document.activeElement || campo.value === '') return;
  const eligio = campo.ariaExpanded !== 'true' || document.querySelector('[data-combobox-selected]');
  if (eligio) irALoQueSigue(campo.form);
}

/** Brings the cursor to what comes next of that, after where it is now. false when nothing is left. */
function irALoQueSigue(formulario: ParentNode): boolean {
  const foco = document.activeElement ?? document.body;
  const preguntan = loQuePregunta(formulario);
  const sigue = (campo: Campo) =>
    (foco.compareDocumentPosition(campo) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  const destino = preguntan.find(sigue) ?? preguntan.find(falta);
  destino?.focus();
  return destino !== undefined;
}

/** From a button that opened something: left there, the next Enter would open it again. */
export function seguirTras(boton: HTMLElement): void {
  boton.focus();
  const formulario = boton.matches('[type=button]') && boton.closest('form, [role=dialog]:not(:has(form))');
  if (!formulario || irALoQueSigue(formulario)) return;
  const antes = (campo: Campo) =>
    (boton.compareDocumentPosition(campo) & Node.DOCUMENT_POSITION_PRECEDING) !== 0 &&
    campo.checkVisibility();
  [...formulario.querySelectorAll<Campo>(CAMPOS)].findLast(antes)?.focus();
}

/**
 * The keys of every form: Enter goes on to what it still has to ask, and sends it when nothing is left; Ctrl+Enter sends
 * it at once. `faltan` names what is missing, once going there doesn't tell.
 */
export function useSeguir(marco: RefObject<HTMLElement | null>, mandar: (() => void) | undefined) {
  const [faltan, setFaltan] = useState<string[]>([]);

  function seguir(): void {
    const foco = document.activeElement;
    // An unreadable amount says by itself what is wrong with it.
    if (!marco.current || foco?.matches('[data-ilegible]')) return;
    const vacios = loQuePregunta(marco.current).filter(falta);
    const estaEnUno = vacios.some((campo) => campo === foco);
    setFaltan(estaEnUno ? vacios.map(nombreDe) : []);
    if (!estaEnUno && !irALoQueSigue(marco.current)) siDeja(mandar);
  }

  /** Also with the form's button: only what is missing holds it up, and not what is offered. */
  function mandarYa(comoSea = mandar): void {
    const vacios = marco.current ? loQuePregunta(marco.current).filter(falta) : [];
    setFaltan(vacios.map(nombreDe));
    vacios[0]?.focus();
    if (vacios.length === 0) siDeja(comoSea);
  }

  /** Its keys do nothing that its button refuses. */
  function siDeja(hacer = mandar): void {
    if (!marco.current?.querySelector('[type=submit]:disabled')) hacer?.();
  }

  useAtajos({ Enter: mandar && seguir, 'Ctrl+Enter': mandar && (() => mandarYa()) });
  return { faltan, mandarYa, alEscribir: () => setFaltan([]) };
}

/** Its label may end in a key. One among a few goes by the question that they answer. */
function nombreDe(campo: Campo): string {
  const grupo = campo.type === 'radio' && campo.closest('[role=radiogroup]')?.getAttribute('aria-labelledby');
  const titulo = grupo ? document.getElementById(grupo) : campo.labels?.[0];
  return (campo.getAttribute('aria-label') ?? titulo?.firstChild?.textContent ?? '').trim();
}
