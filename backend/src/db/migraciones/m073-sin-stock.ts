/*
 * Marks as services the products without stock control that have washes, prices by size or a
 * service category, unless they are kits, packs or still to be completed.
 */
import type { Migracion } from '../herramientas.ts';

export const m073: Migracion = {
  id: '073-sin-stock',
  descripcion: 'Un servicio se distingue de lo que todavía nadie decidió si lleva stock',
  aplicar(db, { existeColumna, agregarColumna }) {
    // Another run would mark again what was unmarked by hand since.
    if (existeColumna('productos', 'sin_stock')) return;
    agregarColumna('productos', 'sin_stock', 'INTEGER NOT NULL DEFAULT 0');
    // The jobs that the program itself knows as such.
    db.exec(`
      UPDATE productos SET sin_stock = 1
      WHERE controla_stock = 0 AND para_completar = 0 AND es_kit = 0 AND pack_variante_id IS NULL AND (
        abono_lavados > 0 OR id IN (SELECT producto_id FROM precios_tamano)
        OR categoria_id IN (SELECT id FROM categorias WHERE nombre IN ('Servicios', 'Peluquería')))`);
  },
};
