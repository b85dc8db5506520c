/*
 * Reads the bike settings through one hook, shared by the screens that depend on them.
 */
import type { ConfigBicis } from '#shared/bicis.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';

export const useConfigBicis = () => useConsulta<ConfigBicis>('/bicis/config');
