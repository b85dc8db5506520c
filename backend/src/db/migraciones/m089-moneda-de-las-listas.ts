/*
 * Looks through the stored supplier formats for a title that reads moneda, mon or divisa, in any
 * case and with dots or spaces around it, and maps its column to 'moneda' if the mapping holds
 * nothing for it. Of several such columns the one with the smallest key is taken, and formats
 * whose titles or mapping aren't valid JSON stay as they are.
 */
import type { Migracion } from '../herramientas.ts';

export const m089: Migracion = {
  id: '089-moneda-de-las-listas',
  descripcion: 'De las listas que dicen en qué moneda está cada precio se recuerda esa columna',
  aplicar(db) {
    // It was of no use, and that was remembered.
    db.exec(`
      WITH legibles AS MATERIALIZED (
        SELECT id, titulos, mapeo FROM proveedor_formatos WHERE json_valid(titulos) AND json_valid(mapeo)),
      monedas AS (
        SELECT legibles.id, MIN(titulo.key) AS columna FROM legibles, json_each(titulos) titulo
        WHERE LOWER(TRIM(titulo.value, ' .')) IN ('moneda', 'mon', 'divisa')
          AND mapeo ->> ('$."' || titulo.key || '"') IS NULL
        GROUP BY legibles.id)
      UPDATE proveedor_formatos SET mapeo = json_set(mapeo, '$."' || columna || '"', 'moneda')
      FROM monedas WHERE monedas.id = proveedor_formatos.id`);
  },
};
