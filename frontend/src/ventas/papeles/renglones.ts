import { redondear } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero, totalRenglon } from '#shared/ventas.ts';
import type { Articulo } from '@/catalogo/articulos.ts';

/** A line of a paper that is being written. */
export interface Renglon {
  varianteId: number;
  nombre: string;
  unidad: Unidad;
  /** null while its field is empty. */
  cantidad: number | null;
  /** The variant's own price, or else the product's. */
  catalogoCentavos: number;
  /** From price list to centavos. */
  precios?: Readonly<Record<number, number>>;
  /** Typed by hand, in place of the others; null while its field is empty. */
  escritoCentavos?: number | null;
  descuentoCentavos?: number | null;
  /** What there is of it, where the shop keeps count. */
  stock?: number;
  /** Of a pack: what it holds, and how much there is of that. */
  bulto?: Articulo['producto']['pack'];
}

export function renglonDe({ producto, variante, nombre, precioCentavos }: Articulo, cantidad = 1): Renglon {
  const conStockPropio = producto.controlaStock && !producto.kit && !producto.pack;
  return {
    varianteId: variante.id,
    nombre,
    unidad: producto.unidad,
    cantidad,
    catalogoCentavos: precioCentavos,
    precios: producto.precios,
    stock: conStockPropio ? variante.stock : undefined,
    bulto: producto.pack,
  };
}

/** An article that is there already gets more on its line. */
export function conRenglon(renglones: readonly Renglon[], nuevo: Renglon): Renglon[] {
  const igual = renglones.find((r) => r.varianteId === nuevo.varianteId);
  if (!igual) return [...renglones, nuevo];
  const cantidad = redondear((igual.cantidad ?? 0) + (nuevo.cantidad ?? 0));
  return renglones.map((r) => (r === igual ? { ...r, cantidad } : r));
}

export function precioDe(renglon: Renglon, listaId: number | null = null): number | null {
  if (renglon.escritoCentavos !== undefined) return renglon.escritoCentavos;
  return (listaId === null ? undefined : renglon.precios?.[listaId]) ?? renglon.catalogoCentavos;
}

export function totalDe(renglon: Renglon, listaId: number | null = null): number {
  return totalRenglon(precioDe(renglon, listaId) ?? 0, renglon.cantidad ?? 0, renglon.descuentoCentavos ?? 0);
}

export function subtotalDe(renglones: readonly Renglon[], listaId: number | null = null): number {
  return sumarPor(renglones, (renglon) => totalDe(renglon, listaId));
}

/**
 * A discount off the whole as the percentage that it is, so that each line takes its part along: 10, where 9.999 comes
 * to the same.
 */
export function comoPorcentaje(descuentoCentavos: number, subtotalCentavos: number): number | null {
  if (!(descuentoCentavos > 0 && subtotalCentavos > 0)) return null;
  const exacto = (descuentoCentavos * 100) / subtotalCentavos;
  const daLoMismo = (porcentaje: number) =>
    entero((subtotalCentavos * porcentaje) / 100) === descuentoCentavos;
  return [0, 1, 2].map((decimales) => redondear(exacto, decimales)).find(daLoMismo) ?? exacto;
}

/** More than this many of one article are a lot, which nobody takes or brings back piece by piece. */
const MAXIMO_DE_A_UNA = 10;

/** A line is picked up, returned or bought whole: two of a garment go as two lines, so that they can part ways. */
export function deAUna(renglones: readonly Renglon[]): { varianteId: number; cantidad: number }[] {
  return renglones.flatMap(({ varianteId, unidad, cantidad }) =>
    unidad === 'u' && cantidad && cantidad <= MAXIMO_DE_A_UNA
      ? Array.from({ length: cantidad }, () => ({ varianteId, cantidad: 1 }))
      : [{ varianteId, cantidad: cantidad ?? 0 }],
  );
}
