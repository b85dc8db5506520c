/*
 * Lays out a piece of HTML in a hidden window so that it can be measured, printed or turned into a
 * PDF. The window opens one pixel high at the requested width, loads an empty page and has the
 * HTML written into it by script. It lives until the caller uses `cerrar`, except when preparing
 * it fails.
 */
import type { WebContentsPrintOptions } from 'electron';
import { escribirHoja, HOJA_VACIA, MEDIR_HOJA } from '../hoja.ts';
import type { Hoja, Trabajo } from '../index.ts';
import { ventanaAislada } from './ventana.ts';

export async function abrirHoja(html: string, ancho: number): Promise<Hoja> {
  const { ventana } = ventanaAislada({
    show: false,
    frame: false,
    useContentSize: true,
    width: ancho,
    height: 1,
  });
  const pagina = ventana.webContents;
  // Can be called again after the window is gone.
  const cerrar = () => ventana.isDestroyed() || ventana.destroy();
  try {
    await ventana.loadURL(HOJA_VACIA);
    await pagina.executeJavaScript(escribirHoja(html));
  } catch (error) {
    // The caller gets no `Hoja` to close when this fails.
    cerrar();
    throw error;
  }
  return {
    alto: () => pagina.executeJavaScript(MEDIR_HOJA),
    // A failed print resolves with `ok: false` instead of rejecting.
    imprimir: (trabajo) =>
      new Promise((listo) =>
        pagina.print(opcionesDe(trabajo), (bien, error) => listo(bien ? { ok: true } : { ok: false, error })),
      ),
    pdf: (pulgadas) =>
      pagina.printToPDF({
        pageSize: { width: pulgadas.ancho, height: pulgadas.alto },
        margins: { top: 0, right: 0, bottom: 0, left: 0 },
        printBackground: true,
      }),
    cerrar,
  };
}

/**
 * Without a printer name the job isn't silent, so the system's dialog asks. Paper is in
 * micrometres here, while `pdf` takes inches.
 */
function opcionesDe({ impresora, papel, margenes }: Trabajo): WebContentsPrintOptions {
  return {
    printBackground: false,
    margins: { marginType: margenes ? 'default' : 'none' },
    ...(impresora && { silent: true, deviceName: impresora }),
    ...(papel && { pageSize: papel === 'A4' ? papel : { width: papel.ancho, height: papel.alto } }),
  };
}
