/*
 * Brings the costs of packs and kits in line with those of their parts. Packs go first because a
 * kit may contain one, and its sum has to use the new cost.
 */
import type { Migracion } from '../herramientas.ts';

/** As the latest purchase told of the product, if any did. */
const comprado = (producto: string) => `
  COALESCE((SELECT MAX(c.recibida) FROM compra_items i JOIN compras c ON c.id = i.compra_id AND c.estado = 'recibida'
            WHERE i.producto_id = ${producto}.id AND i.cantidad > 0 AND i.costo_centavos > 0), '')`;

export const m075: Migracion = {
  id: '075-costo-de-los-packs',
  descripcion: 'Un pack cuesta lo que cuestan hoy sus unidades',
  aplicar(db) {
    db.exec(`
      CREATE INDEX IF NOT EXISTS ix_productos_packs ON productos (pack_variante_id)
        WHERE pack_variante_id IS NOT NULL`);
    // A pack changes if it has no cost or its unit was bought more recently: 6 units at 250 make
    // 1500. Leaving out packs that are right already lets `changes` reach 0, which ends the loop.
    const packs = db.prepare(`
      UPDATE productos SET costo_centavos = nuevo.costo
      FROM (SELECT p.id, CAST(ROUND(p.pack_cantidad * unidad.costo_centavos) AS INTEGER) AS costo
            FROM productos p JOIN variantes v ON v.id = p.pack_variante_id JOIN productos unidad ON unidad.id = v.producto_id
            WHERE unidad.costo_centavos > 0
              AND (p.costo_centavos = 0 OR ${comprado('p')} < ${comprado('unidad')})) nuevo
      WHERE productos.id = nuevo.id AND costo_centavos <> nuevo.costo AND nuevo.costo < 1e10`);
    // A pack may hold other packs.
    for (let vuelta = 0; vuelta < 5 && packs.run().changes > 0; vuelta++);
    // Kits aren't compared by purchase: 2 parts at 300 and 1 at 150 make 750.
    db.exec(`
      UPDATE productos SET costo_centavos = kit.costo
      FROM (SELECT k.kit_id AS id, CAST(ROUND(SUM(k.cantidad * parte.costo_centavos)) AS INTEGER) AS costo
            FROM kit_componentes k JOIN variantes v ON v.id = k.variante_id JOIN productos parte ON parte.id = v.producto_id
            GROUP BY k.kit_id) kit
      WHERE productos.id = kit.id AND es_kit = 1 AND costo_centavos <> kit.costo`);
  },
};
