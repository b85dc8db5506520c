/*
 * Wording shared by the wash screens and papers: stage names, elapsed time and a car's
 * description.
 */
import type { Lavado } from '#servidor/lib/oficios/lavadero/fila.ts';
import { juntar } from '#shared/formato.ts';
import type { Etapa } from '#shared/lavadero.ts';

export const NOMBRE_ETAPA: Readonly<Record<Etapa, string>> = {
  espera: 'En espera',
  lavando: 'Lavando',
  listo: 'Listo',
};

/** "12 min", "1 h 05", "3 días" */
export function decirMinutos(minutos: number): string {
  if (minutos < 60) return `${minutos} min`;
  const horas = Math.floor(minutos / 60);
  // Minutes show up to 47 h 59; from 2880 minutes on, whole days, rounded down. 65 gives "1 h 05"
  // and 4000 gives "2 días".
  return horas < 48
    ? `${horas} h ${String(minutos % 60).padStart(2, '0')}`
    : `${Math.floor(horas / 24)} días`;
}

/** What tells it from the car beside it. */
export const senasDe = ({ vehiculo, color }: Lavado) => juntar(vehiculo, color);
