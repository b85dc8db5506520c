import type { EstadoSistema } from '#servidor/lib/nucleo/sistema.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';

/** Everybody who works here, as the sign-in screen lists them: it takes no permission. */
export const usePersonas = () => useConsulta<EstadoSistema>('/estado').data?.usuarios ?? [];
