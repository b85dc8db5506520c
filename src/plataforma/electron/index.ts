/*
 * Implements the `Plataforma` contract on top of Electron, so that the rest of the program talks
 * to windows, dialogs and the system through it. Building the object already registers a listener
 * and a command-line switch, so it has to happen before Electron is ready. `arrancar` then sets
 * the language and the user folder, asks for the single instance, and only afterwards waits for
 * `lista`. Requests from pages come in through `atender`, which wraps their sender in a
 * `Remitente` tied to the window that asked.
 */
import { mkdirSync } from 'node:fs';
import { resolve } from 'node:path';
import {
  app,
  BrowserWindow,
  clipboard,
  dialog,
  type IpcMainInvokeEvent,
  ipcMain,
  Menu,
  nativeTheme,
  screen,
  session,
  shell,
} from 'electron';
import { SIN_BARRERA_LOCAL } from '../hoja.ts';
import type { Plataforma, Remitente } from '../index.ts';
import { esWindows, impresoraPredeterminada } from '../sistema.ts';
import { clienteActualizaciones } from './actualizaciones.ts';
import { abrirHoja } from './hoja.ts';
import { crearVentana } from './ventana.ts';

const CARPETAS = { aplicaciones: 'appData', usuario: 'userData', documentos: 'documents' } as const;

export function plataformaElectron(): Plataforma {
  // Without a listener Electron quits as the splash closes, before the box that says why.
  app.on('window-all-closed', () => {});
  // Chromium reads its switches while starting, so this one and the language below have no effect
  // once the app is ready.
  app.commandLine.appendSwitch('disable-features', SIN_BARRERA_LOCAL);
  return {
    programa: {
      instalado: app.isPackaged,
      version: app.getVersion(),
      // From a clone, Electron runs what was put together in dist/programa.
      carpeta: app.isPackaged ? process.resourcesPath : resolve(app.getAppPath(), '..', '..'),
    },
    actualizaciones: app.isPackaged && esWindows() ? clienteActualizaciones() : undefined,

    pedirIdioma: (idioma) => app.commandLine.appendSwitch('lang', idioma),
    identificar(id) {
      if (esWindows()) app.setAppUserModelId(id);
    },
    carpeta: (cual) => app.getPath(CARPETAS[cual]),
    // Has to come before `tomarInstancia`: Electron ties the instance lock to the user data
    // folder.
    cambiarCarpetaDeUsuario(carpeta) {
      mkdirSync(carpeta, { recursive: true });
      app.setPath('userData', carpeta);
    },
    async tomarInstancia(alRepetir) {
      // `tomarLugar` asks again every 300 ms while it waits, and without the removal each attempt
      // would leave one more listener.
      app.removeAllListeners('second-instance').on('second-instance', alRepetir);
      return app.requestSingleInstanceLock();
    },
    lista: () => app.whenReady(),
    // Until this is called, closing the last window quits nothing. From here on it does.
    alTerminar(despedida) {
      app.on('window-all-closed', () => app.quit());
      // Also on the way to an update's installer, when Electron closes the windows without the event above.
      app.once('will-quit', (evento) => {
        // Holds the quit until the farewell and the cookies are done. `allSettled` lets the
        // program end even if one of them fails, and `app.exit` doesn't raise `will-quit` again.
        evento.preventDefault();
        // The screens keep this PC's choices in cookies, which are written only now and then.
        void Promise.allSettled([despedida(), session.defaultSession.cookies.flushStore()]).then(() =>
          app.exit(0),
        );
      });
    },
    // Ends at once, without `will-quit`, so the farewell given to `alTerminar` doesn't run.
    salir: (codigo) => app.exit(codigo),

    // Being async turns an error thrown while building the window into a rejected promise.
    crearVentana: async (opciones) => crearVentana(opciones),
    atender: (canal, responder) =>
      ipcMain.handle(canal, (evento, ...argumentos) => responder(remitenteDe(evento), argumentos)),
    sacarMenu: () => Menu.setApplicationMenu(null),
    coloresOscuros: () => nativeTheme.shouldUseDarkColors,
    monitores: async () =>
      screen.getAllDisplays().map(({ id, bounds }) => ({
        principal: id === screen.getPrimaryDisplay().id,
        area: { x: bounds.x, y: bounds.y, ancho: bounds.width, alto: bounds.height },
      })),
    alQuitarMonitor: (aviso) => screen.on('display-removed', aviso),

    abrirHoja,
    async avisar({ tipo, titulo, mensaje, detalle }) {
      await dialog.showMessageBox({ type: tipo, title: titulo, message: mensaje, detail: detalle });
    },
    abrirEnlace: (direccion) => shell.openExternal(direccion),
    async abrirArchivo(ruta) {
      // `openPath` doesn't reject on failure: it resolves with the reason as text, which becomes
      // an error here.
      const motivo = await shell.openPath(ruta);
      if (motivo) throw new Error(motivo);
    },
    mostrarEnCarpeta: (ruta) => shell.showItemInFolder(ruta),
  };
}

/**
 * Dialogs are attached to the window that asked, or stand alone when the sender belongs to none.
 * The frame can be gone by the time its message is handled, and then its address is empty.
 */
function remitenteDe({ sender, senderFrame }: IpcMainInvokeEvent): Remitente {
  const ventana = BrowserWindow.fromWebContents(sender);
  return {
    direccion: senderFrame?.url ?? '',
    async impresoras() {
      const [todas, predeterminada] = await Promise.all([
        sender.getPrintersAsync(),
        impresoraPredeterminada(),
      ]);
      // If the system's default printer isn't among Electron's names, none is marked.
      return todas.map(({ name }) => ({ nombre: name, predeterminada: name === predeterminada }));
    },
    copiarTexto: async (texto) => clipboard.writeText(texto),
    async elegirArchivo(propuesto, { nombre, extension }) {
      const opciones = { defaultPath: propuesto, filters: [{ name: nombre, extensions: [extension] }] };
      const elegido = await (ventana
        ? dialog.showSaveDialog(ventana, opciones)
        : dialog.showSaveDialog(opciones));
      // Cancelling gives null, not an error.
      return (!elegido.canceled && elegido.filePath) || null;
    },
    async elegirCarpeta() {
      const opciones: Electron.OpenDialogOptions = { properties: ['openDirectory', 'createDirectory'] };
      const elegida = await (ventana
        ? dialog.showOpenDialog(ventana, opciones)
        : dialog.showOpenDialog(opciones));
      return (!elegida.canceled && elegida.filePaths[0]) || null;
    },
  };
}
