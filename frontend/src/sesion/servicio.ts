import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { useConsulta } from '@/api/consultas.ts';

/** What to say on a PC that has no online service at all, which no retry will change. */
export function useSinServicio(): string | undefined {
  const falta = useConsulta<EstadoSistema>('/estado').data?.copiaNube === false;
  return falta ? 'Esta PC no está conectada al servicio de Torvelo.' : undefined;
}
