import type { Etiqueta } from '#servidor/lib/catalogo/etiquetas.ts';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { ETIQUETAS_MAXIMO } from '#shared/limites.ts';

/** What is about to be printed: from each variant to its number of labels, in the order of printing. */
export type Lote = ReadonlyMap<number, number>;

/** As many as the service gives at once. */

/** What is there already keeps its copies. */
export function conVariantes(lote: Lote, varianteIds: readonly number[]): Lote {
  const nuevas = varianteIds.filter((id) => !lote.has(id)).map((id) => [id, 1] as const);
  return new Map([...lote, ...nuevas].slice(0, ETIQUETAS_MAXIMO));
}

export function conCopias(lote: Lote, varianteId: number, copias: number): Lote {
  return new Map(lote).set(varianteId, copias);
}

export function sinVariante(lote: Lote, varianteId: number): Lote {
  return new Map([...lote].filter(([id]) => id !== varianteId));
}

/** One for each piece. What is sold by weight or length has no pieces: one label says its price. */
export function segunStock(etiquetas: readonly Etiqueta[]): Lote {
  return new Map(
    etiquetas.map(({ varianteId, stock, unidad }) => [
      varianteId,
      unidad === 'u' ? Math.max(0, Math.floor(stock)) : Number(stock > 0),
    ]),
  );
}

/** Each label as many times as it is wanted, up to `cuantas` in all. */
export function repetidas(etiquetas: readonly Etiqueta[], lote: Lote, cuantas: number): Etiqueta[] {
  const todas: Etiqueta[] = [];
  for (const etiqueta of etiquetas) {
    const length = Math.min(lote.get(etiqueta.varianteId) ?? 0, cuantas - todas.length);
    todas.push(...Array.from({ length }, () => etiqueta));
  }
  return todas;
}

/** The mark is the whole product's: it waits while a size that is on the shelves still shows the old price. */
export function quedoAlDia(
  {
    variantes,
  }: { variantes: readonly Pick<FichaProducto['variantes'][number], 'id' | 'activo' | 'stock'>[] },
  impresas: ReadonlySet<number>,
): boolean {
  return variantes.every(({ id, activo, stock }) => impresas.has(id) || !activo || stock <= 0);
}
