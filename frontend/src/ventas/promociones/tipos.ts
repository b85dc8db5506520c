/*
 * Holds, for each kind of promotion, its texts, its starting values and the two ways of putting
 * its rule into words. The table is keyed by kind, so callers look up the kind and call its
 * functions with the rule instead of branching on it.
 */
import type { ReglaPromocion, TipoPromocion } from '#shared/promociones.ts';
import { formatearPorcentaje, formatearPrecio } from '@/nucleo/formato.ts';

interface Tipo {
  titulo: string;
  /** To recognise it by. */
  como: string;
  /** What the till does. May hold vocabulary placeholders. */
  explicacion: string;
  /**
   * Has to give every field of the rule, with null for those the kind does not use or the user has
   * yet to fill in.
   */
  inicial: Omit<ReglaPromocion, 'tipo'>;
  /** As a poster shouts it, and what stands under that. */
  anuncio(regla: ReglaPromocion): readonly [grande: string, chico: string];
  /** Completed by the products, it is the name that a new one is offered. */
  nombre(regla: ReglaPromocion): string;
}

/**
 * Spread first in each kind, so that only the fields it presets need writing and the rest are
 * null.
 */
const SIN_REGLA = { lleva: null, paga: null, porcentaje: null, precioCentavos: null };

/**
 * A rule that is half filled in reads as zero here instead of failing.
 */
const porciento = ({ porcentaje }: ReglaPromocion) => formatearPorcentaje(porcentaje ?? 0);
const precio = ({ precioCentavos }: ReglaPromocion) => formatearPrecio(precioCentavos ?? 0);

/**
 * The record type makes the compiler demand an entry for each kind, so a new kind cannot be added
 * without its texts.
 */
export const TIPOS: Readonly<Record<TipoPromocion, Tipo>> = {
  nxm: {
    titulo: 'Unidades gratis',
    como: '2x1, 3x2',
    explicacion:
      'Se pueden mezclar los {productos} de la promoción: salen gratis los más baratos de cada grupo.',
    inicial: { ...SIN_REGLA, lleva: 2, paga: 1 },
    anuncio: ({ lleva, paga }) => [`${lleva}x${paga}`, `Llevás ${lleva}, pagás ${paga}`],
    // Ends in "en" because the product names follow: with 2 and 1 it becomes "2x1 en Agua".
    // Numbers not typed yet leave a gap and not the word null.
    nombre: ({ lleva, paga }) => `${lleva ?? ''}x${paga ?? ''} en`,
  },
  segunda: {
    titulo: 'Segunda unidad',
    como: 'Con 50 % menos',
    explicacion:
      'Por cada dos iguales, uno lleva el descuento. No se mezclan {productos}, talles ni colores distintos.',
    inicial: { ...SIN_REGLA, porcentaje: 50 },
    anuncio: (regla) => [porciento(regla), 'de descuento en la segunda unidad igual'],
    nombre: (regla) => `2.ª unidad ${porciento(regla)} menos en`,
  },
  cantidad: {
    titulo: 'Por cantidad',
    como: 'Desde 3, a $ 900',
    explicacion:
      'Al llegar a esa cantidad de un mismo {producto}, todas sus unidades van al precio especial.',
    inicial: { ...SIN_REGLA, lleva: 3 },
    anuncio: (regla) => [precio(regla), `cada unidad, llevando ${regla.lleva} iguales o más`],
    nombre: ({ lleva }) => `Llevando ${lleva ?? ''} o más:`,
  },
  combo: {
    titulo: 'Combo',
    como: 'Varios juntos',
    explicacion: 'Cuando en la venta están todos los {productos} del combo, se cobran juntos a ese precio.',
    inicial: SIN_REGLA,
    // The price covers the whole set, unlike the kind by quantity, where it is per unit.
    anuncio: (regla) => [precio(regla), 'el combo completo'],
    nombre: () => 'Combo',
  },
};
