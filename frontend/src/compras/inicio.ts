import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, dato, importe, pendiente, urgente } from '@/nucleo/asunto.ts';

// biome-ignore format: one to a line
export const asuntosDeCompras = ({ compras }: ParaRevisar): Asunto[] => [
  urgente(compras?.proveedoresVencidos, '/proveedores?ver=a-pagar&solo=vencidos', 'proveedor con pagos vencidos', 'proveedores con pagos vencidos', importe('Por', compras?.aPagarVencido)),
  pendiente(Boolean(compras?.aPagarSemana), '/proveedores?ver=a-pagar&solo=semana', 'Hay proveedores para pagar en los próximos 7 días', undefined, importe('Sin lo ya vencido, les debés', compras?.aPagarSemana)),
  dato(compras?.pedidosSinRecibir, '/compras?ver=pedida', 'pedido a un proveedor sin recibir', 'pedidos a proveedores sin recibir'),
];
