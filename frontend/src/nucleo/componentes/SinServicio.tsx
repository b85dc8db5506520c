import { Alert } from '@mantine/core';
import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { sinConexion } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { SIN_CONEXION } from '@/nucleo/puesto/textos.ts';

/** Also on a register without connection: only its main PC reaches the online service. */
export const useSinServicio = () => useConsulta<EstadoSistema>('/estado').data?.copiaNube === false;

/** `children` says what can't be done because of it. */
export function SinServicio({ children }: { children: string }) {
  const motivo = useCelda(sinConexion) ? SIN_CONEXION : 'Esta PC no está conectada al servicio de Torvelo.';
  return (
    <Alert color="orange" p="xs" flex="none">
      <b>{motivo}</b> {children}
    </Alert>
  );
}
