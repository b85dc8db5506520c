import { ilegible } from './rechazos.ts';

const ENTIDADES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
};
const SIGNOS: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

// Besides the four signs: what XML can't hold. Barcode readers type control characters into
// names, and a single one makes the whole workbook unreadable.
const A_ESCAPAR = /[&<>"]|[^\t\n\r\x20-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu;

export function escapar(texto: string): string {
  return texto.replace(A_ESCAPAR, (signo) => ENTIDADES[signo] ?? '');
}

export function desescapar(texto: string): string {
  if (!texto.includes('&')) return texto;
  return texto.replace(
    /&(?:#(\d+)|#x([\da-f]+)|(amp|lt|gt|quot|apos));/gi,
    (entidad: string, decimal?: string, hexadecimal?: string, nombre?: string) => {
      if (nombre) return SIGNOS[nombre] ?? entidad;
      const codigo = decimal ? Number(decimal) : Number.parseInt(hexadecimal ?? '', 16);
      return codigo <= 0x10ffff ? String.fromCodePoint(codigo) : entidad;
    },
  );
}

/**
 * What a scan meets, in order, by names without their namespace prefix.
 * An element closed by its own tag is opened and closed.
 */
export interface Oyente {
  abre(elemento: string, atributos: string): void;
  texto?(texto: string): void;
  cierra?(elemento: string): void;
}

const MAYOR = 0x3e;
const BARRA = 0x2f;
const DOS_PUNTOS = 0x3a;
const BLANCO = 0x20;
const COMILLA = 0x22;
const APOSTROFO = 0x27;

// Above the longest text that a cell may have. What is cut off at the end of a piece is scanned
// again with the next, so it must not grow without end.
const MAXIMO_CORTADO = 256 * 1024;

/** Scans an XML text that comes in pieces, once from beginning to end. */
export function lectorXml(oyente: Oyente): (trozo: string) => void {
  let cortado = '';
  return (trozo) => {
    const xml = cortado + trozo;
    let leido = 0;
    for (;;) {
      const marca = xml.indexOf('<', leido);
      const fin = marca < 0 ? -1 : finDeMarca(xml, marca);
      if (fin < 0) break;
      if (marca > leido) oyente.texto?.(desescapar(xml.slice(leido, marca)));
      avisar(oyente, xml, marca, fin);
      leido = fin;
    }
    cortado = xml.slice(leido);
    if (cortado.length > MAXIMO_CORTADO) throw ilegible();
  };
}

/** The position after the mark that begins at `marca`; -1 when its end hasn't come yet. */
function finDeMarca(xml: string, marca: number): number {
  if (xml.startsWith('<!--', marca)) return despuesDe(xml, '-->', marca + 4);
  if (xml.startsWith('<![CDATA[', marca)) return despuesDe(xml, ']]>', marca + 9);
  let comilla = 0;
  for (let i = marca + 1; i < xml.length; i++) {
    const signo = xml.charCodeAt(i);
    if (comilla) {
      if (signo === comilla) comilla = 0;
    } else if (signo === MAYOR) return i + 1;
    else if (signo === COMILLA || signo === APOSTROFO) comilla = signo;
  }
  return -1;
}

function despuesDe(xml: string, cierre: string, desde: number): number {
  const i = xml.indexOf(cierre, desde);
  return i < 0 ? -1 : i + cierre.length;
}

function avisar(oyente: Oyente, xml: string, marca: number, fin: number): void {
  const tipo = xml[marca + 1];
  if (tipo === '?') return;
  if (tipo === '!') {
    if (xml.startsWith('<![CDATA[', marca)) oyente.texto?.(xml.slice(marca + 9, fin - 3));
    return;
  }
  let inicio = tipo === '/' ? marca + 2 : marca + 1;
  let corte = inicio;
  for (; ; corte++) {
    const signo = xml.charCodeAt(corte);
    if (signo === DOS_PUNTOS) inicio = corte + 1;
    else if (signo === MAYOR || signo === BARRA || signo <= BLANCO) break;
  }
  const elemento = xml.slice(inicio, corte);
  if (tipo === '/') {
    oyente.cierra?.(elemento);
    return;
  }
  const vacio = xml.charCodeAt(fin - 2) === BARRA;
  oyente.abre(elemento, xml.slice(corte, vacio ? fin - 2 : fin - 1));
  if (vacio) oyente.cierra?.(elemento);
}

/** An attribute of a tag, by its name without a namespace prefix. */
export function atributo(atributos: string, buscado: string): string | undefined {
  for (let i = 0; ; ) {
    const igual = atributos.indexOf('=', i);
    if (igual < 0) return undefined;
    const nombre = atributos.slice(i, igual).trim();
    let abre = igual + 1;
    while (atributos.charCodeAt(abre) <= BLANCO) abre++;
    const cierra = atributos.indexOf(atributos.charAt(abre), abre + 1);
    if (cierra < 0) return undefined;
    if (nombre.slice(nombre.indexOf(':') + 1) === buscado)
      return desescapar(atributos.slice(abre + 1, cierra));
    i = cierra + 1;
  }
}
