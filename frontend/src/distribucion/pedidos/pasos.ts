/*
 * Lets the till charge an order: it loads the order, decides whether it fits the current sale and
 * puts its lines into the draft. Both loading and refreshing go through leerPedido, which throws
 * for an order that can't be delivered or already belongs to a sheet, so the draft isn't touched
 * in that case.
 */
import type { Pedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import { ESTADOS_PEDIDO_ENTREGABLES, estadoDePedido } from '#shared/distribuidora.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { conPapel } from '@/ventas/vender/cuentas/borrador.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import { cambiar } from '@/ventas/vender/mostrador/estado.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { dePedido, esDelPedido, pedidoDe } from './reglas.ts';

export const pedidos: Pasos<'pedido'> = {
  papel: {
    origen: 'pedido',
    pantalla: 'pedidos',
    tecla: 'D',
    texto: 'Cobrar un pedido',
    enLaVenta: (venta) => [pedidoDe(venta)?.id],
    async leer(id, venta) {
      const pedido = await leerPedido(id);
      // The order is already in this sale, so there is nothing to add, though its state was still
      // checked by the read above.
      if (pedidoDe(venta)?.id === id) return undefined;
      return {
        que: `el pedido N.º ${pedido.numero}`,
        // The sale must be its customer's, and delivers one order at most.
        lugar: pedidoDe(venta) || venta.cliente?.id !== pedido.clienteId ? 'aparte' : undefined,
        de: pedido,
        poner: (b) => conPapel(b, dePedido(pedido)),
      };
    },
    /** Each save of an order gives its lines new ids. */
    async alDia(id, venta) {
      const pedido = await leerPedido(id);
      const enLaVenta = venta.renglones.filter(esDelPedido).map((r) => r.origen?.itemId);
      // One missing id is enough to replace all of the order's lines. If every id is still there,
      // or the sale has no line of the order, the draft stays as it is.
      if (enLaVenta.every((suyo) => pedido.items.some((item) => item.id === suyo))) return;
      cambiar((b) => {
        const renglones = b.renglones.filter((r) => !esDelPedido(r));
        return conPapel({ ...b, renglones }, dePedido(pedido));
      });
    },
  },

  decir(venta) {
    const pedido = pedidoDe(venta);
    return pedido !== undefined && `Pedido N.º ${pedido.numero}`;
  },
};

async function leerPedido(id: number): Promise<Pedido> {
  const pedido = await leer<Pedido>(`/pedidos/${id}`);
  if (ESTADOS_PEDIDO_ENTREGABLES.includes(pedido.estado) && pedido.hojaId === null) return pedido;
  throw new ErrorApi(`El pedido N.º ${pedido.numero} está ${estadoDePedido(pedido).toLowerCase()}.`);
}
