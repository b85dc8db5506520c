import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, ejecutar, sql } from '../../db/sql.ts';
import { indexarProducto } from '../catalogo/busqueda.ts';
import { campos, idDe, idsDe } from '../nucleo/entrada.ts';

/**
 * Whose the product `p` is for a supplier's list. Where only a purchase gave it one, that may have been bought elsewhere
 * for once: it is theirs whom it is bought from again and again.
 */
export const SU_PROVEEDOR = sql`
  IIF(p.proveedor_id = p.proveedor_de_compra,
      (SELECT c.proveedor_id FROM compra_items comprado JOIN compras c ON c.id = comprado.compra_id
       WHERE comprado.producto_id = p.id AND c.estado = 'recibida' AND c.proveedor_id IS NOT NULL
       GROUP BY c.proveedor_id HAVING COUNT(DISTINCT c.id) > 1 ORDER BY COUNT(DISTINCT c.id) DESC LIMIT 1),
      p.proveedor_id)`;

/** `darProveedor`, by a purchase. */
export function darProveedorAlComprar(db: Base, proveedorId: number, productoIds: readonly number[]) {
  const dado = darProveedor(db, proveedorId, productoIds);
  ejecutar(
    db,
    sql`UPDATE productos SET proveedor_de_compra = ${proveedorId} WHERE id IN ${conjunto(dado.productos)}`,
  );
  return dado;
}

/** Those of the articles that name no supplier get this one, whom they are bought from: as the log keeps it. */
export function darProveedor(db: Base, proveedorId: number, productoIds: readonly number[]) {
  const productos = deProveedor(db, null, productoIds);
  cambiarProveedor(db, productos, proveedorId);
  return { proveedorId, productos };
}

/** Takes that back, but for what somebody gave another one since. */
export function quitarProveedor(db: Base, dado: unknown): void {
  const { proveedorId, productos } = campos(dado);
  cambiarProveedor(db, deProveedor(db, idDe(proveedorId), idsDe(productos)), null);
}

const deProveedor = (db: Base, proveedorId: number | null, productoIds: readonly number[]) =>
  columna<number>(
    db,
    sql`SELECT id FROM productos WHERE id IN ${conjunto(productoIds)} AND +proveedor_id IS ${proveedorId}`,
  );

function cambiarProveedor(db: Base, productoIds: readonly number[], proveedorId: number | null): void {
  ejecutar(
    db,
    sql`UPDATE productos SET proveedor_id = ${proveedorId}, proveedor_de_compra = NULL
        WHERE id IN ${conjunto(productoIds)}`,
  );
  for (const id of productoIds) indexarProducto(db, id);
}
