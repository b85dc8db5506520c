import { formatearDia, juntar } from '#shared/formato.ts';
import {
  type Garantia,
  mostrarPatente,
  NOMBRE_TAMANO,
  TAMANOS_VEHICULO,
  type Tamano,
} from '#shared/vehiculos.ts';
import { formatearKm, nombreAmable } from '@/nucleo/formato.ts';

const TECLA_TAMANO: Readonly<Record<Tamano, string>> = { chico: 'C', mediano: 'M', grande: 'G', moto: 'O' };

export const TAMANOS = TAMANOS_VEHICULO.map((valor) => ({
  valor,
  titulo: NOMBRE_TAMANO[valor],
  tecla: TECLA_TAMANO[valor],
}));

/** "Fiat Cronos 2020 · AB 123 CD", or as much of it as is known. */
export function conSuPatente({ vehiculo, patente }: { vehiculo: string; patente: string | null }): string {
  return juntar(vehiculo, mostrarPatente(patente));
}

/** Inside a message to its owner: "tu Fiat Cronos 2020 (AB 123 CD)". */
export function tuVehiculo({ vehiculo, patente }: { vehiculo: string; patente: string | null }): string {
  return `tu ${vehiculo || 'vehículo'}${patente ? ` (${mostrarPatente(patente)})` : ''}`;
}

/** How a message opens. */
export function saludo(cliente: string | null, comercio: string): string {
  return `¡Hola${cliente ? `, ${nombreAmable(cliente)}` : ''}! Te escribimos de ${comercio}.`;
}

interface ProximoService {
  proximoKm: number | null;
  proximaFecha: string | null;
}

/** "a los 61.000 km o el 31/03/2027"; empty when there is none. */
export function decirService({ proximoKm, proximaFecha }: ProximoService): string {
  return [
    proximoKm !== null && `a los ${formatearKm(proximoKm)}`,
    proximaFecha && `el ${formatearDia(proximaFecha)}`,
  ]
    .filter(Boolean)
    .join(' o ');
}

/** "hasta el 29/06/2026 o los 56.000 km" */
export function decirGarantia({ hastaDia, hastaKm }: Garantia): string {
  const limites = [
    hastaDia && `el ${formatearDia(hastaDia)}`,
    hastaKm !== null && `los ${formatearKm(hastaKm)}`,
  ].filter(Boolean);
  return limites.length > 0 ? `hasta ${limites.join(' o ')}` : '';
}
