/*
 * Holds the rules a quote follows inside a sale. dePresupuesto turns the quote into lines tagged
 * with their origin, plus the presupuesto field; presupuestoDe later reads both, and the sale's
 * presupuestoId and the tie in lazos depend on its answer.
 */
import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { descuentosDelPresupuesto } from '#shared/papeles.ts';
import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { DelPapel, ReglaDeRenglon, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  presupuesto?: { id: number; numero: number };
}

export const RENGLON: ReglaDeRenglon = { detalle: 'Del presupuesto' };

export const VENTA: ReglaDeVenta = {
  entrada: (b) => ({ presupuestoId: presupuestoDe(b)?.id }),
  // Once the last quote line is gone, tieneLoSuyo is false and sin gives the change that clears
  // the leftover field.
  lazos: ({ presupuesto }) =>
    presupuesto
      ? [{ tieneLoSuyo: (b) => presupuestoDe(b) !== undefined, sin: () => ({ presupuesto: undefined }) }]
      : [],
};

/** A quote counts as sold only while something of it is in the sale. */
export const presupuestoDe = (b: Borrador) =>
  b.renglones.some((r) => r.origen?.tipo === 'presupuesto') ? b.presupuesto : undefined;

/** All that was agreed is for its own lines, each with its part of what comes off the whole. */
export function dePresupuesto({
  id,
  numero,
  items,
  descuentoCentavos,
}: Pick<Presupuesto, 'id' | 'numero' | 'items' | 'descuentoCentavos'>): DelPapel {
  const descuentos = descuentosDelPresupuesto(items, descuentoCentavos);
  return {
    renglones: items.map((item, i) => {
      const { id: itemId, productoId, varianteId, nombre, unidad, cantidad, precioCentavos } = item;
      // Discounts match items by position. The amount goes with the quoted quantity: 500 off a
      // line of 3 gives { centavos: 500, desde: 3 }, while at 0 the line gets no rebaja.
      const descuento = { centavos: descuentos[i] ?? 0, desde: cantidad };
      return {
        productoId,
        varianteId,
        nombre,
        unidad,
        cantidad,
        listaCentavos: item.precioHoyCentavos,
        precioCentavos,
        rebaja: descuento.centavos > 0 ? descuento : undefined,
        origen: { tipo: 'presupuesto', itemId, precioCentavos, descuento },
      };
    }),
    campos: () => ({ presupuesto: { id, numero } }),
  };
}
