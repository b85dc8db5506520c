import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { direccionCliente } from './direccion.ts';

/** A sale's customer. It asks nothing without one, or for whoever may not open their card. */
export function useFichaCliente(clienteId: number | null | undefined) {
  const sesion = useSesion();
  const loVe = clienteId != null && direccionCliente(sesion, clienteId) !== undefined;
  return useConsulta<{ cliente: Cliente }>(loVe ? `/clientes/${clienteId}` : null);
}
