import type { Promocion } from '#shared/ventas.ts';
import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import { sumasDe, type Tarifas } from '@/ventas/vender/cuentas/sumas.ts';

/**
 * What the quote took off an article, or a promotion: the customer pays the better of the two. Where that is the
 * promotion, the article goes at today's price, which earns it.
 */
export function conLaMejorOferta(presupuestada: Borrador, tarifas: Tarifas): Borrador {
  let mejor = presupuestada;
  for (const promocion of tarifas.promociones) {
    const otra = aPrecioDeHoy(mejor, promocion);
    const [antes, ahora] = [sumasDe(mejor, tarifas), sumasDe(otra, tarifas)];
    if (ahora.promoCentavos > antes.promoCentavos && ahora.totalCentavos < antes.totalCentavos) mejor = otra;
  }
  return mejor;
}

const aPrecioDeHoy = (venta: Borrador, { productos }: Promocion): Borrador => ({
  ...venta,
  renglones: venta.renglones.map((r) =>
    r.origen?.tipo === 'presupuesto' && productos.some((p) => p.productoId === r.productoId)
      ? { ...r, precioCentavos: undefined, rebaja: undefined }
      : r,
  ),
});
