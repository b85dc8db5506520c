import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import type { Borrador, RenglonNuevo } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeRenglon, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  presupuesto?: { id: number; numero: number; listaId: number | null };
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
      origen: { tipo: 'presupuesto', itemId, precioCentavos },
    }),
  );
}
