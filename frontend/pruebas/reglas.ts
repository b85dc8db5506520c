import type { Formulario } from './formularios.ts';

/**
 * What every form holds to. Each rule finds the form newly opened, does with it what a person might do, and gives what
 * was wrong; it may leave it in any state.
 */
export const REGLAS: readonly ((formulario: Formulario) => Promise<string | undefined>)[] = [
  cursorDondeFalta,
  nadaSePierde,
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

/** Ctrl+Z in a field takes back what was done there, and whoever typed more than one answer is asked before losing it. */
async function nadaSePierde({ pagina, quieta }: Formulario): Promise<string | undefined> {
  const leer = async (cual?: number) => {
    await quieta();
    return pagina.evaluate(mirarTextos, cual);
  };
  let escritos = 0;
  const { valores } = await leer();
  for (let cual = 0; cual < valores.length && escritos < 2; cual += 1) {
    const antes = await leer(cual);
    await pagina.keyboard.insertText(antes.admite);
    const lleno = await leer();
    if (lleno.valores.length !== antes.valores.length) {
      // A search, that hides the others.
      await pagina.keyboard.press('Control+a');
      await pagina.keyboard.press('Delete');
      continue;
    }
    // One that fills or empties another is the same answer.
    if (lleno.valores.filter((valor, i) => valor !== antes.valores[i]).length !== 1) continue;
    await pagina.keyboard.press('Backspace');
    await pagina.keyboard.press('Control+z');
    if (`${(await leer()).valores}` !== `${lleno.valores}`) return `Ctrl+Z no devuelve «${antes.admite}»`;
    escritos += 1;
  }
  if (escritos < 2) return undefined;

  const escrito = await leer();
  await pagina.keyboard.press('Escape');
  await quieta();
  const pregunta = pagina.getByRole('dialog', { name: '¿Salir sin guardar?' });
  if ((await pregunta.count()) === 0) return 'Escape pierde lo escrito sin preguntar';
  await pagina.keyboard.press('Escape');
  return `${(await leer()).valores}` === `${escrito.valores}` ? undefined : 'la pregunta pierde lo escrito';
}

/** What the form's texts say. With a number, the cursor goes to that one. */
function mirarTextos(cual?: number) {
  const dialogo = [...document.querySelectorAll('[role=dialog]')].findLast((e) => !e.closest('[inert]'));
  const textos = [
    ...(dialogo?.querySelectorAll<HTMLInputElement>(
      'form :is(input, textarea):enabled:not([readonly], [aria-haspopup], [data-buscador])',
    ) ?? []),
  ].filter((campo) => campo.selectionStart !== null && campo.checkVisibility());
  const campo = cual === undefined ? undefined : textos[cual];
  campo?.focus();
  campo?.select();
  return {
    valores: textos.map(({ value }) => value),
    admite: campo?.placeholder === 'dd/mm/aaaa' ? '03/02/2026' : campo?.inputMode ? '7' : 'Zeta',
  };
}
