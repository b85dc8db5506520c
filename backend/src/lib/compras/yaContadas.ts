import type { Unidad } from '#shared/productos.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { contadoHacePoco } from '../catalogo/recuentosCerrados.ts';
import { nombreVariante } from '../catalogo/variantes.ts';
import { entradasDe } from './mercaderia.ts';
import { type RenglonValido, validarRenglones } from './renglones.ts';

/** Goods that a stock count found on the shelf before their purchase was entered would be there twice. */

/** What a count found too many of. */
export interface YaContadas {
  recuentoId: number;
  recuento: string;
  /** When it began to find them. */
  contado: string;
  sobraron: { nombre: string; unidad: Unidad; cantidad: number }[];
}

/** The counts that may have found them, in the order of time: only whoever received the goods knows when they came. */
export function quizasYaContadas(db: Base, valor: unknown): YaContadas[] {
  const llegan = loQueEntra(db, validarRenglones(db, valor, { admiteCero: true }));
  return [...porRecuento(db, llegan)].flatMap(([recuentoId, contadas]) => {
    const halladas = contadas.filter((c) => c.sobraron > 0);
    const [primera] = halladas;
    // It came at once. Of some of it a part may have been missing, and other deliveries may have stood there too.
    const puedeSer = halladas.some((h) => h.sobraron * 2 > (llegan.get(h.varianteId) ?? 0));
    if (!primera || !puedeSer) return [];
    const { recuento, contado } = primera;
    const sobraron = halladas.map(({ varianteId, sobraron: cantidad }) => {
      const { etiqueta: nombre, unidad } = nombreVariante(db, varianteId);
      return { nombre, unidad, cantidad };
    });
    return [{ recuentoId, recuento, contado, sobraron }];
  });
}

/** The instant before that count began to find them. */
export function antesDeContarlas(
  db: Base,
  recuentoId: number,
  renglones: readonly RenglonValido[],
): string | undefined {
  const contadas = porRecuento(db, loQueEntra(db, renglones)).get(recuentoId) ?? [];
  const primera = contadas.find((c) => c.sobraron > 0) ?? contadas[0];
  return primera && new Date(Date.parse(primera.contado) - 1).toISOString();
}

const porRecuento = (db: Base, llegan: ReadonlyMap<number, number>) =>
  agruparPor(contadoHacePoco(db, [...llegan.keys()]), (c) => c.recuentoId);

/** How much, by variant. */
function loQueEntra(db: Base, renglones: readonly RenglonValido[]): Map<number, number> {
  const entradas = agruparPor(
    renglones.filter((r) => r.cantidad > 0).flatMap((r) => entradasDe(db, r)),
    (s) => s.varianteId,
  );
  return new Map(Array.from(entradas, ([id, suyas]) => [id, sumarPor(suyas, (s) => s.cantidad)]));
}
