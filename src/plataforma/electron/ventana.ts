/*
 * Builds the windows of the program and wraps each in the `Ventana` contract. `ventanaAislada`
 * creates the real window with its sandbox and a `guardia`, an object whose two functions decide
 * on navigation and hear about requests for new windows. `crearVentana` adds the look of each
 * `forma` and exposes setters that replace those functions. The event handlers look them up on
 * every event, so a replacement takes effect at once.
 */
import { join } from 'node:path';
import {
  app,
  BrowserWindow,
  type BrowserWindowConstructorOptions,
  Menu,
  type MenuItemConstructorOptions,
} from 'electron';
import type { Forma, OpcionesVentana, OpcionMenu, Ventana } from '../index.ts';

export function crearVentana({ titulo, fondo, icono, forma }: OpcionesVentana): Ventana {
  const { ventana, guardia } = ventanaAislada({
    title: titulo,
    backgroundColor: fondo,
    ...(icono && { icon: icono }),
    ...opcionesDe(forma),
  });
  const pagina = ventana.webContents;
  // Callers may hold on to a `Ventana` after it has closed, and Electron throws when a destroyed
  // window is used.
  const siSigue = (hacer: () => void) => () => ventana.isDestroyed() || hacer();
  // The main window takes its title from the page until `fijarTitulo` is called; the others keep
  // the one they were given.
  let tituloFijo = forma.tipo !== 'principal';
  ventana.on('page-title-updated', (evento) => tituloFijo && evento.preventDefault());
  // Electron asks nobody: a page that objects to leaving would leave a window that never closes.
  pagina.on('will-prevent-unload', (evento) => evento.preventDefault());

  return {
    cargar: (direccion) =>
      new Promise((lista, fallo) => {
        // Whichever comes first settles the promise: the first paint or the end of the load. A
        // load that fails after the first paint goes unreported.
        ventana.once('ready-to-show', () => lista());
        ventana.loadURL(direccion).then(lista, fallo);
      }),
    recargar: siSigue(() => pagina.reloadIgnoringCache()),
    mostrar: siSigue(() => {
      if (forma.tipo === 'principal') ventana.maximize();
      ventana.show();
    }),
    traerAlFrente: siSigue(() => {
      if (ventana.isMinimized()) ventana.restore();
      ventana.show();
      ventana.focus();
    }),
    cerrar: siSigue(() => ventana.destroy()),
    alCerrar: (aviso) => ventana.once('closed', aviso),

    alPedirVentana: (aviso) => (guardia.alPedirVentana = aviso),
    permitirNavegacion: (permitida) => (guardia.permitida = permitida),
    permitir({ peticion, consulta }) {
      // The handlers belong to the session, not to the window: they apply to every window that
      // shares it, and a later call replaces them.
      pagina.session.setPermissionRequestHandler((_, permiso, responder, detalles) => {
        // Only requests for camera or microphone carry media types; the rest pass an empty list.
        const medios = ('mediaTypes' in detalles && detalles.mediaTypes) || [];
        responder(peticion(detalles.requestingUrl, permiso, medios));
      });
      pagina.session.setPermissionCheckHandler((_, permiso, origen) => consulta(origen, permiso));
    },
    alClicDerecho(menu) {
      pagina.on('context-menu', (_, { isEditable, selectionText, editFlags: f }) => {
        const puede = { cut: f.canCut, copy: f.canCopy, paste: f.canPaste, selectAll: f.canSelectAll };
        const opciones = menu({ editable: isEditable, seleccion: selectionText, puede });
        if (opciones.length > 0) Menu.buildFromTemplate(opciones.map(aPlantilla)).popup({ window: ventana });
      });
    },

    fijarTitulo(nuevo) {
      // Set before the title, so that the page can't change it back afterwards.
      tituloFijo = true;
      ventana.setTitle(nuevo);
    },
    ponerMenu(nombre, opciones) {
      Menu.setApplicationMenu(Menu.buildFromTemplate([{ label: nombre, submenu: opciones.map(aPlantilla) }]));
      // Windows are created with the bar hidden, which has to be undone for the menu to stay in
      // view.
      ventana.setAutoHideMenuBar(false);
      ventana.setMenuBarVisibility(true);
    },
    alternarHerramientas: () =>
      pagina.isDevToolsOpened() ? pagina.closeDevTools() : pagina.openDevTools({ mode: 'detach' }),
    cortarConexiones: () => pagina.session.closeAllConnections(),
  };
}

/** Every window of the program is one of these: sandboxed, and going nowhere that its `guardia` doesn't allow. */
export function ventanaAislada(opciones: BrowserWindowConstructorOptions) {
  // `webPreferences` comes after the caller's options and its isolation settings come last, so a
  // caller can add a preload or turn off scripts but can't weaken the sandbox.
  const ventana = new BrowserWindow({
    autoHideMenuBar: true,
    ...opciones,
    webPreferences: {
      ...opciones.webPreferences,
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      spellcheck: false,
    },
  });
  // Until somebody replaces these, no page may navigate and requests for windows are ignored.
  const guardia = { alPedirVentana(_direccion: string) {}, permitida: (_direccion: string) => false };
  const vigilar = (evento: Electron.Event<{ url: string; isMainFrame: boolean }>) => {
    // Frames inside the page aren't held back here. `loadURL` doesn't raise `will-navigate`, so
    // the program's own loads get through, though their redirects are checked.
    if (evento.isMainFrame && !guardia.permitida(evento.url)) evento.preventDefault();
  };
  ventana.webContents.on('will-navigate', vigilar).on('will-redirect', vigilar);
  ventana.webContents.setWindowOpenHandler(({ url }) => {
    // Electron itself never opens the window; the address is only passed on, and the listener
    // decides what to do with it.
    guardia.alPedirVentana(url);
    return { action: 'deny' };
  });
  return { ventana, guardia };
}

function opcionesDe(forma: Forma): BrowserWindowConstructorOptions {
  switch (forma.tipo) {
    case 'principal':
      return {
        width: forma.tamano.ancho,
        height: forma.tamano.alto,
        minWidth: forma.minimo.ancho,
        minHeight: forma.minimo.alto,
        show: false,
        webPreferences: { preload: join(app.getAppPath(), 'precarga.cjs') },
      };
    case 'cartel':
      return {
        width: forma.tamano.ancho,
        height: forma.tamano.alto,
        center: true,
        frame: false,
        resizable: false,
        minimizable: false,
        maximizable: false,
        closable: false,
        show: false,
        webPreferences: { javascript: false },
      };
    case 'monitor': {
      const { x, y, ancho, alto } = forma.area;
      // The position is what puts the window on the second monitor. Without focus it can't take
      // the keyboard from the main window.
      return { x, y, width: ancho, height: alto, fullscreen: true, frame: false, focusable: false };
    }
  }
}

function aPlantilla(opcion: OpcionMenu): MenuItemConstructorOptions {
  if (opcion === 'separador') return { type: 'separator' };
  // Editing entries carry a `role`, so Electron performs the action itself and no `click` is
  // needed.
  if ('edicion' in opcion) return { label: opcion.texto, role: opcion.edicion, enabled: opcion.habilitada };
  return {
    label: opcion.texto,
    click: () => opcion.elegir(),
    ...(opcion.marcada !== undefined && { type: 'radio', checked: opcion.marcada }),
    ...(opcion.atajo && { accelerator: `CmdOrCtrl+Shift+${opcion.atajo}` }),
  };
}
