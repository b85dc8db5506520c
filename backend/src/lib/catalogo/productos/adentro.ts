import type { Base } from '../../../db/conexion.ts';
import { alfabetico, filas, type Sql, sql } from '../../../db/sql.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';

/** Articles that are sold inside others: in a pack, in a kit or loose. Their stock moves with every such sale. */

/** Which product (`id`) holds which variant. */
const ADENTRO = sql`(
  SELECT id, pack_variante_id AS variante_id FROM productos WHERE pack_variante_id IS NOT NULL
  UNION ALL SELECT id, suelto_de_variante_id FROM productos WHERE suelto_de_variante_id IS NOT NULL
  UNION ALL SELECT kit_id, variante_id FROM kit_componentes)`;

interface Contenedor {
  id: number;
  nombre: string;
  /** The product that it holds. */
  trae: number;
}

/** Those on sale, by name; `cuales` chooses among the variants `v` that they hold. */
export function contenedores(db: Base, cuales: Sql): Contenedor[] {
  return filas(
    db,
    sql`SELECT DISTINCT p.id, p.nombre, v.producto_id AS trae
        FROM ${ADENTRO} suyo JOIN productos p ON p.id = suyo.id AND p.activo = 1
        JOIN variantes v ON v.id = suyo.variante_id
        WHERE ${cuales} ORDER BY ${alfabetico(sql`p.nombre`)}`,
  );
}

/** Once somebody has switched one off, or back on: no list shows how the stock of a deleted article goes on falling. */
export function controlarLoDeAdentro(db: Base, productoId: number, activo: boolean): void {
  if (!activo) {
    const enUso = contenedores(db, sql`v.producto_id = ${productoId}`).map((p) => p.nombre);
    if (enUso.length === 0) return;
    throw new ErrorUsuario(`Todavía se usa en ${nombrar(enUso)}.`, 'Sacalo de ahí, o borrá eso primero.');
  }
  const borrados = borradosAdentro(db, productoId).map((p) => p.nombre);
  if (borrados.length > 0) {
    throw new ErrorUsuario(`Se vende con ${nombrar(borrados)}, que está borrado.`, 'Recuperá eso primero.');
  }
}

/** What has to come back before the product does. */
export function borradosAdentro(db: Base, productoId: number): { id: number; nombre: string }[] {
  return filas(
    db,
    sql`SELECT DISTINCT p.id, p.nombre FROM ${ADENTRO} suyo JOIN variantes v ON v.id = suyo.variante_id
        JOIN productos p ON p.id = v.producto_id AND p.activo = 0 WHERE suyo.id = ${productoId}`,
  );
}

const A_NOMBRAR = 5;

function nombrar(nombres: readonly string[]): string {
  const otros = nombres.length > A_NOMBRAR ? ` y ${nombres.length - A_NOMBRAR} más` : '';
  return nombres.slice(0, A_NOMBRAR).join(', ') + otros;
}
