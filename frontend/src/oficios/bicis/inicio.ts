import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, dato, importe, pendiente, urgente } from '@/nucleo/asunto.ts';

// biome-ignore format: one to a line
export const asuntosDeBicis = ({ bicis, cuotasPropias: cuotas }: ParaRevisar): Asunto[] => [
  urgente(cuotas?.atrasadas, '/cuotas?solo=atrasados', 'plan de cuotas atrasado', 'planes de cuotas atrasados', importe('Por', cuotas?.atrasadoCentavos)),
  pendiente(cuotas?.avisos, '/cuotas/avisos?solo=conTelefono', 'cuota para avisar', 'cuotas para avisar'),
  pendiente(bicis?.servicePorAvisar, '/bicis?filtro=avisar', 'service gratis para avisar', 'services gratis para avisar'),
  pendiente(bicis?.sinCuadro, '/bicis?filtro=sin_cuadro', 'bici sin su número de cuadro', 'bicis sin su número de cuadro'),
  dato(Boolean(cuotas?.cartera), '/cuotas', 'Tenés cuotas por cobrar', undefined, importe('Por', cuotas?.cartera)),
];
