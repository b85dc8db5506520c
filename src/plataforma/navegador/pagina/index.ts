/** Runs in every page before the page's own scripts, and makes a browser's window behave as a program's. */
import { crearPuente, NOMBRE_PUENTE, type Sobre } from '../../../puente.ts';
import type { ClicDerecho } from '../../index.ts';
import { type AjustesPagina, type ALaPagina, type DeLaPagina, ENLACE } from '../mensajes.ts';
import { prepararMenus } from './menus.ts';

type Decir = (mensaje: DeLaPagina) => void;
type Oir = (oyente: (mensaje: ALaPagina) => void) => void;

/**
 * Wires the page to the shell: `decir` sends through the binding as JSON, `oir` hears the events
 * that the shell dispatches on the window. Each listener gets every kind of message and picks its
 * own by `tipo`.
 */
export function preparar({ puente, icono }: AjustesPagina): void {
  const enlace = Reflect.get(window, ENLACE);
  // The page's scripts run after this and find no binding to call. It comes before the check for
  // the top frame, so that inner frames lose it too.
  Reflect.deleteProperty(window, ENLACE);
  if (window !== top) return;
  const decir: Decir = (mensaje) => enlace(JSON.stringify(mensaje));
  const oir: Oir = (oyente) => addEventListener(ENLACE, (e) => e instanceof CustomEvent && oyente(e.detail));

  if (puente) ofrecerPuente(decir, oir);
  // Must come before the keydown handling below. Both listen on the window in the capture phase,
  // and a key that the menus take is stopped before it gets there.
  oir(prepararMenus((menu, posicion) => decir({ tipo: 'eleccion', menu, posicion })));
  oir((mensaje) => mensaje.tipo === 'titulo' && fijarTitulo(mensaje.titulo));
  addEventListener('focus', () => decir({ tipo: 'foco' }));
  addEventListener('DOMContentLoaded', () => icono && ponerIcono(icono));
  quedarse(decir);
  siNadieLoAtiende('keydown', (tecla) => esDelNavegador(tecla) && tecla.preventDefault());
  siNadieLoAtiende('contextmenu', (clic) => {
    clic.preventDefault();
    // The first node of the path is the innermost one, even inside an open shadow root, where
    // `target` would name just the host.
    decir({ tipo: 'clic', clic: describir(clic.composedPath()[0]), x: clic.clientX, y: clic.clientY });
  });
}

/**
 * Pairs questions with answers by number. The numbers start again with each page, so an answer
 * must reach the page that asked; one with an unknown number is ignored.
 */
function ofrecerPuente(decir: Decir, oir: Oir): void {
  const pendientes = new Map<number, (sobre: Sobre) => void>();
  let numero = 0;
  oir((mensaje) => {
    if (mensaje.tipo !== 'respuesta') return;
    pendientes.get(mensaje.numero)?.(mensaje.sobre);
    pendientes.delete(mensaje.numero);
  });
  const puente = crearPuente(
    (canal, argumentos) =>
      new Promise((listo) => {
        // Stored before the message leaves. The next line reads `numero` in the same turn, so it
        // still holds this question's number.
        pendientes.set(++numero, listo);
        decir({ tipo: 'peticion', numero, canal, argumentos });
      }),
    (factor) => decir({ tipo: 'letra', factor }),
  );
  Object.defineProperty(window, NOMBRE_PUENTE, { value: Object.freeze(puente), enumerable: true });
}

/** The shell closes any window that gets past this, and stops any request for another site. */
function quedarse(decir: Decir): void {
  // The page gets null, as from a blocked popup, and the shell decides what to do with the
  // address. A relative one is resolved against the page first.
  window.open = (direccion = '') => {
    decir({ tipo: 'ventana', direccion: URL.parse(direccion, location.href)?.href ?? '' });
    return null;
  };
  const desviarEnlace = (clic: MouseEvent) => {
    const enlace = clic.composedPath().find((nodo) => nodo instanceof HTMLAnchorElement);
    const aparte =
      enlace?.target === '_blank' || clic.button === 1 || clic.ctrlKey || clic.metaKey || clic.shiftKey;
    // A plain click on a link without `_blank` goes on in this window, and so does a download. A
    // middle click, or one with Ctrl, Cmd or Shift, is sent through `window.open` above.
    if (!enlace?.href || enlace.hasAttribute('download') || !aparte) return;
    clic.preventDefault();
    window.open(enlace.href);
  };
  siNadieLoAtiende('click', desviarEnlace);
  siNadieLoAtiende('auxclick', (clic) => clic.button === 1 && desviarEnlace(clic));
  // These addresses make no request that the shell could stop.
  navigation.addEventListener('navigate', (viaje) => {
    if (viaje.downloadRequest === null && !/^https?:/.test(viaje.destination.url)) viaje.preventDefault();
  });
  // A file dropped beside its place would be opened.
  for (const tipo of ['dragover', 'drop'] as const) {
    siNadieLoAtiende(
      tipo,
      (arrastre) => arrastre.dataTransfer?.types.includes('Files') && arrastre.preventDefault(),
    );
  }
}

/** Help, search, reload, new tab, zoom, back: everything but editing text and closing the window. */
function esDelNavegador({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  if (/^F\d+$/.test(key)) return !(altKey && key === 'F4');
  // Both at once are AltGr, which types the @ of a Spanish keyboard.
  if (altKey) return !ctrlKey && !/Mac/.test(navigator.platform) && /^(ArrowLeft|ArrowRight|Home)$/.test(key);
  // Shift+Escape opens the browser's own task manager.
  if (!ctrlKey && !metaKey) return shiftKey && key === 'Escape';
  if (shiftKey && key === 'Delete') return true;
  // Ctrl+R has a key of one character outside the list, so it is stopped; Ctrl+C is in the list
  // and stays. With Shift only V and Z stay. Longer names, such as ArrowLeft or Backspace, are
  // editing and pass.
  return key.length === 1 && !(shiftKey ? /[vz]/i : /[acvxyz]/i).test(key);
}

function describir(destino: EventTarget | undefined): ClicDerecho {
  const campo =
    destino instanceof HTMLInputElement || destino instanceof HTMLTextAreaElement ? destino : undefined;
  const editable = destino instanceof Element && destino.matches(':read-write');
  // Anything that isn't a password field counts as legible, plain text of the page included.
  // Likewise, select all is refused only in an empty field.
  const legible = campo?.type !== 'password';
  return {
    editable,
    seleccion: String(getSelection()),
    puede: { cut: legible, copy: legible, paste: true, selectAll: campo?.value !== '' },
  };
}

/** Runs after every listener of the page, wherever the event stops, unless one of them has dealt with it. */
function siNadieLoAtiende<T extends keyof WindowEventMap>(
  tipo: T,
  hacer: (evento: WindowEventMap[T]) => void,
): void {
  // Hears the event first, at the window in the capture phase, and then adds a listener to each
  // node on its path. Added last, it runs after those the page already had on that node.
  addEventListener(
    tipo,
    (evento) => {
      const fin = new AbortController();
      // The timer runs when the dispatch is over and removes all those listeners at once, so none
      // pile up from one event to the next.
      setTimeout(() => fin.abort());
      for (const nodo of evento.composedPath()) {
        const alPasar = (este: Event) => {
          // `cancelBubble` reads true once someone has called `stopPropagation`, which makes this
          // node the last the event reaches. Otherwise the window is the last.
          const ultimo = nodo === window || evento.cancelBubble;
          // A page's listener may dispatch another event of the same type meanwhile. That one has
          // listeners of its own, and without the comparison it would be handled twice.
          if (este === evento && ultimo && !evento.defaultPrevented) hacer(evento);
        };
        nodo.addEventListener(tipo, alPasar, { signal: fin.signal });
      }
    },
    true,
  );
}

let vigiaDelTitulo: MutationObserver | undefined;

function fijarTitulo(titulo: string): void {
  const reponer = () => {
    // Writing the title is itself a change that the observer sees. Without this check it would set
    // itself off without end.
    if (document.title !== titulo) document.title = titulo;
  };
  // An observer left from an earlier title would keep putting that one back.
  vigiaDelTitulo?.disconnect();
  vigiaDelTitulo = new MutationObserver(reponer);
  vigiaDelTitulo.observe(document.head, { subtree: true, childList: true, characterData: true });
  reponer();
}

function ponerIcono(href: string): void {
  // A page that brings its own icon keeps it. This runs once the document is parsed, so the page's
  // links are already there to be found.
  if (document.querySelector('link[rel~=icon]')) return;
  document.head.append(Object.assign(document.createElement('link'), { rel: 'icon', href }));
}
