import { moduloDeCuenta, modulosDeCobro, modulosDeFicha, type Nivel } from '#shared/permisos.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';

/** Whether this person may open, or change, a customer's record. */
export function puedeFicha({ puede, tiene }: Sesion, nivel: Nivel = 'ver'): boolean {
  return modulosDeFicha(tiene).some((modulo) => puede(modulo, nivel));
}

/** Whether this person may take what a customer pays of their account. */
export function cobraCuentas({ puede, tiene }: Sesion): boolean {
  return modulosDeCobro(tiene).some((modulo) => puede(modulo, 'editar'));
}

/** The same of what the customer owes, and may owe. */
export function puedeCuenta({ puede, tiene }: Sesion, nivel: Nivel = 'ver'): boolean {
  return puede(moduloDeCuenta(tiene), nivel);
}

/** Where this person can open a customer. A business may have customers, and no screen for them. */
export function direccionCliente(sesion: Sesion, id: number): string | undefined {
  const pantalla = ['frecuentes', 'fiado', 'cuenta-corriente'].find(sesion.abre);
  return pantalla && puedeFicha(sesion) ? `/${pantalla}/${id}` : undefined;
}
