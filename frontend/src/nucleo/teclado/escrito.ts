/** What somebody typed or chose since a field came on show. It is watched here, so that no form has to count it. */

type Campo = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** What loses what is typed in it when somebody leaves. */
const POR_GUARDAR = 'form, [data-por-guardar]';

/**
 * Of each of those, what its fields said before somebody changed them, also of those that a search has hidden since;
 * null where a choice was made, which has no text to compare.
 */
const cambiados = new WeakMap<Element, Map<Campo, string | null>>();
/** And what it was given that stays in no field: articles picked or scanned into a list. */
const agregados = new WeakMap<Element, number>();
let tecleados = new WeakSet<EventTarget>();
let ultimaTecla = Number.NEGATIVE_INFINITY;

const esCampo = (quien: unknown): quien is Campo =>
  quien instanceof HTMLInputElement ||
  quien instanceof HTMLTextAreaElement ||
  quien instanceof HTMLSelectElement;
// Check boxes and their kind have no caret.
const esTexto = (campo: Campo) => 'selectionStart' in campo && campo.selectionStart !== null;

function recordar({ target, type }: Event): void {
  // What is searched for is no answer, and a text says so once more when it is left.
  if (!esCampo(target) || 'buscador' in target.dataset || (type === 'change' && esTexto(target))) return;
  const formulario = target.closest(POR_GUARDAR);
  if (!formulario) return;
  const suyos = cambiados.get(formulario) ?? new Map<Campo, string | null>();
  if (!suyos.has(target)) suyos.set(target, esTexto(target) ? target.value : null);
  cambiados.set(formulario, suyos);
}

document.addEventListener('change', recordar);
document.addEventListener('beforeinput', (evento) => {
  recordar(evento);
  ultimaTecla = evento.timeStamp;
  if (evento.target) tecleados.add(evento.target);
});
// One of its options may be chosen without typing.
document.addEventListener('focusin', (evento) => {
  if (evento.target instanceof Element && evento.target.matches('[aria-haspopup]')) recordar(evento);
});

/** Since something was last offered to be undone, also when the field is empty by now. */
export const seTecleoEn = (campo: Element) => tecleados.has(campo);

export const seTecleoDesde = (instante: number) => ultimaTecla > instante;

/** The keys were the reader's. */
export const nadieTecleoEn = (campo: Element) => void tecleados.delete(campo);

/** What was typed before is part of what that undoes. */
export function ofrecerDeshacer(): void {
  tecleados = new WeakSet();
}

/** All that is open, the uppermost last. */
export const porGuardar = () => [...document.querySelectorAll(POR_GUARDAR)];

/** In the form on top, if there is one. */
export function agregarAlFormulario(cuantas = 1): void {
  const formulario = porGuardar().at(-1);
  if (formulario) agregados.set(formulario, (agregados.get(formulario) ?? 0) + cuantas);
}

/** A text longer than this took more than one answer's work. */
const LARGO = 80;

/** How many answers would be lost with it. */
export function respuestasDe(formulario: Element): number {
  let cuantas = agregados.get(formulario) ?? 0;
  for (const [campo, antes] of cambiados.get(formulario) ?? []) {
    const dejada = campo.type === 'radio' && !campo.matches(':checked');
    if (!dejada && campo.value !== antes) cuantas += esTexto(campo) && campo.value.length > LARGO ? 2 : 1;
  }
  return cuantas;
}
