import { capaDeArriba, type Oyente, useOyente } from './capas.tsx';
import { seTecleoEn } from './escrito.ts';
import { hacerPorLetra, loVio } from './gesto.ts';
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

let ultimaLetra = Number.NEGATIVE_INFINITY;
let letraEnEspera:
  | { hacer: () => unknown; instante: number; reloj: ReturnType<typeof setTimeout> }
  | undefined;

window.addEventListener('keydown', (evento) => {
  if (evento.key === 'Shift') return;
  const nombre = nombreDe(evento);
  const esLetra = nombre.length === 1;
  const instante = evento.timeStamp;
  // One that was held back was judged when somebody pressed it.
  const puedeSerDelLector = esLetra && evento.isTrusted;
  const enRafaga = puedeSerDelLector && instante - ultimaLetra <= PAUSA_MAXIMA_MS;
  if (puedeSerDelLector) ultimaLetra = instante;
  resolverLetra(!enRafaga);
  if (enRafaga || evento.defaultPrevented || esDelFoco(nombre)) return;

  const oyente = buscar(nombre);
  const hacer = oyente?.oir[nombre];
  if (!hacer || (esLetra && !loVio(oyente.desde))) return;
  evento.preventDefault();
  // A key held down must not charge, confirm and start the next sale.
  if (evento.repeat && !/^(Arrow|Page)/.test(nombre)) return;
  if (!esLetra) hacer();
  // It may be the first of a code: the next key, or the lack of one, tells.
  else letraEnEspera = { hacer, instante, reloj: setTimeout(resolverLetra, PAUSA_MAXIMA_MS + 10, true) };
});

/** Does what the last letter is for, once it can't be the first of a code any more. */
export function resolverLetra(eraDeUnaPersona: boolean): void {
  const letra = letraEnEspera;
  letraEnEspera = undefined;
  clearTimeout(letra?.reloj);
  if (eraDeUnaPersona && letra) hacerPorLetra(letra.instante, letra.hacer);
}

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

/** What that key does now, where no field has the focus. */
export const atajoDe = (nombre: string) => buscar(nombre)?.oir[nombre] || undefined;

function buscar(nombre: string) {
  const arriba = capaDeArriba();
  return [...oyentes.filter((o) => o.capa === arriba), ...deTodasLasCapas].find((o) => o.oir[nombre]);
}
