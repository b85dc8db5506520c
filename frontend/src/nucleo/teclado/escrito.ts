/** What somebody typed or chose since a field came on show. It is watched here, so that no form has to count it. */

type Campo = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** What each field said before; null where a choice was made, which has no text to compare. */
const antes = new WeakMap<EventTarget, string | null>();
let tecleados = new WeakSet<EventTarget>();
/** What a form was given that stays in no field: articles picked or scanned into a list. */
const agregados = new WeakMap<Element, number>();

const esTexto = (campo: unknown): campo is HTMLInputElement | HTMLTextAreaElement =>
  campo instanceof HTMLTextAreaElement ||
  // Check boxes and their kind have no caret.
  (campo instanceof HTMLInputElement && campo.selectionStart !== null);

function recordar({ target }: Event): void {
  if (esTexto(target) && !antes.has(target)) antes.set(target, target.value);
}

document.addEventListener('beforeinput', (evento) => {
  recordar(evento);
  if (evento.target) tecleados.add(evento.target);
});
// One of its options may be chosen without typing.
document.addEventListener('focusin', (evento) => {
  if (evento.target instanceof Element && evento.target.matches('[aria-haspopup]')) recordar(evento);
});
document.addEventListener('change', ({ target }) => {
  if (target && !esTexto(target)) antes.set(target, null);
});

/** Since something was last offered to be undone, also when the field is empty by now. */
export const seTecleoEn = (campo: Element) => tecleados.has(campo);

/** What was typed before is part of what that undoes. */
export function ofrecerDeshacer(): void {
  tecleados = new WeakSet();
}

/** What loses what is typed in it when somebody leaves, the uppermost last. */
export const porGuardar = () => [...document.querySelectorAll('form, [data-por-guardar]')];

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
  for (const campo of formulario.querySelectorAll<Campo>('input:not([data-buscador]), textarea, select')) {
    const dejada = campo.type === 'radio' && !campo.matches(':checked');
    if (dejada || !antes.has(campo) || antes.get(campo) === campo.value) continue;
    cuantas += esTexto(campo) && campo.value.length > LARGO ? 2 : 1;
  }
  return cuantas;
}
