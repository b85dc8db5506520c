/*
 * Lets the till charge for garments that a customer has on trial: it looks the trial up by id and
 * returns a step that adds the ones still out to a draft sale.
 */
import type { Prueba } from '#servidor/lib/catalogo/pruebas.ts';
import { ErrorApi } from '@/api/cliente.ts';
import { agregar } from '@/pantallas/vender/cuentas/borrador.ts';
import { dePrendas } from '@/pantallas/vender/cuentas/renglones.ts';
import { leer } from '@/pantallas/vender/mostrador/cola.ts';
import type { Pasos } from '@/pantallas/vender/pasos.ts';

export const pruebas: Pasos<'prueba'> = {
  papel: {
    origen: 'prueba',
    pantalla: 'a-prueba',
    tecla: 'A',
    texto: 'Cobrar prendas a prueba',
    async leer(id) {
      const prueba = (await leer<{ abiertas: Prueba[] }>('/pruebas')).abiertas.find((p) => p.id === id);
      if (!prueba) throw new ErrorApi('Esas prendas ya no están a prueba.');
      const afuera = prueba.items.filter((prenda) => prenda.estado === 'afuera');
      return {
        que: `las prendas de ${prueba.cliente}`,
        de: prueba,
        // Starts from the draft it is given, so what was there stays; with no lines to add, that
        // same draft comes back.
        poner: (b) => dePrendas('prueba', afuera).reduce(agregar, b),
      };
    },
  },
};
