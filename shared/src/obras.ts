/** Building works: sold at once, delivered in parts. */

export const NOMBRE_ESTADO_OBRA = {
  abierta: 'Por entregar',
  entregada: 'Entregada',
  anulada: 'Anulada',
} as const;

export type EstadoObra = keyof typeof NOMBRE_ESTADO_OBRA;

/** How many works their list answers at most. */
export const TOPE_DE_OBRAS = 300;
