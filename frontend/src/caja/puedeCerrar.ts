import { useCelda } from '@/nucleo/celda.ts';
import { puesto } from '@/nucleo/puesto/estado.ts';
import { decirEnDuda, decirPendientes, SIN_CONEXION } from '@/nucleo/puesto/textos.ts';

/** Why this register's shift can't be closed yet: its cash wouldn't agree with the main PC's. Empty when it can. */
export function useMotivoParaNoCerrar(): string {
  const estado = useCelda(puesto);
  if (!estado) return '';
  const { conectado, pendientes, sinConfirmar, ultimoError } = estado;
  return [
    !conectado && SIN_CONEXION,
    pendientes > 0 && decirPendientes(pendientes),
    pendientes > 0 &&
      conectado &&
      ultimoError &&
      'Lo que no aceptó, el dueño lo carga de nuevo o lo descarta.',
    sinConfirmar > 0 && decirEnDuda(sinConfirmar),
  ]
    .filter(Boolean)
    .join(' ');
}
