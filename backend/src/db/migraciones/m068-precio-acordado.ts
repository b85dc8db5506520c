/*
 * Marks as not agreed the appointments priced as their product is now; the others keep the default
 * of 1, also those without a product.
 */
import type { Migracion } from '../herramientas.ts';

export const m068: Migracion = {
  id: '068-precio-acordado',
  descripcion: 'Los turnos saben si su precio se acordó, o si era el del servicio',
  aplicar(db, { agregarColumna }) {
    agregarColumna('turnos', 'precio_acordado', 'INTEGER NOT NULL DEFAULT 1');
    db.exec(`
      UPDATE turnos SET precio_acordado = 0
      WHERE precio_centavos = (SELECT p.precio_centavos FROM productos p WHERE p.id = turnos.producto_id)`);
  },
};
