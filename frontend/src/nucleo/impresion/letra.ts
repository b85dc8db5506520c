import { sumarPor } from '#shared/tablas.ts';

/** Of a bold letter on average, in ems, with what is left over at the ends of the lines. */
const ANCHO_DE_LETRA = 0.6;
const ALTO_DE_LINEA = 1.15;
const PASO = 0.97;
/** In millimetres: a thermal printer draws nothing smaller that is still read. */
const LETRA_MINIMA = 1.4;

/** In millimetres. */
interface Lugar {
  ancho: number;
  alto: number;
  /** The size of its letters, if they may be so large. */
  letra: number;
}

/** Long names give way in size and not at their end, which tells 500 ml from 1 L. */
export function letraQueEntra(textos: readonly string[], { ancho, alto, letra }: Lugar): number {
  const renglones = (medida: number) =>
    sumarPor(textos, (texto) => Math.ceil((texto.length * ANCHO_DE_LETRA * medida) / ancho));
  let medida = letra;
  while (medida > LETRA_MINIMA && renglones(medida) > renglonesEn(alto, medida)) medida *= PASO;
  return medida;
}

export const altoDe = (renglones: number, letra: number) => renglones * ALTO_DE_LINEA * letra;

/** How many lines there is room for. What `altoDe` gave holds its own, however it was rounded. */
export const renglonesEn = (alto: number, letra: number) => Math.floor((alto * 1.01) / altoDe(1, letra));
