/*
 * Rebuilds the index of orders so that those of one `preventista_id` are found together, sorted by
 * `entrega`.
 */
import type { Migracion } from '../herramientas.ts';

export const m065: Migracion = {
  id: '065-preventistas',
  descripcion: 'Los pedidos de un preventista se ven enseguida entre los de muchos años',
  aplicar(db, { crearIndice }) {
    db.exec('DROP INDEX IF EXISTS ix_pedidos_preventista');
    crearIndice('ix_pedidos_preventista', 'pedidos', 'preventista_id, entrega');
  },
};
