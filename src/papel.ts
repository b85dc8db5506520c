/** The size of what is printed, and the size and the name of a PDF. */
import type { OpcionesImpresion } from '#shared/escritorio.ts';
import type { Tamano, Trabajo } from './plataforma/index.ts';

export const ANCHO_ROLLO_MM = 80;
export const ANCHO_A4_MM = 210;

const PIXELES_POR_PULGADA = 96;
const MM_POR_PULGADA = 25.4;

export const aPixeles = (mm: number) => Math.round((mm / MM_POR_PULGADA) * PIXELES_POR_PULGADA);

/** `alto` is the content's, in pixels. */
export function trabajoDeImpresion(opciones: OpcionesImpresion, alto: number): Trabajo {
  const { anchoMm = ANCHO_ROLLO_MM, altoMm = 0, impresora, sinMargenes } = opciones;
  const ancho = Math.round(anchoMm * 1000);
  const esEtiqueta = altoMm > 5 && altoMm < 400;
  if (esEtiqueta) return { impresora, papel: { ancho, alto: Math.round(altoMm * 1000) }, margenes: false };
  if (anchoMm >= 200) return { impresora, papel: 'A4', margenes: !sinMargenes };
  // A pixel is 264.58 µm; 8 mm more keep the cutter off the last line.
  const largo = Math.max(Math.ceil((alto * 26_458) / 100) + 8000, 50_000);
  return { impresora, papel: impresora ? { ancho, alto: largo } : undefined, margenes: false };
}

/** In inches: A4, or one page as long as its content when a width is given. */
export function paginaDePdf(anchoMm: number | undefined, alto: number): Tamano {
  if (!anchoMm) return { ancho: 8.27, alto: 11.69 };
  return { ancho: anchoMm / MM_POR_PULGADA, alto: Math.max(3, alto / PIXELES_POR_PULGADA + 0.3) };
}

export function archivoDePdf(nombre: string): string {
  const limpio = nombre.replace(/[\\/:*?"<>|]+/g, ' ').trim();
  return `${limpio.slice(0, 120) || 'Comprobante'}.pdf`;
}
