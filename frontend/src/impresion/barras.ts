import { eanValido } from '@shared/productos.ts';
import JsBarcode from 'jsbarcode';

export interface Barras {
  /** "1" for each dark module and "0" for each light one, the blank that a reader needs at both ends included. */
  modulos: string;
  moduloMm: number;
}

/** A dot of a thermal printer, at 203 dpi. Modules of whole dots keep their proportions there. */
const PUNTO_MM = 25.4 / 203.2;
const MODULOS_MM = [3 * PUNTO_MM, 2 * PUNTO_MM];
/** The finest that a shop's reader still tells apart. */
const MODULO_MINIMO_MM = 0.19;
const BLANCO = '0'.repeat(10);

/** The widest bars that fit. undefined when none that fit could be read: better no bars than bars that lie. */
export function barrasDe(codigo: string, anchoMm: number): Barras | undefined {
  if (!/^[ -~]+$/.test(codigo)) return undefined;
  const dibujo: { encodings: { data: string }[] } = { encodings: [] };
  JsBarcode(dibujo, codigo, { format: simbologia(codigo), flat: true });

  const modulos = BLANCO + dibujo.encodings.map(({ data }) => data).join('') + BLANCO;
  const lugar = anchoMm / modulos.length;
  const moduloMm = MODULOS_MM.find((mm) => mm <= lugar) ?? lugar;
  return moduloMm >= MODULO_MINIMO_MM ? { modulos, moduloMm } : undefined;
}

/** Readers add or drop the leading zero of a UPC as they are set up; Code 128 always comes back as it was written. */
function simbologia(codigo: string): string {
  return /^(\d{8}|[1-9]\d{12})$/.test(codigo) && eanValido(codigo) ? `EAN${codigo.length}` : 'CODE128';
}
