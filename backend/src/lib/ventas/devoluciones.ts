/*
 * Rebuilds from stored sales what each line that went out is worth on its return: quantity, price,
 * value and share of the payment discount. comoSeVendio reads the sales and spreads their
 * discounts over the lines; loQueQueda starts from that result and takes off what earlier returns
 * carried away. Both only read the database.
 */
import { redondear } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { type PorVolver, precioQueVuelve, repartir } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, filas, filasDeCada, sql } from '../../db/sql.ts';
import { vueltasDeRenglon } from '../catalogo/vendido.ts';

/** What sold goods are worth when they come back, and what of it was ever paid. */

interface RenglonVendido {
  id: number;
  cantidad: number;
  precioUnitarioCentavos: number;
  descuentoCentavos: number;
  totalCentavos: number;
}

interface VentaDeOrigen {
  id: number;
  promoCentavos: number;
  descuentoCentavos: number;
  /** For the ways in which it was paid, and with the goods that were exchanged for it; without what was given back. */
  descuentoPagoCentavos: number;
}

/** The lines that went out with those sales, by their ids, as they were sold. */
export function comoSeVendio(db: Base, ventaIds: readonly number[]): Map<number, PorVolver> {
  // Discounts are summed payment by payment, so a card surcharge doesn't cancel them. Discounts
  // carried by the sale's lines are added, and a sale that paid out subtracts what it settled: a
  // shirt with 1000.00 off exchanged for a sock, settling 600.00, leaves 400.00.
  const ventas = filas<VentaDeOrigen>(
    db,
    sql`SELECT v.id, v.promo_centavos AS promoCentavos, v.descuento_centavos AS descuentoCentavos,
               (SELECT COALESCE(SUM(MAX(0, -recargo_centavos)), 0) FROM venta_pagos WHERE venta_id = v.id)
               + (SELECT COALESCE(SUM(descuento_pago_centavos), 0) FROM venta_items WHERE venta_id = v.id)
               - IIF(v.total_centavos < 0, v.recargo_centavos, 0) AS descuentoPagoCentavos
        FROM ventas v WHERE v.id IN ${conjunto(ventaIds)}`,
  );
  const vendidos = filasDeCada<RenglonVendido>(
    db,
    sql`SELECT venta_id AS de, id, cantidad, precio_unitario_centavos AS precioUnitarioCentavos,
               descuento_centavos AS descuentoCentavos, total_centavos AS totalCentavos
        FROM venta_items WHERE venta_id IN ${conjunto(ventaIds)} AND cantidad > 0 ORDER BY id`,
  );
  return new Map(ventas.flatMap((venta) => repartirVenta(venta, vendidos.get(venta.id) ?? [])));
}

/** The same, less what came back of them in sales that stand. */
export function loQueQueda(db: Base, ventaIds: readonly number[]): Map<number, PorVolver> {
  const quedan = comoSeVendio(db, ventaIds);
  // Returned lines store quantity and total as negatives, hence the change of sign; their payment
  // discount is summed as it is.
  const devueltos = filas<Omit<PorVolver, 'precioCentavos'> & { id: number }>(
    db,
    sql`SELECT d.devuelve_item_id AS id, -SUM(d.cantidad) AS cantidad, -SUM(d.total_centavos) AS valorCentavos,
               SUM(d.descuento_pago_centavos) AS descuentoPagoCentavos
        FROM json_each(${JSON.stringify([...quedan.keys()])}) vendido JOIN ${vueltasDeRenglon(sql`vendido.value`)}
        GROUP BY d.devuelve_item_id`,
  );
  for (const { id, ...devuelto } of devueltos) {
    const vendido = quedan.get(id);
    if (vendido) quedan.set(id, sinLoDevuelto(vendido, devuelto));
  }
  return quedan;
}

function repartirVenta(venta: VentaDeOrigen, vendidos: readonly RenglonVendido[]): [number, PorVolver][] {
  const totales = vendidos.map((r) => r.totalCentavos);
  const positivosCentavos = sumarPor(totales, (total) => total);
  // Promotion and sale discount come off first, and the payment discount is spread over the
  // resulting values. A line of 20,000.00 with a promotion of 10,000.00 and 1000.00 off in cash is
  // worth 10,000.00 and carries 1000.00.
  const valores = repartir(positivosCentavos - venta.promoCentavos - venta.descuentoCentavos, totales);
  const descuentos = repartir(venta.descuentoPagoCentavos, valores);
  return vendidos.map((vendido, i) => [
    vendido.id,
    {
      cantidad: vendido.cantidad,
      precioCentavos: precioQueVuelve(vendido, { ...venta, positivosCentavos }),
      valorCentavos: valores[i] ?? 0,
      descuentoPagoCentavos: descuentos[i] ?? 0,
    },
  ]);
}

function sinLoDevuelto(vendido: PorVolver, devuelto: Omit<PorVolver, 'precioCentavos'>): PorVolver {
  // The price stays as sold while the value shrinks: after 999 of 1000 screws at 1112 centavos,
  // 612 of the 1,111,500 is left. Neither amount goes below zero.
  return {
    ...vendido,
    cantidad: redondear(vendido.cantidad - devuelto.cantidad),
    valorCentavos: Math.max(0, vendido.valorCentavos - devuelto.valorCentavos),
    descuentoPagoCentavos: Math.max(0, vendido.descuentoPagoCentavos - devuelto.descuentoPagoCentavos),
  };
}
