import type { Prueba } from '#servidor/lib/catalogo/pruebas.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { agregar } from '@/ventas/vender/cuentas/borrador.ts';
import { dePrendas } from '@/ventas/vender/cuentas/renglones.ts';
import { leer } from '@/ventas/vender/mostrador/cola.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';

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
        poner: (b) => dePrendas('prueba', afuera).reduce(agregar, b),
      };
    },
  },
};
