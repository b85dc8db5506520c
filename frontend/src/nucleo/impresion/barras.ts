import JsBarcode from 'jsbarcode';
import { eanValido } from '#shared/productos.ts';

export interface Barras {
  /** "1" for each dark module and "0" for each light one, the blank that a reader needs at both ends included. */
  modulos: string;
  moduloMm: number;
}

/** Three dots of a thermal printer, and two: it can't draw a finer module that readers still tell apart. */
const MODULO_MM = { comodo: 0.375, minimo: 0.25 };
const BLANCO = '0'.repeat(10);

/** The widest bars that fit. undefined when none that fit could be read: better no bars than bars that lie. */
export function barrasDe(codigo: string, anchoMm: number): Barras | undefined {
  if (!/^[ -~]+$/.test(codigo)) return undefined;
  const dibujo: { encodings: { data: string }[] } = { encodings: [] };
  JsBarcode(dibujo, codigo, { format: simbologia(codigo), flat: true });

  const modulos = BLANCO + dibujo.encodings.map(({ data }) => data).join('') + BLANCO;
  const moduloMm = Math.min(MODULO_MM.comodo, anchoMm / modulos.length);
  return moduloMm >= MODULO_MM.minimo ? { modulos, moduloMm } : undefined;
}

/** Readers add or drop the leading zero of a UPC as they are set up; Code 128 always comes back as it was written. */
function simbologia(codigo: string): string {
  return /^(\d{8}|[1-9]\d{12})$/.test(codigo) && eanValido(codigo) ? `EAN${codigo.length}` : 'CODE128';
}
