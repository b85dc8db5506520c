import { fechaLocalISO, haceDias, redondear, texto } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, dato, sql } from '../../db/sql.ts';
import { type Corregido, leerDichos } from '../catalogo/stock.ts';
import { nombreVariante } from '../catalogo/variantes.ts';
import { vendidoSinSeguir } from '../catalogo/vendido.ts';
import { entradasDe } from './mercaderia.ts';
import { type RenglonValido, validarRenglones } from './renglones.ts';

/** Goods that somebody found on the shelf before their purchase was entered would be there twice. */

/** What a count found too many of, or whoever said on one day, otherwise, how many there are. */
export interface YaContadas {
  /** null: it was no stock count. */
  recuento: string | null;
  /** When it began to find them. */
  contado: string;
  sobraron: { nombre: string; unidad: Unidad; cantidad: number }[];
}

/**
 * Those that may have found them, the latest first: only whoever received the goods knows when they came, and what came
 * after one count wasn't there for those before it.
 */
export function quizasYaContadas(db: Base, valor: unknown): YaContadas[] {
  const llegan = loQueEntra(db, validarRenglones(db, valor, { admiteCero: true }));
  const halladas = dichosDeLaSemana(db, [...llegan.keys()]).flatMap((dichos) => {
    const deMas = [...agruparPor(dichos, (d) => d.varianteId).values()]
      .flatMap((suyos) =>
        suyos.slice(0, 1).map((d) => ({ ...d, neto: redondear(sumarPor(suyos, (otro) => otro.neto)) })),
      )
      .filter((d) => d.neto > 0);
    const [primera] = deMas;
    // It came at once. Of some of it a part may have been missing, and other deliveries may have stood there too.
    const puedeSer = deMas.some((d) => d.neto * 2 > (llegan.get(d.varianteId) ?? 0));
    if (!primera || !puedeSer) return [];
    const recuento = sql`SELECT nombre FROM recuentos WHERE 'recuento:' || id = ${primera.referencia}`;
    const sobraron = deMas.map(({ varianteId, neto: cantidad }) => {
      const { etiqueta: nombre, unidad } = nombreVariante(db, varianteId);
      return { nombre, unidad, cantidad };
    });
    return [{ recuento: dato<string>(db, recuento) ?? null, contado: primera.instante, sobraron }];
  });
  return halladas.toReversed();
}

/** The instant before somebody began to find them, as `YaContadas` has it. */
export function antesDeContarlas(contado: unknown): string | undefined {
  const instante = Date.parse(texto(contado));
  return instante > 0 ? new Date(instante - 1).toISOString() : undefined;
}

const DIAS_SIN_CARGAR = 7;

/** Of each stock count, and of each day without one, in the order of time. */
function dichosDeLaSemana(db: Base, varianteIds: readonly number[]): Corregido[][] {
  const dichos = leerDichos(
    db,
    sql`d.variante_id IN ${conjunto(varianteIds)} AND d.visto = 1 AND d.instante >= ${haceDias(DIAS_SIN_CARGAR)}`,
  )
    .map((d) => ({ ...d, neto: loHallado(db, d) }))
    .toSorted((a, b) => (a.instante < b.instante ? -1 : 1));
  const grupos = agruparPor(dichos, ({ referencia, instante }) =>
    referencia.startsWith('recuento:') ? referencia : fechaLocalISO(new Date(instante)),
  );
  return [...grupos.values()];
}

/** No sale had left the stock until its first count: what was bought and sold again wasn't there to be found. */
function loHallado(db: Base, { id, varianteId, tipo, neto }: Corregido): number {
  if (tipo !== 'inicial') return neto;
  const contado = sql`
    SELECT TOTAL(m.cantidad) FROM dichos d JOIN movimientos_stock m ON m.variante_id = d.variante_id
    WHERE d.id = ${id} AND (m.id <= d.desde OR m.referencia = d.referencia)`;
  const sobraron = redondear(neto + vendidoSinSeguir(db, varianteId));
  return Math.min(dato<number>(db, contado) ?? 0, sobraron);
}

/** How much, by variant. */
function loQueEntra(db: Base, renglones: readonly RenglonValido[]): Map<number, number> {
  const entradas = agruparPor(
    renglones.filter((r) => r.cantidad > 0).flatMap((r) => entradasDe(db, r)),
    (s) => s.varianteId,
  );
  return new Map(Array.from(entradas, ([id, suyas]) => [id, sumarPor(suyas, (s) => s.cantidad)]));
}
