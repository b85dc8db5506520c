/*
 * Turns the catalogue's counts into the matters to be shown, in the fixed order of the list below.
 * Each count goes with the address where those products are seen and with its wording for one and
 * for many, where words in braces are vocabulary placeholders. Liquidations that ended by
 * themselves are the exception: each one gives its own entry, with its name and its date.
 */
import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { formatearDia } from '#shared/formato.ts';
import { type Asunto, dato, pendiente, urgente } from '@/nucleo/asunto.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';

/**
 * Closes the detail of every liquidation that ended by itself. The sequence matters: first the
 * date, then the undoing. `cambioId` goes along only for those who may edit 'temporadas'.
 */
const SI_FUE_LA_FECHA =
  'Si la fecha de esta PC está mal, corregila antes de deshacerlo: pasado ese día, sigue sin fecha de fin.';

// biome-ignore format: one to a line
export const asuntosDelCatalogo = (c: ParaRevisar, { puede }: Sesion): Asunto[] => [
  urgente(c.promosBajoCosto, '/promociones?solo=bajoCosto', 'promoción que vende por debajo del costo', 'promociones que venden por debajo del costo'),
  pendiente(c.paraCompletar, '/productos?filtro=paraCompletar', '{producto} para completar', '{productos} para completar'),
  pendiente(c.margenBajo, '/productos?filtro=margenBajo', '{producto} con poca ganancia', '{productos} con poca ganancia'),
  pendiente(c.retazos, '/productos?filtro=retazos', 'rollo que quedó en retazo', 'rollos que quedaron en retazo'),
  dato(c.sinVentas, '/productos?filtro=sinVentas', '{producto} que no se vende hace un mes', '{productos} que no se venden hace un mes'),
  ...(c.terminadasSolas ?? []).map(({ cambioId, nombre, vence }) => ({ ...dato(true, '/liquidacion', 'Una liquidación terminó sola', undefined, `«${nombre}» era hasta el ${formatearDia(vence)}. ${SI_FUE_LA_FECHA}`), cambioId: puede('temporadas', 'editar') ? cambioId : undefined })),
  dato(c.liquidacion?.cantidad, '/liquidacion', '{producto} en liquidación', '{productos} en liquidación', c.liquidacion?.nombre),
];
