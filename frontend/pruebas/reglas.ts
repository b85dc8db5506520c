import type { Page } from 'playwright-core';
import type { Formulario } from './formularios.ts';

/**
 * What every form holds to. Each rule finds the form newly opened, does with it what a person might do, and gives what
 * was wrong; it may leave it in any state.
 */
const REGLAS: readonly Regla[] = [
  // A search leaves the form as it was.
  async (formulario) => (await buscarEnVanoSigue(formulario)) ?? nadaSePierde(formulario),
  enterSigueHastaMandar,
];

/** What sends nothing has only its searches. */
export const reglasDe = ({ seManda }: Formulario) => (seManda ? REGLAS : [buscarEnVanoSigue]);

type Regla = (formulario: Formulario) => Promise<string | undefined>;

/**
 * The cursor starts in the first field that still has to be filled, or else where the form says. From there Enter goes
 * through all of them, or says that one is missing, and then sends what the service takes: once, also where it is
 * pressed twice, and nothing while the button is off.
 */
async function enterSigueHastaMandar(formulario: Formulario): Promise<string | undefined> {
  const { foco, primero } = await formulario.pagina.evaluate(mirarCursor);
  if (primero !== null && foco !== primero) return `empieza en «${foco}», y no en «${primero}»`;
  return mandarConEnter(formulario);
}

/** Before an Enter counts as one that does nothing, on a busy machine too. */
const PACIENCIA_MS = 10_000;

export async function mandarConEnter({
  pagina,
  quieta,
  rechazos,
  mandados,
}: Pick<Formulario, 'pagina' | 'quieta' | 'rechazos' | 'mandados'>): Promise<string | undefined> {
  for (let veces = 0; veces < 40; veces += 1) {
    const antes = await pagina.evaluate(mirarCursor);
    if (antes.falta && antes.avisado) {
      // On a busy machine, an Enter for the last form may come here. Another one would change nothing.
      await completar({ pagina, quieta }, antes);
      continue;
    }
    const igual = (otro: typeof antes) => JSON.stringify(otro) === JSON.stringify(antes);
    mandados.length = 0;
    // Without it this Enter would be one more of the last, and not for what came since.
    await pagina.keyboard.press('Control');
    await pagina.keyboard.press('Enter');
    if (antes.completo) await pagina.keyboard.press('Enter');
    await quieta();
    const repetido = mandados.find((pedido, i) => mandados.indexOf(pedido) < i);
    if (repetido) return `dos Enter mandan dos veces ${repetido}`;
    let ahora = await pagina.evaluate(mirarCursor);
    if (antes.completo && igual(ahora)) {
      // In a list that marks, the second one took the mark off again.
      await pagina.keyboard.press('Control');
      await pagina.keyboard.press('Enter');
      await quieta();
      ahora = await pagina.evaluate(mirarCursor);
    }
    // What it does may only be on its way: nothing tells of a program that is being opened.
    for (const desde = performance.now(); igual(ahora) && rechazos.length === 0; ) {
      if (performance.now() - desde > PACIENCIA_MS) break;
      await quieta();
      ahora = await pagina.evaluate(mirarCursor);
    }
    if (antes.apagado && ahora.cual !== antes.cual) return `Enter hace lo que «${antes.boton}» no deja`;
    if (ahora.cual !== antes.cual)
      return ahora.vuelveAAbrir ? `queda en «${ahora.foco}», que otro Enter vuelve a abrir` : undefined;
    if (rechazos.length > 0) {
      // What isn't there any more was taken back with another form, and nobody here knows the rescue code.
      const motivo = rechazos.find((rechazo) => !/^404|no está conectada|código de rescate/.test(rechazo));
      return motivo && `manda lo que el servicio rechaza: ${motivo}`;
    }
    if (igual(ahora)) return `Enter no hace nada en «${antes.foco}»`;
    if (ahora.falta) await completar({ pagina, quieta }, ahora);
    // In a list it marks one row after another.
    else if (ahora.lugar === antes.lugar) return undefined;
  }
  return 'Enter no termina nunca';
}

/** As somebody would who only wants to get on. */
async function completar(
  { pagina, quieta }: Pick<Formulario, 'pagina' | 'quieta'>,
  { tipo, ejemplo }: { tipo: string; ejemplo: string },
): Promise<void> {
  const escrito = { fecha: '31/12', numero: '5', pin: '1234', buscador: 'ma' }[tipo] ?? (ejemplo || 'Ana ');
  if (tipo !== 'lista' && tipo !== 'opcion') await pagina.keyboard.insertText(escrito);
  await quieta();
  const elegir = { lista: ['ArrowDown'], opcion: ['Space'], buscador: ['ArrowDown', 'Enter'] }[tipo] ?? [];
  for (const tecla of elegir) await pagina.keyboard.press(tecla);
  await quieta();
}

function mirarCursor() {
  type Campo = HTMLInputElement;
  const dialogos = [...document.querySelectorAll('[role=dialog], main:has(> form)')];
  const dialogo = dialogos.findLast((e) => !e.closest('[inert]'));
  const nombreDe = (e?: Element | null) =>
    e ? (e.getAttribute('aria-label') ?? (e as Campo).labels?.[0]?.textContent ?? e.tagName) : null;
  const falta = ({ required, validity, value }: Campo) =>
    required && (validity.valueMissing || validity.patternMismatch || value.trim() === '');
  const ofrece = (e: Campo) => 'ofrece' in e.dataset && (e.type === 'radio' || e.value === '');
  const campos = [...(dialogo?.querySelectorAll<Campo>('form :is(input, textarea, select):enabled') ?? [])];
  const enviar = dialogo?.querySelector<HTMLButtonElement>('[type=submit]');
  const foco = document.activeElement as Campo;
  const tipos = {
    lista: 'select',
    opcion: '[type=radio]',
    buscador: '[aria-haspopup]',
    fecha: '[placeholder="dd/mm/aaaa"]',
    pin: ':is([inputmode=numeric], [inputmode=none]):not([placeholder])',
    numero: '[inputmode=decimal]',
  };
  return {
    /** Another one once this was sent. */
    cual: [dialogos.length, dialogo?.querySelector('h1, h2')?.textContent, enviar?.textContent].join(),
    boton: enviar?.textContent,
    apagado: enviar?.disabled === true && !enviar.matches('[data-loading]'),
    /** The next Enter sends it. */
    completo: !campos.some((campo) => falta(campo) || ofrece(campo)),
    texto: dialogo?.textContent,
    foco: nombreDe(foco),
    lugar: [...(dialogo?.querySelectorAll('*') ?? [])].indexOf(foco),
    falta: falta(foco),
    avisado: dialogo?.textContent.includes('Falta completar:'),
    tipo: Object.entries(tipos).find(([, selector]) => foco.matches(selector))?.[0] ?? 'texto',
    ejemplo: foco.placeholder,
    primero: nombreDe(
      (!campos.some(falta) && dialogo?.querySelector('[data-autofocus]')) ||
        campos.find((campo) => falta(campo) || ofrece(campo)),
    ),
    vuelveAAbrir: foco.matches('form button[type=button]'),
  };
}

const EN_VANO = 'Zqxwvk';

/**
 * Whoever looks for what isn't there is offered a way on: to add it, or advice. What Enter adds starts with what was
 * typed.
 */
async function buscarEnVanoSigue(formulario: Formulario): Promise<string | undefined> {
  const { pagina, quieta, abrir, vistos } = formulario;
  for (let cual = 0; ; cual += 1) {
    const campo = await pagina.evaluate(irALaBusqueda, cual);
    if (campo === undefined) return undefined;
    await pagina.keyboard.insertText(EN_VANO);
    let dice: ReturnType<typeof leerHallazgo>;
    const desde = performance.now();
    do {
      await quieta();
      dice = await pagina.evaluate(leerHallazgo);
    } while (dice === undefined && performance.now() - desde < PACIENCIA_MS);
    if (dice === undefined) return `«${campo}» no busca`;
    if (dice.termina) return `lo que «${campo}» no encuentra termina ahí`;
    if (dice.ofrece && !vistos.has(dice.ofrece)) {
      // What is added at once has to be chosen.
      for (const tecla of dice.marcada ? ['Control', 'Enter'] : ['ArrowDown', 'Enter'])
        await pagina.keyboard.press(tecla);
      await quieta();
      if (!(await sigueEscrito(pagina))) return `Enter pierde lo que se buscó en «${campo}»`;
      vistos.add(dice.ofrece);
      if (!(await abrir())) return undefined;
    } else {
      await pagina.keyboard.press('Control+a');
      await pagina.keyboard.press('Delete');
      await quieta();
    }
  }
}

function irALaBusqueda(cual: number): string | undefined {
  const dialogos = [...document.querySelectorAll('[role=dialog], main')].filter((e) => !e.closest('[inert]'));
  const campos = dialogos
    .at(-1)
    ?.querySelectorAll<HTMLInputElement>(
      'input:is([aria-haspopup], [data-buscador]):enabled:not([readonly])',
    );
  const campo = campos?.[cual];
  campo?.focus();
  campo?.select();
  return campo && (campo.getAttribute('aria-label') ?? campo.labels?.[0]?.textContent ?? '');
}

/** What the search in the field with the cursor came to; undefined while it is still looking. */
function leerHallazgo(): { termina?: boolean; ofrece?: string; marcada?: boolean } | undefined {
  const campo = document.activeElement;
  if (campo?.matches('[aria-haspopup]')) {
    const lista = document.getElementById(campo.getAttribute('aria-controls') ?? '')?.parentElement;
    // Any text will do there.
    if (!lista?.checkVisibility()) return {};
    if (lista.textContent === 'Buscando…') return undefined;
    const opciones = Array.from(lista.querySelectorAll('[role=option]'), (e) => e.textContent);
    const marcada = lista.querySelector('[data-combobox-selected]') !== null;
    return { termina: !lista.querySelector('[role=option], p'), ofrece: opciones.join(), marcada };
  }
  const marco = campo?.closest('[role=dialog], main');
  if (marco?.querySelector('tbody tr')) return undefined;
  const vacio = marco?.querySelector('div:has(> .mantine-ThemeIcon-root)');
  return { termina: vacio?.querySelector('button, p ~ p') === null };
}

/** In a field, or wherever it can be read. */
async function sigueEscrito(pagina: Page): Promise<boolean> {
  const campos = await pagina.evaluate(() =>
    Array.from(document.querySelectorAll<HTMLInputElement>('input, textarea'), ({ value }) => value),
  );
  const textos = [await pagina.locator('body').innerText(), ...campos];
  return textos.some((texto) => texto.toLowerCase().includes(EN_VANO.toLowerCase()));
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
  const pregunto = (await pregunta.count()) > 0;
  if (pregunto) await pagina.keyboard.press('Escape');
  if (`${(await leer()).valores}` === `${escrito.valores}`) return undefined;
  return pregunto ? 'la pregunta pierde lo escrito' : 'Escape pierde lo escrito sin preguntar';
}

/** What the form's texts say. With a number, the cursor goes to that one. */
function mirarTextos(cual?: number) {
  const dialogo = [...document.querySelectorAll('[role=dialog], main:has(> form)')].findLast(
    (e) => !e.closest('[inert]'),
  );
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
