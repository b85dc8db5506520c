/*
 * Columns shared by the vehicles screen and a customer's own list, so both show a vehicle alike.
 */
import type { Vehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { juntar } from '#shared/formato.ts';
import { nombreVehiculo } from '#shared/vehiculos.ts';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { formatearKm, haceCuanto } from '@/nucleo/formato.ts';
import { Patente } from './Patente.tsx';

/**
 * Asks for nothing but a plate, so it fits rows of other types.
 */
export const PATENTE: Columna<{ patente: string | null }> = {
  titulo: 'Patente',
  ancho: 7.5,
  celda: (v) => <Patente patente={v.patente} />,
};

export const VEHICULO: Columna<Vehiculo> = {
  titulo: 'Vehículo',
  celda: (v) => <Doble detalle={juntar(v.color, formatearKm(v.km))}>{nombreVehiculo(v)}</Doble>,
};

export const ULTIMA_VISITA: Columna<Vehiculo> = {
  titulo: 'Última visita',
  ancho: 8.5,
  prescindible: true,
  // Without a visit there is no date to count from, and the cell stays empty.
  celda: (v) => v.ultimaVisita && haceCuanto(v.ultimaVisita),
};
