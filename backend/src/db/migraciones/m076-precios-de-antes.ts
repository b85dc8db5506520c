/*
 * Moves the remembered 'costo' of a supplier's format from a column of old prices to one of new
 * prices. Positions in `titulos` are the keys of `mapeo`; rows with unreadable JSON are left
 * alone.
 */
import type { Migracion } from '../herramientas.ts';

export const m076: Migracion = {
  id: '076-precios-de-antes',
  descripcion: 'De la lista que trae los precios de antes y los nuevos se recuerdan los nuevos',
  // With 'Precio ant.' at 0, 'Precio nuevo' at 1 and 'costo' on 0, position 0 becomes null and 1
  // gets 'costo'. Among several candidates a heading with 'nuev' wins, then the lowest position.
  aplicar(db) {
    // The first of its columns used to win by itself, and was remembered with the rest.
    db.exec(`
      WITH legibles AS MATERIALIZED (
        SELECT proveedor_id, titulos, mapeo FROM proveedor_formatos WHERE json_valid(titulos) AND json_valid(mapeo)),
      cambios AS (
        SELECT proveedor_id, vieja.key AS vieja, nueva.key AS nueva, ROW_NUMBER() OVER (
                 PARTITION BY proveedor_id ORDER BY nueva.value LIKE '%nuev%' DESC, nueva.key) AS orden
        FROM legibles, json_each(titulos) vieja, json_each(titulos) nueva
        WHERE mapeo ->> ('$."' || vieja.key || '"') = 'costo'
          AND mapeo ->> ('$."' || nueva.key || '"') IS NULL
          AND (nueva.value LIKE '%precio%' OR nueva.value LIKE '%lista%') AND nueva.value NOT LIKE '% ant%'
          AND (vieja.value LIKE '% ant%' OR vieja.value NOT LIKE '%nuev%' AND nueva.value LIKE '%nuev%'))
      UPDATE proveedor_formatos SET mapeo = json_set(mapeo, '$."' || vieja || '"', NULL, '$."' || nueva || '"', 'costo')
      FROM cambios WHERE cambios.proveedor_id = proveedor_formatos.proveedor_id AND orden = 1`);
  },
};
