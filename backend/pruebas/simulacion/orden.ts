import type { Base } from '#servidor/db/conexion.ts';
import { filas, type Sql, sql } from '#servidor/db/sql.ts';
import { leerAjuste } from '#servidor/lib/nucleo/ajustes.ts';

/** What must hold at any moment, whatever people did: each query finds what contradicts something else. */
export function desordenes(db: Base): unknown[] {
  const teclas = JSON.stringify(leerAjuste(db, 'teclas_rapidas') ?? []);
  return [...CATALOGO(teclas), ...VENTAS, ...CAJA, ...CLIENTES].flatMap((consulta) => filas(db, consulta));
}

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
const usadoEn = (medio: string, refId: Sql, cuales = sql``) =>
  sql`(SELECT COALESCE(SUM(p.importe_centavos), 0) FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
       WHERE p.medio = ${medio} AND p.ref_id = ${refId} AND v.estado = 'cerrada' ${cuales})`;

/** The same, where somebody could look at the record: without connection more may be used than there is. */
const usadoALaVista = (medio: string, refId: Sql) => usadoEn(medio, refId, sql`AND v.sin_conexion = 0`);

const VENTAS: Sql[] = [
  sql`SELECT 'numeración' AS en, MAX(numero) AS ultimo, COUNT(*) AS hay FROM ventas
      HAVING COUNT(*) > 0 AND MAX(numero) <> COUNT(*)`,
  sql`SELECT 'total' AS en, v.* FROM ventas v
      WHERE total_centavos <> subtotal_centavos - promo_centavos - descuento_centavos
         OR subtotal_centavos <> (SELECT SUM(total_centavos) FROM venta_items WHERE venta_id = v.id)
         OR promo_centavos > (SELECT COALESCE(SUM(descuento_centavos), 0) FROM venta_promos WHERE venta_id = v.id)
         OR recargo_centavos <> (SELECT COALESCE(SUM(recargo_centavos), 0) FROM venta_pagos WHERE venta_id = v.id)
         OR TYPEOF(total_centavos) <> 'integer'`,
  sql`SELECT 'renglón' AS en, id, cantidad, precio_unitario_centavos, descuento_centavos, total_centavos FROM venta_items
      WHERE total_centavos <> CASE WHEN cantidad > 0
        THEN MAX(0, ROUND(precio_unitario_centavos * cantidad) - descuento_centavos)
        ELSE -ROUND(precio_unitario_centavos * -cantidad) END`,
  sql`SELECT 'vuelto' AS en, p.* FROM venta_pagos p
      WHERE importe_centavos >= 0 AND recibido_centavos - vuelto_centavos <> importe_centavos + recargo_centavos
         OR vuelto_centavos < 0 OR vuelto_centavos > 0 AND medio <> 'efectivo'`,
  // What is charged is paid; what is owed goes back, in money or as a voucher.
  sql`SELECT 'pago' AS en, v.id, v.total_centavos, v.estado FROM ventas v
      WHERE total_centavos <> (SELECT COALESCE(SUM(importe_centavos), 0) FROM venta_pagos WHERE venta_id = v.id)
        AND NOT (total_centavos < 0 AND -total_centavos = (
          SELECT importe_centavos FROM vales WHERE venta_id = v.id AND tipo = 'cambio'))`,
  sql`SELECT 'pagos de más' AS en, v.id, v.total_centavos, COUNT(*) AS pagos
      FROM ventas v JOIN venta_pagos p ON p.venta_id = v.id
      WHERE v.total_centavos <= 0 GROUP BY v.id HAVING v.total_centavos = 0 OR COUNT(*) > 1`,
  sql`SELECT 'devolución' AS en, i.id, i.cantidad FROM venta_items i JOIN ventas v ON v.id = i.venta_id
      JOIN venta_items d ON d.devuelve_item_id = i.id JOIN ventas dv ON dv.id = d.venta_id AND dv.estado = 'cerrada'
      GROUP BY i.id HAVING v.estado <> 'cerrada' OR ROUND(i.cantidad + SUM(d.cantidad), 3) < 0`,
  // Nobody gets back more than was paid: a unit's price is whole centavos, so half of one may be too much.
  sql`SELECT 'devuelto de más' AS en, v.id, v.total, SUM(-d.total_centavos) AS devuelto
      FROM (SELECT v.id, SUM(i.total_centavos) - v.promo_centavos - v.descuento_centavos AS total
            FROM ventas v JOIN venta_items i ON i.venta_id = v.id AND i.cantidad > 0 GROUP BY v.id) v
      JOIN venta_items i ON i.venta_id = v.id
      JOIN venta_items d ON d.devuelve_item_id = i.id JOIN ventas dv ON dv.id = d.venta_id AND dv.estado = 'cerrada'
      GROUP BY v.id HAVING devuelto > v.total + SUM(0.5 - d.cantidad * 0.5)`,
  // A line that came back whole left the shelves as they were, whatever it was made of.
  sql`SELECT 'vuelta al stock' AS en, item, variante_id, SUM(cantidad) AS queda FROM (
        SELECT COALESCE(i.devuelve_item_id, i.id) AS item, s.variante_id, s.cantidad
        FROM (SELECT id AS item_id, stock_variante_id AS variante_id, stock_cantidad AS cantidad FROM venta_items
              WHERE stock_variante_id IS NOT NULL
              UNION ALL SELECT venta_item_id, variante_id, cantidad FROM venta_item_componentes) s
        JOIN venta_items i ON i.id = s.item_id JOIN ventas v ON v.id = i.venta_id AND v.estado = 'cerrada')
      WHERE item IN (
        SELECT i.id FROM venta_items i JOIN venta_items d ON d.devuelve_item_id = i.id
        JOIN ventas dv ON dv.id = d.venta_id AND dv.estado = 'cerrada'
        WHERE i.stock_variante_id IS NOT NULL OR EXISTS (SELECT 1 FROM venta_item_componentes WHERE venta_item_id = i.id)
        GROUP BY i.id HAVING ROUND(i.cantidad + SUM(d.cantidad), 3) = 0)
      GROUP BY item, variante_id HAVING ABS(queda) > 0.0025`,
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
      WHERE saldo_centavos < MAX(0, importe_centavos - ${usadoEn('vale', sql`vales.id`)})
         OR saldo_centavos > importe_centavos - ${usadoALaVista('vale', sql`vales.id`)}`,
  // A garment that took stock when it was put aside is out of it until it comes back, and out only once.
  sql`SELECT 'prenda reservada' AS en, i.sena_id, i.variante_id, i.afuera, SUM(m.cantidad) AS movido
      FROM (SELECT i.sena_id, i.variante_id,
                   SUM(CASE WHEN s.estado = 'apartada' OR i.retirado_venta_id IS NOT NULL THEN i.cantidad ELSE 0 END)
                     AS afuera
            FROM sena_items i JOIN senas s ON s.id = i.sena_id GROUP BY i.sena_id, i.variante_id) i
      JOIN movimientos_stock m ON m.referencia = 'sena:' || i.sena_id AND m.variante_id = i.variante_id
      GROUP BY i.sena_id, i.variante_id HAVING ABS(i.afuera + SUM(m.cantidad)) > 0.0005`,
  // One line of a sale in force took it, and that one only.
  sql`SELECT 'prenda retirada' AS en, s.id, s.retirado_venta_id, GROUP_CONCAT(v.id) AS ventas
      FROM sena_items s LEFT JOIN venta_items i ON i.sena_item_id = s.id
      LEFT JOIN ventas v ON v.id = i.venta_id AND v.estado = 'cerrada'
      GROUP BY s.id HAVING ventas IS NOT CAST(s.retirado_venta_id AS TEXT)`,
  sql`SELECT 'estado de la reserva' AS en, s.id, s.estado FROM senas s
      WHERE estado <> 'cancelada' AND (estado = 'apartada') <> EXISTS (
        SELECT 1 FROM sena_items WHERE sena_id = s.id AND retirado_venta_id IS NULL)`,
  sql`SELECT 'prenda a prueba' AS en, i.id, i.estado, COUNT(*) AS ventas
      FROM prueba_items i JOIN venta_items vi ON vi.prueba_item_id = i.id
      JOIN ventas v ON v.id = vi.venta_id AND v.estado = 'cerrada'
      GROUP BY i.id HAVING i.estado <> 'vendida' OR COUNT(*) > 1`,
  sql`SELECT 'a prueba' AS en, p.id, p.cerrada, p.afuera, SUM(m.cantidad) AS movido
      FROM (SELECT p.id, p.cerrada, MAX(i.estado = 'afuera') AS abierta,
                   SUM(CASE WHEN i.estado IN ('afuera', 'vendida') THEN i.cantidad ELSE 0 END) AS afuera
            FROM pruebas p JOIN prueba_items i ON i.prueba_id = p.id GROUP BY p.id) p
      JOIN movimientos_stock m ON m.referencia = 'prueba:' || p.id
      GROUP BY p.id HAVING ABS(p.afuera + SUM(m.cantidad)) > 0.0005 OR p.abierta <> (p.cerrada IS NULL)`,
  sql`SELECT 'presupuesto' AS en, q.id, q.estado, q.venta_id FROM presupuestos q LEFT JOIN ventas v ON v.id = q.venta_id
      WHERE (q.estado = 'vendido') <> (v.estado IS 'cerrada') OR v.presupuesto_id <> q.id`,
  sql`SELECT 'vale de una venta anulada' AS en, t.id FROM vales t JOIN ventas v ON v.id = t.venta_id
      WHERE t.activo = 1 AND v.estado = 'anulada'`,
  sql`SELECT 'seña' AS en, s.id, s.estado FROM senas s
      WHERE (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
             WHERE ref_id = s.id AND tipo IN ('sena', 'sena_devolucion') AND activo = 1)
            < ${usadoALaVista('sena', sql`s.id`)}`,
  sql`SELECT 'seña del encargo' AS en, e.id FROM encargos e
      WHERE sena_centavos < ${usadoALaVista('sena_encargo', sql`e.id`)}
         OR sena_centavos <> (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
                              WHERE ref_id = e.id AND tipo = 'sena_encargo' AND activo = 1)`,
];

const CAJA: Sql[] = [
  sql`SELECT 'dos cajas abiertas' AS en, puesto_id, COUNT(*) AS abiertas FROM cajas
      WHERE cerrada IS NULL GROUP BY puesto_id HAVING COUNT(*) > 1`,
  sql`SELECT 'anulada después de contar' AS en, v.id FROM ventas v JOIN cajas c ON c.id = v.caja_id
      WHERE v.anulada_fecha > c.cerrada`,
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

const CLIENTES: Sql[] = [
  // No list would show it.
  sql`SELECT 'debe y está de baja' AS en, c.id, SUM(m.importe_centavos) AS debe
      FROM clientes c JOIN cuenta_movimientos m ON m.cliente_id = c.id AND m.activo = 1
      WHERE c.activo = 0 GROUP BY c.id HAVING debe > 0`,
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
