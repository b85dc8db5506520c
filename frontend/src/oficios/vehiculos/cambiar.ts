/*
 * Sends a vehicle's changed fields through `cambiarGuardado`, with its address and type fixed.
 */
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { type Api, cambiarGuardado } from '@/nucleo/api/cliente.ts';

export const cambiarVehiculo = (api: Api, id: number, cambios: Partial<Vehiculo>) =>
  cambiarGuardado<Vehiculo>(api, `/vehiculos/${id}`, cambios);
