/*
 * Adds the time a stock movement happened and the time the counting of an item began; items
 * already stored take their `actualizado` as that beginning.
 */
import type { Migracion } from '../herramientas.ts';

export const m067: Migracion = {
  id: '067-momento-del-stock',
  descripcion: 'Los controles de stock saben cuándo se movió de verdad la mercadería',
  aplicar(db, { agregarColumna }) {
    agregarColumna('movimientos_stock', 'ocurrio', 'TEXT');
    agregarColumna('recuento_items', 'empezado', 'TEXT');
    db.exec(`
      UPDATE recuento_items SET empezado = actualizado;
      CREATE INDEX IF NOT EXISTS ix_movimientos_recuentos ON movimientos_stock (referencia, variante_id, cantidad)
      WHERE tipo = 'recuento'`);
  },
};
