/*
 * Checks a shop's database against itself, with queries that return rows only where two records of
 * the same fact disagree. Stored figures such as stock, totals and balances are compared with what
 * the underlying rows add up to. The queries are grouped by catalogue, sales, tills and customers,
 * and run one after another on the given connection. They only read, so a test can call this after
 * any step and expect an empty list.
 */
import type { Base } from '../src/db/conexion.ts';
import { filas, type Sql, sql } from '../src/db/sql.ts';
import { leerAjuste } from '../src/lib/ajustes.ts';

/** What must hold at any moment, whatever people did: each query finds what contradicts something else. */
export function desordenes(db: Base): unknown[] {
  // Serialised because `json_each` reads JSON text. With the setting missing it becomes `[]`,
  // which yields no rows, so no active product may then be marked as a quick key.
  const teclas = JSON.stringify(leerAjuste(db, 'teclas_rapidas') ?? []);
  // Rows from different queries have different columns, and `en` names the rule that each one
  // breaks. `CATALOGO` is a function because one of its queries depends on the setting just read,
  // while the other groups are fixed lists.
  return [...CATALOGO(teclas), ...VENTAS, ...CAJA, ...CLIENTES].flatMap((consulta) => filas(db, consulta));
}

/**
 * Stock is checked twice: against the sum of its movements, with 0.0005 of slack for fractions,
 * and exactly against the last movement's result, so correcting `stock` without a movement shows
 * up. A kit of 2 × 300 and 1 × 150 must cost 750. Kits and packs may not control stock themselves,
 * and `es_kit` must agree with having components. A product is in the search table exactly while
 * it is active.
 */
const CATALOGO = (teclas: string): Sql[] => [
  sql`SELECT 'stock' AS en, v.id, v.stock, SUM(m.cantidad) AS anotado
      FROM variantes v LEFT JOIN movimientos_stock m ON m.variante_id = v.id
      GROUP BY v.id HAVING ABS(v.stock - COALESCE(SUM(m.cantidad), 0)) > 0.0005
        OR v.stock <> COALESCE((SELECT stock_resultante FROM movimientos_stock
                                WHERE variante_id = v.id ORDER BY id DESC LIMIT 1), 0)`,
  sql`SELECT 'costo del kit' AS en, kit.id, kit.costo_centavos, SUM(k.cantidad * p.costo_centavos) AS suma
      FROM productos kit JOIN kit_componentes k ON k.kit_id = kit.id
      JOIN variantes v ON v.id = k.variante_id JOIN productos p ON p.id = v.producto_id
      WHERE kit.es_kit = 1 GROUP BY kit.id HAVING kit.costo_centavos <> ROUND(suma)`,
  sql`SELECT 'kit o pack' AS en, id, es_kit, controla_stock FROM productos p
      WHERE (es_kit = 1 OR pack_variante_id IS NOT NULL) AND controla_stock = 1
         OR es_kit <> EXISTS (SELECT 1 FROM kit_componentes WHERE kit_id = p.id)`,
  sql`SELECT 'precio' AS en, id, precio_centavos, costo_centavos FROM productos
      WHERE TYPEOF(precio_centavos) <> 'integer' OR precio_centavos < 0
         OR TYPEOF(costo_centavos) <> 'integer' OR costo_centavos < 0`,
  sql`SELECT 'búsqueda' AS en, p.id, p.nombre, b.texto
      FROM productos p LEFT JOIN productos_busqueda b ON b.rowid = p.id
      WHERE p.activo <> (b.rowid IS NOT NULL) OR b.texto NOT LIKE LOWER(p.nombre) || '%'`,
  sql`SELECT 'teclas' AS en, p.id, p.activo, p.tecla_rapida FROM productos p
      WHERE (p.activo = 1 AND p.tecla_rapida = 1) <> EXISTS (
        SELECT 1 FROM variantes v JOIN json_each(${teclas}) t ON t.value = v.id WHERE v.producto_id = p.id)`,
  sql`SELECT 'dos liquidaciones' AS en, producto_id FROM liquidacion_precios lp
      JOIN liquidaciones l ON l.id = lp.liquidacion_id
      WHERE l.fin IS NULL AND lp.quitado IS NULL GROUP BY producto_id HAVING COUNT(*) > 1`,
];

/** The payments of a kind that sales in force made with a record. */
const usadoEn = (medio: string, refId: Sql) =>
  sql`(SELECT COALESCE(SUM(p.importe_centavos), 0) FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
       WHERE p.medio = ${medio} AND p.ref_id = ${refId} AND v.estado = 'cerrada')`;

/**
 * `usadoEn` runs while this list is being built, so it must stay declared above. Annulled sales
 * keep their number: 1, 2 and 4 give a maximum of 4 over 3 rows, which is a gap. A subtotal of
 * 10,000 less 500 and 300 must total 9,200; surcharges are checked apart and stay out of the
 * total. Returned lines carry negative quantities: 3 sold with -1 and -2 returned leaves 0, and
 * one more is reported. Stock movements have the opposite sign to the line, so selling 2 needs -2
 * and the sum is 0.
 */
const VENTAS: Sql[] = [
  sql`SELECT 'numeración' AS en, MAX(numero) AS ultimo, COUNT(*) AS hay FROM ventas
      HAVING COUNT(*) > 0 AND MAX(numero) <> COUNT(*)`,
  sql`SELECT 'total' AS en, v.* FROM ventas v
      WHERE total_centavos <> subtotal_centavos - promo_centavos - descuento_centavos
         OR subtotal_centavos <> (SELECT SUM(total_centavos) FROM venta_items WHERE venta_id = v.id)
         OR promo_centavos > (SELECT COALESCE(SUM(descuento_centavos), 0) FROM venta_promos WHERE venta_id = v.id)
         OR recargo_centavos <> (SELECT COALESCE(SUM(recargo_centavos), 0) FROM venta_pagos WHERE venta_id = v.id)
         OR TYPEOF(total_centavos) <> 'integer'`,
  // What is charged is paid; what is owed goes back, in money or as a voucher.
  sql`SELECT 'pago' AS en, v.id, v.total_centavos, v.estado FROM ventas v
      WHERE total_centavos <> (SELECT COALESCE(SUM(importe_centavos), 0) FROM venta_pagos WHERE venta_id = v.id)
        AND NOT (total_centavos < 0 AND -total_centavos = (
          SELECT importe_centavos FROM vales WHERE venta_id = v.id AND tipo = 'cambio'))`,
  sql`SELECT 'devolución' AS en, i.id, i.cantidad FROM venta_items i JOIN ventas v ON v.id = i.venta_id
      JOIN venta_items d ON d.devuelve_item_id = i.id JOIN ventas dv ON dv.id = d.venta_id AND dv.estado = 'cerrada'
      GROUP BY i.id HAVING v.estado <> 'cerrada' OR ROUND(i.cantidad + SUM(d.cantidad), 3) < 0`,
  // A sale moved exactly what its lines say, and an annulled one nothing.
  sql`SELECT 'stock de la venta' AS en, v.id, v.estado, s.variante_id, s.cantidad, m.cantidad AS movido
      FROM ventas v
      JOIN (SELECT venta_id, variante_id, SUM(cantidad) AS cantidad FROM (
              SELECT venta_id, stock_variante_id AS variante_id,
                     CASE WHEN perdida IS NULL THEN stock_cantidad ELSE 0 END AS cantidad
              FROM venta_items WHERE stock_variante_id IS NOT NULL
              UNION ALL
              SELECT i.venta_id, c.variante_id, CASE WHEN i.perdida IS NULL THEN c.cantidad ELSE 0 END
              FROM venta_item_componentes c JOIN venta_items i ON i.id = c.venta_item_id)
            GROUP BY venta_id, variante_id) s ON s.venta_id = v.id
      LEFT JOIN (SELECT referencia, variante_id, SUM(cantidad) AS cantidad FROM movimientos_stock
                 GROUP BY referencia, variante_id) m
        ON m.referencia = 'venta:' || v.id AND m.variante_id = s.variante_id
      WHERE ABS(COALESCE(m.cantidad, 0) + CASE v.estado WHEN 'cerrada' THEN s.cantidad ELSE 0 END) > 0.0005`,
  sql`SELECT 'vale' AS en, id, importe_centavos, saldo_centavos FROM vales
      WHERE saldo_centavos < 0 OR saldo_centavos <> importe_centavos - ${usadoEn('vale', sql`vales.id`)}`,
  // A garment that took stock when it was put aside is out of it until it comes back, and out only once.
  sql`SELECT 'prenda reservada' AS en, i.sena_id, i.variante_id, i.afuera, SUM(m.cantidad) AS movido
      FROM (SELECT i.sena_id, i.variante_id,
                   SUM(CASE WHEN s.estado = 'apartada' OR i.retirado_venta_id IS NOT NULL THEN i.cantidad ELSE 0 END)
                     AS afuera
            FROM sena_items i JOIN senas s ON s.id = i.sena_id GROUP BY i.sena_id, i.variante_id) i
      JOIN movimientos_stock m ON m.referencia = 'sena:' || i.sena_id AND m.variante_id = i.variante_id
      GROUP BY i.sena_id, i.variante_id HAVING ABS(i.afuera + SUM(m.cantidad)) > 0.0005`,
  sql`SELECT 'prenda retirada' AS en, i.id FROM sena_items i JOIN ventas v ON v.id = i.retirado_venta_id
      WHERE v.estado <> 'cerrada'`,
  sql`SELECT 'seña' AS en, s.id, s.estado FROM senas s
      WHERE (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
             WHERE ref_id = s.id AND tipo IN ('sena', 'sena_devolucion') AND activo = 1)
            < ${usadoEn('sena', sql`s.id`)}`,
  sql`SELECT 'seña del encargo' AS en, e.id FROM encargos e
      WHERE sena_centavos < ${usadoEn('sena_encargo', sql`e.id`)}
         OR sena_centavos <> (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
                              WHERE ref_id = e.id AND tipo = 'sena_encargo' AND activo = 1)`,
];

/**
 * Only cash in pesos counts, and here the surcharge is included because it enters the drawer.
 * Opening with 10,000, a cash sale of 5,000 plus 250, an `ingreso` of 1,000 and 2,000 taken out
 * must give 14,250. Annulling a sale of a closed till without adjusting `esperado_centavos`
 * therefore shows up.
 */
const CAJA: Sql[] = [
  sql`SELECT 'dos cajas abiertas' AS en, puesto_id, COUNT(*) AS abiertas FROM cajas
      WHERE cerrada IS NULL GROUP BY puesto_id HAVING COUNT(*) > 1`,
  // What a closed till should have had is what its rows still add up to.
  sql`SELECT 'caja cerrada' AS en, c.id, c.esperado_centavos FROM cajas c
      WHERE cerrada IS NOT NULL AND esperado_centavos <> inicial_centavos
        + (SELECT COALESCE(SUM(p.importe_centavos + p.recargo_centavos), 0)
           FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
           WHERE v.caja_id = c.id AND v.estado = 'cerrada' AND p.medio = 'efectivo')
        + (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
           WHERE caja_id = c.id AND activo = 1 AND medio = 'efectivo' AND moneda = 'ARS')
        + (SELECT COALESCE(SUM(CASE tipo WHEN 'ingreso' THEN importe_centavos ELSE -importe_centavos END), 0)
           FROM caja_movimientos WHERE caja_id = c.id AND activo = 1 AND moneda = 'ARS')`,
];

/**
 * Payments are stored as negative movements, hence the change of sign before comparing them with
 * the `fiado` collections. Points are active exactly while their sale is `cerrada`; those without
 * a sale drop out of the join. Codes are compared in capitals, so `a1` and `A1` clash, but only
 * among active customers.
 */
const CLIENTES: Sql[] = [
  // The account says what sales charged to it and what was collected for it.
  sql`SELECT 'cuenta' AS en, c.id, c.nombre FROM clientes c
      WHERE (SELECT COALESCE(SUM(importe_centavos), 0) FROM cuenta_movimientos
             WHERE cliente_id = c.id AND activo = 1 AND tipo = 'compra') <> ${usadoEn('cuenta', sql`c.id`)}
         OR (SELECT COALESCE(SUM(-importe_centavos), 0) FROM cuenta_movimientos
             WHERE cliente_id = c.id AND activo = 1 AND tipo = 'pago')
            <> (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
                WHERE ref_id = c.id AND tipo = 'fiado' AND activo = 1)`,
  sql`SELECT 'puntos' AS en, m.id, v.estado FROM puntos_movimientos m JOIN ventas v ON v.id = m.venta_id
      WHERE m.activo <> (v.estado = 'cerrada')`,
  sql`SELECT 'número repetido' AS en, codigo FROM clientes WHERE activo = 1 GROUP BY UPPER(codigo) HAVING COUNT(*) > 1`,
];
