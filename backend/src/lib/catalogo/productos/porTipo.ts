import type { Base } from '../../../db/conexion.ts';
import { conjunto, filas, type Sql, sql } from '../../../db/sql.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';

/** What a product sells at to one type of customer, by its name. */
export interface PrecioPorTipo {
  tipo: string;
  precioCentavos: number;
}

/** The prices `pt` that products have of their own for the types `l` in use. No increase changes them, and no purchase. */
const PROPIOS = sql`
  precios pt JOIN listas_precio l ON l.id = pt.lista_id AND l.activo = 1 AND l.principal = 0`;

/** The lowest of each product that has any. */
export function menorPrecioPorTipo(db: Base, productoIds: readonly number[]): Map<number, PrecioPorTipo> {
  if (!hayTipos(db)) return new Map();
  const menores = filas<PrecioPorTipo & { id: number }>(
    db,
    sql`SELECT pt.producto_id AS id, l.nombre AS tipo, MIN(pt.precio_centavos) AS precioCentavos
        FROM ${PROPIOS} WHERE pt.producto_id IN ${conjunto(productoIds)} GROUP BY pt.producto_id`,
  );
  return new Map(menores.map(({ id, ...precio }) => [id, precio]));
}

/** Whether a type of customer pays less for the product `p` than it costs. */
export const conTipoAPerdida = (db: Base): Sql =>
  hayTipos(db)
    ? sql`p.id IN (SELECT pt.producto_id FROM ${PROPIOS} JOIN productos suyo ON suyo.id = pt.producto_id
                   WHERE pt.precio_centavos < suyo.costo_centavos)`
    : sql`FALSE`;

const hayTipos = (db: Base) => funcionesActivas(db).has('listas_por_cliente');
