import type { Formulario } from './formularios.ts';

/**
 * What every form holds to. Each rule finds the form newly opened, does with it what a person might do, and gives what
 * was wrong; it may leave it in any state.
 */
export const REGLAS: readonly ((formulario: Formulario) => Promise<string | undefined>)[] = [
  cursorDondeFalta,
];

/** The cursor starts in the first field that still has to be filled. */
async function cursorDondeFalta({ pagina }: Formulario): Promise<string | undefined> {
  const { foco, primero } = await pagina.evaluate(mirarCursor);
  return primero !== null && foco !== primero ? `empieza en «${foco}», y no en «${primero}»` : undefined;
}

function mirarCursor() {
  type Campo = HTMLInputElement;
  const dialogos = [...document.querySelectorAll('[role=dialog]')];
  const dialogo = dialogos.findLast((e) => !e.closest('[inert]'));
  const nombreDe = (e?: Element | null) =>
    e ? (e.getAttribute('aria-label') ?? (e as Campo).labels?.[0]?.textContent ?? e.tagName) : null;
  const pide = (e: Campo) => e.value.trim() === '' && (e.required || 'ofrece' in e.dataset);
  const foco = document.activeElement as Campo;
  return {
    /** Another one once this was sent. */
    cual: [dialogos.length, ...(dialogo?.querySelectorAll('h2, [type=submit]') ?? [])]
      .map((e) => (typeof e === 'number' ? e : e.textContent))
      .join(),
    texto: dialogo?.textContent,
    foco: nombreDe(foco),
    lugar: [...(dialogo?.querySelectorAll('*') ?? [])].indexOf(foco),
    falta: foco.required && foco.value.trim() === '',
    tipo:
      foco.tagName === 'SELECT'
        ? 'lista'
        : foco.ariaHasPopup
          ? 'buscador'
          : foco.placeholder === 'dd/mm/aaaa'
            ? 'fecha'
            : foco.inputMode === 'numeric'
              ? 'pin'
              : /decimal|tel/.test(foco.inputMode)
                ? 'numero'
                : 'texto',
    primero: nombreDe(
      [...(dialogo?.querySelectorAll<Campo>('form :is(input, textarea, select):enabled') ?? [])].find(pide),
    ),
  };
}
