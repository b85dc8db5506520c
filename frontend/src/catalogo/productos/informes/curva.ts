import { sumarPor } from '#shared/tablas.ts';
/** Whole garments by each share. What rounding leaves over goes to those that came closest to one more. */
export function repartirPrendas(prendas: number, proporciones: readonly number[]): number[] {
  const exactas = proporciones.map((proporcion) => prendas * proporcion);
  const sobran = prendas - sumarPor(exactas, Math.floor);
  const conUnaMas = exactas
    .map((exacta, lugar) => ({ lugar, resto: exacta % 1 }))
    .sort((a, b) => b.resto - a.resto)
    .slice(0, sobran)
    .map(({ lugar }) => lugar);
  return exactas.map((exacta, lugar) => Math.floor(exacta) + Number(conUnaMas.includes(lugar)));
}
