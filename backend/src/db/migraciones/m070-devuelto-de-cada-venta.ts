/*
 * Ties each credit of type 'compra' to the sale whose debt it lowers, following returned lines
 * back from sale to sale. Only sales charged to the same customer count; without one the column
 * stays null.
 */
import type { Migracion } from '../herramientas.ts';

export const m070: Migracion = {
  id: '070-devuelto-de-cada-venta',
  descripcion: 'Lo que vuelve baja lo que se debe de su propia venta',
  // If sale 30 returns a line of 20, which returned one of 12, and both were charged, 20 is taken.
  aplicar(db, { agregarColumna, crearIndice }) {
    agregarColumna('cuenta_movimientos', 'de_venta_id', 'INTEGER REFERENCES ventas (id)');
    crearIndice('ix_cuenta_de_venta', 'cuenta_movimientos', 'de_venta_id');
    // Of several sales, the latest that the account was charged for.
    db.exec(`
      UPDATE cuenta_movimientos SET de_venta_id = (
        WITH RECURSIVE origenes (id) AS (
          SELECT cuenta_movimientos.venta_id
          UNION
          SELECT vendido.venta_id FROM origenes
          JOIN venta_items d ON d.venta_id = origenes.id JOIN venta_items vendido ON vendido.id = d.devuelve_item_id)
        SELECT MAX(cargo.venta_id) FROM origenes JOIN cuenta_movimientos cargo ON cargo.venta_id = origenes.id
        WHERE cargo.cliente_id = cuenta_movimientos.cliente_id AND cargo.importe_centavos > 0)
      WHERE tipo = 'compra' AND importe_centavos < 0 AND venta_id IS NOT NULL`);
  },
};
