import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, pendiente, urgente } from '@/nucleo/asunto.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';

// biome-ignore format: one to a line
export const asuntosDeLasTiendas = ({ ventasOnline: online }: ParaRevisar, { puede }: Sesion): Asunto[] => [
  urgente(online?.canceladas, '/ventas-online?solo=canceladas', 'venta online cancelada después de despachada', 'ventas online canceladas después de despachadas'),
  urgente(online?.nuevas, '/ventas-online?ver=nueva', 'venta online para preparar', 'ventas online para preparar'),
  pendiente(online?.preparadas, '/ventas-online?ver=preparada', 'venta online para despachar', 'ventas online para despachar'),
  pendiente(puede('configuracion', 'editar') && online?.sinVincular, '/configuracion/tiendas?ver=vincular', 'publicación de tus tiendas para vincular', 'publicaciones de tus tiendas para vincular'),
];
