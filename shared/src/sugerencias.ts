/** The maker's answer to a suggestion. */
export const ESTADOS_SUGERENCIA = ['nueva', 'la_vamos_a_hacer', 'hecha', 'no_por_ahora'] as const;

export type EstadoSugerencia = (typeof ESTADOS_SUGERENCIA)[number];

/**
 * Strict equality with the listed words refuses null, numbers and 'Nueva' alike, so a raw value
 * needs no type check first.
 */
export function esEstadoSugerencia(valor: unknown): valor is EstadoSugerencia {
  return ESTADOS_SUGERENCIA.some((estado) => estado === valor);
}

export const LARGO_MIN_SUGERENCIA = 5;
export const LARGO_MAX_SUGERENCIA = 1500;
