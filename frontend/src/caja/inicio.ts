/*
 * Turns the number of shifts left open for days into an urgent matter that leads to `/caja`.
 */
import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, urgente } from '@/nucleo/asunto.ts';

export const asuntosDeCaja = ({ cajasSinCerrar }: ParaRevisar): Asunto[] => [
  urgente(cajasSinCerrar, '/caja', 'caja que nadie cerró hace días', 'cajas que nadie cerró hace días'),
];
