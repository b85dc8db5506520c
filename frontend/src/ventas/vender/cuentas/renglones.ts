/*
 * Builds the lines of a sale in progress from a catalogue article, an item of another paper or a
 * line of a past sale. The builders are pure: they copy what they need, and what ties a line to
 * its source travels in origen. A price goes in as listaCentavos; only deEtiqueta gives a
 * precioCentavos of its own, when a label's amount can't be expressed as a usable quantity.
 */
import type { RenglonDeVenta, Venta } from '#servidor/lib/ventas/ficha.ts';
import { redondear } from '#shared/formato.ts';
import { type LecturaBalanza, pesoDe, unidadDe } from '#shared/productos.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import type { RenglonNuevo } from './borrador.ts';
import type { RENGLONES } from './reglas.ts';

/** The lines that articles, labels and papers become. */

export function deArticulo(articulo: Articulo, listaId: number | null, cantidad: number): RenglonNuevo {
  const { producto, variante, nombre, precioCentavos } = articulo;
  // A null listaId reads key 0, and a list without this product falls back to the article's price.
  // A listed price of 0 is kept, since ?? only skips null and undefined.
  return {
    productoId: producto.id,
    varianteId: variante.id,
    nombre,
    unidad: producto.unidad,
    cantidad,
    listaCentavos: producto.precios[listaId ?? 0] ?? precioCentavos,
    foto: producto.foto,
    stock: producto.controlaStock ? variante.stock : undefined,
  };
}

/** How much a scale's label sells. */
export function deEtiqueta(
  etiqueta: LecturaBalanza,
  { unidad, listaCentavos }: RenglonNuevo,
  precioEnBalanza: number,
): Pick<RenglonNuevo, 'cantidad' | 'precioCentavos'> {
  const cantidad = pesoDe(etiqueta, precioEnBalanza);
  if ('cantidad' in etiqueta) return { cantidad };
  // By the unit the quantity must be whole: 2.5 of a 'u' fails, and the line becomes 1 at the
  // label's amount, so the customer still pays what is printed.
  const sirve =
    listaCentavos > 0 && (unidad === 'u' ? Number.isInteger(cantidad) : Number.isFinite(cantidad));
  return sirve ? { cantidad } : { cantidad: 1, precioCentavos: etiqueta.importeCentavos };
}

interface Prenda extends Pick<RenglonNuevo, 'productoId' | 'varianteId' | 'nombre' | 'cantidad'> {
  id: number;
  precioCentavos: number;
}

/** The lines of a paper whose goods go by the unit. */
export function dePrendas(
  tipo: keyof typeof RENGLONES,
  prendas: readonly Prenda[],
  papelId?: number,
): RenglonNuevo[] {
  // With its price as the list price, a line doesn't count as having a price of its own in
  // tienePrecioPropio.
  return prendas.map(({ id: itemId, productoId, varianteId, nombre, cantidad, precioCentavos }) => ({
    productoId,
    varianteId,
    nombre,
    unidad: 'u',
    cantidad,
    listaCentavos: precioCentavos,
    origen: { tipo, itemId, papelId },
  }));
}

/** How much of a sold line has left and hasn't come back yet; or of a work's, what can be cancelled instead. */
export const porDevolver = (r: RenglonDeVenta, sinEntregar = false) =>
  sinEntregar ? r.sinEntregar : Math.max(0, redondear(r.cantidad - r.sinEntregar - r.devueltoCantidad));

/**
 * Takes cantidad as given and doesn't cap it: the limit goes along as origen.maximo. Of 5 sold,
 * with 1 undelivered and 2 returned, maximo is 2; with sinEntregar it is 1.
 */
export function deTicket(
  venta: Venta,
  vendido: RenglonDeVenta,
  cantidad: number,
  sinEntregar = false,
): RenglonNuevo {
  const { id: itemId, porVolver } = vendido;
  const maximo = porDevolver(vendido, sinEntregar);
  return {
    productoId: vendido.productoId,
    varianteId: vendido.varianteId,
    nombre: vendido.nombre,
    unidad: unidadDe(vendido.unidad),
    cantidad,
    listaCentavos: porVolver?.precioCentavos ?? 0,
    porVolver: porVolver ?? undefined,
    origen: { tipo: 'ticket', itemId, ventaNumero: venta.numero, maximo, sinEntregar },
  };
}
