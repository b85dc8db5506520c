import type { Migracion } from '../herramientas.ts';

export const m058: Migracion = {
  id: '058-orden-del-stock',
  descripcion: 'Los lotes y lo contado saben qué se movió después',
  aplicar(db, { agregarColumna }) {
    agregarColumna('lotes', 'desde', 'INTEGER NOT NULL DEFAULT 0');
    // Until now each was as old as the instant at which it was written.
    db.exec(`
      UPDATE lotes SET desde = COALESCE((
        SELECT id FROM movimientos_stock WHERE variante_id = lotes.variante_id AND fecha < lotes.creado
        ORDER BY fecha DESC, id DESC LIMIT 1), 0)`);
    agregarColumna('recuento_items', 'desde', 'INTEGER');
    agregarColumna('recuento_items', 'afuera', 'REAL NOT NULL DEFAULT 0');
  },
};
