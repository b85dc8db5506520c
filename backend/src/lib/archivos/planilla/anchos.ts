import type { Fila } from './grilla.ts';

/** What a column has to show. */
export interface Medida {
  /** Letters of its longest text. */
  texto: number;
  /** Its greatest number, without its sign. */
  cifra: number;
}

/** Adds what these rows hold to `medidas`, which has a place for each column. */
export function medir(filas: readonly Fila[], medidas: Medida[] = []): Medida[] {
  for (const fila of filas) {
    for (const [j, celda] of fila.entries()) {
      medidas[j] ??= { texto: 0, cifra: 0 };
      const medida = medidas[j];
      if (typeof celda === 'string') medida.texto = Math.max(medida.texto, celda.length);
      else if (typeof celda === 'number') medida.cifra = Math.max(medida.cifra, Math.abs(celda));
    }
  }
  return medidas;
}

/** Beyond it a note would make all the rest of its sheet too small to read on paper. */
const TEXTO_MAXIMO = 45;

/** A width counts in figures, and people's names are in capitals, which are wider. */
const ANCHO_DE_LETRA = 1.15;

export const anchoDeTexto = ({ texto }: Medida) =>
  Math.min(Math.ceil(texto * ANCHO_DE_LETRA) + 1, TEXTO_MAXIMO);

/** "-US$ 1,234,567.00": an amount that doesn't fit shows as "####". */
export function anchoDeDinero({ cifra }: Medida, conMoneda: boolean): number {
  const enteros = Math.trunc(cifra).toString().length;
  return enteros + Math.floor((enteros - 1) / 3) + '-.00 '.length + (conMoneda ? 'US$ '.length : 0);
}
