import type { Unidad } from '#shared/productos.ts';
import { parecenLosMismos } from '#shared/recuentos.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { sobraronHacePoco } from '../catalogo/recuentosCerrados.ts';
import { nombreVariante } from '../catalogo/variantes.ts';
import { entradasDe } from './mercaderia.ts';
import { validarRenglones } from './renglones.ts';

/** Goods that a stock count found on the shelf before their purchase was entered would be there twice. */

export interface YaContada {
  varianteId: number;
  nombre: string;
  unidad: Unidad;
  /** How many more the count found. */
  sobraron: number;
}

/** Those that may be: only whoever received them knows. */
export function quizasYaContadas(db: Base, valor: unknown): YaContada[] {
  const llegan = agruparPor(
    validarRenglones(db, valor, { admiteCero: true }).flatMap((r) => entradasDe(db, r)),
    (s) => s.varianteId,
  );
  const halladas = sobraronHacePoco(db, [...llegan.keys()]).filter((s) => s.sobraron > 0);
  // A whole delivery came at once, and of some of it a part may be sold, or missing.
  const esLaEntrega = halladas.some(({ varianteId, quedan }) =>
    parecenLosMismos(
      quedan,
      sumarPor(llegan.get(varianteId) ?? [], (s) => s.cantidad),
    ),
  );
  if (!esLaEntrega) return [];
  return Array.from(new Map(halladas.map((s) => [s.varianteId, s.sobraron])), ([varianteId, sobraron]) => {
    const { etiqueta, unidad } = nombreVariante(db, varianteId);
    return { varianteId, nombre: etiqueta, unidad, sobraron };
  });
}

/** By variant, the instant before the count that found it. */
export function antesDeContarlas(db: Base, varianteIds: readonly number[]): Map<number, string> {
  return new Map(
    sobraronHacePoco(db, varianteIds).map(({ varianteId, contado }) => [
      varianteId,
      new Date(Date.parse(contado) - 1).toISOString(),
    ]),
  );
}
