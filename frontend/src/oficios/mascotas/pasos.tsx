import { useCelda } from '@/nucleo/celda.ts';
import { editar } from '@/ventas/vender/mostrador/cola.ts';
import { borrador } from '@/ventas/vender/mostrador/estado.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';
import { ElegirMascota } from './ElegirMascota.tsx';

export const mascotas: Pasos = {
  leerComprador: async (cliente) => ({ susMascotas: cliente.mascotas.map((m) => m.nombre).join(', ') }),
  decir({ cliente, mascota }, { tiene }) {
    if (mascota) return `Para ${mascota.nombre}`;
    return tiene('mascotas') && cliente?.susMascotas ? `Tiene a ${cliente.susMascotas}` : false;
  },
  partes: { datosDelCliente: ParaQuien },
};

function ParaQuien({ cliente }: Lugares['datosDelCliente']) {
  return (
    <ElegirMascota
      titulo="Para qué mascota es"
      cliente={cliente}
      valor={useCelda(borrador).mascota ?? null}
      alCambiar={(mascota) => editar((b) => ({ ...b, mascota }))}
    />
  );
}
