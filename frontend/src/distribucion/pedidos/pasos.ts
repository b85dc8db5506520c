import type { Pedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import { ESTADOS_PEDIDO_ENTREGABLES, estadoDePedido } from '#shared/distribuidora.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { conPapel } from '@/ventas/vender/cuentas/borrador.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { dePedido, pedidoDe } from './reglas.ts';

export const pedidos: Pasos<'pedido'> = {
  papel: {
    origen: 'pedido',
    pantalla: 'pedidos',
    tecla: 'D',
    texto: 'Cobrar un pedido',
    enLaVenta: (venta) => [pedidoDe(venta)?.id],
    async leer(id, venta) {
      const pedido = await leer<Pedido>(`/pedidos/${id}`);
      const { numero, estado, hojaId } = pedido;
      if (!ESTADOS_PEDIDO_ENTREGABLES.includes(estado) || hojaId !== null) {
        throw new ErrorApi(`El pedido N.º ${numero} está ${estadoDePedido(pedido).toLowerCase()}.`);
      }
      if (pedidoDe(venta)?.id === id) return undefined;
      return {
        que: `el pedido N.º ${numero}`,
        // The sale must be its customer's, and delivers one order at most.
        lugar: pedidoDe(venta) || venta.cliente?.id !== pedido.clienteId ? 'aparte' : undefined,
        de: pedido,
        poner: (b) => conPapel(b, dePedido(pedido)),
      };
    },
  },

  decir(venta) {
    const pedido = pedidoDe(venta);
    return pedido !== undefined && `Pedido N.º ${pedido.numero}`;
  },
};
