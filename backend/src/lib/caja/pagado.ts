import { type Sql, sql } from '../../db/sql.ts';

/**
 * What the sales `v` that `cuales` selects were paid with, for each `de` and means: together, what was sold. A voucher
 * that was given for what came back is money that the shop didn't give.
 */
export const pagadoPorMedio = (de: Sql, cuales: Sql): Sql => sql`
  SELECT ${de} AS de, p.medio, SUM(p.importe_centavos + p.recargo_centavos) AS total
  FROM ventas v CROSS JOIN venta_pagos p ON p.venta_id = v.id
  WHERE ${cuales} GROUP BY de, p.medio
  UNION ALL
  SELECT ${de} AS de, 'vale', -SUM(dado.importe_centavos)
  FROM ventas v CROSS JOIN vales dado ON dado.venta_id = v.id
  WHERE ${cuales} AND v.total_centavos < 0 GROUP BY de`;
