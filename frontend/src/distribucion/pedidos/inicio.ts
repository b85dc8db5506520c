import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, dato, importe, pendiente, urgente } from '@/nucleo/asunto.ts';

// biome-ignore format: one to a line
export const asuntosDeLaDistribucion = ({ pedidos, reparto, cheques }: ParaRevisar): Asunto[] => [
  urgente(pedidos?.esperan, '/pedidos?solo=espera', 'pedido esperando autorización', 'pedidos esperando autorización'),
  urgente(pedidos?.atrasados, '/pedidos?ver=atrasados', 'pedido atrasado', 'pedidos atrasados'),
  urgente(reparto?.sinRendir, '/reparto?solo=sinRendir', 'hoja de ruta de otro día sin rendir', 'hojas de ruta de otros días sin rendir'),
  urgente(reparto?.corregidas, '/reparto?ver=corregidas', 'hoja de ruta que el chofer corrigió después de rendida', 'hojas de ruta que el chofer corrigió después de rendidas'),
  urgente(cheques?.vencidos, '/cheques?ver=vencido', 'cheque vencido', 'cheques vencidos'),
  urgente(cheques?.porVencer, '/cheques?ver=porVencer', 'cheque por vencer', 'cheques por vencer'),
  pendiente(pedidos?.paraHoy, '/pedidos?ver=hoy', 'pedido para entregar hoy', 'pedidos para entregar hoy'),
  pendiente(pedidos?.pendientes, '/pedidos?solo=armar', 'pedido para armar', 'pedidos para armar'),
  pendiente(pedidos?.retira, '/pedidos?ver=retira', 'pedido que vienen a retirar', 'pedidos que vienen a retirar'),
  pendiente(cheques?.paraDepositar, '/cheques?ver=paraDepositar', 'cheque para depositar', 'cheques para depositar', importe('Por', cheques?.paraDepositarCentavos)),
  pendiente(reparto?.diferencias, '/reparto?ver=diferencias', 'rendición con diferencia', 'rendiciones con diferencia', 'En los últimos 7 días'),
  dato(Boolean(cheques?.carteraCentavos), '/cheques', 'Tenés cheques en cartera', undefined, importe('Por', cheques?.carteraCentavos)),
];
