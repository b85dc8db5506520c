/*
 * Brings customer orders into a sale at the counter. leer loads an order and describes how it
 * would enter: its deposit as an advance and, for a catalogue product, the article still to be
 * charged. alDia renews the advance from a fresh read, and sinLoPuesto removes goods that a work
 * order would otherwise charge twice. Both reads go through leerEncargo, which refuses an order
 * already delivered.
 */
import type { Encargo } from '#servidor/lib/ventas/encargos.ts';
import { redondear } from '#shared/formato.ts';
import { cuantoPide } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import {
  anticiposDe,
  type Borrador,
  cambiarRenglon,
  conAnticipo,
  type RenglonNuevo,
  sinRenglones,
} from '@/ventas/vender/cuentas/borrador.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import { esDelComprador } from '@/ventas/vender/mostrador/deQuien.ts';
import { cambiar } from '@/ventas/vender/mostrador/estado.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { ANTICIPO, anticipoDeEncargo } from './reglas.ts';

export const encargos: Pasos<'encargo'> = {
  papel: {
    origen: 'encargo',
    pantalla: 'encargos',
    tecla: 'E',
    texto: 'Entregar un encargo',
    enLaVenta: (venta) => anticiposDe(venta, 'sena_encargo'),
    async leer(refId, venta) {
      const encargo = await leerEncargo(refId);
      const { cliente, productoId, cantidad, descripcion } = encargo;
      // "10 martillos" may be all that was written.
      const pedido = cantidad ?? (/^\d/.test(descripcion) ? descripcion : null);
      // An order enters a sale once; a second time would count its deposit twice.
      if (anticiposDe(venta, 'sena_encargo').includes(refId)) return undefined;
      const anticipo = anticipoDeEncargo(encargo);
      const enSuOrden = ({ renglones }: Borrador) =>
        renglones.filter((r) => r.productoId === productoId && r.origen?.tipo === 'orden');
      // A matching name alone doesn't give 'sumar' through the second condition: the sale must
      // also hold the order's product on a work-order line.
      return {
        que: `el encargo de ${cliente}`,
        lugar:
          (await esDelComprador(encargo, venta)) ||
          (enSuOrden(venta).length > 0 && ANTICIPO.esDelCliente?.(anticipo, venta))
            ? 'sumar'
            : undefined,
        de: encargo,
        poner: (b) => conAnticipo(b, anticipo),
        articulo(b) {
          if (!productoId) return undefined;
          // What went into a work order is charged with that.
          const puestos = enSuOrden(b);
          const [puesto] = puestos;
          if (!puesto) return { productoId, pedido };
          const pidio = pedido ? cuantoPide(pedido, puesto.unidad) : 1;
          // Only the remainder is charged: 10 ordered with 4 in the work order leaves 6, and with
          // 10 or more there no article is added. An order without a written quantity counts as 1.
          const cantidad = redondear(pidio - sumarPor(puestos, (r) => r.cantidad));
          return cantidad > 0 ? { productoId, cantidad } : undefined;
        },
      };
    },
    async alDia(refId) {
      const encargo = await leerEncargo(refId);
      cambiar((b) => conAnticipo(b, anticipoDeEncargo(encargo)));
    },
  },
};

async function leerEncargo(id: number): Promise<Encargo> {
  const encargo = await leer<Encargo>(`/encargos/${id}`);
  if (encargo.estado === 'entregado') throw new ErrorApi('Ese encargo ya se entregó.');
  return encargo;
}

/** Where a deposit brought its goods before the work order that they went into. Gives `b` itself if none did. */
export function sinLoPuesto(b: Borrador, enLaOrden: readonly RenglonNuevo[]): Borrador {
  const encargados = b.anticipos.flatMap((a) => ('productoId' in a ? a.productoId : []));
  // Each step works on the sale that the one before left, so two work-order lines of the same
  // goods are both discounted.
  return enLaOrden.reduce((venta, { productoId, varianteId, cantidad }) => {
    const repetido =
      encargados.includes(productoId) &&
      venta.renglones.find((r) => r.varianteId === varianteId && !r.origen);
    if (!repetido) return venta;
    // A line of 3 with 2 in the work order stays with 1; with 3 or more there, the line goes.
    const queda = redondear(repetido.cantidad - cantidad);
    return queda > 0
      ? cambiarRenglon(venta, repetido.clave, { cantidad: queda })
      : sinRenglones(venta, (r) => r === repetido);
  }, b);
}
