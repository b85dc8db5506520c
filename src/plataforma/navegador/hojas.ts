/**
 * Paper. Pages are laid out in a second browser, one without windows; a named printer gets them as a PDF through
 * CUPS, and the print dialog is the visible browser's.
 */
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Impresora, Resultado } from '#shared/escritorio.ts';
import { escribirHoja, HOJA_VACIA, MEDIR_HOJA } from '../hoja.ts';
import type { Hoja, Tamano, Trabajo } from '../index.ts';
import { correr, esWindows, impresoraPredeterminada, salioBien } from '../sistema.ts';
import type { Visible } from './marcos.ts';
import { evaluar, ignorar, ir, lanzar, type Navegador, type Sesion } from './protocolo.ts';

interface Imprenta {
  abrirHoja(html: string, ancho: number, visible: Visible): Promise<Hoja>;
  cerrar(): Promise<void>;
}

const A4: Tamano = { ancho: 210_000, alto: 297_000 };
const MICRONES_POR_PULGADA = 25_400;
/** The browser's own, in inches. */
const MARGEN = 0.4;

/** Its browser starts with the first page, and stays for the next. */
export function crearImprenta(programa: string): Imprenta {
  // Undefined while no hidden browser runs. Its end, asked for or not, clears this, so the next
  // page starts another with a fresh profile.
  let oculto: { navegador: Navegador; borrado: Promise<void> } | undefined;
  const arrancar = () => {
    const perfil = mkdtempSync(join(tmpdir(), 'tvl-hojas-'));
    const navegador = lanzar(programa, perfil, ['--headless', '--disable-gpu']);
    const borrado = navegador.terminada.then(() => {
      oculto = undefined;
      return rm(perfil, { recursive: true, force: true, maxRetries: 3 }).catch(ignorar);
    });
    return { navegador, borrado };
  };
  return {
    abrirHoja: (html, ancho, visible) => abrirHoja((oculto ??= arrancar()).navegador, html, ancho, visible),
    async cerrar() {
      // The deletion is waited for as well, because the process ends right after and would leave
      // the temporary profile behind.
      await Promise.all([oculto?.borrado, oculto?.navegador.cerrar()]);
    },
  };
}

/** None where there is no CUPS. */
export async function listarImpresoras(): Promise<Impresora[]> {
  if (esWindows()) return [];
  const [lista, predeterminada] = await Promise.all([
    correr('lpstat', ['-e']).catch(() => ''),
    impresoraPredeterminada(),
  ]);
  // `lpstat -e` gives one name per line; a failed call counts as empty text, and so as no
  // printers.
  return (lista.match(/\S+/g) ?? []).map((nombre) => ({ nombre, predeterminada: nombre === predeterminada }));
}

async function abrirHoja(navegador: Navegador, html: string, ancho: number, visible: Visible): Promise<Hoja> {
  const { targetId } = await navegador.pedir('Target.createTarget', { url: 'about:blank' });
  const cerrar = () => navegador.pedir('Target.closeTarget', { targetId }).catch(ignorar);
  try {
    const pagina = await navegador.conectar(targetId);
    await pagina.pedir('Page.enable');
    const ventana = { width: ancho, height: 1, deviceScaleFactor: 1, mobile: false };
    // Set before the HTML is written, so that it is laid out at its final width from the start.
    // The height of 1 lets `alto` give the content's own.
    await pagina.pedir('Emulation.setDeviceMetricsOverride', ventana);
    await llenar(pagina, html);
    return {
      alto: () => evaluar(pagina, MEDIR_HOJA),
      pdf: (pulgadas) => aPdf(pagina, pulgadas, { margen: 0, fondos: true }),
      // On Windows the dialog opens even for a named printer, and the name goes unused. The dialog
      // has the HTML laid out again, in a window of its own.
      imprimir: ({ impresora, ...trabajo }) =>
        impresora && !esWindows()
          ? mandarACups(pagina, impresora, trabajo)
          : preguntar(visible, html, trabajo),
      cerrar,
    };
  } catch (error) {
    // Nobody else holds this page yet, so a failure on the way has to close it here.
    await cerrar();
    throw error;
  }
}

async function llenar(pagina: Sesion, html: string): Promise<void> {
  await ir(pagina, HOJA_VACIA);
  await evaluar(pagina, escribirHoja(html));
}

async function aPdf(
  pagina: Sesion,
  pulgadas: Tamano,
  { margen, fondos }: { margen: number; fondos: boolean },
) {
  const { data } = await pagina.pedir('Page.printToPDF', {
    paperWidth: pulgadas.ancho,
    paperHeight: pulgadas.alto,
    marginTop: margen,
    marginRight: margen,
    marginBottom: margen,
    marginLeft: margen,
    printBackground: fondos,
  });
  return Buffer.from(data, 'base64');
}

async function mandarACups(
  pagina: Sesion,
  impresora: string,
  { papel = 'A4', margenes }: Trabajo,
): Promise<Resultado> {
  const { ancho, alto } = papel === 'A4' ? A4 : papel;
  // A ticket of 80 by 200 mm comes as 80_000 by 200_000: 3.15 by 7.87 inches for the PDF,
  // `Custom.80x200mm` for CUPS. Both must tell the same size, since `print-scaling=none` keeps the
  // page from being fitted to the paper.
  const pulgadas = { ancho: ancho / MICRONES_POR_PULGADA, alto: alto / MICRONES_POR_PULGADA };
  const entrada = await aPdf(pagina, pulgadas, { margen: margenes ? MARGEN : 0, fondos: false });
  const medio = papel === 'A4' ? papel : `Custom.${ancho / 1000}x${alto / 1000}mm`;
  try {
    // Without a file name, `lp` reads the document from its standard input. It ends once the job
    // is queued, so `ok` doesn't mean that the paper has come out.
    await correr(
      'lp',
      ['-d', impresora, '-t', 'Torvelo', '-o', `media=${medio}`, '-o', 'print-scaling=none'],
      { entrada },
    );
    return { ok: true };
  } catch (error) {
    console.error(`No se pudo imprimir en ${impresora}:`, error);
    return { ok: false, error: 'La impresora no aceptó el trabajo' };
  }
}

async function preguntar(visible: Visible, html: string, { papel, margenes }: Trabajo): Promise<Resultado> {
  // 80_000 by 200_000 gives `80mm 200mm`, and no paper gives `auto`, which leaves the choice to
  // the dialog.
  const medida =
    typeof papel === 'object' ? `${papel.ancho / 1000}mm ${papel.alto / 1000}mm` : (papel ?? 'auto');
  const estilo = `@page { size: ${medida}; ${margenes ? '' : 'margin: 0'} }`;
  const { pagina, cerrar } = await visible.abrir(await visible.centrar({ ancho: 1100, alto: 760 }), {
    puente: false,
  });
  const ordenes: string[] = [];
  // Must come before `print()`: the dialog's page shows up only then, and orders already sent
  // can't be heard afterwards.
  const dejarDeOir = oirDialogo(visible.navegador, (orden) => ordenes.push(orden));
  try {
    await llenar(pagina, html);
    const dialogo = `new Promise((listo) => {
      document.title ||= 'Imprimir';
      document.head.prepend(Object.assign(document.createElement('style'), { textContent: ${JSON.stringify(estilo)} }));
      addEventListener('afterprint', () => listo());
      print();
    })`;
    const terminado = await salioBien(evaluar(pagina, dialogo));
    // Hearing nothing isn't taken as cancelling: the listener may have failed to connect, and then
    // `afterprint` is the only evidence. Once orders are heard, one of these two must be among
    // them.
    const cancelado =
      ordenes.length > 0 && !ordenes.some((orden) => /^(doPrint|showSystemDialog)$/.test(orden));
    return terminado && !cancelado ? { ok: true } : { ok: false, error: 'Se canceló la impresión' };
  } finally {
    dejarDeOir();
    cerrar();
  }
}

/** A page learns that the dialog has closed, but not with which button: that shows in its orders to the browser. */
function oirDialogo(navegador: Navegador, oyente: (orden: string) => void): () => void {
  const oir = async (targetId: string) => {
    const dialogo = await navegador.conectar(targetId);
    dialogo.oir('Runtime.bindingCalled', ({ payload }) => oyente(payload));
    await dialogo.pedir('Runtime.enable');
    await dialogo.pedir('Runtime.addBinding', { name: 'tvlOrden' });
    // Only the name of each order is passed on, and the dialog's own `send` still gets everything,
    // so its buttons go on working.
    await evaluar(
      dialogo,
      'const { send } = chrome; chrome.send = (...orden) => (tvlOrden(orden[0]), send(...orden))',
    );
  };
  // These events come because `cargarExtension` turned on target discovery. The first print page
  // ends the listening; further changes of the same page would have it wrapped again.
  const dejar = navegador.oir('Target.targetInfoChanged', ({ targetInfo: { url, targetId } }) => {
    if (!url.startsWith('chrome://print')) return;
    dejar();
    oir(targetId).catch(ignorar);
  });
  return dejar;
}
