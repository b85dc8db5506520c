import { LARGO_MINIMO, PAUSA_MAXIMA_MS } from './rafaga.ts';

/**
 * Some keys bring what the next ones are for once the service has answered. In the field that has the cursor until then,
 * those would mean something else: another article, say. So they wait, and are typed where they belong.
 */
export interface Espera {
  /** Whether what was asked for is still to come. */
  sigue(): boolean;
  /** Whether this key is for that. */
  retiene(evento: KeyboardEvent): boolean;
}

/** Any closer together, the keys would be taken for the reader's. */
const ENTRE_TECLAS_MS = PAUSA_MAXIMA_MS + 15;

const esperas = new Set<Espera>();
/** In their order, with what a scan or a touch between them does. */
let retenidas: (KeyboardEvent | (() => unknown))[] = [];
let escribiendo = false;

/** Gives the way to stop. */
export function retenerTeclas(espera: Espera): () => void {
  esperas.add(espera);
  return () => void esperas.delete(espera);
}

/** Whoever waited for them may have them now. */
export function soltarAdelantadas(): void {
  if (!escribiendo && retenidas.length > 0) escribir();
}

/** What came isn't what anybody had in mind who pressed these. Gives whether something was written with them. */
export function descartarAdelantadas(cuales: (tecla: KeyboardEvent) => boolean = () => true): boolean {
  const sobran = retenidas.filter(esTecla).filter(cuales);
  retenidas = retenidas.filter((una) => !esTecla(una) || !sobran.includes(una));
  return sobran.some(({ key }) => key.length === 1);
}

export const hayAdelantadas = () => escribiendo || retenidas.length > 0;

/** For what somebody scans, types or touches after them. */
export const trasLasAdelantadas = (...cuales: typeof retenidas) => void retenidas.push(...cuales);

const esTecla = (una: unknown): una is KeyboardEvent => una instanceof KeyboardEvent;

/** The latest, pressed so fast that they may turn out to be a code's. */
let enDuda: readonly KeyboardEvent[] = [];
let seSabe = 0;

/** It waits until the next one, or the lack of it, tells. */
export function dudarDe(tecla: KeyboardEvent, sigue: boolean): void {
  enDuda = sigue ? [...enDuda, tecla] : [tecla];
  seSabe = performance.now() + 2 * PAUSA_MAXIMA_MS;
}

/** They were a code's. Gives whether those that pass for a person's had been held, and so wrote nothing. */
export function olvidarDelLector(): boolean {
  const retuvo = enDuda.slice(0, LARGO_MINIMO).every((tecla) => retenidas.includes(tecla));
  retenidas = retenidas.filter((una) => !esTecla(una) || !enDuda.includes(una));
  return retuvo;
}

/** Sending a form, printing its ticket, any letter with Alt. Other keys with Ctrl or Alt are the browser's, or lead away. */
const esDeLaPagina = ({ key, ctrlKey, altKey }: KeyboardEvent) =>
  (ctrlKey && /^(Enter|[pg])$/i.test(key)) || (altKey && /^[a-z]$/i.test(key));

export function retener(evento: KeyboardEvent): void {
  const { key, repeat, ctrlKey, altKey, metaKey, isTrusted } = evento;
  const ajena = (ctrlKey || altKey || metaKey) && !esDeLaPagina(evento);
  if (!isTrusted || repeat || ajena || /^(Shift|Control|Alt|Meta|\w+Lock)$/.test(key)) return;
  if (!escribiendo && ![...esperas].some((una) => una.retiene(evento))) return;
  evento.preventDefault();
  evento.stopImmediatePropagation();
  // An accent comes with its letter.
  if (key !== 'Dead') retenidas.push(evento);
}

/** For one that needs an answer first: it is pressed again then, before those that came behind it. */
export function pulsarDespues(evento: KeyboardEvent): void {
  evento.preventDefault();
  evento.stopImmediatePropagation();
  retenidas.unshift(evento);
}

async function escribir(): Promise<void> {
  escribiendo = true;
  // One of them may ask for the next thing, which the others then wait for.
  const puede = () => retenidas.length > 0 && ![...esperas].some((una) => una.sigue());
  while (puede()) {
    // A scan waits as well: "+" does nothing until it is clear that no code begins with it.
    await new Promise((listo) => setTimeout(listo, ENTRE_TECLAS_MS));
    if (!puede()) break;
    const [una] = retenidas;
    if (esTecla(una) && enDuda.includes(una) && performance.now() < seSabe) continue;
    retenidas.shift();
    try {
      if (esTecla(una)) pulsar(una);
      else una?.();
    } catch (falla) {
      // Those behind it are still to be written.
      reportError(falla);
    }
  }
  escribiendo = false;
}

/** What is pressed with these. */
const SE_PULSAN: Readonly<Record<string, string>> = {
  Enter: 'button, a[href]',
  ' ': 'button, [type=checkbox], [type=radio]',
};

const pulsadas = new WeakMap<Event, number>();

/** Those that were held back are written closer together than somebody pressed them. */
export const cuandoSePulso = (tecla: KeyboardEvent) => pulsadas.get(tecla) ?? tecla.timeStamp;

/** Does what the browser would have done with it. */
function pulsar({ key, code, shiftKey, ctrlKey, altKey, timeStamp }: KeyboardEvent): void {
  const foco = document.activeElement ?? document.body;
  const como = { key, code, shiftKey, ctrlKey, altKey, bubbles: true, cancelable: true };
  const otra = new KeyboardEvent('keydown', como);
  pulsadas.set(otra, timeStamp);
  if (!foco.dispatchEvent(otra) || ctrlKey || altKey) return;
  if (foco instanceof HTMLElement && foco.matches(SE_PULSAN[key] ?? ':not(*)')) foco.click();
  else if (key.length === 1) escribirEn(foco, 'insertText', key);
  else if (key === 'Backspace') escribirEn(foco, 'delete');
  else if (key === 'Enter' && foco instanceof HTMLInputElement) foco.form?.requestSubmit();
  else if (key === 'Tab') pasarDeLargo(foco, shiftKey ? -1 : 1);
  // What only the browser can do, such as moving the caret, would leave the others in the wrong place.
  else if (!/^(Enter|Escape|F\d+)$/.test(key)) descartarAdelantadas();
}

/** Who watches what somebody types hears of it from the browser alone where they typed it themselves. */
function escribirEn(campo: Element, orden: string, letra?: string): void {
  campo.dispatchEvent(new InputEvent('beforeinput', { data: letra ?? null, bubbles: true }));
  document.execCommand(orden, false, letra);
}

const EN_EL_CAMINO =
  ':is(input, select, textarea, button, a[href], [tabindex]):not(:disabled, [tabindex="-1"])';

function pasarDeLargo(foco: Element, paso: number): void {
  const paradas = [...document.querySelectorAll(EN_EL_CAMINO)].filter(
    (parada) => parada.checkVisibility() && !parada.closest('[inert]'),
  );
  const destino = paradas[paradas.indexOf(foco) + paso];
  if (destino instanceof HTMLElement) destino.focus();
  if (destino instanceof HTMLInputElement) destino.select();
}
