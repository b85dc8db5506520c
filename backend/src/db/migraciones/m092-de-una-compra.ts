/*
 * Adds `proveedor_de_compra` to products and fills it from the audit log, where a purchase noted
 * the supplier it gave and to which products.
 */
import type { Migracion } from '../herramientas.ts';

export const m092: Migracion = {
  id: '092-de-una-compra',
  descripcion: 'Se sabe qué artículos tienen su proveedor sólo porque se le compraron',
  aplicar(db, { agregarColumna }) {
    // Whom a purchase gave: somebody who says another one, says whose it is.
    agregarColumna('productos', 'proveedor_de_compra', 'INTEGER');
    // Only purchases that weren't undone count, and only while the product still has that same
    // supplier: one that was changed since keeps null.
    db.exec(`
      UPDATE productos SET proveedor_de_compra = dado.de
      FROM (SELECT dado.value AS id, a.antes ->> '$.proveedorDado.proveedorId' AS de
            FROM auditoria a, json_each(a.antes, '$.proveedorDado.productos') dado
            WHERE a.entidad = 'compra' AND a.accion = 'crear' AND a.deshecha_por IS NULL) dado
      WHERE productos.id = dado.id AND proveedor_id = dado.de`);
  },
};
