/*
 * Supplies the home screen with the bike shop's pending matters, about instalment plans, free
 * services and frame numbers. Each pairs the address it leads to with its singular and plural
 * wording and a function that counts it when called, reading one of two summaries.
 */
import type { resumenBicis } from '#servidor/lib/oficios/bicis/vendidas.ts';
import type { ResumenCuotasPropias } from '#servidor/lib/oficios/cuotasPropias/avisos.ts';
import { api } from '@/api/cliente.ts';
import type { Asunto } from '@/pantallas/inicio/pendientes.ts';

/**
 * Typed from the server function's own return type, so a field renamed there fails to compile
 * here.
 */
const bicis = () => api.get<ReturnType<typeof resumenBicis>>('/bicis/resumen');
const cuotas = () => api.get<ResumenCuotasPropias>('/bicis/cuotas/resumen');

export const ASUNTOS_DE_BICIS: readonly Asunto[] = [
  {
    direccion: '/cuotas',
    textos: ['plan de cuotas atrasado', 'planes de cuotas atrasados'],
    contar: async () => (await cuotas()).atrasadas,
    urgente: true,
  },
  {
    direccion: '/cuotas/avisos',
    textos: ['cuota para avisar', 'cuotas para avisar'],
    contar: async () => (await cuotas()).avisos,
  },
  {
    direccion: '/bicis?filtro=avisar',
    textos: ['service gratis para avisar', 'services gratis para avisar'],
    contar: async () => (await bicis()).servicePorAvisar,
  },
  {
    direccion: '/bicis?filtro=sin_cuadro',
    textos: ['bici sin su número de cuadro', 'bicis sin su número de cuadro'],
    contar: async () => (await bicis()).sinCuadro,
  },
];
