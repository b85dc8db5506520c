import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { HTML_MAXIMO, type OpcionesImpresion, type OpcionesPdf } from '#shared/escritorio.ts';
import { juntar, LOCALE } from '#shared/formato.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { escritorio } from '@/nucleo/escritorio.ts';
import { contexto } from '@/nucleo/sesion/sesion.ts';
import { fotoDeHasta } from './fotos.ts';
import { pieDeHojas } from './hojas.ts';
import base from './papel.css?inline';

/** Something to print: plain HTML elements with a style sheet of their own, knowing nothing of the screens. */
export interface Papel {
  /** Also the name of its PDF, and at the foot of each sheet of a long one. */
  titulo: string;
  contenido: ReactNode;
  /** From `import estilo from './x.css?inline'`. */
  estilo?: string;
  /** Of a roll or of a label; a sheet of A4 when absent. */
  anchoMm?: number;
  /** Of a label: each one is a page. */
  altoMm?: number;
  /** A4 whose content brings its own margins, as a sheet of labels does. */
  sinMargenes?: boolean;
  /** The foot of its sheets, where they are of several papers. */
  pie?: string;
}

export const A4 = { anchoMm: 210, altoMm: 297, margenMm: 12 };

/** Straight to the printer that is named, else through the print dialog. false when the person gave up there. */
export async function imprimir(papel: Papel, impresora?: OpcionesImpresion['impresora']): Promise<boolean> {
  const html = await comoHtml(papel);
  if (!escritorio) return imprimirEnNavegador(html);
  const { anchoMm = A4.anchoMm, altoMm, sinMargenes } = papel;
  const respuesta = await escritorio.imprimir(queEntre(html), { anchoMm, altoMm, sinMargenes, impresora });
  if (respuesta.ok) return true;
  if (/cancel/i.test(respuesta.error)) return false;
  throw new ErrorApi('No se pudo imprimir.', 'Fijate que la impresora esté prendida y tenga papel.');
}

/** Gives the file's path; null when the person gave up, or in a browser, whose print dialog saves PDFs itself. */
export async function guardarPdf(
  papel: Papel,
  opciones: Pick<OpcionesPdf, 'carpeta' | 'abrir' | 'paraMandar'> = { abrir: true },
): Promise<string | null> {
  const html = await comoHtml(papel);
  if (!escritorio) return imprimirEnNavegador(html).then(() => null);
  const respuesta = await escritorio.pdf(queEntre(html), {
    nombre: papel.titulo,
    anchoMm: papel.anchoMm,
    ...opciones,
  });
  if (respuesta.ok) return respuesta.ruta;
  if ('error' in respuesta)
    throw new ErrorApi(`${respuesta.error}.`, 'Probá de nuevo, o elegí otra carpeta.');
  return null;
}

/** Of all that a paper may hold; its text takes little. */
const PARA_FOTOS = 0.9;

function queEntre(html: string): string {
  if (html.length <= HTML_MAXIMO) return html;
  throw new ErrorApi('Es demasiado para sacarlo de una vez.', 'Hacelo en partes, con menos en cada una.');
}

/** A whole page that needs nothing from outside, pictures included. Also what a preview shows. */
export async function comoHtml(papel: Papel): Promise<string> {
  // React can't draw another tree from inside an effect of this one.
  await Promise.resolve();
  const pagina = document.implementation.createHTMLDocument(papel.titulo);
  pagina.documentElement.lang = LOCALE;
  pagina.head.insertAdjacentHTML('afterbegin', '<meta charset="utf-8">');
  pagina.head.appendChild(pagina.createElement('style')).textContent = estiloDe(papel);

  const borrador = document.createElement('div');
  const raiz = createRoot(borrador);
  flushSync(() => raiz.render(papel.contenido));
  pagina.body.append(...borrador.cloneNode(true).childNodes);
  raiz.unmount();
  pagina.querySelectorAll('.hoja .final, .firmas').forEach(atarALaTabla);

  const maximo = Math.floor((HTML_MAXIMO * PARA_FOTOS) / pagina.images.length);
  await Promise.all([...pagina.images].map((imagen) => incrustar(imagen, maximo)));
  return `<!doctype html>${pagina.documentElement.outerHTML}`;
}

/**
 * From the third sheet on, the browser forgets that a block is to stay with the line before it. A row of the same table
 * it does keep there.
 */
function atarALaTabla(cierre: Element): void {
  const anterior = cierre.previousElementSibling;
  const tabla = anterior?.matches('table') ? anterior : anterior?.querySelector(':scope > table:last-child');
  const filas = tabla?.querySelector('tbody:last-of-type');
  const ultima = filas?.querySelector('tr:last-of-type');
  if (!filas || !ultima) return;
  const fila = filas.appendChild(document.createElement('tr'));
  fila.style.breakBefore = 'avoid';
  const celda = fila.appendChild(document.createElement('td'));
  celda.colSpan = ultima.children.length;
  celda.style.cssText = 'all: unset; display: table-cell';
  celda.append(cierre);
}

/** All that its contents are drawn with. */
export const estiloDe = (papel: Papel) => `${base}\n${reglaDePagina(papel)}\n${papel.estilo ?? ''}`;

function reglaDePagina({ titulo, anchoMm, altoMm, sinMargenes, pie }: Papel): string {
  if (!anchoMm && sinMargenes) return '@page { size: A4; margin: 0 }';
  if (!anchoMm) return `@page { size: A4; margin: ${A4.margenMm}mm } ${pie ?? pieDeHojas(deQuienEs(titulo))}`;
  const medida = altoMm ? `size: ${anchoMm}mm ${altoMm}mm;` : '';
  return `@page { ${medida} margin: 0 } body { width: ${anchoMm}mm }`;
}

function deQuienEs(titulo: string): string {
  const comercio = contexto.leer()?.comercio.nombre ?? '';
  return titulo.includes(comercio) ? titulo : juntar(comercio, titulo);
}

async function incrustar(imagen: HTMLImageElement, maximo: number): Promise<void> {
  const origen = imagen.getAttribute('src') ?? '';
  if (origen.startsWith('data:')) return;
  const respuesta = await fetch(origen).catch(() => null);
  // A ticket without its logo is still a ticket.
  if (!respuesta?.ok) return imagen.remove();
  imagen.src = await fotoDeHasta(maximo, await respuesta.blob());
}

function imprimirEnNavegador(html: string): Promise<boolean> {
  document.getElementById('papel')?.remove();
  const conFoco = document.activeElement;
  const marco = Object.assign(document.createElement('iframe'), { id: 'papel', hidden: true, srcdoc: html });
  return new Promise((listo) => {
    marco.onload = () => {
      marco.contentWindow?.print();
      if (conFoco instanceof HTMLElement) conFoco.focus();
      marco.toggleAttribute('data-impreso');
      listo(true);
    };
    document.body.append(marco);
  });
}
