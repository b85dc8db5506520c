import { haceDias } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, dato, sql } from '../../db/sql.ts';
import { leerDichos } from '../catalogo/stock.ts';
import { nombreVariante } from '../catalogo/variantes.ts';
import { entradasDe } from './mercaderia.ts';
import { type RenglonValido, validarRenglones } from './renglones.ts';

/** Goods that somebody found on the shelf before their purchase was entered would be there twice. */

/** What a count found too many of, or whoever said otherwise how many there are. */
export interface YaContadas {
  /** 0: it was no stock count. */
  recuentoId: number;
  recuento: string | null;
  /** When it began to find them. */
  contado: string;
  sobraron: { nombre: string; unidad: Unidad; cantidad: number }[];
}

/** Those that may have found them, in the order of time: only whoever received the goods knows when they came. */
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
  recuentoId: unknown,
  renglones: readonly RenglonValido[],
): string | undefined {
  if (typeof recuentoId !== 'number') return undefined;
  const contadas = porRecuento(db, loQueEntra(db, renglones)).get(recuentoId) ?? [];
  const primera = contadas.find((c) => c.sobraron > 0) ?? contadas[0];
  return primera && new Date(Date.parse(primera.contado) - 1).toISOString();
}

const DIAS_SIN_CARGAR = 7;

interface Contada {
  recuentoId: number;
  recuento: string | null;
  varianteId: number;
  /** How many too many there were; all of them, where nobody had kept its stock until then. */
  sobraron: number;
  /** When somebody began to count it. */
  contado: string;
}

/** What was said in the last week, in the order of time. */
function porRecuento(db: Base, llegan: ReadonlyMap<number, number>): Map<number, Contada[]> {
  const dichos = leerDichos(
    db,
    sql`d.variante_id IN ${conjunto([...llegan.keys()])} AND d.visto = 1 AND d.instante >= ${haceDias(DIAS_SIN_CARGAR)}`,
  );
  const contadas = dichos.map(({ referencia, varianteId, neto: sobraron, instante: contado }) => {
    const recuentoId = referencia.startsWith('recuento:') ? Number(referencia.slice('recuento:'.length)) : 0;
    const recuento = dato<string>(db, sql`SELECT nombre FROM recuentos WHERE id = ${recuentoId}`) ?? null;
    return { recuentoId, recuento, varianteId, sobraron, contado };
  });
  return agruparPor(
    contadas.toSorted((a, b) => (a.contado < b.contado ? -1 : 1)),
    (c) => c.recuentoId,
  );
}

/** How much, by variant. */
function loQueEntra(db: Base, renglones: readonly RenglonValido[]): Map<number, number> {
  const entradas = agruparPor(
    renglones.filter((r) => r.cantidad > 0).flatMap((r) => entradasDe(db, r)),
    (s) => s.varianteId,
  );
  return new Map(Array.from(entradas, ([id, suyas]) => [id, sumarPor(suyas, (s) => s.cantidad)]));
}
