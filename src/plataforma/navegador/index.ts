/** The desktop that a Chromium-family browser can give. It has no update client. */
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Plataforma, Programa, Remitente, Ventana } from '../index.ts';
import { esWindows, soltar } from '../sistema.ts';
import { avisar, elegirArchivo, elegirCarpeta } from './dialogos.ts';
import { crearImprenta, listarImpresoras } from './hojas.ts';
import { tomarInstancia } from './instancia.ts';
import { abrirVisible, type Visible } from './marcos.ts';
import { evaluar, ignorar, type Sesion } from './protocolo.ts';
import { crearVentana, type Entorno } from './ventana.ts';

/**
 * The calls have an order: `pedirIdioma` and `cambiarCarpetaDeUsuario` must come before `lista`,
 * which starts the browser with both values, and whatever uses `visible` after it.
 */
export function plataformaNavegador(ejecutable: string, programa: Programa): Plataforma {
  const carpetas = carpetasDelSistema();
  const imprenta = crearImprenta(ejecutable);
  const canales = new Map<string, Parameters<Plataforma['atender']>[1]>();
  let idioma = '';
  let visible: Visible;
  let principal: Ventana | undefined;
  let oscuros = false;

  // Windows and hidden pages: a ticket that is on its way out is waited for.
  const abiertas = new Set<object>();
  let alCerrarTodo = ignorar;
  // `delete` is false for something already gone, so a second notice changes nothing. If the last
  // window closes while a page is printing, one entry remains; closing the page leaves 0, and the
  // goodbye begins.
  const cerrada = (ventana: object) => abiertas.delete(ventana) && abiertas.size === 0 && alCerrarTodo();

  const remitenteDe = (direccion: string, pagina: Sesion): Remitente => ({
    direccion,
    impresoras: listarImpresoras,
    copiarTexto: (texto) => copiarTexto(pagina, texto),
    elegirArchivo: (propuesto, { extension }) => elegirArchivo(visible, propuesto, extension),
    elegirCarpeta: () => elegirCarpeta(visible, homedir()),
  });
  const entorno: Entorno = {
    // A channel without a responder gets an answer with `fallo` instead of an exception.
    responder: async (canal, direccion, pagina, argumentos) =>
      canales.get(canal)?.(remitenteDe(direccion, pagina), argumentos) ?? {
        fallo: `No existe el canal ${canal}`,
      },
    // `principal` is read at the moment of the call, so a main window created after this object is
    // found too.
    devolverElFoco: () => principal?.traerAlFrente(),
  };

  async function salir(codigo: number): Promise<void> {
    // `visible` is still unset if the program leaves before `lista`. Both browsers close first
    // because `process.exit` waits for nothing.
    await Promise.all([visible?.navegador.cerrar(), imprenta.cerrar()]);
    process.exit(codigo);
  }

  return {
    programa,

    pedirIdioma: (elegido) => (idioma = elegido),
    // The system groups these windows as the browser's.
    identificar: ignorar,
    carpeta: (cual) => carpetas[cual],
    cambiarCarpetaDeUsuario: (carpeta) => (carpetas.usuario = carpeta),
    tomarInstancia: (alRepetir) => tomarInstancia(carpetas.usuario, alRepetir),
    async lista() {
      visible = await abrirVisible(ejecutable, join(carpetas.usuario, 'navegador'), idioma);
      // Asked once, because `coloresOscuros` has to answer without waiting; a later change of
      // theme isn't seen.
      oscuros = await prefiereOscuros(visible);
    },
    alTerminar(despedida) {
      let fin: Promise<void> | undefined;
      // The last window, the end of the browser and a signal can each lead here, and `salir`
      // itself ends the browser; `fin` makes them all share one goodbye. `finally` ends the
      // process even if the goodbye fails.
      alCerrarTodo = () => (fin ??= despedida().finally(() => salir(0)));
      void visible.navegador.terminada.then(alCerrarTodo);
      // Listening replaces Node's own reaction, which would end the process at once, without the
      // goodbye.
      for (const senal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(senal, alCerrarTodo);
    },
    salir,

    async crearVentana(opciones) {
      const ventana = await crearVentana(visible, opciones, entorno);
      if (opciones.forma.tipo === 'principal') principal = ventana;
      if (opciones.forma.tipo === 'monitor') entorno.devolverElFoco();
      abiertas.add(ventana);
      ventana.alCerrar(() => cerrada(ventana));
      return ventana;
    },
    atender: (canal, responder) => canales.set(canal, responder),
    // Its windows have none.
    sacarMenu: ignorar,
    coloresOscuros: () => oscuros,
    monitores: async () =>
      (await visible.extension.llamar('system.display.getInfo')).map(({ isPrimary, bounds }) => ({
        principal: isPrimary,
        area: { x: bounds.left, y: bounds.top, ancho: bounds.width, alto: bounds.height },
      })),
    // Called for any change of the displays, a new one included, so `aviso` must look at what is
    // there.
    alQuitarMonitor: (aviso) => visible.extension.alCambiarMonitores(aviso),

    async abrirHoja(html, ancho) {
      const abriendo = imprenta.abrirHoja(html, ancho, visible);
      // The promise stands for the page in `abiertas`, since it must count from the request on,
      // before there is a page. After a success only `cerrar` takes it out, so whoever opens a
      // page must close it.
      abiertas.add(abriendo);
      // This only does the counting; the error still reaches the caller through the `await` below.
      abriendo.catch(() => cerrada(abriendo));
      const hoja = await abriendo;
      return {
        ...hoja,
        cerrar() {
          hoja.cerrar();
          cerrada(abriendo);
        },
      };
    },
    avisar: (aviso) => avisar(visible, aviso),
    abrirEnlace: abrirConElSistema,
    abrirArchivo: abrirConElSistema,
    mostrarEnCarpeta: (ruta) =>
      mostrarEnCarpeta(ruta).catch((error) => console.error('No se pudo abrir la carpeta:', error)),
  };
}

/** The same that Electron gives a run from a clone, so that either finds the same data. */
export function carpetasDelSistema() {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  // With `||` instead of `??`, a variable that is set but empty also falls back to `.config`.
  const aplicaciones =
    process.platform === 'darwin'
      ? join(homedir(), 'Library', 'Application Support')
      : (esWindows() ? APPDATA : XDG_CONFIG_HOME) || join(homedir(), '.config');
  return { aplicaciones, usuario: join(aplicaciones, 'torvelo'), documentos: join(homedir(), 'Documents') };
}

/** Only a page can tell. A browser too old for pages without a window is taken as light. */
async function prefiereOscuros({ navegador }: Visible): Promise<boolean> {
  try {
    const pagina = await navegador.pedir('Target.createTarget', {
      url: 'about:blank',
      hidden: true,
      background: true,
    });
    const consulta = "matchMedia('(prefers-color-scheme: dark)').matches";
    const oscuros = await evaluar<boolean>(await navegador.conectar(pagina.targetId), consulta);
    await navegador.pedir('Target.closeTarget', pagina);
    return oscuros;
  } catch {
    return false;
  }
}

/** Unlike `navigator.clipboard`, this needs no focus, which a chat that has just opened may have taken. */
async function copiarTexto(pagina: Sesion, texto: string): Promise<void> {
  // `execCommand` raises a copy event, and the listener puts the text in place of the selection.
  // Capturing and stopping the event keeps the page's own listeners from changing it, and `once`
  // leaves the user's later copies alone.
  await evaluar(
    pagina,
    `addEventListener('copy', (copia) => {
      copia.clipboardData.setData('text/plain', ${JSON.stringify(texto)});
      copia.preventDefault();
      copia.stopImmediatePropagation();
    }, { capture: true, once: true });
    if (!document.execCommand('copy')) throw new Error('No se pudo copiar');`,
  );
}

function abrirConElSistema(destino: string): Promise<void> {
  if (esWindows()) return soltar('rundll32', ['url.dll,FileProtocolHandler', destino]);
  return soltar(process.platform === 'darwin' ? 'open' : 'xdg-open', [destino]);
}

function mostrarEnCarpeta(ruta: string): Promise<void> {
  if (esWindows()) return soltar('explorer', ['/select,', ruta]);
  // `xdg-open` can't select a file, so outside Windows and macOS the folder that holds it is
  // opened.
  return process.platform === 'darwin' ? soltar('open', ['-R', ruta]) : abrirConElSistema(dirname(ruta));
}
