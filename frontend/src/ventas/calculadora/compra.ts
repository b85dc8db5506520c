/*
 * Remembers which article was chosen for each material and prices it. The choice holds only ids
 * and the contents of a unit; the product itself is fetched on use, so price and stock come from
 * the query's data. A row gets its purchase once the product has loaded and both it and the
 * variant are active.
 */
import { useQueries } from '@tanstack/react-query';
import { totalRenglon } from '#shared/ventas.ts';
import { type Articulo, articuloDe, variantesActivas } from '@/catalogo/articulos.ts';
import { leerFicha } from '@/catalogo/leer.ts';
import { celda, useCelda } from '@/nucleo/celda.ts';
import { cuantoVender } from './calculo.ts';
import type { Material } from './trabajos.ts';

interface Vinculo {
  productoId: number;
  varianteId: number;
  /** Of the material, in each unit of the article. */
  trae: number;
}

/** By the material's name: the cement chosen for one customer is there for the next. */
const vinculos = celda<Readonly<Record<string, Vinculo | undefined>>>({});

/**
 * Passing undefined clears the choice for that name and leaves the others as they were.
 */
export function vincular(material: Material, vinculo: Vinculo | undefined): void {
  vinculos.poner({ ...vinculos.leer(), [material.nombre]: vinculo });
}

export interface Compra {
  articulo: Articulo;
  cantidad: number;
  totalCentavos: number;
}

export function compraDe(material: Material, articulo: Articulo, trae: number): Compra {
  const cantidad = cuantoVender(material, articulo.producto.unidad, trae);
  // The total is charged on the rounded amount: 4.4 L from 4 L tins is two whole tins.
  return { articulo, cantidad, totalCentavos: totalRenglon(articulo.precioCentavos, cantidad) };
}

export type Renglon = Material & { compra: Compra | undefined };

/** Each material with the article that was chosen for it, at today's price. */
export function useRenglones(materiales: readonly Material[]): Renglon[] {
  const elegidos = useCelda(vinculos);
  // A set, so two materials linked to the same product share one query.
  const ids = new Set(materiales.flatMap(({ nombre }) => elegidos[nombre]?.productoId ?? []));
  const fichas = useQueries({
    queries: [...ids].map((id) => ({
      queryKey: [`/productos/${id}`],
      queryFn: () => leerFicha(id),
    })),
  }).map(({ data }) => data);
  return materiales.map((material) => {
    const vinculo = elegidos[material.nombre];
    // An inactive product leaves the row without a purchase, but its link stays in the cell and
    // works again if the product comes back.
    const ficha = fichas.find((f) => f?.activo && f.id === vinculo?.productoId);
    const variante = ficha && variantesActivas(ficha).find((v) => v.id === vinculo?.varianteId);
    return {
      ...material,
      compra: vinculo && variante && compraDe(material, articuloDe(ficha, variante), vinculo.trae),
    };
  });
}
