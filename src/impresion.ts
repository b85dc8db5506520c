/** The channels through which the screens print, make PDF files and hand them on. Nothing they send is trusted. */
import { mkdir, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { campos } from '#servidor/lib/nucleo/entrada.ts';
import {
  HTML_MAXIMO,
  type OpcionesImpresion,
  type OpcionesPdf,
  type Resultado,
  type ResultadoPdf,
} from '#shared/escritorio.ts';
import { texto } from '#shared/formato.ts';
import { atender, fallar, type Manejador, type Propio } from './canales.ts';
import {
  ANCHO_A4_MM,
  ANCHO_ROLLO_MM,
  aPixeles,
  archivoDePdf,
  paginaDePdf,
  trabajoDeImpresion,
} from './papel.ts';
import { type Hoja, plataforma, type Remitente } from './plataforma/index.ts';
import { salioBien } from './plataforma/sistema.ts';
import type { Respuestas } from './puente.ts';
import { abrirCajon, copiarArchivo, hayWhatsappEscritorio } from './windows.ts';

const WHATSAPP_WEB = 'https://web.whatsapp.com/';

/** The PDF files made to be sent in this run: the only files that a page may have copied or shown. */
const paraMandar = new Set<string>();

export function activarImpresion(esPropio: Propio, desarrollo = false): void {
  const canal = <Canal extends keyof Respuestas>(nombre: Canal, manejador: Manejador<Canal>) =>
    atender(nombre, esPropio, manejador, fallar('Pedido de impresión de una página ajena'));

  canal('tvl:impresoras', (remitente) => remitente.impresoras());
  canal('tvl:imprimir', (_, html, opciones) => imprimir(html, leerOpcionesImpresion(opciones)));
  canal('tvl:pdf', (remitente, html, opciones) => guardarPdf(remitente, html, leerOpcionesPdf(opciones)));
  canal(
    'tvl:copiarTexto',
    (remitente, valor) => esTexto(valor, 200_000) && salioBien(remitente.copiarTexto(valor)),
  );
  canal('tvl:copiarArchivo', (_, ruta) => esParaMandar(ruta) && copiarArchivo(ruta));
  canal('tvl:mostrarArchivo', (_, ruta) => mostrarArchivo(ruta));
  canal('tvl:abrirWhatsapp', (_, chat) => abrirWhatsapp(chat));
  canal('tvl:cajon', (_, impresora) => cajon(impresora));
  canal('tvl:elegirCarpeta', (remitente) => remitente.elegirCarpeta());
  canal('tvl:info', () => ({ desarrollo }));
}

async function imprimir(html: unknown, opciones: OpcionesImpresion): Promise<Resultado> {
  if (!esTexto(html, HTML_MAXIMO)) return { ok: false, error: 'Ticket inválido' };
  return conHoja(html, opciones.anchoMm ?? ANCHO_ROLLO_MM, 1500, (hoja, alto) =>
    hoja.imprimir(trabajoDeImpresion(opciones, alto)),
  ).catch((error) => fallo('No se pudo imprimir', error));
}

async function guardarPdf(remitente: Remitente, html: unknown, opciones: OpcionesPdf): Promise<ResultadoPdf> {
  if (!esTexto(html, HTML_MAXIMO)) return { ok: false, error: 'Comprobante inválido' };
  try {
    const ruta = await elegirDestino(remitente, opciones);
    if (!ruta) return { ok: false, cancelado: true };
    const pdf = await conHoja(html, opciones.anchoMm ?? ANCHO_A4_MM, 500, (hoja, alto) =>
      hoja.pdf(paginaDePdf(opciones.anchoMm, alto)),
    );
    await writeFile(ruta, pdf);
    if (opciones.paraMandar) paraMandar.add(ruta);
    if (opciones.abrir)
      plataforma.abrirArchivo(ruta).catch((error) => fallo('No se pudo abrir el PDF', error));
    return { ok: true, ruta };
  } catch (error) {
    return fallo('No se pudo guardar el PDF', error);
  }
}

async function elegirDestino(remitente: Remitente, opciones: OpcionesPdf): Promise<string | null> {
  const archivo = archivoDePdf(opciones.nombre ?? '');
  const crear = (ruta: string) => salioBien(mkdir(dirname(ruta), { recursive: true }));
  if (opciones.paraMandar) {
    const ruta = join(tmpdir(), 'Torvelo para mandar', archivo);
    await crear(ruta);
    return ruta;
  }
  const pedida = opciones.carpeta && resolve(opciones.carpeta, archivo);
  if (pedida && (await crear(pedida))) return pedida;
  const propuesta = resolve(process.env.TVL_DOCUMENTOS || plataforma.carpeta('documentos'), archivo);
  await crear(propuesta);
  return remitente.elegirArchivo(propuesta, { nombre: 'PDF', extension: 'pdf' });
}

/** Laid out as wide as its paper, so that its height is the printed one. The print system may read it `demora` ms more. */
async function conHoja<T>(
  html: string,
  anchoMm: number,
  demora: number,
  usar: (hoja: Hoja, alto: number) => Promise<T>,
): Promise<T> {
  const hoja = await plataforma.abrirHoja(html, aPixeles(anchoMm));
  try {
    return await usar(hoja, (await hoja.alto().catch(() => 0)) || 1000);
  } finally {
    setTimeout(() => hoja.cerrar(), demora);
  }
}

function mostrarArchivo(ruta: unknown): boolean {
  if (!esParaMandar(ruta)) return false;
  plataforma.mostrarEnCarpeta(ruta);
  return true;
}

/** A chat with its message goes through the browser, which hands it on to the desktop app. */
async function abrirWhatsapp(chat: unknown): Promise<'escritorio' | 'web'> {
  if (typeof chat === 'string' && chat.startsWith('https://wa.me/')) {
    await plataforma.abrirEnlace(chat);
    return 'web';
  }
  if ((await hayWhatsappEscritorio()) && (await salioBien(plataforma.abrirEnlace('whatsapp://'))))
    return 'escritorio';
  await plataforma.abrirEnlace(WHATSAPP_WEB);
  return 'web';
}

async function cajon(impresora: unknown): Promise<Resultado> {
  if (esTexto(impresora, 300) && impresora) return abrirCajon(impresora);
  return { ok: false, error: 'Elegí la impresora de tickets en Configuración' };
}

function leerOpcionesImpresion(valor: unknown): OpcionesImpresion {
  const { anchoMm, altoMm, impresora, sinMargenes } = campos(valor);
  return {
    anchoMm: medida(anchoMm),
    altoMm: medida(altoMm),
    impresora: texto(impresora) || undefined,
    sinMargenes: Boolean(sinMargenes),
  };
}

function leerOpcionesPdf(valor: unknown): OpcionesPdf {
  const { nombre, paraMandar, carpeta, anchoMm, abrir } = campos(valor);
  return {
    nombre: texto(nombre),
    paraMandar: Boolean(paraMandar),
    carpeta: texto(carpeta),
    anchoMm: medida(anchoMm),
    abrir: Boolean(abrir),
  };
}

function medida(valor: unknown): number | undefined {
  const mm = Number(valor);
  return Number.isFinite(mm) && mm > 0 ? mm : undefined;
}

function esTexto(valor: unknown, maximo: number): valor is string {
  return typeof valor === 'string' && valor.length <= maximo;
}

function esParaMandar(ruta: unknown): ruta is string {
  return typeof ruta === 'string' && paraMandar.has(ruta);
}

function fallo(frase: string, causa: unknown): { ok: false; error: string } {
  console.error(`${frase}:`, causa);
  return { ok: false, error: frase };
}
