import { cuentaACiegas } from '#shared/permisos.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** Whether this person counts the drawer without knowing what should be in it. The difference is for the owner. */
export function useACiegas(): boolean {
  const { usuario, tiene } = useSesion();
  return cuentaACiegas(usuario, tiene);
}
