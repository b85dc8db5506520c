import type { EstadoLectura } from '#servidor/lib/archivos/lectura.ts';
import { esDia, formatearDia } from '#shared/formato.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';

/** The allowance comes as the online service wrote it: what isn't a number there is not shown. */
export function cifrasDelCupo({ cupo, usoMes }: EstadoLectura) {
  const cifra = (valor: unknown) => (typeof valor === 'number' ? valor : undefined);
  return {
    usadas: cifra(cupo?.usadas) ?? usoMes?.lecturas ?? 0,
    incluidas: cifra(cupo?.incluidas),
  };
}

/** Said wherever a reading is offered by a service that only pretends to read. */
export const SIMULADO =
  'El servicio está en modo de prueba: contesta con un ejemplo, no con lo que dice tu archivo.';

export const esSimulado = ({ cupo }: EstadoLectura) => cupo?.prueba === true;

export function finDeLaMudanza({ mudanza }: EstadoLectura): string | undefined {
  return esDia(mudanza?.hasta) ? formatearDia(mudanza.hasta) : undefined;
}

export function decirUso(estado: EstadoLectura): string {
  const { usadas, incluidas } = cifrasDelCupo(estado);
  if (usadas === 0) return '';
  return `Este mes llevás ${formatearCuantos(usadas, 'lectura')}${incluidas === undefined ? '' : ` de las ${incluidas} incluidas`}.`;
}
