/*
 * Fetches a customer's pets and sums a pet up in one line of text, leaving its age to be worked
 * out from the birth date up to today.
 */
import type { Mascota } from '#servidor/lib/oficios/mascotas/mascotas.ts';
import { dentroDe, diasEntreFechas, juntar } from '#shared/formato.ts';
import { ESPECIES, SEXOS } from '#shared/mascotas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { formatearCantidad, formatearCuantos } from '@/nucleo/formato.ts';

export const useMascotasDe = (clienteId: number | undefined) =>
  useConsulta<Mascota[]>(clienteId ? '/mascotas' : null, { clienteId });

/** "Perro · Beagle · Macho · 3 años · 12,5 kg" */
export function describir({ especie, raza, sexo, nacimiento, pesoKg }: Mascota): string {
  return juntar(
    ESPECIES[especie],
    raza,
    sexo && SEXOS[sexo],
    nacimiento && edad(nacimiento),
    pesoKg && formatearCantidad(pesoKg, 'kg'),
  );
}

function edad(nacimiento: string): string {
  // Up to 60 days it is told in days, then in months, from 61 / 30.4 = 2 to 364 / 30.4 = 11. The
  // added day makes 365 days give 366 / 365.25 = 1 year, where 365 alone would round down to 0.
  const dias = diasEntreFechas(nacimiento, dentroDe(0));
  if (dias < 61) return formatearCuantos(dias, 'día');
  return dias < 365
    ? `${Math.floor(dias / 30.4)} meses`
    : formatearCuantos(Math.floor((dias + 1) / 365.25), 'año');
}
