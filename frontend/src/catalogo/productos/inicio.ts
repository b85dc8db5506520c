import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, dato, pendiente, urgente } from '@/nucleo/asunto.ts';

// biome-ignore format: one to a line
export const asuntosDelCatalogo = (c: ParaRevisar): Asunto[] => [
  urgente(c.promosBajoCosto, '/promociones?solo=bajoCosto', 'promoción que vende por debajo del costo', 'promociones que venden por debajo del costo'),
  urgente(c.fechaEnDuda, '/liquidacion', '¿Está bien la fecha de esta PC?', undefined, 'Cambió de golpe, y hay una liquidación que termina por fecha'),
  pendiente(c.paraCompletar, '/productos?filtro=paraCompletar', '{producto} para completar', '{productos} para completar'),
  pendiente(c.margenBajo, '/productos?filtro=margenBajo', '{producto} con poca ganancia', '{productos} con poca ganancia'),
  pendiente(c.retazos, '/productos?filtro=retazos', 'rollo que quedó en retazo', 'rollos que quedaron en retazo'),
  dato(c.sinVentas, '/productos?filtro=sinVentas', '{producto} que no se vende hace un mes', '{productos} que no se venden hace un mes'),
  dato(c.liquidacion?.cantidad, '/liquidacion', '{producto} en liquidación', '{productos} en liquidación', c.liquidacion?.nombre),
];
