import { api } from '@/api/cliente.ts';
import type { Asunto } from '@/pantallas/inicio/pendientes.ts';

/** One of the counters that a route answers with. */
const contador = (camino: string, cual: string) => async () =>
  (await api.get<Record<string, number>>(camino))[cual] ?? 0;

/** What waits in orders, routes, cheques and works. */
// biome-ignore format: one to a line
export const DE_LA_DISTRIBUCION: readonly Asunto[] = [
  { direccion: '/pedidos', textos: ['pedido esperando autorización', 'pedidos esperando autorización'], contar: contador('/pedidos/resumen', 'esperan'), urgente: true },
  { direccion: '/pedidos?ver=atrasados', textos: ['pedido atrasado', 'pedidos atrasados'], contar: contador('/pedidos/resumen', 'atrasados'), urgente: true },
  { direccion: '/pedidos', textos: ['pedido para armar', 'pedidos para armar'], contar: contador('/pedidos/resumen', 'pendientes') },
  { direccion: '/pedidos?ver=retira', textos: ['pedido que vienen a retirar', 'pedidos que vienen a retirar'], contar: contador('/pedidos/resumen', 'retira') },
  { direccion: '/reparto', textos: ['hoja de ruta de otro día sin rendir', 'hojas de ruta de otros días sin rendir'], contar: contador('/reparto/resumen', 'sinRendir'), urgente: true },
  { direccion: '/reparto?ver=rendidas', textos: ['rendición con diferencia esta semana', 'rendiciones con diferencia esta semana'], contar: contador('/reparto/resumen', 'diferencias') },
  { direccion: '/cheques?ver=vencido', textos: ['cheque vencido', 'cheques vencidos'], contar: contador('/cheques/resumen', 'vencidos'), urgente: true },
  { direccion: '/cheques?ver=porVencer', textos: ['cheque por vencer', 'cheques por vencer'], contar: contador('/cheques/resumen', 'porVencer'), urgente: true },
  { direccion: '/cheques?ver=paraDepositar', textos: ['cheque para depositar', 'cheques para depositar'], contar: contador('/cheques/resumen', 'paraDepositar') },
  { direccion: '/obras', textos: ['obra con entregas pendientes', 'obras con entregas pendientes'], contar: async () => (await api.get<unknown[]>('/obras')).length },
];
