/*
 * Connects reservations to the till, in both directions: loading one into the current sale to
 * deliver it, and saving the current sale as a new one. Reads go through `leerSena`, so a closed
 * reservation stops with an error before the draft is touched.
 */
import type { Sena } from '#servidor/lib/ventas/senas.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { anticiposDe, conAnticipo, conPapel } from '@/ventas/vender/cuentas/borrador.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import { cambiar } from '@/ventas/vender/mostrador/estado.ts';
import { guardarComo, sePuedeGuardar } from '@/ventas/vender/mostrador/guardarComo.tsx';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { NuevoApartado } from './NuevoApartado.tsx';
import { anticipoDeSena, deSena } from './reglas.ts';

export const apartados: Pasos<'sena'> = {
  papel: {
    origen: 'sena',
    pantalla: 'apartados',
    tecla: 'R',
    texto: 'Entregar una reserva',
    enLaVenta: (venta) => anticiposDe(venta, 'sena'),
    // A reservation already in the sale is marked `sumar`; otherwise `lugar` is left undefined.
    // `poner` works on the draft it receives, not on `venta`.
    async leer(id, venta) {
      const sena = await leerSena(id);
      return {
        que: `la reserva de ${sena.cliente}`,
        lugar: anticiposDe(venta, 'sena').includes(id) ? 'sumar' : undefined,
        de: sena,
        poner: (b) => conPapel(b, deSena(sena)),
      };
    },
    // Reads the reservation again and rebuilds only its advance from the fresh balance and
    // garments.
    async alDia(id) {
      const sena = await leerSena(id);
      cambiar((b) => conAnticipo(b, anticipoDeSena(sena)));
    },
  },

  opcion: (venta, { abre }) =>
    sePuedeGuardar(venta) &&
    abre('apartados') && {
      tecla: 'S',
      texto: 'Reservar con una seña',
      hacer: () => guardarComo('apartados', NuevoApartado),
    },
};

async function leerSena(id: number): Promise<Sena> {
  const sena = await leer<Sena>(`/senas/${id}`);
  if (sena.estado !== 'apartada') throw new ErrorApi(`La reserva de ${sena.cliente} ya está cerrada.`);
  return sena;
}
