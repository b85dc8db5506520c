import type { Pedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import type { Borrador, RenglonNuevo } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeRenglon, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  pedido?: { id: number; numero: number; listaId: number | null };
}

/** The till delivers an order in full; a part of it is delivered from its own screen. */
export const RENGLON: ReglaDeRenglon = { detalle: 'Del pedido', entero: true };

export const VENTA: ReglaDeVenta = {
  entrada: (b) => ({ pedidoId: pedidoDe(b)?.id }),
  listaAcordada: (b) => pedidoDe(b)?.listaId,
};

/** An order counts as delivered only while something of it is in the sale. */
export const pedidoDe = (b: Borrador) =>
  b.renglones.some((r) => r.origen?.tipo === 'pedido') ? b.pedido : undefined;

export function dePedido({ items }: Pedido): RenglonNuevo[] {
  return items.map(
    ({
      id: itemId,
      productoId,
      varianteId,
      nombre,
      unidad,
      cantidad,
      precioCentavos,
      descuentoCentavos,
    }) => ({
      productoId,
      varianteId,
      nombre,
      unidad,
      cantidad,
      listaCentavos: precioCentavos,
      precioCentavos,
      rebaja: descuentoCentavos > 0 ? { centavos: descuentoCentavos } : undefined,
      origen: { tipo: 'pedido', itemId, precioCentavos },
    }),
  );
}
