import { formatearMoneda, type Moneda } from '#shared/rodados.ts';
import { sumarPor } from '#shared/tablas.ts';

/** Pesos and dollars are never added together: a sum for each that has any, and "$ 0,00" when neither has. */
export function porMoneda<T extends { moneda: Moneda }>(
  filas: readonly T[],
  cuanto: (fila: T) => number,
): string[] {
  const sumas = (['ARS', 'USD'] as const).flatMap((moneda) => {
    const suma = sumarPor(filas, (f) => (f.moneda === moneda ? cuanto(f) : 0));
    return suma === 0 ? [] : formatearMoneda(suma, moneda);
  });
  return sumas.length > 0 ? sumas : [formatearMoneda(0)];
}
