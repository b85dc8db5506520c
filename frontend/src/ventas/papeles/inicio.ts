import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, dato, pendiente, urgente } from '@/nucleo/asunto.ts';

// biome-ignore format: one to a line
export const asuntosDePapeles = (c: ParaRevisar): Asunto[] => [
  urgente(c.encargos?.llegaron, '/encargos?solo=llegaron', 'encargo que llegó y hay que avisar', 'encargos que llegaron y hay que avisar'),
  urgente(c.senasVencidas, '/apartados?solo=vencidas', 'reserva vencida', 'reservas vencidas'),
  urgente(c.pruebasVencidas, '/a-prueba?solo=vencidas', 'persona que no devolvió lo que llevó a prueba', 'personas que no devolvieron lo que llevaron a prueba'),
  pendiente(c.encargos?.sinPedir, '/encargos?solo=sinPedir', 'encargo que falta pedirle al proveedor', 'encargos que falta pedirle al proveedor'),
  dato(c.presupuestos, '/presupuestos?solo=vigentes', 'presupuesto esperando respuesta', 'presupuestos esperando respuesta'),
  dato(c.presupuestosVencidos, '/presupuestos?solo=vencidos', 'presupuesto que venció en el último mes', 'presupuestos que vencieron en el último mes'),
];
