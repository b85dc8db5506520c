/*
 * Turns articles, scale labels, quotes, deposits, garments on trial and old tickets into lines for
 * the draft. Nothing here changes the draft: each function returns new objects for its caller to
 * place. The `origen` of a line ties it to the paper it came from, and `entradaDe` later reads it
 * to decide what the service is sent.
 */
import type { Prueba } from '#servidor/lib/catalogo/pruebas.ts';
import type { RenglonDeVenta, Venta } from '#servidor/lib/ventas/ficha.ts';
import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import type { Sena } from '#servidor/lib/ventas/senas.ts';
import { redondear } from '#shared/formato.ts';
import { type LecturaBalanza, unidadDe } from '#shared/productos.ts';
import { precioQueVuelve, sumar, totalRenglon } from '#shared/ventas.ts';
import type { Articulo } from '@/catalogo/articulos.ts';
import type { Anticipo, RenglonNuevo } from './borrador.ts';

/** The lines that articles, labels and papers become. */

export function deArticulo(articulo: Articulo, listaId: number | null, cantidad: number): RenglonNuevo {
  const { producto, variante, nombre, precioCentavos } = articulo;
  // Without a list, the price is looked up under 0. A list that has no price for this article
  // falls back to the article's own.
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

/** How much a scale's label sells. An amount is turned back into the weight that it was worked out from. */
export function deEtiqueta(
  etiqueta: LecturaBalanza,
  { unidad, listaCentavos }: RenglonNuevo,
  precioEnBalanza: number,
): Pick<RenglonNuevo, 'cantidad' | 'precioCentavos'> {
  if ('cantidad' in etiqueta) return { cantidad: etiqueta.cantidad };
  const { importeCentavos } = etiqueta;
  const cantidad = redondear(importeCentavos / precioEnBalanza);
  // An article sold by the unit needs a whole quantity, and one without a list price can't be
  // worked out at all.
  const sirve =
    listaCentavos > 0 && (unidad === 'u' ? Number.isInteger(cantidad) : Number.isFinite(cantidad));
  // The fallback sells one at the label's amount, so the customer pays what is printed. In units,
  // 3000 at 2000 each would be 1.5, so it becomes 1 at 3000.
  return sirve ? { cantidad } : { cantidad: 1, precioCentavos: importeCentavos };
}

export function dePresupuesto({ items }: Presupuesto): RenglonNuevo[] {
  // The quoted price goes in twice: as the line's price, and in `origen`, where
  // `tienePrecioPropio` finds it and asks no permission for it. Today's price stays beside it as
  // the list price.
  return items.map(
    ({ id: itemId, productoId, varianteId, nombre, unidad, cantidad, precioCentavos, ...item }) => ({
      productoId,
      varianteId,
      nombre,
      unidad,
      cantidad,
      listaCentavos: item.precioHoyCentavos,
      precioCentavos,
      rebaja: item.descuentoCentavos > 0 ? { centavos: item.descuentoCentavos } : undefined,
      origen: { tipo: 'presupuesto', itemId, precioCentavos },
    }),
  );
}

export function dePrendas(tipo: 'sena' | 'prueba', prendas: Sena['items'] | Prueba['items']): RenglonNuevo[] {
  // The price on the paper goes in as the list price, so it doesn't look like one the seller
  // changed.
  return prendas.map(({ id: itemId, productoId, varianteId, nombre, cantidad, precioCentavos }) => ({
    productoId,
    varianteId,
    nombre,
    unidad: 'u',
    cantidad,
    listaCentavos: precioCentavos,
    origen: { tipo, itemId },
  }));
}

export function anticipoDeSena({ id, cliente, pagadoCentavos, items }: Sena): Anticipo {
  // Each garment keeps its item's id, the same that `dePrendas` puts in `origen.itemId`, so its
  // value can be matched to its line.
  return {
    medio: 'sena',
    refId: id,
    nombre: `Seña de ${cliente}`,
    saldoCentavos: pagadoCentavos,
    prendas: items.map((p) => ({ id: p.id, valorCentavos: totalRenglon(p.precioCentavos, p.cantidad) })),
  };
}

/** How much of a sold line hasn't come back yet. */
export const porDevolver = (r: RenglonDeVenta) => Math.max(0, redondear(r.cantidad - r.devueltoCantidad));

export function deTicket(venta: Venta, vendido: RenglonDeVenta, cantidad: number): RenglonNuevo {
  // Lines that were returns within that ticket count as zero: 1000 and -300 give 1000, not 700.
  const positivosCentavos = sumar(venta.renglones, (r) => Math.max(0, r.totalCentavos));
  // `cantidad` is taken as it comes. The limit travels in `maximo`: of 5 sold with 2 already back,
  // 3.
  return {
    productoId: vendido.productoId,
    varianteId: vendido.varianteId,
    nombre: vendido.nombre,
    unidad: unidadDe(vendido.unidad),
    cantidad,
    listaCentavos: precioQueVuelve(vendido, { ...venta, positivosCentavos }),
    origen: { tipo: 'ticket', itemId: vendido.id, ventaNumero: venta.numero, maximo: porDevolver(vendido) },
  };
}
