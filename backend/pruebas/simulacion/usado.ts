import { type Sql, sql } from '#servidor/db/sql.ts';

/** The payments of a kind that sales in force made with a record. */
export const usadoEn = (medio: string, refId: Sql, cuales = sql``) =>
  sql`(SELECT COALESCE(SUM(p.importe_centavos + p.recargo_centavos), 0) FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
       WHERE p.medio = ${medio} AND p.ref_id = ${refId} AND v.estado = 'cerrada' ${cuales})`;

/** The same, where somebody could look at the record: without connection more may be used than there is. */
export const usadoALaVista = (medio: string, refId: Sql) =>
  usadoEn(medio, refId, sql`AND v.sin_conexion = 0`);

/** Whether the money of a collection went back out of a later till; its own stays as it was counted. */
export const seDevolvio = (cobroId: Sql) =>
  sql`EXISTS (SELECT 1 FROM auditoria WHERE entidad = 'cobro_devuelto' AND entidad_id = ${cobroId}
              AND accion = 'crear' AND deshecha_por IS NULL)`;
