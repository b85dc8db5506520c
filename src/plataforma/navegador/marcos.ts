/** The browser that people see, and its bare windows: a title bar around one page. */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import type { Tamano } from '../index.ts';
import { type AjustesVentana, cargarExtension, type Extension, type Marco } from './extension.ts';
import { type AjustesPagina, ENLACE } from './mensajes.ts';
import { esperar, ignorar, lanzar, type Navegador, type Sesion } from './protocolo.ts';

/**
 * What the rest of the program holds of the running browser. `abrir` gives a window whose page
 * already has the shell's script registered, but nothing loaded yet.
 */
export interface Visible {
  navegador: Navegador;
  extension: Extension;
  abrir(ajustes: AjustesVentana, pagina: AjustesPagina): Promise<Enmarcada>;
  centrar(tamano: Tamano): Promise<Partial<Marco>>;
}

export interface Enmarcada {
  pagina: Sesion;
  /** Of its target, and of its top frame. */
  id: string;
  ajustar(ajustes: AjustesVentana): Promise<unknown>;
  traerAlFrente(): Promise<void>;
  agrandar(factor: number): Promise<void>;
  cerrar(): void;
}

const PLAZO_PARA_ABRIR = 60_000;

/**
 * The profile is written before the launch, because the browser reads its preferences as it
 * starts. The extension and the page script are then made ready side by side, and both must be
 * there before a window can be opened.
 */
export async function abrirVisible(programa: string, perfil: string, idioma: string): Promise<Visible> {
  prepararPerfil(perfil);
  const llaves = [
    '--enable-unsafe-extension-debugging',
    '--deny-permission-prompts',
    '--disable-pinch',
    '--class=Torvelo',
    `--lang=${idioma}`,
    `--accept-lang=${idioma}`,
  ];
  const navegador = lanzar(programa, perfil, llaves, { LANGUAGE: idioma.replace('-', '_') });
  // Closing the browser makes the orders it still owes fail, so a start that hangs ends in the
  // catch below instead of waiting forever.
  const plazo = setTimeout(navegador.cerrar, PLAZO_PARA_ABRIR);
  try {
    const [extension, guion] = await Promise.all([cargarExtension(navegador), armarGuion()]);
    return enmarcar(navegador, extension, guion);
  } catch (error) {
    // Waits for the process to end before the error goes on, so the caller doesn't find the
    // profile still in use.
    await navegador.cerrar();
    throw error;
  } finally {
    clearTimeout(plazo);
  }
}

/**
 * Keeps one rule over the whole browser: a page that `abrir` didn't make is closed once it has an
 * opener or a web, file or blob address. Both events are heard, since a page may be created blank
 * and get its address later.
 */
function enmarcar(navegador: Navegador, extension: Extension, guion: string): Visible {
  const propias = new Set<string>();
  const cerrar = (targetId: string) =>
    void navegador.pedir('Target.closeTarget', { targetId }).catch(ignorar);
  for (const evento of ['Target.targetCreated', 'Target.targetInfoChanged'] as const) {
    navegador.oir(evento, ({ targetInfo: { type, targetId, openerId, url } }) => {
      // Our own window passes before its id is in `propias`, as it starts without an opener at
      // about:blank. Once it loads a web address, only that set spares it.
      const colada =
        type === 'page' && !propias.has(targetId) && (openerId || /^(https?|file|blob):/.test(url));
      if (colada) cerrar(targetId);
    });
  }

  let numero = 0;
  return {
    navegador,
    extension,
    async abrir(ajustes, ajustesPagina) {
      // The extension and the protocol number windows apart: this address is how one finds the other's.
      const url = `about:blank#${++numero}`;
      // The listener comes first in the list, so it is in place before the order to create the
      // window goes out. The other way round, the event could pass unheard.
      const [{ targetInfo }, ventana] = await Promise.all([
        esperar(navegador, 'Target.targetCreated', (e) => e.targetInfo.url === url),
        extension.llamar('windows.create', { ...ajustes, url, type: 'popup' }),
      ]);
      const id = targetInfo.targetId;
      propias.add(id);
      const pagina = await navegador.conectar(id);
      // The bundle declares `tvl` as a variable. The function wrapped around it further down keeps
      // that name out of the page's globals.
      const source = `{ ${guion}; tvl.preparar(${JSON.stringify(ajustesPagina)}) }`;
      // All four are awaited before the window is handed over, so the first address the caller
      // loads already finds the binding and the script.
      await Promise.all([
        pagina.pedir('Page.enable'),
        pagina.pedir('Runtime.enable'),
        pagina.pedir('Runtime.addBinding', { name: ENLACE }),
        pagina.pedir('Page.addScriptToEvaluateOnNewDocument', { source: `(() => ${source})()` }),
      ]);
      return {
        pagina,
        id,
        ajustar: (nuevos) => extension.llamar('windows.update', ventana.id, nuevos),
        async traerAlFrente() {
          // Only a minimized window is set to normal. Doing it to the others would undo a
          // maximized or full screen one.
          const { state } = await extension.llamar('windows.get', ventana.id);
          const restaurada = state === 'minimized' ? ({ state: 'normal' } as const) : {};
          await extension.llamar('windows.update', ventana.id, { ...restaurada, focused: true });
        },
        async agrandar(factor) {
          // Else the customer display, which has the same origin, would grow with it.
          await extension.llamar('tabs.setZoomSettings', ventana.tabs[0].id, { scope: 'per-tab' });
          await extension.llamar('tabs.setZoom', ventana.tabs[0].id, factor);
        },
        cerrar: () => cerrar(id),
      };
    },
    // Cuts the size to the main display and centres what is left. For 1000 by 700 on a display of
    // 1920 by 1080 at 0,0, left is (1920 - 1000) / 2 = 460 and top is 190. With no main display it
    // gives the size alone, and the browser picks the place.
    async centrar({ ancho, alto }) {
      const monitores = await extension.llamar('system.display.getInfo');
      const area = monitores.find(({ isPrimary }) => isPrimary)?.bounds;
      if (!area) return { width: ancho, height: alto };
      const width = Math.min(ancho, area.width);
      const height = Math.min(alto, area.height);
      const left = area.left + Math.round((area.width - width) / 2);
      return { width, height, left, top: area.top + Math.round((area.height - height) / 2) };
    },
  };
}

/**
 * Bundles the page's script from its source at each start and keeps it in memory: with `write:
 * false` esbuild returns the text and leaves no file behind.
 */
async function armarGuion(): Promise<string> {
  const entrada = fileURLToPath(new URL('pagina/index.ts', import.meta.url));
  const { outputFiles } = await build({
    entryPoints: [entrada],
    bundle: true,
    globalName: 'tvl',
    write: false,
  });
  return outputFiles.map(({ text }) => text).join('');
}

/** A download asks where it goes, since such a window has nowhere to show it; nothing else asks anything. */
const PREFERENCIAS = {
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
  profile: { default_content_setting_values: { automatic_downloads: 1 } },
  printing: { print_preview_sticky_settings: { appState: '{"version":2,"isHeaderFooterEnabled":false}' } },
  browser: { enable_spellchecking: false },
  translate: { enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  credentials_enable_service: false,
};

function prepararPerfil(perfil: string): void {
  const archivo = join(perfil, 'Default', 'Preferences');
  // Written just once for each profile. Later the browser keeps its own state in this file, and
  // writing again would wipe it.
  if (existsSync(archivo)) return;
  mkdirSync(join(perfil, 'Default'), { recursive: true });
  writeFileSync(archivo, JSON.stringify(PREFERENCIAS));
}
