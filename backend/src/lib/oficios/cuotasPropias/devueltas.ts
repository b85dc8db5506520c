import { entero } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, dato, ejecutar, filas, sql } from '../../../db/sql.ts';
import type { DeudaDePlan } from '../../ventas/vecinos.ts';
import { activarPago, pasarA, sumarPagado } from './cobros.ts';
import { type Imputacion, leerImputaciones, obtenerPlanPropio, type PlanPropio } from './planes.ts';

/**
 * Goods that come back are not paid any more: they lower their plan from its last instalment on, and the interest for
 * them goes too. It stands among the plan's payments, of which it has the shape, without being money.
 */

export function deudasDePlanes(db: Base, ventaIds: readonly number[]): DeudaDePlan[] {
  return filas<{ id: number }>(
    db,
    sql`SELECT id FROM cuotas_planes WHERE venta_id IN ${conjunto(ventaIds)} AND estado = 'vigente' ORDER BY id`,
  ).map(({ id }) => {
    const plan = obtenerPlanPropio(db, id);
    const nombre = `Cuotas de ${plan.cliente} (plan N.º ${plan.numero})`;
    const importeCentavos = precioQueDebe(db, plan);
    return { medio: 'plan', refId: id, nombre, importeCentavos, clienteId: plan.clienteId };
  });
}

export function descontarDelPlan(
  db: Base,
  planId: number,
  importe: number,
  ventaId: number,
  usuarioId: number,
): void {
  const plan = obtenerPlanPropio(db, planId);
  const { saldoCentavos, totalCentavos, capitalCentavos } = plan;
  const queda = entero(((precioQueDebe(db, plan) - importe) * totalCentavos) / capitalCentavos);
  const conInteres = Math.max(0, saldoCentavos - queda);
  const aCuotas = desdeLaUltima(plan, conInteres);
  sumarPagado(db, planId, aCuotas, 1);
  ejecutar(
    db,
    sql`INSERT INTO cuotas_pagos (plan_id, fecha, medio, importe_centavos, a_cuotas, usuario_id, venta_id)
        VALUES (${planId}, ${new Date().toISOString()}, 'devolucion', ${conInteres}, ${JSON.stringify(aCuotas)},
                ${usuarioId}, ${ventaId})`,
  );
  if (conInteres === saldoCentavos) pasarA(db, planId, 'pagado');
}

/** The return is annulled, or stands again: what it took off is owed again, or isn't. */
export function devueltoAlAnular(db: Base, ventaId: number, reaplicar: boolean): void {
  const rebajas = filas<{ id: number; planId: number; aCuotas: string }>(
    db,
    sql`SELECT id, plan_id AS planId, a_cuotas AS aCuotas FROM cuotas_pagos WHERE venta_id = ${ventaId} ORDER BY id`,
  );
  for (const { id, planId, aCuotas } of rebajas) {
    activarPago(db, planId, { id, aCuotas: leerImputaciones(aCuotas) }, reaplicar);
  }
}

/** Without the interest: the price of what has neither come back nor been paid. */
function precioQueDebe(db: Base, plan: PlanPropio): number {
  const { id, capitalCentavos, totalCentavos, pagadoCentavos } = plan;
  const volvio = sql`
    SELECT -TOTAL(p.importe_centavos + p.recargo_centavos) FROM cuotas_pagos c
    JOIN venta_pagos p ON p.venta_id = c.venta_id AND p.medio = 'plan' AND p.ref_id = c.plan_id
    WHERE c.plan_id = ${id} AND c.activo = 1`;
  const pagado = (pagadoCentavos * capitalCentavos) / totalCentavos;
  return Math.ceil(capitalCentavos - (dato<number>(db, volvio) ?? 0) - pagado);
}

function desdeLaUltima({ cuadro }: PlanPropio, importe: number): Imputacion[] {
  let queda = importe;
  return cuadro.toReversed().flatMap(({ numero, saldoCentavos }) => {
    const importeCentavos = Math.min(queda, saldoCentavos);
    queda -= importeCentavos;
    return importeCentavos > 0 ? [{ numero, importeCentavos }] : [];
  });
}
