import type { Migracion } from '../herramientas.ts';

export const m090: Migracion = {
  id: '090-formatos-por-archivo',
  descripcion:
    'De cada proveedor se recuerda si hay que sumar el IVA a su lista y si hay que sumarlo a su factura',
  aplicar(db, { agregarColumna }) {
    agregarColumna('proveedor_formatos', 'lista', 'INTEGER NOT NULL DEFAULT 0');
    // No purchase can do without its quantities.
    db.exec(`UPDATE proveedor_formatos SET lista = 1 WHERE mapeo NOT LIKE '%"cantidad"%'`);
    // Nobody had a say in what was left unused.
    db.exec(`
      UPDATE proveedor_formatos SET mapeo = (
        SELECT json_group_object(key, value) FROM json_each(mapeo) WHERE value IS NOT NULL)
      WHERE json_valid(mapeo) AND json_type(mapeo) = 'object'`);
  },
};
