import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import type { Api } from '@/nucleo/api/cliente.ts';

/** The service takes the whole record: the rest goes as it is stored now, not as it was when somebody opened it. */
export async function cambiarVehiculo(api: Api, id: number, cambios: Partial<Vehiculo>): Promise<Vehiculo> {
  const camino = `/vehiculos/${id}`;
  return api.put<Vehiculo>(camino, { ...(await api.get<Vehiculo>(camino)), ...cambios });
}
