/*
 * Checks the terms entered for an instalment plan, stores the plan with its instalments, and
 * changes its state when the sale is voided or reinstated. validarPlanVenta needs no database and
 * yields terms of the type that crearPlanVenta works from. That one writes a cuotas_planes row
 * first and then one cuotas_plan_cuotas row per instalment, tied by the new id. No function here
 * opens a transaction itself, so a caller that needs these writes to stand or fall together has to
 * hold one.
 */
import {
  CUOTAS_PROPIAS_MAXIMO,
  calcularPlanVenta,
  DIAS_HASTA_LA_PRIMERA_CUOTA,
  type PlanVenta,
} from '#shared/bicis.ts';
import { frecuenciaDe } from '#shared/financiacion.ts';
import { diasEntreFechas, esDia } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, ejecutar, sql } from '../../../db/sql.ts';
import { campos, leerEntero } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { siguienteNumero } from '../../nucleo/numeros.ts';
import type { PlanDeUnaVenta } from '../../ventas/vecinos.ts';
import { leerConfigBicis, leerInteresMensual } from '../bicis/config.ts';
import { devueltoAlAnular } from './devueltas.ts';

/** A plan is one of a sale's payments: it comes to be with the sale, and is in force while the sale is. */

export function validarPlanVenta(plan: unknown, diaDeLaVenta: string): PlanVenta {
  const { primerVencimiento, ...datos } = campos(plan);
  const cuotas = leerEntero(
    datos.cuotas,
    [1, CUOTAS_PROPIAS_MAXIMO],
    'Revisá la cantidad de cuotas.',
    `Entre 1 y ${CUOTAS_PROPIAS_MAXIMO}.`,
  );
  if (!esDia(primerVencimiento)) throw new ErrorUsuario('Elegí cuándo vence la primera cuota.');
  // Counted from the day of the sale: a first instalment due that same day gives 0 and passes, one
  // due the day before gives -1 and is refused.
  const faltan = diasEntreFechas(diaDeLaVenta, primerVencimiento);
  if (faltan < 0) throw new ErrorUsuario('La primera cuota no puede vencer antes de hoy.');
  if (faltan > DIAS_HASTA_LA_PRIMERA_CUOTA) {
    throw new ErrorUsuario('La primera cuota vence muy lejos.', 'Hasta 4 meses desde hoy.');
  }
  // A plan sent without a rate is read as 0, that is, without interest.
  const interesMensual = leerInteresMensual(datos.interesMensual ?? 0, 'Revisá el interés por mes.');
  return { cuotas, frecuencia: frecuenciaDe(datos.frecuencia), primerVencimiento, interesMensual };
}

export function crearPlanVenta(
  db: Base,
  { ventaId, clienteId, capitalCentavos, datos, fecha }: PlanDeUnaVenta,
): number {
  // Nobody could ever pay it off.
  if (capitalCentavos <= 0) throw new ErrorUsuario('Revisá los importes del cobro.');
  const plan = calcularPlanVenta(capitalCentavos, datos);
  const ahora = new Date().toISOString();
  // The row keeps the computed amounts and a copy of today's moraDiaria, so a later change of that
  // setting doesn't rewrite this plan.
  const { id } = ejecutar(
    db,
    sql`INSERT INTO cuotas_planes
          (numero, venta_id, cliente_id, fecha, capital_centavos, interes_centavos, total_centavos, cuotas,
           cuota_centavos, frecuencia, primer_vencimiento, interes_mensual, mora_diaria, creado, actualizado)
        VALUES
          (${siguienteNumero(db, 'cuotas_planes')}, ${ventaId}, ${clienteId}, ${fecha}, ${capitalCentavos},
           ${plan.interesCentavos}, ${plan.totalCentavos}, ${datos.cuotas}, ${plan.cuotaCentavos}, ${datos.frecuencia},
           ${datos.primerVencimiento}, ${datos.interesMensual}, ${leerConfigBicis(db).cuotas.moraDiaria},
           ${ahora}, ${ahora})`,
  );
  for (const { numero, vencimiento, importeCentavos } of plan.cuotas) {
    ejecutar(
      db,
      sql`INSERT INTO cuotas_plan_cuotas (plan_id, numero, vencimiento, importe_centavos)
          VALUES (${id}, ${numero}, ${vencimiento}, ${importeCentavos})`,
    );
  }
  return id;
}

/**
 * With reaplicar true the sale is coming back and its plans return to 'vigente'; with false it is
 * being voided and they become 'anulado'.
 */
export function planesAlAnular(db: Base, ventaId: number, reaplicar: boolean): void {
  devueltoAlAnular(db, ventaId, reaplicar);
  // Only collections with activo = 1 count, so one that was undone no longer blocks. When several
  // plans have some, the message names the one with the lowest id.
  const conCobros = dato<number>(
    db,
    sql`SELECT p.numero FROM cuotas_planes p JOIN cuotas_pagos c ON c.plan_id = p.id AND c.activo = 1
        WHERE p.venta_id = ${ventaId} ORDER BY p.id`,
  );
  if (!reaplicar && conCobros !== undefined) {
    throw new ErrorUsuario(
      `El plan de cuotas N.º ${conCobros} de esta venta ya tiene cuotas cobradas.`,
      'Para anular la venta, primero deshacé los cobros en Cuotas.',
    );
  }
  // A sale without plans matches no rows, and nothing changes.
  ejecutar(
    db,
    sql`UPDATE cuotas_planes SET estado = ${reaplicar ? 'vigente' : 'anulado'}, actualizado = ${new Date().toISOString()}
        WHERE venta_id = ${ventaId}`,
  );
}
