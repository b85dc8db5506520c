import type { Migracion } from '../herramientas.ts';

export const m036: Migracion = {
  id: '036-reserva-parcial',
  descripcion: 'Retiro parcial de reservas',
  aplicar(db, { agregarColumna, crearIndice }) {
    agregarColumna('sena_items', 'retirado_venta_id', 'INTEGER REFERENCES ventas (id)');
    crearIndice('ix_sena_items_retirado', 'sena_items', 'retirado_venta_id');

    // Until now a reservation was always picked up whole, in the one sale that it names.
    db.exec(`
      UPDATE sena_items SET retirado_venta_id = senas.venta_id
      FROM senas
      WHERE senas.id = sena_items.sena_id AND senas.estado = 'retirada' AND sena_items.retirado_venta_id IS NULL`);
  },
};
