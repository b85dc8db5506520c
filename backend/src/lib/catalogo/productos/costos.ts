import { PRECIO_MAXIMO } from '#shared/limites.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, dato, filas, type Sql, sql } from '../../../db/sql.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';

/**
 * Costs that follow from others. A kit costs what its parts do. A pack has no stock of its own, so it costs what its
 * units do now, unless somebody said since what the pack costs. What is sold loose costs its part of the bag.
 */

/** Which variants a product (`id`) is made of: `cantidad` of each, or the `entre`th part of it. */
const HECHO_DE = sql`(
  SELECT id, pack_variante_id AS variante_id, pack_cantidad AS cantidad, 1 AS entre, 0 AS suelto
  FROM productos WHERE pack_variante_id IS NOT NULL AND es_kit = 0
  UNION ALL SELECT id, suelto_de_variante_id, 1, suelto_cantidad, 1
  FROM productos
  WHERE suelto_de_variante_id IS NOT NULL AND suelto_cantidad > 0 AND pack_variante_id IS NULL AND es_kit = 0
  UNION ALL SELECT kit_id, variante_id, cantidad, 1, 0 FROM kit_componentes)`;

interface Parte {
  id: number;
  nombre: string;
  esKit: 0 | 1;
  suelto: 0 | 1;
  /** What the product costs until now, */
  actual: number;
  /** and the part. */
  costo: number;
  parteId: number;
  cantidad: number;
  entre: number;
}

/** Costs by product. */
type Costos = ReadonlyMap<number, number>;

/** Kits may be inside each other's packs, and one that is inside itself costs more each time around. */
const VUELTAS = 40;

/**
 * Those costs with all that follow from them, before any is written. A pack that is given none costs what is inside.
 * Another cost that somebody gave to what is sold loose stays until its bag is bought. In a raise, a pack that costs more
 * or less than its units rises by as much as they do, and what costs what it is made of goes on doing so, to the centavo.
 * Where a change is taken back, any other cost stays, and one that it gives is what there was, also if that was none.
 */
export function conLosQueSiguen(
  db: Base,
  dados: Costos,
  por: 'compra' | 'cambio' | 'aumento' | 'vuelta',
): Map<number, number> {
  const costos = new Map(dados);
  const vuelve = por === 'vuelta';
  let cambiados = [...dados.keys()];
  for (let vuelta = 0; cambiados.length > 0 && vuelta < VUELTAS; vuelta++) {
    const hechos = agruparPor(partesDe(db, cambiados), (parte) => parte.id);
    cambiados = [];
    for (const [id, partes] of hechos) {
      const [hecho] = partes;
      if (!hecho) continue;
      const suman = sumar(partes, (parte) => parte.costo);
      const loDicen = hecho.actual === suman;
      const subeConSusPartes = por === 'aumento' && loDicen && partes.every((p) => dados.has(p.parteId));
      const dado = vuelve ? dados.has(id) : dados.get(id);
      if (!hecho.esKit && dado && !subeConSusPartes) continue;
      const sumaran = sumar(partes, (parte) => costos.get(parte.parteId) ?? parte.costo);
      const sube = por === 'aumento' && hecho.actual > 0 && suman > 0;
      const costo = sube ? Math.round((hecho.actual * sumaran) / suman) : sumaran;
      const conserva = vuelve || (hecho.suelto && por !== 'compra' && hecho.actual > 0);
      const tieneOtro = conserva && !loDicen;
      if (!hecho.esKit && (tieneOtro || costo === 0)) continue;
      if (costo === (costos.get(id) ?? hecho.actual)) continue;
      if (costo > PRECIO_MAXIMO) {
        throw new ErrorUsuario(
          `El costo de ${hecho.nombre} queda demasiado grande.`,
          'Revisá los costos de lo que lleva, y cuánto lleva de cada uno.',
        );
      }
      costos.set(id, costo);
      cambiados.push(id);
    }
  }
  return costos;
}

/**
 * Of those whose cost a file tells, what each pack, and what is sold loose, costs until now. That is its own, also if it
 * stays as it was: given with the others, it doesn't follow what is inside.
 */
export function costosPropios(db: Base, dichos: readonly number[]): Map<number, number> {
  const propios = filas<{ id: number; costo: number }>(
    db,
    sql`SELECT id, costo_centavos AS costo FROM productos
        WHERE es_kit = 0 AND id IN ${conjunto(dichos)} AND id IN (SELECT id FROM ${HECHO_DE})`,
  );
  return new Map(propios.map(({ id, costo }) => [id, costo]));
}

/**
 * Whether it costs what it is made of: a kit does, a pack unless that costs nothing or the pack was bought with it or
 * since, and what is sold loose unless it has a cost.
 */
export function loDicenSusPartes(db: Base, productoId: number): boolean {
  const comprado = (id: Sql) => sql`(
    SELECT MAX(c.recibida) FROM compra_items i JOIN compras c ON c.id = i.compra_id AND c.estado = 'recibida'
    WHERE i.producto_id = ${id} AND i.cantidad > 0 AND i.costo_centavos > 0)`;
  const loDicen = sql`
    SELECT 1 FROM productos p
    LEFT JOIN variantes v ON v.id = p.pack_variante_id LEFT JOIN productos adentro ON adentro.id = v.producto_id
    WHERE p.id = ${productoId} AND (p.es_kit = 1 OR (p.suelto_de_variante_id IS NOT NULL AND p.costo_centavos = 0)
      OR (adentro.costo_centavos > 0
      AND COALESCE(${comprado(sql`p.id`)} < COALESCE(${comprado(sql`adentro.id`)}, ''), 1)))`;
  return dato(db, loDicen) !== undefined;
}

const sumar = (partes: readonly Parte[], costoDe: (parte: Parte) => number) =>
  Math.round(sumarPor(partes, (parte) => (parte.cantidad * costoDe(parte)) / parte.entre));

/** From here on, asking for each takes longer than reading all that is made of others. */
const MUCHOS = 1000;

/** All the parts of whatever is made of those products, and of those themselves. */
function partesDe(db: Base, productoIds: readonly number[]): Parte[] {
  if (productoIds.length > MUCHOS) {
    const dados = new Set(productoIds);
    const todas = leerPartes(db, sql`TRUE`);
    const hechos = new Set(todas.filter((p) => dados.has(p.id) || dados.has(p.parteId)).map((p) => p.id));
    return todas.filter((p) => hechos.has(p.id));
  }
  // In one query, neither would use an index.
  const conEllos = columna<number>(
    db,
    sql`SELECT suyo.id FROM ${HECHO_DE} suyo
        WHERE suyo.variante_id IN (SELECT id FROM variantes WHERE producto_id IN ${conjunto(productoIds)})`,
  );
  return leerPartes(db, sql`suyo.id IN ${conjunto([...productoIds, ...conEllos])}`);
}

const leerPartes = (db: Base, cuales: Sql) =>
  filas<Parte>(
    db,
    sql`SELECT hecho.id, hecho.nombre, hecho.es_kit AS esKit, suyo.suelto, hecho.costo_centavos AS actual,
               parte.costo_centavos AS costo, parte.id AS parteId, suyo.cantidad, suyo.entre
        FROM ${HECHO_DE} suyo JOIN productos hecho ON hecho.id = suyo.id
        JOIN variantes v ON v.id = suyo.variante_id JOIN productos parte ON parte.id = v.producto_id
        WHERE ${cuales}`,
  );
