import { dudarDe, hayAdelantadas, olvidarDelLector, retener, trasLasAdelantadas } from './adelantadas.ts';
import { capaDeArriba, type Oyente, useOyente } from './capas.tsx';
import { agregarAlFormulario, nadieTecleoEn, seTecleoEn } from './escrito.ts';
import { crearRafaga, PAUSA_MAXIMA_MS } from './rafaga.ts';

type AlLeer = (codigo: string) => void;
type Campo = HTMLInputElement | HTMLTextAreaElement;

const oyentes: Oyente<AlLeer | null>[] = [];

/**
 * Takes the barcode reader's codes whatever has the focus, and leaves no trace of them in any field.
 * The uppermost listener gets the code: a dialog that doesn't listen leaves it to the screen below.
 */
export function useLector(alLeer: AlLeer | null): void {
  useOyente(oyentes, alLeer);
}

const elDeArriba = () => oyentes.filter((o) => o.oir).sort((a, b) => b.capa - a.capa)[0];

/** To whoever listens now. */
export const pasarCodigo = (codigo: string) => elDeArriba()?.oir?.(codigo);

const juzgar = crearRafaga();
/** How the fields were before the keys that may turn out to be a code. */
const tocados = new Map<Campo, Antes>();

interface Antes {
  valor: string;
  desde: number | null;
  hasta: number | null;
  tecleado: boolean;
}
/** Keys kept from the page; they are written after all if no Enter ends them. */
let retenido: KeyboardEvent[] = [];
let espera: ReturnType<typeof setTimeout> | undefined;

/** The other hand may press one of these in the middle of a code, which must stay whole. */
const NO_CORTAN = /^(Shift|F\d+)$/;

window.addEventListener('keydown', alPulsar, { capture: true });
window.addEventListener('keydown', retener, { capture: true });

function alPulsar(evento: KeyboardEvent): void {
  const { oir: alLeer, capa } = elDeArriba() ?? {};
  // What the page types itself was judged when somebody pressed it, and may come in the middle of a code.
  if (!evento.isTrusted) return;
  if (!alLeer || evento.repeat || evento.ctrlKey || evento.metaKey || NO_CORTAN.test(evento.key)) return;

  const veredicto = juzgar(evento.key, evento.timeStamp);
  clearTimeout(espera);
  if (veredicto.tipo === 'del lector' || veredicto.tipo === 'codigo') {
    evento.preventDefault();
    evento.stopImmediatePropagation();
  }
  if (veredicto.tipo === 'codigo') {
    retenido = [];
    // Otherwise what was written meanwhile is a person's.
    if (!olvidarDelLector()) for (const [campo, antes] of tocados) devolver(campo, antes);
    tocados.clear();
    if (capa === capaDeArriba()) agregarAlFormulario();
    alLeer(veredicto.codigo);
    return;
  }
  if (veredicto.tipo !== 'ajena') dudarDe(evento, veredicto.tipo !== 'primera');
  if (veredicto.tipo === 'del lector') {
    retenido.push(evento);
    espera = setTimeout(soltar, 2 * PAUSA_MAXIMA_MS);
    return;
  }
  soltar();
  if (veredicto.tipo !== 'dudosa') tocados.clear();
  if (veredicto.tipo !== 'ajena') recordarCampo();
}

export function campoConFoco(): Campo | undefined {
  const foco = document.activeElement;
  const esCampo = foco instanceof HTMLInputElement || foco instanceof HTMLTextAreaElement;
  // Check boxes and their kind have no caret.
  return esCampo && foco.selectionStart !== null ? foco : undefined;
}

function recordarCampo(): void {
  const campo = campoConFoco();
  if (!campo || tocados.has(campo)) return;
  const { value: valor, selectionStart: desde, selectionEnd: hasta } = campo;
  tocados.set(campo, { valor, desde, hasta, tecleado: seTecleoEn(campo) });
}

function soltar(): void {
  const teclas = retenido;
  retenido = [];
  if (hayAdelantadas()) {
    trasLasAdelantadas(...teclas);
  } else if (teclas.length > 0) {
    recordarCampo();
    document.execCommand('insertText', false, teclas.map(({ key }) => key).join(''));
  }
}

function devolver(campo: Campo, { valor, desde, hasta, tecleado }: Antes): void {
  if (!tecleado) nadieTecleoEn(campo);
  if (campo.value === valor) return;
  // Past React's own setter, or it wouldn't take the event as a change.
  Reflect.set(Object.getPrototypeOf(campo), 'value', valor, campo);
  campo.dispatchEvent(new Event('input', { bubbles: true }));
  campo.setSelectionRange(desde, hasta);
}
