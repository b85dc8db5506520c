/*
 * Brings pets into the steps of a sale. When a buyer is read it gathers the names of their pets
 * and, if there is just one, that pet's id and name; it then says in a line whom the sale is for,
 * and offers a picker that writes the chosen pet into the draft.
 */
import type { Mascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { puede, tiene } from '@/nucleo/sesion/sesion.ts';
import { editar, leer } from '@/ventas/vender/mostrador/cola.ts';
import { borrador } from '@/ventas/vender/mostrador/estado.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';
import { ElegirMascota } from './ElegirMascota.tsx';

export const mascotas: Pasos = {
  async leerComprador({ id: clienteId, mascotas }) {
    // The pets are read only for a buyer with exactly one, and if the session allows it; otherwise
    // suMascota stays undefined, though the names are still joined.
    const unica = mascotas.length === 1 && tiene('mascotas') && puede('clientes');
    const [suya] = unica ? await leer<Mascota[]>('/mascotas', { clienteId }) : [];
    return {
      susMascotas: mascotas.map((m) => m.nombre).join(', '),
      suMascota: suya && { id: suya.id, nombre: suya.nombre },
    };
  },
  // A pet chosen for the sale goes before the list of the buyer's pets.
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
