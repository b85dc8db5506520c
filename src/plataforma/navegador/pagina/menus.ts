/** A browser lends nobody its menus, so the shell's are drawn over the page, out of reach of its styles. */
import type { ALaPagina, Menu, Renglon } from '../mensajes.ts';

const ESTILO = `
  [popover] {
    inset: auto; margin: 0; padding: 4px; border: 1px solid #8886; border-radius: 6px; cursor: default;
    font: 13px system-ui, sans-serif; background: Canvas; color: CanvasText; user-select: none;
  }
  [role=menu] { min-width: 150px; box-shadow: 0 4px 16px #0004 }
  [role=button] { top: -1px; left: 50%; translate: -50%; padding: 1px 10px; font-size: 11px; border-radius: 0 0 6px 6px }
  [role^=menuitem] { display: flex; justify-content: space-between; gap: 24px; padding: 5px 12px; border-radius: 4px }
  [aria-keyshortcuts]::after { content: attr(aria-keyshortcuts); opacity: 0.7 }
  [aria-checked=true] { font-weight: 700 }
  [aria-disabled=true] { color: GrayText }
  .activa { background: #3F3BD9; color: #FFF }
  hr { margin: 4px; border: 0; border-top: 1px solid #8886 }`;

/** Gives the listener of the shell's messages. `elegir` hears the place of the chosen line in its menu. */
export function prepararMenus(elegir: (menu: Menu, posicion: number) => void): (mensaje: ALaPagina) => void {
  // The script runs before the document has any content, so the host is only made here. `mostrar`
  // attaches it at first use, and again if the page has thrown it out.
  const anfitrion = document.createElement('tvl-menus');
  const sombra = anfitrion.attachShadow({ mode: 'open' });
  // A manual popover lies in the top layer, above whatever the page stacks, and doesn't close by
  // itself: the listeners further down do that.
  const lista = elemento('div', { role: 'menu', popover: 'manual' });
  const barra = elemento('div', { role: 'button', popover: 'manual' });
  sombra.append(elemento('style', { textContent: ESTILO }), barra, lista);
  let deLaBarra: Renglon[] = [];

  const estaAbierto = () => lista.matches(':popover-open');
  const cerrar = () => estaAbierto() && lista.hidePopover();
  const activa = () => lista.querySelector<HTMLElement>('.activa');
  const activar = (nueva?: Element) => {
    activa()?.classList.remove('activa');
    nueva?.classList.add('activa');
  };
  const mostrar = (panel: HTMLElement) => {
    if (!anfitrion.isConnected) document.documentElement.append(anfitrion);
    // With true it only opens, so a menu already showing stays open while its lines are replaced.
    panel.togglePopover(true);
  };

  function abrir(menu: Menu, renglones: Renglon[], x: number, y: number): void {
    // The position counts separators and disabled lines too, since the shell looks the choice up
    // in the same full list.
    lista.replaceChildren(
      ...renglones.map((renglon, posicion) => dibujar(renglon, () => elegir(menu, posicion))),
    );
    // Shown before it is placed, because a hidden popover measures zero. In a window 1000 wide, a
    // menu of 150 asked for at x = 950 goes to 850. If it is larger than the window, the 0 wins
    // and its start stays in view.
    mostrar(lista);
    lista.style.left = `${Math.max(0, Math.min(x, innerWidth - lista.offsetWidth))}px`;
    lista.style.top = `${Math.max(0, Math.min(y, innerHeight - lista.offsetHeight))}px`;
  }

  function dibujar(renglon: Renglon, alElegir: () => void): HTMLElement {
    if (renglon === 'separador') return elemento('hr', {});
    const { texto, habilitada = true, marcada, atajo } = renglon;
    // A line whose `marcada` is false is still one of a group to choose from; only undefined makes
    // it a plain item. A null takes the attribute away, so the styles that select it don't apply.
    const fila = elemento('div', {
      textContent: texto,
      role: marcada === undefined ? 'menuitem' : 'menuitemradio',
      ariaDisabled: String(!habilitada),
      ariaChecked: marcada?.toString() ?? null,
      ariaKeyShortcuts: atajo ? `Ctrl+Shift+${atajo}` : null,
    });
    // Without handlers it can't be lit or chosen by mouse, and `atenderTecla` leaves it out of the
    // lines that the arrows visit.
    if (!habilitada) return fila;
    fila.onpointerenter = () => activar(fila);
    fila.onclick = () => {
      cerrar();
      alElegir();
    };
    return fila;
  }

  /** Whether the key was the menus'. Any other closes them and goes on: it may be a reader's first digit. */
  function atenderTecla({ key, code, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
    // It compares the physical key, because Shift changes the character: with Ctrl+Shift+1 `key`
    // may be an exclamation mark while `code` is still Digit1. A line without a shortcut matches
    // no key. The menu needn't be open for this.
    const atajo = deLaBarra.findIndex((r) => r !== 'separador' && code === `Digit${r.atajo}`);
    if (atajo >= 0 && (ctrlKey || metaKey) && shiftKey) {
      elegir('barra', atajo);
      return true;
    }
    if (!estaAbierto()) return false;
    const filas = [...lista.querySelectorAll('[aria-disabled=false]')];
    const lugar = filas.findIndex((fila) => fila.matches('.activa'));
    if (key === 'ArrowDown') activar(filas[(lugar + 1) % filas.length]);
    else if (key === 'ArrowUp') activar(filas.at(Math.max(lugar, 0) - 1));
    else if (key === 'Enter') activa()?.click();
    else cerrar();
    return /^(ArrowDown|ArrowUp|Enter|Escape)$/.test(key);
  }

  const retener = (evento: Event) => {
    evento.preventDefault();
    evento.stopImmediatePropagation();
  };
  // In the capture phase and registered before the page's scripts, so a key that the menus use
  // never reaches the page.
  addEventListener('keydown', (tecla) => atenderTecla(tecla) && retener(tecla), true);
  // The field keeps its focus and its selection, and the page's panels see no click outside them.
  addEventListener('mousedown', (clic) => (clic.target === anfitrion ? retener(clic) : cerrar()), true);
  for (const evento of ['blur', 'resize', 'wheel']) addEventListener(evento, cerrar);
  barra.onclick = () => {
    const { left, bottom } = barra.getBoundingClientRect();
    // The press on the bar was held back above and didn't close the menu, so it is still open here
    // and a second click can close it.
    if (estaAbierto()) cerrar();
    else abrir('barra', deLaBarra, left, bottom);
  };

  return (mensaje) => {
    if (mensaje.tipo === 'contextual') abrir('contextual', mensaje.renglones, mensaje.x, mensaje.y);
    if (mensaje.tipo !== 'barra') return;
    // Kept for the shortcuts as well as for the click on the bar. A menu already open keeps its
    // old lines until it is opened again.
    deLaBarra = mensaje.renglones;
    barra.textContent = mensaje.nombre;
    mostrar(barra);
  };
}

/**
 * These are properties, not attributes, but role, popover and the aria ones are reflected as
 * attributes, which is what the styles select.
 */
function elemento(etiqueta: string, propiedades: Partial<HTMLElement>): HTMLElement {
  return Object.assign(document.createElement(etiqueta), propiedades);
}
