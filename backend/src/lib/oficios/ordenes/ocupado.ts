import { ESTADOS_ABIERTOS, ESTADOS_EN_TALLER, mostrarPatente } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { ordenDelVehiculo, type Vehiculo, vehiculoActivo } from '../vehiculos.ts';

/** What keeps a vehicle from getting an open order, new or brought back. */

export function verificarFueraDelTaller(
  db: Base,
  vehiculoId: number,
  comoSeguir = 'Sumale lo que haga falta a esa orden.',
): void {
  const numero = ordenDelVehiculo(db, vehiculoId, ESTADOS_EN_TALLER);
  if (numero === undefined) return;
  throw new ErrorUsuario(`Ese vehículo ya tiene la orden N.º ${numero} en el taller.`, comoSeguir);
}

/** In a car wash, a car that is ready and wasn't picked up counts too. */
export function verificarFueraDeLaFila(db: Base, { id, patente }: Vehiculo): void {
  if (ordenDelVehiculo(db, id, ESTADOS_ABIERTOS) === undefined) return;
  throw new ErrorUsuario(
    `El ${mostrarPatente(patente) || 'auto'} ya está en la fila.`,
    'Buscalo en la fila y sumale lo que haga falta.',
  );
}

export function vehiculoQueVuelve(db: Base, id: number): Vehiculo {
  const vehiculo = vehiculoActivo(db, id);
  if (!vehiculo) throw new ErrorUsuario('Ese vehículo está dado de baja.');
  return vehiculo;
}
