import { Alert } from '@mantine/core';
import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { sinConexion } from '@/api/cliente.ts';
import { useConsulta } from '@/api/consultas.ts';
import { SIN_CONEXION } from '@/cajaConectada/palabras.ts';
import { useCelda } from '@/celda.ts';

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
