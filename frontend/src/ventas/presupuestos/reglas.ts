import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import type { Borrador, RenglonNuevo } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeRenglon, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  presupuesto?: {
    id: number;
    numero: number;
    listaId: number | null;
    /** Off the whole of it, with what that was and what it was for. */
    descuento?: { centavos: number; subtotalCentavos: number; variantes: readonly number[] };
  };
}

export const RENGLON: ReglaDeRenglon = { detalle: 'Del presupuesto' };

export const VENTA: ReglaDeVenta = {
  entrada: (b) => ({ presupuestoId: presupuestoDe(b)?.id }),
  conCliente: ({ presupuesto, listaId }) => (presupuesto ? { listaId } : {}),
  listaAcordada: (b) => presupuestoDe(b)?.listaId,
};

/** A quote counts as sold only while something of it is in the sale. */
export const presupuestoDe = (b: Borrador) =>
  b.renglones.some((r) => r.origen?.tipo === 'presupuesto') ? b.presupuesto : undefined;

/** The quote's discount, while it is the one that the sale has. */
export function descuentoDelPresupuesto(b: Borrador) {
  const descuento = presupuestoDe(b)?.descuento;
  const esSuyo = descuento && b.rebaja && 'centavos' in b.rebaja && b.rebaja.centavos === descuento.centavos;
  return esSuyo ? descuento : undefined;
}

export const enElPresupuesto = ({ id, numero, listaId, ...p }: Presupuesto): EnLaVenta['presupuesto'] => ({
  id,
  numero,
  listaId,
  ...(p.descuentoCentavos > 0 && {
    descuento: {
      centavos: p.descuentoCentavos,
      subtotalCentavos: p.totalCentavos + p.descuentoCentavos,
      variantes: p.items.map((i) => i.varianteId),
    },
  }),
});

export function dePresupuesto({ items }: Presupuesto): RenglonNuevo[] {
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
      origen: {
        tipo: 'presupuesto',
        itemId,
        precioCentavos,
        descuento: { centavos: item.descuentoCentavos, desde: cantidad },
      },
    }),
  );
}
