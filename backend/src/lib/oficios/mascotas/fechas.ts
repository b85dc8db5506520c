import { esDia, texto } from '#shared/formato.ts';
import { estaVacio } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';

/** A day as it stands on a vaccination card, 15/3/2022, or as the tables keep it. `que` completes "Revisá ". */
export function diaEscrito(valor: unknown, que: string): string | null {
  if (estaVacio(valor)) return null;
  const dia = texto(valor)
    .trim()
    .replace(/^(\d\d?)\/(\d\d?)\/(\d{4})$/, (_, d: string, m: string, anio: string) =>
      [anio, m.padStart(2, '0'), d.padStart(2, '0')].join('-'),
    );
  if (esDia(dia)) return dia;
  throw new ErrorUsuario(`Revisá ${que}.`, 'Escribila como día/mes/año, por ejemplo 15/03/2022.');
}
