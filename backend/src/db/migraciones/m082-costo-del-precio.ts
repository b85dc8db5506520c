import type { Migracion } from '../herramientas.ts';

export const m082: Migracion = {
  id: '082-costo-del-precio',
  descripcion: 'Cada precio recuerda el costo con el que se decidió',
  aplicar(db, { agregarColumna }) {
    // Empty while the product costs the same as then.
    agregarColumna('productos', 'costo_del_precio', 'REAL');
    // What the first purchase since then found.
    db.exec(`
      UPDATE productos SET costo_del_precio = primera.costo
      FROM (SELECT p.id, i.costo_anterior_centavos AS costo, MIN(c.recibida)
            FROM productos p JOIN compra_items i ON i.producto_id = p.id
            JOIN compras c ON c.id = i.compra_id AND c.estado = 'recibida' AND c.recibida > p.precio_actualizado
            WHERE i.costo_anterior_centavos > 0 GROUP BY p.id) primera
      WHERE productos.id = primera.id AND costo_centavos <> primera.costo`);
  },
};
