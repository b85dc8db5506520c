import type { FichaProducto, ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';

export type Variante = FichaProducto['variantes'][number];

/** One size and colour of a product: what is sold, counted and labelled. */
export interface Articulo {
  producto: FichaProducto;
  variante: Variante;
  /** "Remera lisa · M · Negro" */
  nombre: string;
  /** The variant's own, or else the product's. */
  precioCentavos: number;
}

export function articuloDe(producto: FichaProducto, variante: Variante): Articulo {
  return {
    producto,
    variante,
    nombre: etiquetaVariante(producto.nombre, variante.talle, variante.color),
    precioCentavos: variante.precioCentavos ?? producto.precioCentavos,
  };
}

export const variantesActivas = ({ variantes }: Pick<FichaProducto, 'variantes'>) =>
  variantes.filter((v) => v.activo);

/** What the product was before it came in sizes stays as a variant without any: it counts only while some is left. */
export function variantesEnUso(producto: Pick<FichaProducto, 'variantes'>): Variante[] {
  const activas = variantesActivas(producto);
  const enUso = activas.filter((v) => v.talle || v.color || v.stock !== 0);
  return enUso.length > 0 ? enUso : activas;
}

/**
 * The variant that carries the code, or the only one there is. Otherwise somebody has to choose: a code that the product
 * had before it came in sizes says nothing of the size.
 */
export function varianteSegura(producto: FichaProducto, codigo?: string): Variante | undefined {
  const variantes = variantesEnUso(producto);
  const buscado = codigo?.trim().toUpperCase();
  return variantes.length === 1
    ? variantes[0]
    : variantes.find((v) => v.codigos.some((c) => c.codigo.toUpperCase() === buscado));
}

/** "Hay 1,25 kg" */
export const decirStock = ({ stock, unidad }: Pick<ResumenProducto, 'stock' | 'unidad'>) =>
  `Hay ${formatearCantidad(stock, unidad)}`;
