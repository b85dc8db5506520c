import type { Migracion } from '../herramientas.ts';

export const m046: Migracion = {
  id: '046-pedidos-preparados',
  descripcion: 'Etapas de los pedidos: pendientes, preparados y para retirar',
  aplicar(db) {
    // An order that is already on a route sheet was prepared, though the stage had no name yet.
    db.exec(`UPDATE pedidos SET estado = 'preparado' WHERE estado = 'armar' AND hoja_id IS NOT NULL`);
  },
};
