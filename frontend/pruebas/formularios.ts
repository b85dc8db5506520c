import { isDeepStrictEqual } from 'node:util';
import type { Page } from 'playwright-core';
import type { Base } from '#servidor/db/conexion.ts';
import { esperarQueCalle } from './calma.ts';
import type { Puesto } from './navegador.ts';

/** One that the screens can open, or a search outside of them. */
export interface Formulario extends Puesto {
  /** How one gets to it, and its title. */
  nombre: string;
  /** Opens it anew, as it is before anybody has typed in it. false when it isn't offered any more. */
  abrir(): Promise<boolean>;
  /** Waits until the page has nothing more to ask of the service, nor to draw. */
  quieta(): Promise<void>;
  /** What the service refused since it was last opened. */
  rechazos: string[];
  /** What was sent to be written. */
  mandados: string[];
  seManda: boolean;
  /** What was tried on the way here, and needn't be again. */
  vistos: Set<string>;
}

/** A screen, and what is pressed from there on. */
type Camino = readonly string[];
type Vista = ReturnType<typeof mirar>;

const deCualquiera = (que: string) => que.replace(/\d[\d.,/:]*/g, 'N');

/** They open nothing, or leave what is open. */
const NO_ABREN =
  /^(Volver|Cerrar|Quitar|Uno m|Antes|Después|Hoy|Abrir el calendario|Exportar|Saltear)|(Ctrl\+P|Ctrl\+G|Alt\+W|Esc)$/;
/** From a screen, by way of a record and one of its tabs. */
const PASOS = 4;

/**
 * Goes through every form and every search behind every button and every list's first row of all that is in the menu,
 * or on the pages before it, each of them once. `revisar` may send it: what it changes is taken back before the next
 * one. What is in `vistos` was opened already, and what it opens goes there.
 */
export async function recorrerFormularios(
  puesto: Puesto,
  db: Base,
  vistos: Set<string>,
  revisar: (formulario: Formulario) => Promise<void>,
): Promise<void> {
  const { pagina } = puesto;
  const esNuevo = (que: string) => !vistos.has(que) && vistos.add(que) !== undefined;
  pagina.context().on('page', (otra) => otra.close());
  const rechazos: string[] = [];
  const quieta = esperarQueCalle(pagina, rechazos);
  const mandados = anotarMandados(pagina);
  await pagina.getByRole('main').waitFor();
  await quieta();
  // Nobody looks at it, and drawing takes time.
  await pagina.evaluate("document.documentElement.style.opacity = '0'");
  const porVer = await pagina
    .locator('nav a')
    .evaluateAll((enlaces) => enlaces.map((enlace) => enlace.getAttribute('href') ?? ''));
  const entrada = porVer.length === 0 ? pagina.url() : undefined;

  /** Where the page stands, if that is known. */
  let lugar: Camino = [];
  /** Something that it read was taken back since. */
  let atrasada = false;

  async function ir(camino: Camino): Promise<boolean> {
    if (lugar.join() === camino.join()) return true;
    const [pantalla = '', ...botones] = camino;
    const sigue = lugar.length > 0 && lugar.join() === camino.slice(0, -1).join();
    lugar = [];
    if (!sigue) {
      if (entrada) await abrirDeNuevo(pagina, entrada);
      else await pagina.evaluate(mostrar, { pantalla, atrasada });
      atrasada = false;
      await quieta();
    }
    for (const boton of sigue ? botones.slice(-1) : botones) {
      if (!(await pagina.evaluate(mirar, boton)).estaba) return false;
      await quieta();
    }
    lugar = camino;
    return true;
  }

  /** Back to where the last button was pressed, by the short way if it is one. */
  async function volver(camino: Camino, vista: Vista): Promise<void> {
    lugar = [];
    let ahora = await pagina.evaluate(mirar, undefined);
    if (ahora.capas > vista.capas) {
      await pagina.keyboard.press('Escape');
      await quieta();
      ahora = await pagina.evaluate(mirar, undefined);
    }
    if (isDeepStrictEqual(ahora, vista)) lugar = camino;
  }

  async function explorar(camino: Camino, desde?: Vista): Promise<void> {
    if (!(await ir(camino))) return;
    const vista = await pagina.evaluate(mirar, undefined);
    const { donde, capas, titulo, formulario, busquedas, botones } = vista;
    if (isDeepStrictEqual(vista, desde)) return;
    if (desde && donde !== desde.donde) {
      if (!esNuevo(deCualquiera(donde))) return;
      // Another screen; otherwise it is a record, with an address of its own.
      if (capas === 0) {
        lugar = [donde];
        return explorar(lugar);
      }
    }
    // Another line or tab of the same form.
    if (formulario && desde?.formulario && capas === desde.capas && titulo === desde.titulo) return;
    if (
      formulario
        ? esNuevo(formulario)
        : busquedas && esNuevo(deCualquiera([titulo || donde, busquedas].join()))
    ) {
      let antes = escritas(db);
      const abrir = async () => {
        lugar = [];
        if (escritas(db) !== antes) {
          // The service may refuse to take the same twice.
          db.exec('ROLLBACK TO aparte');
          antes = escritas(db);
          atrasada = true;
        } else if (desde) await volver(camino.slice(0, -1), desde);
        const abierto = await ir(camino);
        rechazos.length = 0;
        return abierto;
      };
      rechazos.length = 0;
      const nombre = [...camino, titulo].join(' → ');
      const revisado = {
        ...puesto,
        nombre,
        abrir,
        quieta,
        rechazos,
        mandados,
        seManda: formulario !== '',
        vistos,
      };
      if (await aparte(db, () => revisar(revisado))) atrasada = true;
      lugar = [];
    }
    if (camino.length === PASOS) return;
    for (const boton of botones) {
      const nuevo = !NO_ABREN.test(boton) && esNuevo(deCualquiera([formulario || donde, boton].join()));
      if (!nuevo) continue;
      if (await aparte(db, () => explorar([...camino, boton], vista))) {
        lugar = [];
        atrasada = true;
      } else await volver(camino, vista);
    }
  }

  if (entrada) return explorar(['entrada']);
  for (let pantalla = porVer.shift(); pantalla; pantalla = porVer.shift()) {
    if (esNuevo(deCualquiera(pantalla))) await explorar([pantalla]);
  }
}

function anotarMandados(pagina: Page): string[] {
  const mandados: string[] = [];
  pagina.on('request', (pedido) => {
    if (pedido.method() === 'GET') return;
    mandados.push([pedido.method(), new URL(pedido.url()).pathname, pedido.postData()].join(' '));
  });
  return mandados;
}

const escritas = (db: Base) => db.prepare('SELECT total_changes()').pluck().get();

/** Takes back what was changed meanwhile, and says whether that was anything. */
async function aparte(db: Base, hacer: () => Promise<void>): Promise<boolean> {
  const antes = escritas(db);
  db.exec('SAVEPOINT aparte');
  try {
    await hacer();
    return escritas(db) !== antes;
  } finally {
    db.exec('ROLLBACK TO aparte; RELEASE aparte');
  }
}

/** With nobody signed in. */
async function abrirDeNuevo(pagina: Page, entrada: string): Promise<void> {
  await pagina.evaluate('sessionStorage.clear()');
  await pagina.goto(entrada);
}

/** Without loading the page again, and with nothing left of what was open. */
async function mostrar({ pantalla, atrasada }: { pantalla: string; atrasada: boolean }): Promise<void> {
  if (atrasada) {
    // For two seconds it would take what it read for fresh.
    const ahora = Date.now;
    Date.now = () => ahora() + 2000;
  }
  const abierta = location.pathname === pantalla || document.querySelector('[role=dialog]');
  // Nothing is drawn sooner than a screen that this business doesn't have.
  const ajena = ['/unidades', '/mascotas'].find((otra) => !document.querySelector(`nav a[href="${otra}"]`));
  for (const donde of abierta ? [ajena ?? '', pantalla] : [pantalla]) {
    history.pushState({}, '', donde);
    dispatchEvent(new PopStateEvent('popstate'));
    await new Promise((listo) => setTimeout(listo));
    if (donde === pantalla) return;
    // A question belongs to no screen.
    document.querySelector<HTMLElement>('[role=dialog] [aria-label=Cerrar]')?.click();
    await new Promise((listo) => setTimeout(listo));
  }
}

/** What lies on top: a menu, a dialog or else the screen. With a name, it presses that button of it. */
function mirar(apretar?: string) {
  const dialogos = [...document.querySelectorAll('[role=dialog], main:has(> form)')];
  const dialogo = dialogos.findLast((e) => !e.closest('[inert]'));
  const menu = document.querySelector('[role=menu]');
  const arriba = menu ?? dialogo ?? document.querySelector('main');
  const nombreDe = (e: Element) =>
    (
      e.getAttribute('aria-label') ||
      (e as HTMLInputElement).labels?.[0]?.textContent ||
      e.textContent ||
      ''
    ).trim();
  const botones = new Map(
    [
      ...(arriba?.querySelectorAll<HTMLElement>(
        'button:enabled:not([type=submit], [aria-pressed], thead *, tbody *), [role=menuitem], table[data-abre]',
      ) ?? []),
    ]
      .reverse()
      .map((e) => [
        // Articles and records of a kind open the same.
        nombreDe(e).replace(/.*(\$|Sin precio| · ).*/, '$1'),
        e.querySelector<HTMLElement>('tbody tr[data-index]') ?? e,
      ]),
  );
  const boton = botones.get(apretar ?? '');
  // As with Tab and Enter.
  boton?.focus();
  boton?.click();
  const enviar = dialogo?.querySelector('[type=submit]');
  const campos = [...(dialogo?.querySelectorAll('form :is(input, textarea, select)') ?? [])];
  return {
    donde: location.pathname + location.search,
    capas: dialogos.length + (menu ? 1 : 0),
    titulo: dialogo?.querySelector('h1, h2')?.textContent ?? '',
    formulario: enviar ? [enviar, ...campos].map(nombreDe).join() : '',
    busquedas: Array.from(
      arriba?.querySelectorAll('input:is([aria-haspopup], [data-buscador]):enabled:not([readonly])') ?? [],
      nombreDe,
    ).join(),
    botones: [...botones.keys()].reverse(),
    estaba: apretar === undefined || botones.has(apretar),
  };
}
