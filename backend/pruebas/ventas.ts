import type { Base } from '../src/db/conexion.ts';
import { ejecutar, sql } from '../src/db/sql.ts';

/** A sale of one line, `dias` ago, straight into the tables; a negative quantity came back. */
export function venta(db: Base, varianteId: number, dias: number, cantidad = 1, estado = 'cerrada'): void {
  const fecha = new Date(Date.now() - dias * 86_400_000).toISOString();
  const { id } = ejecutar(
    db,
    sql`INSERT INTO ventas (numero, fecha, estado, subtotal_centavos, total_centavos)
        SELECT COUNT(*) + 1, ${fecha}, ${estado}, 0, 0 FROM ventas`,
  );
  ejecutar(
    db,
    sql`INSERT INTO venta_items
          (venta_id, variante_id, producto_id, nombre, cantidad, precio_unitario_centavos, total_centavos)
        SELECT ${id}, id, producto_id, '', ${cantidad}, 0, 0 FROM variantes WHERE id = ${varianteId}`,
  );
}
