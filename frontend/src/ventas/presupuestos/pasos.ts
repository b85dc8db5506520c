/*
 * Links quotes and sales in both directions: an open quote can be read into a sale to be charged,
 * and a sale can be saved as a quote. presupuestoDe tells which quote the sale holds, and
 * dePresupuesto makes the lines that poner adds.
 */
import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { conPapel } from '@/ventas/vender/cuentas/borrador.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import { guardarComo, sePuedeGuardar } from '@/ventas/vender/mostrador/guardarComo.tsx';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { NuevoPresupuesto } from './NuevoPresupuesto.tsx';
import { dePresupuesto, presupuestoDe } from './reglas.ts';

export const presupuestos: Pasos<'presupuesto'> = {
  papel: {
    origen: 'presupuesto',
    pantalla: 'presupuestos',
    tecla: 'P',
    texto: 'Cobrar un presupuesto',
    enLaVenta: (venta) => [presupuestoDe(venta)?.id],
    async leer(id, venta) {
      const presupuesto = await leer<Presupuesto>(`/presupuestos/${id}`);
      const { numero, estado } = presupuesto;
      // Checked on the copy just read and before anything reaches the sale, so a cancelled quote,
      // for instance, can't be charged.
      if (estado !== 'abierto') throw new ErrorApi(`El presupuesto N.º ${numero} ya está ${estado}.`);
      const otro = presupuestoDe(venta);
      // The same quote is already in this sale, so there is nothing to add.
      if (otro?.id === id) return undefined;
      return {
        que: `el presupuesto N.º ${numero}`,
        // A sale sells one quote at most.
        lugar: otro && 'aparte',
        de: presupuesto,
        poner: (b) => conPapel(b, dePresupuesto(presupuesto)),
      };
    },
  },

  opcion: (venta, { abre, puede }) =>
    sePuedeGuardar(venta) &&
    abre('presupuestos') &&
    puede('presupuestos', 'editar') && {
      tecla: 'G',
      texto: 'Guardar como presupuesto',
      hacer: () => guardarComo('presupuestos', NuevoPresupuesto),
    },
};
