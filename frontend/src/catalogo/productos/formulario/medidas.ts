import { formatearNumero, leerMedida } from '#shared/formato.ts';

const MM_POR_PULGADA = 25.4;
/** A measure in millimetres is asked for by its nearest fraction of an inch only if it is this close. */
const TOLERANCIA_MM = 0.45;

/** The same measure in the other system: 1/2" is "12,7 mm", and 6 mm is '1/4"'. Undefined for anything else. */
export function equivalencia(medida: string): string | undefined {
  const [, numero = '', unidad = ''] =
    /^([\d\s/.,-]+?)\s*(mm|"|''|”|pulg\w*\.?)?$/i.exec(medida.trim()) ?? [];
  if (unidad.toLowerCase() === 'mm') return enPulgadas(leerMedida(numero));
  // A fraction is of an inch, whether it says so or not.
  const pulgadas = unidad || numero.includes('/') ? leerPulgadas(numero) : Number.NaN;
  return pulgadas > 0 ? `${formatearNumero(pulgadas * MM_POR_PULGADA, 1)} mm` : undefined;
}

function leerPulgadas(escrito: string): number {
  const [fraccion, enteras = 0, partes, de] = /^(?:(\d+)[\s.-])?(\d+)\/([1-9]\d*)$/.exec(escrito) ?? [];
  return fraccion ? Number(enteras) + Number(partes) / Number(de) : leerMedida(escrito);
}

function enPulgadas(mm: number): string | undefined {
  for (const de of [1, 2, 4, 8, 16]) {
    const partes = Math.round((mm / MM_POR_PULGADA) * de);
    if (partes > 0 && Math.abs((partes / de) * MM_POR_PULGADA - mm) <= TOLERANCIA_MM) {
      return `${[Math.floor(partes / de), partes % de && `${partes % de}/${de}`].filter(Boolean).join(' ')}"`;
    }
  }
  return undefined;
}
