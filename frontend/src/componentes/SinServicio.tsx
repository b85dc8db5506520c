import { Alert } from '@mantine/core';
import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { useConsulta } from '@/api/consultas.ts';

export const useSinServicio = () => useConsulta<EstadoSistema>('/estado').data?.copiaNube === false;

/** `children` says what can't be done because of it. */
export function SinServicio({ children }: { children: string }) {
  return (
    <Alert color="orange" p="xs" flex="none">
      <b>Esta PC no está conectada al servicio de Torvelo.</b> {children}
    </Alert>
  );
}
