import { moduloDeCuenta, type Nivel } from '#shared/permisos.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';

/** Whether this person may open, or change, a customer's record and account. */
export function puedeCuenta({ puede, tiene }: Sesion, nivel: Nivel = 'ver'): boolean {
  return puede(moduloDeCuenta(tiene), nivel);
}

/** Where this person can open a customer. A business may have customers, and no screen for them. */
export function direccionCliente(sesion: Sesion, id: number): string | undefined {
  const pantalla = ['frecuentes', 'fiado', 'cuenta-corriente'].find(sesion.abre);
  return pantalla && puedeCuenta(sesion) ? `/${pantalla}/${id}` : undefined;
}
