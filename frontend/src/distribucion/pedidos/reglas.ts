import type { Pedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { DelPapel, Lazo, ReglaDeRenglon, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  /** `vendedorId`: the preseller who took it, as long as nobody else was chosen as the sale's seller. */
  pedido?: { id: number; numero: number; clienteId?: number; vendedorId?: number };
}

/** The till delivers an order in full; a part of it is delivered from its own screen. */
export const RENGLON: ReglaDeRenglon = { detalle: 'Del pedido', entero: true };

export const VENTA: ReglaDeVenta = {
  entrada: (b) => ({ pedidoId: pedidoDe(b)?.id }),
  lazos: ({ pedido }) => (pedido ? [susCondiciones, suCliente(pedido)] : []),
};

const susCondiciones: Lazo = {
  tieneLoSuyo: (b) => pedidoDe(b) !== undefined,
  sin: ({ pedido, vendedorId }) => ({
    pedido: undefined,
    facturar: undefined,
    vendedorId: vendedorId === pedido?.vendedorId ? undefined : vendedorId,
  }),
};

/** It is delivered to nobody else. */
const suCliente = ({ numero, clienteId }: NonNullable<EnLaVenta['pedido']>): Lazo => ({
  nombre: `Pedido N.º ${numero}`,
  tieneLoSuyo: ({ cliente }) => cliente?.id === clienteId,
  sin: ({ renglones }) => ({ renglones: renglones.filter((r) => !esDelPedido(r)) }),
});

export const esDelPedido = ({ origen }: Borrador['renglones'][number]) => origen?.tipo === 'pedido';

/** An order counts as delivered only while something of it is in the sale. */
export const pedidoDe = (b: Borrador) => (b.renglones.some(esDelPedido) ? b.pedido : undefined);

export function dePedido({
  id,
  numero,
  clienteId,
  items,
  facturaSiempre,
  preventistaId,
}: Pick<Pedido, 'id' | 'numero' | 'clienteId' | 'items' | 'facturaSiempre' | 'preventistaId'>): DelPapel {
  return {
    renglones: items.map(
      ({ id: itemId, productoId, varianteId, nombre, unidad, cantidad, precioCentavos, ...item }) => ({
        productoId,
        varianteId,
        nombre,
        unidad,
        cantidad,
        listaCentavos: precioCentavos,
        precioCentavos,
        rebaja: item.descuentoCentavos > 0 ? { centavos: item.descuentoCentavos } : undefined,
        origen: { tipo: 'pedido', itemId, precioCentavos },
      }),
    ),
    campos({ facturar, vendedorId = preventistaId ?? undefined }) {
      return {
        pedido: { id, numero, clienteId, vendedorId: vendedorId === preventistaId ? vendedorId : undefined },
        facturar: facturaSiempre || facturar,
        vendedorId,
      };
    },
  };
}
