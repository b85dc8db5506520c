import { setTimeout } from 'node:timers/promises';
import axe from 'axe-core';
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
} from 'playwright-core';
import { cambiarReloj } from '#pruebas/reloj.ts';
import { buscarNavegadorSinVentana } from '../../src/plataforma/navegador/buscar.ts';

export interface Puesto {
  pagina: Page;
  /** What the page threw and nobody caught, and what the content policy refused it. */
  errores: string[];
  /** Keys one after the other, as somebody presses them who looked at the page first: "F2", "Control+k", "Enter". */
  pulsar(...teclas: string[]): Promise<void>;
  /**
   * At a person's pace, however busy the page is; any faster and it would be taken for the reader. From `desde` on, in
   * the past, if it hears only now what was pressed then.
   */
  teclear(texto: string, desde?: number): Promise<void>;
  /**
   * As a barcode reader does: every key within 50 ms and then Enter, without waiting for the page.
   * "779{F4}123" has that key pressed in the middle.
   */
  escanear(...codigos: string[]): Promise<void>;
  /** The HTML of the next thing that `hacer` sends to the printer. */
  impreso(hacer: () => Promise<unknown>): Promise<string>;
  /** What breaks WCAG 2.2 AA on the page as it is now. */
  barreras(): Promise<string[]>;
  cerrar(): Promise<void>;
}

const PAUSA_HUMANA_MS = 60;
/** Before whoever looked at what Enter brought presses it again. */
const PARA_LEER_MS = 620;
/** How late every answer comes, in all the tests. */
const DEMORA_MS = Number(process.env.DEMORA_MS ?? 0);

/** By the machine's clock, also where a test has moved its own. */
export const ahora = () => performance.timeOrigin + performance.now();

let navegador: Promise<Browser> | undefined;

/** One for the whole process, and it ends with it. Whoever comes has a window of their own, which shares nothing. */
export function abrirNavegador(): Promise<Browser> {
  return (navegador ??= lanzar().catch((error) => {
    navegador = undefined;
    throw error;
  }));
}

/** Pages that live for seconds: making their code faster, or their memory smaller, costs more than it saves. */
const ARGUMENTOS = ['--disable-gpu', '--js-flags=--no-opt --min-semi-space-size=16'];

async function lanzar(): Promise<Browser> {
  const executablePath = buscarNavegadorSinVentana();
  if (!executablePath) throw new Error('Falta un Chromium, Chrome o Edge: npm test lo instala.');
  const nuevo = await chromium.launch({ executablePath, args: ARGUMENTOS });
  // If it crashes, only the test that sat at it fails.
  return nuevo.on('disconnected', () => (navegador = undefined));
}

/** A real browser at the screens of a service, signed in if there is a token. */
export async function abrirPuesto(
  direccion: string,
  token?: string,
  opciones: BrowserContextOptions = {},
): Promise<Puesto> {
  const ventana = await (await abrirNavegador()).newContext({
    locale: 'es-AR',
    viewport: { width: 1366, height: 768 },
    reducedMotion: 'reduce',
    ...opciones,
  });
  if (DEMORA_MS) await demorarTodo(ventana, DEMORA_MS);
  const pagina = await ventana.newPage();
  pagina.setDefaultTimeout(30_000);
  const errores: string[] = [];
  pagina.on('pageerror', (error) => errores.push(error.stack ?? error.message));
  // From the console, which also hears the frames that run no script.
  pagina.on('console', (linea) => /Content.Security.Policy/.test(linea.text()) && errores.push(linea.text()));
  if (token) {
    await pagina.addInitScript(
      `if (window === top && !sessionStorage.entro) Object.assign(sessionStorage, { entro: 1, token: '${token}' })`,
    );
  }
  // The screens go by this process's clock, which a test may have moved.
  const adelanto = Date.now() - (await pagina.evaluate<number>('Date.now()'));
  if (Math.abs(adelanto) > 1000)
    await ventana.addInitScript(`(${cambiarReloj})((real) => real + ${adelanto})`);
  await pagina.goto(direccion);
  const teclado = await ventana.newCDPSession(pagina);

  let ultima: string | undefined;
  async function pulsar(...teclas: string[]): Promise<void> {
    if (ultima?.endsWith('Enter') && teclas[0]?.endsWith('Enter')) await pagina.waitForTimeout(PARA_LEER_MS);
    for (const tecla of teclas) {
      await pagina.keyboard.press(tecla);
      await pagina.waitForTimeout(PAUSA_HUMANA_MS);
    }
    ultima = teclas.at(-1);
  }

  /** As long after each other as that, without waiting for the page. */
  async function mandar(teclas: string[], pausa: number, desde = ahora()): Promise<void> {
    const enviadas: Promise<unknown>[] = [];
    for (const [i, key] of teclas.entries()) {
      const instante = desde + i * pausa;
      // The reader's come at once, so that no stall of this process can part them.
      if (pausa >= PAUSA_HUMANA_MS) await setTimeout(instante - ahora());
      const timestamp = instante / 1000;
      const tecla = key === 'Enter' ? { key, code: key, windowsVirtualKeyCode: 13 } : { key };
      const text = key === 'Enter' ? '\r' : key.length === 1 ? key : undefined;
      enviadas.push(
        teclado.send('Input.dispatchKeyEvent', { type: 'keyDown', text, timestamp, ...tecla }),
        teclado.send('Input.dispatchKeyEvent', { type: 'keyUp', timestamp, ...tecla }),
      );
    }
    await Promise.all(enviadas);
  }

  return {
    pagina,
    errores,
    pulsar,
    async teclear(texto, desde) {
      const teclas = [...texto].map((letra) => (letra === '\n' ? 'Enter' : letra));
      await mandar(teclas, PAUSA_HUMANA_MS, desde);
      await pagina.waitForTimeout(PAUSA_HUMANA_MS);
      ultima = teclas.at(-1);
    },
    escanear(...codigos) {
      const teclas = codigos.flatMap((codigo) => [...codigo.split(/\{(F\d+)\}|/).filter(Boolean), 'Enter']);
      return mandar(teclas, 1.6);
    },
    async impreso(hacer) {
      await pagina.evaluate("document.getElementById('papel')?.remove()");
      await hacer();
      const html = await pagina.locator('#papel[data-impreso]').getAttribute('srcdoc');
      // Keys pressed while the browser prints, and for a moment after, never reach the page.
      await pagina.evaluate(
        "window.oye = false; addEventListener('keyup', () => { oye = true }, { once: true })",
      );
      while (!(await pagina.evaluate('oye'))) await pagina.keyboard.press('Shift');
      return (html ?? '').replaceAll('&nbsp;', ' ');
    },
    async barreras() {
      if (await pagina.evaluate("typeof axe === 'undefined'")) await pagina.evaluate(axe.source);
      const encontrar = async (reglas: string, tema: string) => {
        const { violations } = await pagina.evaluate<axe.AxeResults>(
          `axe.run({ runOnly: ${reglas}, iframes: false, selectors: false, resultTypes: ['violations'] })`,
        );
        return violations.flatMap(({ id, nodes }) =>
          nodes.map(({ html }) => `${id}${tema}: ${html.slice(0, 200)}`),
        );
      };
      const todas = await encontrar("['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa']", '');
      // The other theme differs in its colours only.
      await pagina.emulateMedia({ colorScheme: 'dark' });
      await pagina.locator('html:not([data-mantine-color-scheme="light"])').waitFor({ state: 'attached' });
      const deNoche = await encontrar("['color-contrast']", ' de noche');
      await pagina.emulateMedia({ colorScheme: null });
      return [...todas, ...deNoche];
    },
    cerrar: () => ventana.close(),
  };
}

/** Every answer comes that late, as at a register on weak wifi. */
export const demorarTodo = (donde: Page | BrowserContext, ms: number) =>
  donde.route('**/api/**', async (peticion) => {
    await setTimeout(ms);
    // Whoever asked may have left.
    await peticion.continue().catch(() => {});
  });

/**
 * `pagina.route`, in force once it returns. A page that is busy learns of the first one late, and until then its requests go
 * past it: a sale would be made that the test meant to hold back.
 */
export async function interceptar(pagina: Page, ...ruta: Parameters<Page['route']>): Promise<void> {
  await pagina.route('**/?interceptada', (prueba) => prueba.fulfill({ body: 'sí' }));
  const pedir = "fetch('/?interceptada').then((r) => r.text(), () => '')";
  while ((await pagina.evaluate(pedir)) !== 'sí');
  await pagina.route(...ruta);
}
