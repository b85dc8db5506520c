/*
 * Assigns products without a supplier to the active one of their latest received purchase, and
 * adds its name to their search text.
 */
import { enPalabras } from '#shared/palabras.ts';
import { notarCambio } from '../cambios.ts';
import type { Migracion } from '../herramientas.ts';
import { ejecutar, filas, sql } from '../sql.ts';

export const m084: Migracion = {
  id: '084-a-quien-se-compra',
  descripcion: 'Un artículo sin proveedor es del último al que se le compró',
  aplicar(db) {
    // With a single MAX, SQLite takes the plain columns from the row that holds it, so `s.id` and
    // `s.nombre` belong to the latest purchase. Without MAX they could come from any of them.
    for (const { id, proveedorId, nombre } of filas<{ id: number; proveedorId: number; nombre: string }>(
      db,
      sql`SELECT p.id, s.id AS proveedorId, s.nombre, MAX(c.recibida)
          FROM productos p JOIN compra_items i ON i.producto_id = p.id AND i.cantidad > 0
          JOIN compras c ON c.id = i.compra_id AND c.estado = 'recibida'
          JOIN proveedores s ON s.id = c.proveedor_id AND s.activo = 1
          WHERE p.proveedor_id IS NULL GROUP BY p.id`,
    )) {
      ejecutar(db, sql`UPDATE productos SET proveedor_id = ${proveedorId} WHERE id = ${id}`);
      ejecutar(
        db,
        sql`UPDATE productos_busqueda SET texto = texto || ' ' || ${enPalabras(nombre).join(' ')} WHERE rowid = ${id}`,
      );
      notarCambio(db, 'productos_busqueda', id);
    }
  },
};
